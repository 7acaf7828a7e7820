/*
 * Stands in for a worker in tests: requests are stored on arrival and handled one at a time, in
 * order, when `answer` is called. Replies and crashes come back as events on the object itself.
 */
import { IndicatorCache } from '#chart/indicators/engine/IndicatorCache.ts'
import { IndicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { IndicatorWorker } from './IndicatorWorker.ts'
import type { PackedIndicatorRequest } from './workerMessages.ts'

/** The real worker's logic behind a channel that copies and transfers as a real one does, but answers when told to. */
export class FakeWorker extends EventTarget {
  readonly engine = new IndicatorEngine(new IndicatorCache())
  readonly requests: PackedIndicatorRequest[] = []
  isTerminated = false

  private answered = 0
  private readonly logic = new IndicatorWorker((reply, transfer) => {
    // Cloning with `transfer` detaches the sent buffers, so logic that transferred its cached
    // series would fail here too.
    this.dispatchEvent(new MessageEvent('message', { data: structuredClone(reply, { transfer }) }))
  }, this.engine)

  get isAsked(): boolean {
    return !this.isTerminated && this.answered < this.requests.length
  }

  postMessage(request: PackedIndicatorRequest): void {
    // Cloned at once, so later changes by the sender do not reach a waiting request.
    this.requests.push(structuredClone(request))
  }

  terminate(): void {
    this.isTerminated = true
  }

  answer(): void {
    // The counter rises before the reply is dispatched, so a listener that reads `isAsked` sees
    // the right state.
    this.logic.receive(this.requests[this.answered++])
  }

  crash(): void {
    this.dispatchEvent(Object.assign(new Event('error'), { message: 'out of memory' }))
  }
}
