import { createAbortError } from '#packages/core/lifetime/abort.ts'

/**
 * One piece of work that several callers wait for. Each of them can abort for itself; the work is aborted when the last
 * one has left.
 */
export class SharedWork<Value> {
  readonly result: Promise<Value>
  readonly #controller = new AbortController()
  readonly #waiters = new Set<object>()
  #isSettled = false

  /** A `start` that throws makes the work fail like one that rejects. */
  constructor(start: (controller: AbortController) => Promise<Value>) {
    this.result = new Promise((resolve) => resolve(start(this.#controller)))
    const onSettled = () => void (this.#isSettled = true)
    this.result.then(onSettled, onSettled)
  }

  /** It fires when the last waiter leaves before the work has settled, or through `abort`. */
  get signal(): AbortSignal {
    return this.#controller.signal
  }

  abort(): void {
    if (!this.#isSettled) this.#controller.abort()
  }

  /** An abort of the caller's signal ends its wait with an "AbortError" of the given message. */
  wait(signal: AbortSignal | null | undefined, abortMessage: string): Promise<Value> {
    if (signal?.aborted) return Promise.reject(createAbortError(abortMessage))
    return new Promise((resolve, reject) => {
      const waiter = {}
      const leave = () => {
        this.#waiters.delete(waiter)
        signal?.removeEventListener('abort', onAbort)
      }
      const onAbort = () => {
        leave()
        if (this.#waiters.size === 0) this.abort()
        reject(createAbortError(abortMessage))
      }
      this.#waiters.add(waiter)
      signal?.addEventListener('abort', onAbort)
      this.result.finally(leave).then(resolve, reject)
    })
  }
}
