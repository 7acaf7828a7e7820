// Counts the uses of features on the device and sends the sums in the background, so that a use costs no request.
import { deviceStore } from '#app/platform/browserStores.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { ANALYTICS_EVENTS, postAnalyticsEvent } from './trackEvent.ts'

const BUFFER_KEY = 'ks_feature_usage'
const ANONYMOUS_OWNER = 'anonymous'
const FLUSH_INTERVAL_MS = 60_000
/** Each step doubles the interval. */
const MAX_BACKOFF_STEP = 4
/** Counts of users who never come back are never sent, so the oldest entries give way. */
const MAX_ENTRIES = 200
/** The service will never take this event, however often it is sent. */
const PERMANENT_STATUSES = [400, 404, 413, 422]

interface UsageEntry {
  /** A count is sent only while its user is signed in. */
  owner: string
  /** The day of the uses, in UTC. */
  bucket: string
  feature: string
  count: number
}

type FlushReason = 'timer' | 'hidden' | 'pagehide'

let isRunning = false
let backoffStep = 0
let timer: ReturnType<typeof setTimeout> | undefined

onStartFresh(stopFlushing)

export function countFeatureUse(feature: string): void {
  addToBuffer([{ owner: currentOwner(), bucket: new Date().toISOString().slice(0, 10), feature, count: 1 }])
}

/** Flushes on a timer, and whenever the page is hidden or left. */
export function startFeatureUsageFlusher(): Release {
  isRunning = true
  scheduleFlush()
  return releaseAll(
    stopFlushing,
    listen(window, 'pagehide', () => void flushFeatureUsage('pagehide')),
    listen(document, 'visibilitychange', () => document.hidden && void flushFeatureUsage('hidden')),
  )
}

export async function flushFeatureUsage(reason: FlushReason = 'timer'): Promise<void> {
  clearTimeout(timer)
  if (globalThis.navigator?.onLine === false) {
    if (reason === 'timer') backOff()
  } else {
    const entries = takeOwnEntries()
    const outcomes = await Promise.all(entries.map((entry) => postFeatureUsage(entry, reason)))
    const failed = entries.filter((_, index) => outcomes[index] === 'retry')
    if (failed.length > 0) {
      addToBuffer(failed)
      backOff()
    } else if (entries.length > 0) {
      backoffStep = 0
    }
  }
  scheduleFlush()
}

async function postFeatureUsage({ feature, count }: UsageEntry, reason: FlushReason): Promise<'ok' | 'drop' | 'retry'> {
  // A page that is going away cannot wait in the queue, and its request must outlive it.
  const isLeaving = reason !== 'timer'
  try {
    await postAnalyticsEvent(
      { event: ANALYTICS_EVENTS.FEATURE_USE, category: 'feature', metadata: { feature, count } },
      { skipThrottle: isLeaving, keepalive: isLeaving },
    )
    return 'ok'
  } catch (failure) {
    return failure instanceof HttpError && PERMANENT_STATUSES.includes(failure.status) ? 'drop' : 'retry'
  }
}

/** Entries leave the buffer before they are sent, so that neither a second flush nor another tab sends them again. */
function takeOwnEntries(): UsageEntry[] {
  const entries = readBuffer()
  const own = entries.filter((entry) => entry.owner === currentOwner())
  return own.length > 0 && writeBuffer(entries.filter((entry) => !own.includes(entry))) ? own : []
}

function addToBuffer(added: UsageEntry[]): void {
  const entries = readBuffer()
  for (const entry of added) {
    const same = entries.find(
      ({ owner, bucket, feature }) => owner === entry.owner && bucket === entry.bucket && feature === entry.feature,
    )
    if (same) same.count += entry.count
    else entries.push(entry)
  }
  writeBuffer(entries.slice(-MAX_ENTRIES))
}

function readBuffer(): UsageEntry[] {
  const stored = deviceStore.getRecord(BUFFER_KEY)
  return Array.isArray(stored) ? stored.filter(isUsageEntry) : []
}

function writeBuffer(entries: UsageEntry[]): boolean {
  return entries.length > 0 ? deviceStore.set(BUFFER_KEY, JSON.stringify(entries)) : deviceStore.remove(BUFFER_KEY)
}

function isUsageEntry(entry: unknown): entry is UsageEntry {
  return isRecord(entry) && typeof entry['feature'] === 'string' && typeof entry['count'] === 'number'
}

function currentOwner(): string {
  return currentUserId() ?? ANONYMOUS_OWNER
}

function backOff(): void {
  backoffStep = Math.min(backoffStep + 1, MAX_BACKOFF_STEP)
}

function scheduleFlush(): void {
  clearTimeout(timer)
  if (isRunning) timer = setTimeout(() => void flushFeatureUsage(), FLUSH_INTERVAL_MS * 2 ** backoffStep)
}

function stopFlushing(): void {
  isRunning = false
  backoffStep = 0
  clearTimeout(timer)
}
