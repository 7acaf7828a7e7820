import { listen } from './listen.ts'

/** Resolves after the delay, or rejects with the signal's reason as soon as it fires. */
export function wait(delayMs: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted()
    const timer = setTimeout(() => {
      release?.()
      resolve()
    }, delayMs)
    const abort = () => {
      clearTimeout(timer)
      reject(signal?.reason)
    }
    const release = signal && listen(signal, 'abort', abort, { once: true })
  })
}
