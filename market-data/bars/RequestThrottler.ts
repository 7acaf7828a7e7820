import { t } from '#app/i18n/i18n.ts'
import { createAbortError, throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'

const MAX_QUEUE_SIZE = 500
const PRIORITY_SCORES = { urgent: 3, high: 2, normal: 1, low: 0 }

export type RequestPriority = keyof typeof PRIORITY_SCORES

interface QueueItem {
  priority: number
  start: () => void
}

/**
 * The queue through which every network read of bars goes. It runs a fixed number of tasks at once, the most important
 * first, with a pause after each. Urgent tasks pass the queue while fewer than twice that number run.
 */
export class RequestThrottler {
  private readonly queue: QueueItem[] = []
  private activeCount = 0

  constructor(
    private readonly maxConcurrent = 3,
    private readonly delayMs = 100,
  ) {}

  get pending(): number {
    return this.queue.length
  }

  get active(): number {
    return this.activeCount
  }

  /** An abort removes a waiting task. A task that has started must stop its work by itself. */
  async enqueue<Result>(
    task: () => Promise<Result>,
    { priority = 'normal', signal }: { priority?: RequestPriority | undefined; signal?: AbortSignal | undefined } = {},
  ): Promise<Result> {
    throwIfAborted(signal)
    if (priority === 'urgent' && this.activeCount < 2 * this.maxConcurrent) {
      return unlessAborted(this.run(task, 0), signal)
    }
    if (this.queue.length >= MAX_QUEUE_SIZE) throw new Error(t('dataUi.pipeline.queueFull'))

    return new Promise((resolve, reject) => {
      const item: QueueItem = {
        priority: PRIORITY_SCORES[priority] ?? PRIORITY_SCORES.normal,
        start: () => {
          signal?.removeEventListener('abort', leave)
          resolve(this.run(task, this.delayMs))
        },
      }
      const leave = () => {
        this.queue.splice(this.queue.indexOf(item), 1)
        reject(createAbortError())
      }
      signal?.addEventListener('abort', leave, { once: true })
      this.queue.splice(this.queue.findLastIndex((other) => other.priority >= item.priority) + 1, 0, item)
      this.processQueue()
    })
  }

  private async run<Result>(task: () => Promise<Result>, pauseMs: number): Promise<Result> {
    this.activeCount++
    try {
      return await task()
    } finally {
      this.activeCount--
      if (pauseMs > 0 && this.queue.length > 0) setTimeout(() => this.processQueue(), pauseMs)
      else this.processQueue()
    }
  }

  private processQueue(): void {
    while (this.activeCount < this.maxConcurrent && this.queue.length > 0) this.queue.shift()!.start()
  }
}
