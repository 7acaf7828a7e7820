/*
 * Runs the real request handling of the analysis workers inside a test, which decides when each
 * request is answered. The pool posts to a fake worker, which queues copies. `answer` hands the
 * next one to the logic, whose replies come back as message events.
 */
import { onTestFinished } from 'vitest'
import { AdvancedIndicatorWorker } from './AdvancedIndicatorWorker.ts'
import { AdvancedIndicatorWorkerPool } from './AdvancedIndicatorWorkerPool.ts'
import type { AdvancedIndicatorRequest } from './messages.ts'

/** The real worker's logic behind a channel that copies as a real one does, but answers when told to. */
class FakeWorker extends EventTarget {
  readonly requests: AdvancedIndicatorRequest[] = []
  isTerminated = false

  private answered = 0
  private readonly logic = new AdvancedIndicatorWorker((reply) => {
    this.dispatchEvent(new MessageEvent('message', { data: structuredClone(reply) }))
  })

  get isAsked(): boolean {
    return !this.isTerminated && this.answered < this.requests.length
  }

  postMessage(request: AdvancedIndicatorRequest): void {
    this.requests.push(structuredClone(request))
  }

  terminate(): void {
    this.isTerminated = true
  }

  answer(): void {
    // The count rises before the request is handled, so `isAsked` is already up to date when a
    // reply's listeners run.
    this.logic.handleAdvancedRequest(this.requests[this.answered++])
  }

  crash(): void {
    this.dispatchEvent(Object.assign(new Event('error'), { message: 'out of memory' }))
  }
}

export function openFakePool() {
  const workers: FakeWorker[] = []
  const pool = new AdvancedIndicatorWorkerPool(() => workers[workers.push(new FakeWorker()) - 1]!)
  onTestFinished(() => pool.destroy())
  return {
    pool,
    workers,
    requests: () => workers.flatMap(({ requests }) => requests),
    answerAll: () => {
      // Looks again after each answer, so requests posted in response to a reply are answered too.
      while (workers.some(({ isAsked }) => isAsked)) workers.find(({ isAsked }) => isAsked)!.answer()
    },
    crashAll: () => {
      while (pool.isAvailable()) workers.find(({ isTerminated }) => !isTerminated)!.crash()
    },
  }
}
