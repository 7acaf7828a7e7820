// Waits that an `AbortSignal` ends. An abort always arrives as an error named "AbortError", which callers pass on
// unchanged and never report as a failure.

export function createAbortError(message = 'The operation was aborted.'): Error {
  return new DOMException(message, 'AbortError')
}

export function isAbortError(failure: unknown): boolean {
  return failure instanceof Error && failure.name === 'AbortError'
}

export function throwIfAborted(signal: AbortSignal | null | undefined): void {
  if (signal?.aborted) throw createAbortError()
}

/** Waits for work that others may share. An abort ends this caller's wait at once and leaves the work running. */
export function unlessAborted<Result>(work: Promise<Result>, signal: AbortSignal | null | undefined): Promise<Result> {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    const onAbort = () => reject(createAbortError())
    if (signal.aborted) onAbort()
    else signal.addEventListener('abort', onAbort, { once: true })
    void work.then(resolve, reject).finally(() => signal.removeEventListener('abort', onAbort))
  })
}

/** Resolves after the delay, or rejects as soon as the signal aborts. */
export function delay(delayMs: number, signal?: AbortSignal | null): Promise<void> {
  let timer: ReturnType<typeof setTimeout>
  const elapsed = new Promise<void>((resolve) => (timer = setTimeout(resolve, delayMs)))
  return unlessAborted(elapsed, signal).finally(() => clearTimeout(timer))
}
