// Whether the page is cut off from its services, and when a service is back that was away.
//
// The browser's own flag tells only whether the machine has a network, and the services may run on that machine. So the
// answer to a request that was sent after the flag had fallen outweighs it. And while the flag is up, a service may still
// be away. From its first missing answer on, it is asked for something small until it answers.
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'

const PROBE_INTERVAL_MS = 10_000
/** Whatever stands before a service answers with these while the service is away. */
const AWAY_STATUSES = [502, 503, 504]

const SERVICES = ['data', 'operations'] as const
type ServiceName = (typeof SERVICES)[number]

/** Asks for something small that needs no account. */
type Probe = (signal: AbortSignal) => Promise<Response>

interface ServiceReturn {
  /** False if the service has answered the first probe. It may have been well all the time, and have refused one route. */
  wasAway: boolean
}

const log = createLogger('Reachability')
const changes = new Listeners<[]>('reachability', log)
const returns = new Listeners<[ServiceReturn]>('service return', log)

/** From the fall of the browser's flag to its rise. */
interface Outage {
  hasAnswer: boolean
}
let outage: Outage | undefined

/** The services that owe an answer. */
const absences = new Map<ServiceName, { hasProbeFailed: boolean; next: Timer }>()
let probes: Record<ServiceName, Probe> | undefined
/** `afterOutage` leaves out the returns of a service that had answered the first probe. */
const returnCounts = { all: 0, afterOutage: 0 }

onStartFresh(() => {
  outage = undefined
  stopProbing()
  absences.clear()
})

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

/** Readers use `readThroughOutage` instead, which repeats what has failed. */
export function onServiceReturn(listener: (event: ServiceReturn) => void): Release {
  return returns.add(listener)
}

/** What a cache keeps beside a failure that it remembers, so that it can forget it as soon as a service is back. */
export interface AwaitedReturn {
  hasCome: () => boolean
  isOfOutage: boolean
}

/**
 * Is called when a read begins. `before` belongs to its last try, if that has failed. A service may be well and still lack
 * what a read needs, and each failure then looks like an absence that ends at the first probe. So a read that has failed
 * again after a return waits for the end of a real outage.
 */
export function awaitReturn(before?: AwaitedReturn): AwaitedReturn {
  const isOfOutage = before !== undefined && (before.isOfOutage || before.hasCome())
  const which = isOfOutage ? 'afterOutage' : 'all'
  const count = returnCounts[which]
  // The counts rise before anybody hears of a return.
  return { hasCome: () => returnCounts[which] > count, isOfOutage }
}

/** How the page calls its services. Every answer counts, a refusal too. */
export const dataFetch = fetchFrom('data')
export const operationsFetch = fetchFrom('operations')

function fetchFrom(service: ServiceName): typeof fetch {
  return async (input, init) => {
    const sentDuring = currentOutage()
    try {
      const response = await fetch(input, init)
      if (AWAY_STATUSES.includes(response.status)) noteAbsence(service)
      if (sentDuring?.hasAnswer === false) {
        sentDuring.hasAnswer = true
        changes.emit()
      }
      return response
    } catch (failure) {
      if (!isAbortError(failure)) noteAbsence(service)
      throw failure
    }
  }
}

/** For whoever lacks an answer and can't tell whose. Some failures don't show here, such as a file that breaks off. */
export function expectReturn(): void {
  if (absences.size === 0) SERVICES.forEach(noteAbsence)
}

function noteAbsence(service: ServiceName): void {
  if (absences.has(service)) return
  absences.set(service, { hasProbeFailed: false, next: new Timer() })
  probeLater(service)
}

function probeLater(service: ServiceName): void {
  if (probes) absences.get(service)?.next.start(PROBE_INTERVAL_MS, () => void probe(service))
}

async function probe(service: ServiceName): Promise<void> {
  const absence = absences.get(service)
  if (!probes || !absence) return
  probeLater(service)
  const isBack = await isAnswered(probes[service])
  if (absences.get(service) !== absence) return
  if (!isBack) {
    absence.hasProbeFailed = true
    return
  }
  absence.next.clear()
  absences.delete(service)
  returnCounts.all++
  if (absence.hasProbeFailed) returnCounts.afterOutage++
  returns.emit({ wasAway: absence.hasProbeFailed })
}

async function isAnswered(ask: Probe): Promise<boolean> {
  try {
    const { status } = await ask(AbortSignal.timeout(PROBE_INTERVAL_MS))
    return !AWAY_STATUSES.includes(status)
  } catch {
    return false
  }
}

function stopProbing(): void {
  probes = undefined
  for (const { next } of absences.values()) next.clear()
}

/** The probes call their services through the functions above. */
export function watchReachability(probesOfServices: Record<ServiceName, Probe>): Release {
  probes = probesOfServices
  const follow = () => {
    currentOutage()
    changes.emit()
    // While the flag is down, screens ask for nothing, so nobody else would notice that the services answer.
    if (isOffline()) SERVICES.forEach(noteAbsence)
    for (const service of absences.keys()) void probe(service)
  }
  follow()
  return releaseAll(listen(window, 'online', follow), listen(window, 'offline', follow), stopProbing)
}
