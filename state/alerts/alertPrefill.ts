// Hands a prepared alert from any screen to the alert dialog, which may not have loaded yet.
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'

export type AlertPrefill = Record<string, unknown>

const listeners = new Listeners<[]>('alert prefill', createLogger('AlertPrefill'))
/** The price of an older one says nothing any more, and somebody else may have signed in. */
const LIFETIME_MS = 5 * MINUTE_MS

let waiting: { prefill: AlertPrefill; preparedMs: number } | undefined

onStartFresh(takeAlertPrefill)

export function setAlertPrefill(prefill: AlertPrefill, preparedMs = Date.now()): void {
  waiting = { prefill, preparedMs }
  listeners.emit()
}

/** Empties the slot, so that a prefill is used once at most. */
export function takeAlertPrefill(): AlertPrefill | null {
  const prepared = waiting
  waiting = undefined
  return prepared && Date.now() - prepared.preparedMs < LIFETIME_MS ? prepared.prefill : null
}

export function subscribeAlertPrefill(listener: () => void): Release {
  return listeners.add(listener)
}
