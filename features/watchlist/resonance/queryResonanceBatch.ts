// Asks the data service how the user's indicators vote on the daily bars of many instruments.
import type { InstrumentIdentity } from '#market-data/instruments/instrumentLookup.ts'
import { resolveInstrumentIdsBatch } from '#market-data/instruments/resolveInstrumentIdsBatch.ts'
import {
  resonanceStateOf,
  type MountedResonanceIndicator,
  type ResonanceState,
} from '#packages/core/analysis/resonance.ts'
import { DEFAULT_RESONANCE_THRESHOLD } from '#packages/core/analysis/resonanceThreshold.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { inChunks } from '#packages/core/records/inChunks.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { MAX_RESONANCE_ITEMS, type ResonanceRequest } from '#packages/core/wire/analyses.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { requestMarketData } from '#services/data/requestMarketData.ts'

/**
 * The default for both the request and the reading of its answer, which must name the same
 * timeframe for the votes to be found.
 */
export const RESONANCE_TIMEFRAME = '1d'
/**
 * These mean that the service has no such route, which ends the queries. Other failures are taken
 * as passing, and the next query tries again.
 */
const NOT_OFFERED_STATUSES = [404, 501]

export interface ResonanceTag {
  state: ResonanceState
  longVotes: number
  shortVotes: number
  neutralVotes: number
}

type ResonanceItemError =
  | 'service_disabled'
  | 'missing_identity'
  | 'query_failed'
  | 'insufficient_history'
  | 'unsupported'
  | 'network_error'
/**
 * `key` goes out as `symbol`, and results and errors are filed under it.
 */
type QueryItem = InstrumentIdentity & { key: string }
type Reading = ResonanceTag | { error: ResonanceItemError }

interface QueryOptions {
  signal?: AbortSignal
  mountedIndicators?: readonly MountedResonanceIndicator[]
  threshold?: number
  /** The bars that vote. */
  timeframe?: string
}

const log = createLogger('WatchlistResonance')
/**
 * Shared by all queries of the page. Once set, they mark their items `service_disabled` without a
 * request, until a fresh start clears it.
 */
let isServiceOff = false

onStartFresh(() => (isServiceOff = false))

/** Rejects when it is aborted, and when requests failed and no item has a tag. */
export async function queryResonanceBatch(items: readonly QueryItem[], options: QueryOptions = {}) {
  // An item is filed in one of the two, so `partial` needs only to look for errors.
  const results: Record<string, ResonanceTag> = {}
  const errors: Record<string, ResonanceItemError> = {}
  const note = (key: string, reading: Reading) =>
    'error' in reading ? (errors[key] = reading.error) : (results[key] = reading)
  let lastFailure: { failure: unknown } | undefined
  throwIfAborted(options.signal)

  if (isServiceOff) for (const { key } of items) errors[key] = 'service_disabled'
  // Batches run one after another, and a failed request for votes leaves the tags of the other
  // batches standing.
  for (const batch of isServiceOff ? [] : inChunks(items, MAX_RESONANCE_ITEMS)) {
    const resolutions = await resolveInstrumentIdsBatch(batch, options.signal)
    throwIfAborted(options.signal)
    // Resolutions are matched to items by position, so they must come back in the order of the
    // batch. Items without an instrument id are noted as errors and not sent.
    const sent = batch.flatMap(({ key }, index) => {
      const resolution = resolutions[index]!
      if (resolution.status === 'resolved') return { symbol: key, instrumentId: resolution.instrumentId }
      errors[key] = 'missing_identity'
      return []
    })
    if (sent.length === 0) continue
    try {
      const answers = await requestVotes(sent, options)
      for (const { symbol } of sent) note(symbol, readResonanceResult(answers[symbol], options))
    } catch (failure) {
      // An abort makes the request fail as well. It is thrown on here, or it would be filed as a
      // `network_error`.
      throwIfAborted(options.signal)
      const isNotOffered = failure instanceof HttpError && NOT_OFFERED_STATUSES.includes(failure.status)
      if (isNotOffered)
        log.info('The service offers no resonance. Watchlist tags stay blank for the life of this page.')
      else lastFailure = { failure }
      isServiceOff ||= isNotOffered
      for (const { symbol } of sent) errors[symbol] = isNotOffered ? 'service_disabled' : 'network_error'
    }
  }
  // If one batch fails and another yields a single tag, the call resolves with `partial` set. A
  // service that does not offer the votes leaves `lastFailure` empty, so that case resolves too,
  // with errors only.
  if (lastFailure && Object.keys(results).length === 0) throw lastFailure.failure
  return { results, errors, partial: Object.keys(errors).length > 0 }
}

export function readResonanceResult(
  serviceResult: unknown,
  { threshold = DEFAULT_RESONANCE_THRESHOLD, timeframe = RESONANCE_TIMEFRAME }: QueryOptions = {},
): Reading {
  const { timeframes, counts, verdict } = fieldsOf(serviceResult)
  const entries = Object.values(fieldsOf(timeframes)).map(fieldsOf)
  if (entries.length === 0) return { error: 'query_failed' }
  // No timeframe is usable. One entry with too little history decides the error; `unsupported`
  // needs all entries to say so, and any other mixture is `query_failed`.
  if (entries.every((entry) => entry['error'] || entry['unsupported'])) {
    if (entries.some((entry) => entry['error'] === 'insufficient_history')) return { error: 'insufficient_history' }
    return { error: entries.every((entry) => entry['unsupported']) ? 'unsupported' : 'query_failed' }
  }
  const { indicatorCounts, error, unsupported } = fieldsOf(fieldsOf(timeframes)[timeframe])
  // Without usable counts for the wanted timeframe, the service's overall counts and its verdict
  // stand in, and `threshold` plays no part.
  if (!indicatorCounts || error || unsupported)
    return { ...readVotes(counts), state: stateOfVerdict(trimmedText(verdict)) }
  // Here the state is worked out locally from the caller's threshold, and neutral votes count
  // towards the total.
  const votes = readVotes(indicatorCounts)
  return { ...votes, state: resonanceStateOf(votes.longVotes, votes.shortVotes, totalVotesOf(votes), threshold) }
}

/** The most long votes, net of the short ones, come first. Items without a tag are left out. */
export async function fetchRank(
  items: readonly QueryItem[],
  { limit = items.length, ...options }: QueryOptions & { limit?: number } = {},
) {
  const { results } = await queryResonanceBatch(items, options)
  // Equal nets are settled by the larger total: 6 long and 2 short (net 4 of 8) come before 4 long
  // alone (net 4 of 4). A limit of 0 still returns the first item.
  const ranked = Object.entries(results)
    .map(([symbol, tag]) => ({
      ...tag,
      symbol,
      netVotes: tag.longVotes - tag.shortVotes,
      totalVotes: totalVotesOf(tag),
    }))
    .sort((a, b) => b.netVotes - a.netVotes || b.totalVotes - a.totalVotes)
    .slice(0, Math.max(1, limit))
  // `requested` counts the items passed in, and `returned` those left after untagged items and the
  // limit are taken off.
  return {
    items: ranked,
    meta: {
      mode: 'review-opportunity-resonance-rank',
      timeframe: options.timeframe ?? RESONANCE_TIMEFRAME,
      requested: items.length,
      returned: ranked.length,
      generatedAt: Date.now(),
    },
  }
}

export function totalVotesOf({ longVotes, shortVotes, neutralVotes }: Omit<ResonanceTag, 'state'>): number {
  return longVotes + shortVotes + neutralVotes
}

async function requestVotes(
  items: ResonanceRequest['items'],
  { signal, mountedIndicators, threshold, timeframe = RESONANCE_TIMEFRAME }: QueryOptions,
) {
  // Disabled indicators are dropped. When the caller names no indicators or threshold, the fields
  // are undefined and `JSON.stringify` omits them, whereas an empty list is sent as such.
  const request: ResonanceRequest = {
    items,
    timeframes: [timeframe],
    mountedIndicators: mountedIndicators
      ?.filter(({ enabled }) => enabled)
      .map(({ type, enabled, ruleOverrides }) => ({ type, enabled, ruleOverrides })),
    threshold,
  }
  const init = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(request) }
  return fieldsOf(fieldsOf(await requestMarketData(DATA_ROUTES.resonance, init, { signal }))['results'])
}

function readVotes(counts: unknown): Omit<ResonanceTag, 'state'> {
  const { bullish, bearish, neutral } = fieldsOf(counts)
  // A count that is missing or not a number becomes 0, so the sums never turn into NaN. Numeric
  // text such as "3" is accepted.
  return { longVotes: Number(bullish) || 0, shortVotes: Number(bearish) || 0, neutralVotes: Number(neutral) || 0 }
}

function stateOfVerdict(verdict: string): ResonanceState {
  // Only the beginning is compared, so a verdict may carry a suffix. Any other text, including
  // none, counts as mixed.
  if (verdict.startsWith('bullish')) return 'bull'
  return verdict.startsWith('bearish') ? 'bear' : 'mixed'
}
