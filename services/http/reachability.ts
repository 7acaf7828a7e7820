// Whether the page is cut off from its services. The browser's own flag tells only whether the machine has a network, and
// the services may run on that machine. So the answer to a request that was sent after the flag had fallen outweighs it.
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

/** While the flag is down, screens ask for nothing, so somebody has to notice that the services answer. */
const PROBE_INTERVAL_MS = 10_000

const changes = new Listeners<[]>('reachability', createLogger('Reachability'))

/** From the fall of the browser's flag to its rise. */
interface Outage {
  hasAnswer: boolean
}
let outage: Outage | undefined
onStartFresh(() => (outage = undefined))

function currentOutage(): Outage | undefined {
  if (globalThis.navigator?.onLine !== false) outage = undefined
  else outage ??= { hasAnswer: false }
  return outage
}

export function isOffline(): boolean {
  return currentOutage()?.hasAnswer === false
}

export function onReachabilityChange(listener: () => void): Release {
  return changes.add(listener)
}

/** How the page calls its services. Every answer counts, a refusal too. */
export const serviceFetch: typeof fetch = async (input, init) => {
  const sentDuring = currentOutage()
  const response = await fetch(input, init)
  if (sentDuring?.hasAnswer === false) {
    sentDuring.hasAnswer = true
    changes.emit()
  }
  return response
}

/** `probe` asks a service for anything, through `serviceFetch`. */
export function watchReachability(probe: () => Promise<unknown>): Release {
  const timer = new Timer()
  const look = () => {
    if (!isOffline()) return
    void probe().catch(() => {})
    timer.start(PROBE_INTERVAL_MS, look)
  }
  const follow = () => {
    currentOutage()
    changes.emit()
    look()
  }
  follow()
  return releaseAll(listen(window, 'online', follow), listen(window, 'offline', follow), () => timer.clear())
}
