// The check that every page of bars passes before one of its bars is used. It stops at the first broken rule, with a
// `ContractError`.
import { createLogger } from '#packages/core/logging/createLogger.ts'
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
  type Adjustment,
  type BarsResponseV3,
  type BarV3,
  type SeriesV3,
} from './bars.ts'
import { ContractError, demand, demandObject, demandOneOf, demandWhole, isWhole } from './contract.ts'

/**
 * One limit for all instruments together, as the time of the last warning is kept once for the
 * module.
 */
const EMPTY_QUALITY_WARNING_INTERVAL_MS = 60_000
const SERIES_COUNTERS = [
  'complete_through_ms',
  'expected_complete_through_ms',
  'expected_forming_start_ms',
  'tail_lag_bars',
]

/** What was asked for. The reply must be the answer to just this. */
export interface BarsQuestion {
  /**
   * Compared exactly with the series and with each bar, as is `interval`.
   */
  instrumentId: string
  interval: string
  /**
   * The reply may hold "raw" instead, provided that it sets `adjustment_degraded`.
   */
  adjustment: Adjustment
  prepost: boolean
  /**
   * Exclusive: a sealed bar that starts at this very time is refused. Without it there is no upper
   * bound.
   */
  beforeMs?: number | undefined
  /**
   * Counts the forming bar too.
   */
  limit: number
}

const log = createLogger('DataKline')

/**
 * Lets the first warning through whatever the clock says.
 */
let emptyQualityWarnedAt = -Infinity

/**
 * Goes from the outside in: the reply's own fields, the series, each bar, and only then the rules
 * between bars. `checkOrder` compares times without checking their type, so it must come after the
 * loop. The result is the given body, not a copy, with any blank quality already replaced.
 */
export function checkBarsResponse(body: unknown, question: BarsQuestion): BarsResponseV3 {
  const response = demandObject(body, 'response')
  demand(response['api_version'] === 'v3', 'api_version must be v3')
  demandWhole(response['as_of_ms'], 'as_of_ms')
  demandOneOf(response['readiness'], READINESS_VALUES, 'readiness')
  const series = checkSeries(response['series'], question)

  const bars = response['bars']
  demand(Array.isArray(bars), 'bars must be an array')
  // The returned bar can be dropped, because `parseBarV3` works on the record in place.
  for (let i = 0; i < bars.length; i++) parseBarV3(bars[i], i, question.instrumentId, question.interval)
  demand(bars.length <= question.limit, 'bars exceed requested limit')
  checkOrder(bars as BarV3[], series, question)
  checkBackfill(response)
  return response as unknown as BarsResponseV3
}

/** Returns the very record that was given. An empty quality is replaced in it by "unspecified". */
export function parseBarV3(value: unknown, index: number, instrumentId: string, interval: string): BarV3 {
  // This cast proves nothing yet. `faultOf` reads the fields only once the next line has ruled out
  // null and anything that is not an object.
  const bar = value as BarV3
  const fault = typeof value === 'object' && value ? faultOf(bar, instrumentId, interval) : ' must be an object'
  if (fault) throw new ContractError(`bars[${index}]${fault}`)
  // A known quality passes at once. Of the rest, only a blank string is accepted: " " becomes
  // "unspecified", while "fine" throws.
  if (!QUALITIES.includes(bar.quality)) {
    demand(typeof bar.quality === 'string' && !bar.quality.trim(), `bars[${index}] quality is invalid`)
    bar.quality = 'unspecified'
    warnOfEmptyQuality(`${instrumentId} bars[${index}] origin=${bar.origin}`)
  }
  return bar
}

/** Returns the end of the message about the first broken rule. No text is built for a sound bar. */
function faultOf(bar: BarV3, instrumentId: string, interval: string): string | undefined {
  const { open, high, low, close, volume, turnover } = bar
  // `Number.isFinite` doesn't convert, unlike the global function, so a price sent as the string
  // "2" is refused.
  const { isFinite } = Number
  if (bar.instrument_id !== instrumentId) return ' instrument mismatch'
  if (bar.interval_code !== interval) return ' interval mismatch'
  if (!isWhole(bar.start_ms, 1)) return '.start_ms must be an integer of at least 1'
  if (!isWhole(bar.end_ms, 1)) return '.end_ms must be an integer of at least 1'
  if (bar.end_ms <= bar.start_ms) return ' end_ms must exceed start_ms'
  if (!(isFinite(open) && isFinite(high) && isFinite(low) && isFinite(close))) return ' prices must be finite'
  // Needs the finite check before it, since each comparison with NaN is false and would let the
  // bar pass. With open 2, high 3, low 1 and close 4, the test 3 < 4 refuses the bar.
  if (high < open || high < close || low > open || low > close) return ' OHLC is inconsistent'
  if (!(isFinite(volume) && volume >= 0)) return ' volume must be non-negative'
  if (!(isFinite(turnover) && turnover >= 0)) return ' turnover must be non-negative'
  // Here and in the next three rules, null and an absent field both pass.
  if (!isFinite(bar.open_interest ?? 0)) return '.open_interest must be finite'
  if (!isFinite(bar.settle ?? 0)) return '.settle must be finite'
  if (!isFinite(bar.previous_close ?? 0)) return '.previous_close must be finite'
  if (!isFinite(bar.previous_settlement ?? 0)) return '.previous_settlement must be finite'
  // An absent factor counts as 1. Zero is refused, as is a negative factor.
  if (!(isFinite(bar.adjustment_factor ?? 1) && (bar.adjustment_factor ?? 1) > 0))
    return '.adjustment_factor must be above 0'
  if (!BAR_STATES.includes(bar.state)) return ' state is invalid'
  if (!isWhole(bar.revision, 1)) return '.revision must be an integer of at least 1'
  if (typeof bar.origin !== 'string') return '.origin must be a string'
  // 0 is allowed here, whereas the bar's start, end and revision begin at 1.
  return isWhole(bar.updated_at) ? undefined : '.updated_at must be an integer of at least 0'
}

/**
 * Holds the series against the question first, then checks its states and counters, and last the
 * cursor for older pages.
 */
function checkSeries(value: unknown, question: BarsQuestion): SeriesV3 {
  const series = demandObject(value, 'series')
  demand(series['instrument_id'] === question.instrumentId, 'series instrument mismatch')
  demand(series['interval_code'] === question.interval, 'series interval mismatch')
  demand(series['prepost'] === question.prepost, 'series prepost mismatch')
  const { adjustment, adjustment_degraded: isDegraded } = series
  demand(typeof isDegraded === 'boolean', 'series adjustment_degraded must be boolean')
  // A degraded series must be raw, and only where something else was asked for. Asked for "qfq",
  // the reply may be "raw" with the flag set; asked for "raw", the flag itself makes it a
  // mismatch.
  demand(
    isDegraded ? adjustment === 'raw' && question.adjustment !== 'raw' : adjustment === question.adjustment,
    'series adjustment mismatch',
  )
  demandWhole(series['revision'], 'series.revision')
  demandOneOf(series['quality'], QUALITIES, 'series quality')
  for (const field of SERIES_COUNTERS) demandWhole(series[field], `series.${field}`)
  demandOneOf(series['tail_state'], TAIL_STATES, 'series.tail_state')
  // An absent state is checked as "provisional", but that value isn't written into the series.
  demandOneOf(series['authority_state'] ?? 'provisional', AUTHORITY_STATES, 'series.authority_state')
  demandOneOf(series['market_state'], MARKET_STATES, 'series.market_state')
  demand(typeof series['tail_reason'] === 'string', 'series.tail_reason must be a string')
  demandOneOf(series['history_state'], HISTORY_STATES, 'series.history_state')

  // The default makes an absent cursor equal to null for the rules below.
  const { has_more: hasMore, next_before_ms: nextBeforeMs = null } = series
  demand(typeof hasMore === 'boolean', 'series.has_more must be boolean')
  // Together with the next rule, this ties the two fields: a cursor is there exactly when older
  // bars are. `checkOrder` relies on it when it reads `next_before_ms` as a number.
  demand(!hasMore || nextBeforeMs !== null, 'next_before_ms is required when has_more')
  demand(hasMore || nextBeforeMs === null, 'next_before_ms must be null at boundary')
  if (hasMore) demandWhole(nextBeforeMs, 'series.next_before_ms', 1)
  return series as unknown as SeriesV3
}

function checkOrder(bars: BarV3[], series: SeriesV3, { beforeMs = Infinity }: BarsQuestion): void {
  // Only the last bar can be live. A forming bar anywhere else stays among the sealed ones and is
  // refused in the loop.
  const live = bars.at(-1)?.state === 'forming' ? bars.at(-1) : undefined
  const sealedCount = live ? bars.length - 1 : bars.length
  // Below any valid start, as `parseBarV3` demands at least 1, so the first bar always passes the
  // ascending rule.
  let newestMs = 0
  for (let i = 0; i < sealedCount; i++) {
    const bar = bars[i]!
    demand(bar.state !== 'forming', 'forming bar is only allowed as the trailing live bar')
    demand(bar.start_ms > newestMs, 'bars must be strictly ascending')
    // Applies to sealed bars only; the live bar isn't held against `beforeMs`.
    demand(bar.start_ms < beforeMs, 'history bar violates before_ms')
    newestMs = bar.start_ms
  }
  demand(!live || live.start_ms > newestMs, 'live forming bar must be newer than the sealed history')
  if (!series.has_more) return
  // For bars at 100, 200 and a forming one at 300, the cursor must be 100. Without sealed bars
  // there is no start to compare with.
  demand(
    sealedCount === 0 || series.next_before_ms === bars[0]!.start_ms,
    'next_before_ms must equal the oldest returned start_ms',
  )
  // A cursor equal to `beforeMs` would ask for the same page again, and a caller that pages
  // backwards would never finish. This also guards a page without sealed bars, which the rule
  // above skips.
  demand(series.next_before_ms! < beforeMs, 'next_before_ms did not advance')
}

function checkBackfill(response: Record<string, unknown>): void {
  // The field is optional, and null counts as absent.
  if (response['backfill'] === undefined || response['backfill'] === null) return
  const backfill = demandObject(response['backfill'], 'backfill')
  const state = demandOneOf(backfill['state'], BACKFILL_STATES, 'backfill.state')
  const scope = demandOneOf(backfill['scope'], BACKFILL_SCOPES, 'backfill.scope')
  demand(typeof (backfill['reason'] ?? '') === 'string', 'backfill.reason must be a string')
  demandWhole(backfill['retry_after_ms'] ?? 0, 'backfill.retry_after_ms')
  // Any tail state but these two counts as pending, so "queued" for the tail contradicts a "ready"
  // reply. Backfill of another scope may go on beside "ready".
  const isTailPending = scope === 'tail' && state !== 'not_needed' && state !== 'completed'
  demand(response['readiness'] !== 'ready' || !isTailPending, 'ready response cannot claim pending tail backfill')
}

/**
 * Names only the bar that comes first; further blank qualities within the minute are replaced
 * without a log entry.
 */
function warnOfEmptyQuality(barName: string): void {
  if (Date.now() - emptyQualityWarnedAt < EMPTY_QUALITY_WARNING_INTERVAL_MS) return
  emptyQualityWarnedAt = Date.now()
  log.warn(`${barName} 发布空 quality，已归一为 unspecified`)
}
