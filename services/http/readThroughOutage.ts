import { HttpError } from '#packages/core/http/HttpError.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { expectReturn, onServiceReturn } from './reachability.ts'

/** No answer, one that came too late, and what a gateway says for a service that is away. */
const UNANSWERED_STATUSES = [0, 408, 502, 503, 504]

/**
 * A service may be well and still lack what a read needs, such as a language model, or be busy with all that is asked of
 * it after its return. The pause doubles with each further try.
 */
const PAUSE_MS = { first: 20_000, longest: 10 * 60_000 }

/**
 * Reads, and reads again when the service is back if it had given no answer. `fail` hears of every try that failed, so
 * the screen can say so meanwhile. A refusal is not repeated. Nothing is told after the release, which aborts the signal.
 */
export function readThroughOutage<Value>(
  read: (signal: AbortSignal) => Promise<Value>,
  take: (value: Value) => void,
  fail: (failure: unknown) => void = () => {},
): Release {
  const reading = new AbortController()
  const { signal } = reading
  const retry = new ReturnRetry(ask)
  function ask(): void {
    read(signal).then(
      (value) => signal.aborted || take(value),
      (failure: unknown) => {
        if (signal.aborted) return
        retry.after(failure)
        fail(failure)
      },
    )
  }
  ask()
  return releaseAll(retry, () => reading.abort())
}

/** Calls `readAgain` when the service is back and the page is visible. For readers that keep their own state. */
export class ReturnRetry extends Slot {
  /** How often it has read again since the last outage. */
  private repeats = 0

  constructor(private readonly readAgain: () => void) {
    super()
  }

  /** Tells how a try has failed. */
  after(failure: unknown): void {
    if (isUnanswered(failure)) this.wait()
  }

  wait(): void {
    expectReturn()
    const repeat = (repeats: number) => {
      this.repeats = repeats
      this.set(whenShown(() => this.readAgain()))
    }
    const pause = new Timer()
    if (this.repeats > 0) {
      pause.start(Math.min(PAUSE_MS.first * 2 ** (this.repeats - 1), PAUSE_MS.longest), () => repeat(this.repeats + 1))
    }
    const release = onServiceReturn(({ wasAway }) => {
      if (wasAway || this.repeats === 0) repeat(1)
    })
    this.set(releaseAll(release, () => pause.clear()))
  }

  /** Forgets the earlier tries: the next failure is that of another question, or of the user's own wish. */
  reset(): void {
    this.clear()
    this.repeats = 0
  }
}

/** Whether a read has failed because a service was away, and not because it refused. */
export function isUnanswered(failure: unknown): boolean {
  if (failure instanceof HttpError) return failure.isNetworkError || UNANSWERED_STATUSES.includes(failure.status)
  // This is all that `fetch` tells of a request that got no answer.
  return (
    failure instanceof TypeError ||
    (failure instanceof Error && failure.cause !== undefined && isUnanswered(failure.cause))
  )
}

function whenShown(run: () => void): Release {
  if (!pageVisibility.isPageHidden()) {
    run()
    return () => {}
  }
  const release = pageVisibility.onChange(() => {
    if (pageVisibility.isPageHidden()) return
    release()
    run()
  })
  return release
}
