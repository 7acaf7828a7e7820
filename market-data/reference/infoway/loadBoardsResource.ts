/*
 * Runs a caller's loader behind a shared read and a snapshot cache, both under one key made of the
 * account and the resource. The account is fixed at the start and checked around the load, so one
 * user's data can't be stored for another.
 */
import { referenceSnapshotCache } from '#market-data/reference/referenceSnapshotCache.ts'
import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { currentUserId, isSignedIn } from '#services/auth/credentials.ts'
import { assertAccountUnchanged, createSharedCancellableRead } from '#services/sharedReads/sharedCancellableRead.ts'
import { markBoardsStale } from './marketBoards.ts'

const COOLDOWN_MS = 30_000

const read = createSharedCancellableRead<object>()
const accountKey = () => currentUserId() ?? 'unresolved'

/**
 * Reads something of the boards for the signed-in user. Screens share one read and its copy, which answers as a stale
 * one while the service fails.
 */
export async function loadBoardsResource<Result extends object>(
  resourceKey: string,
  load: (signal: AbortSignal) => Promise<Result>,
  { signal, lifetimeMs }: { signal: AbortSignal; lifetimeMs: number },
): Promise<Result> {
  if (!isSignedIn() || signal.aborted) throw createAbortError('No active market reader.')
  const account = accountKey()
  // Callers with the same key get the same result, so `resourceKey` has to name everything that
  // changes the answer, such as market, page and language.
  const key = `market-boards:${account}:${resourceKey}`
  const result = await read({
    key,
    signal,
    abortMessage: 'The market view closed.',
    start: ({ signal: sharedSignal }) =>
      referenceSnapshotCache.getOrFetch<object>(
        key,
        async () => {
          assertAccountUnchanged(accountKey, account)
          const loaded = await load(sharedSignal)
          // Checked again because the user may have changed while the load was under way; throwing
          // here keeps the result from being returned to the cache.
          assertAccountUnchanged(accountKey, account)
          return loaded
        },
        {
          ttlMs: lifetimeMs,
          cooldownMs: COOLDOWN_MS,
          referenceRateLimitKey: account,
          signal: sharedSignal,
          onStaleFallback: markBoardsStale,
        },
      ),
  })
  // The shared read knows no more than `object`. The cast holds as long as one `resourceKey` is
  // always used with one type of result.
  return result as Result
}
