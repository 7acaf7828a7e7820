/*
 * Asserts that a bars response is consistent in itself and fits the query that was sent. It goes
 * from the head and the description of the series to the bars, then to the cursor and the
 * backfill. The first broken rule throws with its name and the query, and a sound body is returned
 * unchanged, so a call can be wrapped around a read.
 */
import { ok } from 'node:assert'
import {
  AUTHORITY_STATES,
  BACKFILL_SCOPES,
  BACKFILL_STATES,
  BAR_STATES,
  HISTORY_STATES,
  MARKET_STATES,
  QUALITIES,
  READINESS_VALUES,
  TAIL_STATES,
  type BarsResponseV3,
  type BarV3,
} from '#packages/core/wire/bars.ts'

/**
 * Rejects null, strings and fractions, as well as integers too large to be exact.
 */
const isWhole = (value: unknown, min = 0) => Number.isSafeInteger(value) && Number(value) >= min

/** What a client demands of a page before it uses a single bar. */
export function checkBarsResponse(body: BarsResponseV3, query: URLSearchParams): BarsResponseV3 {
  const { series, bars, backfill } = body
  const check = (rule: string, holds: unknown) => ok(holds, `${rule}: ${query.toString()}`)
  check('head', body.api_version === 'v3' && isWhole(body.as_of_ms) && READINESS_VALUES.includes(body.readiness))
  check('echo', series.instrument_id === query.get('instrument_id') && series.interval_code === query.get('interval'))
  check('prepost', series.prepost === (query.get('prepost') === 'true'))
  const asked = query.get('adjustment')
  // The query must name its adjustment, since a missing one is null and matches nothing. A
  // degraded answer must be raw, and it is an error if raw was what the client asked for.
  check(
    'adjustment',
    series.adjustment_degraded === false
      ? series.adjustment === asked
      : series.adjustment_degraded === true && asked !== 'raw' && series.adjustment === 'raw',
  )
  const { revision, complete_through_ms, expected_complete_through_ms, expected_forming_start_ms, tail_lag_bars } =
    series
  check(
    'numbers',
    [revision, complete_through_ms, expected_complete_through_ms, expected_forming_start_ms, tail_lag_bars].every((n) =>
      isWhole(n),
    ),
  )
  // A missing `authority_state` is accepted and read as provisional.
  check(
    'quality',
    QUALITIES.includes(series.quality) && AUTHORITY_STATES.includes(series.authority_state ?? 'provisional'),
  )
  check('tail', TAIL_STATES.includes(series.tail_state) && typeof series.tail_reason === 'string')
  check('states', MARKET_STATES.includes(series.market_state) && HISTORY_STATES.includes(series.history_state))
  check(
    'next page',
    series.has_more === true
      ? isWhole(series.next_before_ms, 1)
      : series.has_more === false && series.next_before_ms === null,
  )

  // The query must state its limit. A missing one becomes 0, and any bar would then break the
  // rule.
  check('limit', bars.length <= Number(query.get('limit')))
  check(
    'bars',
    bars.every(
      (bar) => isSound(bar) && bar.instrument_id === series.instrument_id && bar.interval_code === series.interval_code,
    ),
  )
  // Just the last bar of a page may still be forming.
  check(
    'forming',
    bars.slice(0, -1).every(({ state }) => state !== 'forming'),
  )
  // `slice(1)` shifts the list by one, so `bars[i]` is the bar before `bar`. Equal starts fail
  // too, which rules out duplicates.
  check(
    'order',
    bars.slice(1).every((bar, i) => bar.start_ms > bars[i]!.start_ms),
  )
  const sealed = bars.filter(({ state }) => state !== 'forming')
  const beforeMs = Number(query.get('before_ms') ?? Infinity)
  // Forming bars are exempt from the upper bound. The cursor must lie below the one that was sent,
  // otherwise a client paging back would not get any further.
  check('before', sealed.every((bar) => bar.start_ms < beforeMs) && (series.next_before_ms ?? 0) < beforeMs)
  check('oldest', !series.has_more || !sealed[0] || series.next_before_ms === sealed[0].start_ms)

  const { state = 'not_needed', scope = 'none', retry_after_ms = 0 } = backfill ?? {}
  check('backfill', BACKFILL_STATES.includes(state) && BACKFILL_SCOPES.includes(scope) && isWhole(retry_after_ms))
  // A page cannot call itself ready while the backfill of its tail is pending. The warming answer
  // passes because its readiness is different.
  check('pending tail', body.readiness !== 'ready' || scope !== 'tail' || ['not_needed', 'completed'].includes(state))
  return body
}

/**
 * Prices may be negative but must be finite. An absent open interest or settlement counts as 0 and
 * passes.
 */
function isSound({ open, high, low, close, volume, turnover, ...bar }: BarV3): boolean {
  return (
    isWhole(bar.start_ms, 1) &&
    isWhole(bar.end_ms, bar.start_ms + 1) &&
    [open, high, low, close, volume, turnover, bar.open_interest ?? 0, bar.settle ?? 0].every(Number.isFinite) &&
    high >= Math.max(open, close) &&
    low <= Math.min(open, close) &&
    volume >= 0 &&
    turnover >= 0 &&
    BAR_STATES.includes(bar.state) &&
    QUALITIES.includes(bar.quality) &&
    typeof bar.origin === 'string' &&
    isWhole(bar.revision, 1) &&
    isWhole(bar.updated_at)
  )
}
