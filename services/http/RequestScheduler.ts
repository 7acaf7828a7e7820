import { delay } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export type RequestPriority = 'high' | 'normal' | 'low'

/** How long the queue is held after the first, second… 429 in a row, in milliseconds. The last step repeats. */
const THROTTLE_BACKOFF_STEPS = [500, 1000, 2000, 5000, 10_000]
const MAX_SPACING_MS = 5000
/** Background traffic leaves the first moments of the page to what the user is waiting for. */
const STARTUP_LOW_GRACE_MS = 1500
const MIN_GRACE_WAIT_MS = 50
/** Sign-in must stay usable while the rest of the page is held. */
const MAX_HIGH_PRIORITY_WAIT_MS = 2000
const SUCCESSES_FOR_FAST_RECOVERY = 3

/** The first row with a word that follows a slash in the path decides. */
const PRIORITY_WORDS: [RequestPriority, string[]][] = [
  ['high', ['login', 'register', 'refresh', 'send-code', 'reset-password', 'oauth', 'users/me', 'subscribe']],
  ['normal', ['kline', 'first-page', 'stocks', 'indicators', 'realtime', 'watchlist', 'users/sync']],
  ['low', ['analytics', 'notifications', 'tickets', 'help', 'export', 'profile-survey', 'alerts/events']],
  ['low', ['sim/trades', 'community', 'broadcasts', 'scripts/public', 'scripts/sync']],
]

interface Entry {
  priority: RequestPriority
  execute(): Promise<void>
}

/**
 * The page's queue of calls to the operations service. It keeps a burst of panels from flooding the service, lets
 * account calls overtake background traffic, and slows every caller down when one of them meets a rate limit.
 * High-priority tasks run beside the queue and do not count against its limit.
 */
export class RequestScheduler {
  private readonly queue: Entry[] = []
  private activeCount = 0
  private currentDelayMs: number
  private throttledUntil = 0
  private throttleStep = 0
  private consecutiveSuccesses = 0

  constructor(
    private readonly maxConcurrent = 6,
    private readonly baseDelayMs = 50,
    /** When the page began to load, in milliseconds. */
    private readonly bootEpoch = Date.now(),
  ) {
    this.currentDelayMs = baseDelayMs
  }

  get pending(): number {
    return this.queue.length
  }

  get active(): number {
    return this.activeCount
  }

  get inStartupGracePeriod(): boolean {
    return this.graceLeftMs() > 0
  }

  async enqueue<Result>(task: () => Promise<Result>, priority: RequestPriority = 'normal'): Promise<Result> {
    if (priority === 'high') {
      if (this.holdLeftMs() > 0) await delay(Math.min(this.holdLeftMs(), MAX_HIGH_PRIORITY_WAIT_MS))
      return task()
    }
    return new Promise((resolve, reject) => {
      const run = async () => task()
      const firstLow = priority === 'normal' ? this.queue.findIndex((entry) => entry.priority === 'low') : -1
      const place = firstLow < 0 ? this.queue.length : firstLow
      this.queue.splice(place, 0, { priority, execute: () => run().then(resolve, reject) })
      this.startNext()
    })
  }

  report429(retryAfterMs = 0): void {
    const stepMs = THROTTLE_BACKOFF_STEPS[Math.min(this.throttleStep, THROTTLE_BACKOFF_STEPS.length - 1)]!
    this.throttledUntil = Date.now() + Math.max(stepMs, retryAfterMs)
    this.updateSpacing()
    this.throttleStep++
  }

  reportSuccess(): void {
    if (this.throttleStep === 0) {
      this.consecutiveSuccesses = 0
      return
    }
    const steps = ++this.consecutiveSuccesses >= SUCCESSES_FOR_FAST_RECOVERY ? 2 : 1
    this.throttleStep = Math.max(0, this.throttleStep - steps)
    this.updateSpacing()
  }

  /** Starts one entry at most. Every enqueue and every completion makes one attempt, which is how the slots fill. */
  private startNext(): void {
    const [next] = this.queue
    if (!next || this.activeCount >= this.maxConcurrent) return
    if (this.holdLeftMs() > 0) return this.startNextIn(this.holdLeftMs())
    // Low entries stand last, so when the first is low, all are.
    if (next.priority === 'low' && this.inStartupGracePeriod) {
      return this.startNextIn(Math.max(this.graceLeftMs(), MIN_GRACE_WAIT_MS))
    }
    this.queue.shift()
    this.activeCount++
    void next.execute().then(() => {
      this.activeCount--
      if (this.queue.length > 0) this.startNextIn(this.currentDelayMs)
    })
  }

  private startNextIn(delayMs: number): void {
    setTimeout(() => this.startNext(), delayMs)
  }

  private updateSpacing(): void {
    this.currentDelayMs = Math.min(this.baseDelayMs * 2 ** this.throttleStep, MAX_SPACING_MS)
  }

  private holdLeftMs(): number {
    return this.throttledUntil - Date.now()
  }

  private graceLeftMs(): number {
    const ageMs = Date.now() - this.bootEpoch
    // A clock that is set back must not bring the grace back, for hours or for years.
    return ageMs < 0 ? 0 : STARTUP_LOW_GRACE_MS - ageMs
  }
}

export let requestScheduler = new RequestScheduler()

// A test page has been open for a while, or each would hold its background traffic back for more than a second.
onStartFresh(() => (requestScheduler = new RequestScheduler(undefined, undefined, -Infinity)))

export function resolveRequestPriority(path: string): RequestPriority {
  return PRIORITY_WORDS.find(([, words]) => words.some((word) => path.includes(`/${word}`)))?.[0] ?? 'normal'
}
