import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'

const MAX_RUNNING = 6
const MAX_STARTS = 100
const WINDOW_MS = 60_000
const WAKE_UP_MARGIN_MS = 10

/** Bounds reads of single instruments, of which a large ledger needs hundreds. They start in the order of the calls. */
class ReviewRequestQueue {
  private readonly waiting: (() => Promise<void>)[] = []
  private running = 0
  /** When the jobs of the last minute have started, oldest first. */
  private starts: number[] = []
  private readonly timer = new Timer()

  enqueue<Result>(job: () => Promise<Result>): Promise<Result> {
    return new Promise((resolve, reject) => {
      this.waiting.push(() => job().then(resolve, reject))
      this.pump()
    })
  }

  private pump(): void {
    this.starts = this.starts.filter((startMs) => Date.now() - startMs < WINDOW_MS)
    while (this.running < MAX_RUNNING && this.waiting.length > 0) {
      if (this.starts.length >= MAX_STARTS) {
        const delayMs = WINDOW_MS - (Date.now() - this.starts[0]!) + WAKE_UP_MARGIN_MS
        if (!this.timer.isPending) this.timer.start(delayMs, () => this.pump())
        return
      }
      this.starts.push(Date.now())
      this.running++
      void this.waiting.shift()!().finally(() => {
        this.running--
        this.pump()
      })
    }
  }
}

let queue = new ReviewRequestQueue()
onStartFresh(() => (queue = new ReviewRequestQueue()))

export function enqueueReviewRequest<Result>(job: () => Promise<Result>): Promise<Result> {
  return queue.enqueue(job)
}
