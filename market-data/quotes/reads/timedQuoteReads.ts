// What the reads of long lists have in common: a time limit on each request, and a few requests at a time.
import { isAbortError, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { fetchWatchlistQuotesWithFallback, type AggregatedQuotesResult } from './fetchSecurityQuotes.ts'
import type { Security } from './Security.ts'

const TIMEOUT_MESSAGE = 'timeout'

/** Aborts the read when its time is over, and fails with "timeout". Null sets no limit. */
export async function withTimeout<Result>(
  timeoutMs: number | null,
  read: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController()
  const timer = timeoutMs === null ? undefined : setTimeout(() => controller.abort(), timeoutMs)
  try {
    return await unlessAborted(read(controller.signal), controller.signal)
  } catch (error) {
    throw controller.signal.aborted ? new Error(TIMEOUT_MESSAGE) : error
  } finally {
    clearTimeout(timer)
  }
}

export function isTimeoutOrAbort(failure: unknown): boolean {
  return isAbortError(failure) || (failure instanceof Error && failure.message === TIMEOUT_MESSAGE)
}

/** Reads a part of a list, with the fallback. A fallback without a single quote fails, so that the caller backs off. */
export async function readQuoteChunk(
  securities: readonly Security[],
  timeoutMs: number | null,
): Promise<AggregatedQuotesResult> {
  const result = await withTimeout(timeoutMs, (signal) => fetchWatchlistQuotesWithFallback(securities, signal))
  if (result.meta.readFailure && result.meta.returned === 0) throw result.meta.readFailure
  return result
}

/** Each of the workers takes the next item as soon as it is free. `handle` must catch its own failures. */
export async function forEachInPool<Item>(
  items: readonly Item[],
  poolSize: number,
  handle: (item: Item, index: number) => Promise<void>,
): Promise<void> {
  const unclaimed = items.entries()
  const work = async () => {
    for (const [index, item] of unclaimed) await handle(item, index)
  }
  await Promise.all(Array.from({ length: Math.min(Math.max(1, poolSize), items.length) }, work))
}
