// When the bar that offers to install the page may show. It is kept for the device, whoever is signed in.
import { deviceStore } from '#app/platform/browserStores.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

const RECORD_KEY = 'ks_pwa_install'
const FIRST_OFFERED_VISIT = 3
/** An answer keeps the bar away for this long. */
const ANSWER_LASTS_MS = 60 * DAY_MS

function readRecord(): { visits: number; answeredAtMs: number } {
  const { visits, answeredAtMs } = deviceStore.getRecord(RECORD_KEY) ?? {}
  return {
    visits: isFiniteNumber(visits) ? visits : 0,
    answeredAtMs: isFiniteNumber(answeredAtMs) ? answeredAtMs : -Infinity,
  }
}

/** The phone's shell starts anew with each user, but a visit lasts as long as the page. */
let isVisitCounted = false
onStartFresh(() => (isVisitCounted = false))

/** Counts this visit, and returns whether the page may offer itself during it. */
export function beginInstallVisit(): boolean {
  const record = readRecord()
  const visits = record.visits + (isVisitCounted ? 0 : 1)
  isVisitCounted = true
  deviceStore.set(RECORD_KEY, JSON.stringify({ ...record, visits }))
  return visits >= FIRST_OFFERED_VISIT && Date.now() - record.answeredAtMs >= ANSWER_LASTS_MS
}

export function recordInstallAnswer(): void {
  deviceStore.set(RECORD_KEY, JSON.stringify({ ...readRecord(), answeredAtMs: Date.now() }))
}
