import { markReferenceStale, queryReferenceDataset } from '#market-data/reference/referenceClient.ts'
import { referenceSnapshotCache } from '#market-data/reference/referenceSnapshotCache.ts'
import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { assertAccountUnchanged, createSharedCancellableRead } from '#services/sharedReads/sharedCancellableRead.ts'

const PREFIX = 'infoway_'
const COOLDOWN_MS = 30_000
const LIFETIME_MS = 5 * MINUTE_MS
/** Calendars hardly ever change. */
const LONG_LIVED = ['infoway_market_hours', 'infoway_trading_days', 'infoway_trading_schedule']

export type InfowayParameters = Readonly<Record<string, string | number | undefined>>

interface InfowayReadOptions {
  signal?: AbortSignal | undefined
  /** Skips a fresh copy, but no cooldown. */
  forceRefresh?: boolean
}

const read = createSharedCancellableRead<ReferenceRow[]>()
const accountKey = () => currentUserId() ?? 'unresolved'

/**
 * Reads a dataset of the research source. Screens that ask for the same share one read, and copies are kept for each
 * account. While the service fails, an expired copy answers and is marked stale.
 */
export async function fetchInfowayReference(
  type: string,
  params: InfowayParameters = {},
  { signal, forceRefresh = false }: InfowayReadOptions = {},
): Promise<ReferenceRow[]> {
  if (signal?.aborted) throw createAbortError('The operation was aborted.')
  if (!type.startsWith(PREFIX)) throw new Error('Expected an Infoway reference type')
  const account = accountKey()
  const key = `infoway-reference:${account}:${type}:${parameterText(params)}`
  return read({
    key,
    signal: signal ?? null,
    restart: () => fetchInfowayReference(type, params, { signal, forceRefresh }),
    start: ({ signal: sharedSignal }) =>
      referenceSnapshotCache.getOrFetch(
        key,
        () => {
          assertAccountUnchanged(accountKey, account)
          return queryReferenceDataset(type, params, { signal: sharedSignal })
        },
        {
          ttlMs: LONG_LIVED.includes(type) ? DAY_MS : LIFETIME_MS,
          cooldownMs: COOLDOWN_MS,
          referenceRateLimitKey: account,
          forceRefresh,
          signal: sharedSignal,
          onStaleFallback: markReferenceStale,
        },
      ),
  })
}

/** The same for parameters in any order. Empty ones say nothing. */
function parameterText(params: InfowayParameters): string {
  const pairs = Object.entries(params).filter(([, value]) => value !== undefined && value !== '')
  return JSON.stringify(pairs.sort(([first], [second]) => first.localeCompare(second)))
}
