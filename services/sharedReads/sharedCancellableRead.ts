import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { SharedWork } from './SharedWork.ts'

const DEFAULT_ABORT_MESSAGE = 'The operation was aborted.'

export interface CancellableReadRequest<Value> {
  /** Names the account, the kind of data and its parameters, sorted by name. */
  key: string
  /** The work. It passes the controller's signal to its request. */
  start: (controller: AbortController) => Promise<Value>
  signal?: AbortSignal | null
  abortMessage?: string
  /** Repeats the caller's whole read, so that its key and its account are looked up anew. */
  restart?: () => Promise<Value>
}

export type SharedCancellableRead<Value> = (request: CancellableReadRequest<Value>) => Promise<Value>

/**
 * Makes a read that all callers of a key share while it runs. It keeps no values: a cache, if there is one, belongs to
 * the work.
 */
export function createSharedCancellableRead<Value>(): SharedCancellableRead<Value> {
  const running = new Map<string, SharedWork<Value>>()

  function begin({ key, start }: CancellableReadRequest<Value>): SharedWork<Value> {
    const work = new SharedWork(start)
    const forget = () => void running.delete(key)
    running.set(key, work)
    work.result.then(forget, forget)
    return work
  }

  return async function read(request): Promise<Value> {
    const { key, signal, abortMessage = DEFAULT_ABORT_MESSAGE, restart } = request
    if (signal?.aborted) throw createAbortError(abortMessage)
    const work = running.get(key)
    if (work?.signal.aborted) {
      // Its last reader has left, but it may still be writing to the cache that new work would read.
      await work.result.catch(() => undefined)
      return restart ? restart() : read(request)
    }
    return (work ?? begin(request)).wait(signal, abortMessage)
  }
}

/** Work calls this right before and right after its fetch, so that no screen shows another account's data. */
export function assertAccountUnchanged(presentAccountKey: () => string, expectedAccountKey: string): void {
  if (presentAccountKey() !== expectedAccountKey) throw createAbortError('The account changed.')
}
