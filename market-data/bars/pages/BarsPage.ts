// One page of bars: how it is asked for, and how the service's reply becomes candles and a record of their quality.
import type { Candle } from '#packages/core/bars/Candle.ts'
import type {
  Adjustment,
  BackfillV3,
  BarsResponseV3,
  BarV3,
  Quality,
  Readiness,
  SeriesV3,
} from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { checkBarsResponse, type BarsQuestion } from '#packages/core/wire/parseBars.ts'

/**
 * Stands in when the reply carries no backfill, so the page's state and scope are filled and
 * `statusOf` finds nothing pending or hopeless.
 */
const NO_BACKFILL: BackfillV3 = { state: 'not_needed', scope: 'none' }
/**
 * These make a page 'warming' only when the backfill's scope is 'tail'.
 */
const PENDING_BACKFILL_STATES = ['queued', 'in_progress', 'rate_limited', 'upstream_incomplete']
/**
 * These make a page 'source_unavailable' only when it holds no closed bars.
 */
const HOPELESS_BACKFILL_STATES = ['unavailable', 'unsupported', 'failed']

export type PageMode = 'first_page' | 'history_page'
/** "backtest_closed" asks for closed bars only. */
export type DataPlane = 'mixed' | 'backtest_closed'

interface BarsQuery {
  instrument_id: string
  interval: string
  adjustment?: Adjustment
  prepost?: boolean
  before_ms?: number | undefined
  from_ms?: number
  to_ms?: number
  limit?: number
}

export interface PageExpectation extends BarsQuestion {
  /** What the user chose. `adjustment` is what applies to the instrument, and is sent. */
  requestedAdjustment: Adjustment
  mode: PageMode
  dataPlane: DataPlane
}

export interface CandlePageMeta {
  source: 'data-analysis' | 'static-snapshot'
  mode: PageMode
  dataPlane: DataPlane
  instrumentId: string
  apiVersion: 'v3'
  asOfMs: number
  generatedAt: number
  degraded: boolean
  stale?: boolean
  /** A backtest's page holds closed bars that the service may still revise. */
  includesSessionData?: boolean
  klineStatus: 'ok' | 'warming' | 'source_unavailable'
  klineReason?: string
  readiness: Readiness
  seriesRevision: number
  seriesQuality: Quality
  requestedAdjustment: Adjustment
  effectiveAdjustment: Adjustment
  /** The bars are unadjusted, although adjusted ones were asked for. */
  adjustDegraded: boolean
  completeThrough: number
  expectedCompleteThrough: number
  expectedFormingStart: number
  tailLagBars: number
  tailState: SeriesV3['tail_state']
  tailReason: string
  authorityState?: SeriesV3['authority_state']
  marketState?: SeriesV3['market_state']
  historyState: SeriesV3['history_state']
  backfillState: BackfillV3['state']
  backfillScope: BackfillV3['scope']
  backfillTriggered?: boolean
  backfillReason?: string
  retryAfterMs?: number
}

export interface BarsPage {
  /** The closed bars, oldest first. */
  bars: Candle[]
  /**
   * The forming bar, taken out of `bars`. A page may hold this one and no closed bars, and
   * `noData` is false then.
   */
  liveCandle: Candle | null
  hasMore: boolean
  noData: boolean
  /** The next older page holds the bars before this time. */
  nextTime?: number
  /** Pages go by time, never by a cursor. */
  nextCursor: null
  meta: CandlePageMeta
}

/**
 * An `instrument_id` of X, an `interval` of 1m and a `limit` of 500 give
 * `instrument_id=X&interval=1m&adjustment=raw&prepost=false&limit=500` after the question mark.
 */
export function buildBarsPath({ instrument_id, interval, adjustment = 'raw', prepost, ...range }: BarsQuery): string {
  const query = new URLSearchParams({ instrument_id, interval, adjustment, prepost: String(prepost === true) })
  for (const key of ['before_ms', 'from_ms', 'to_ms', 'limit'] as const) {
    // Compared with undefined rather than tested for truth, so a bound of 0 is still sent, while
    // an undefined one does not end up in the query as text.
    if (range[key] !== undefined) query.set(key, String(range[key]))
  }
  return `${DATA_ROUTES.bars}?${query.toString()}`
}

/** Throws a `ContractError` when the reply breaks any rule. None of its bars is used then. */
export function parseBarsResponseV3(body: unknown, expectation: PageExpectation): BarsPage {
  // Runs before any conversion, so a reply that fails the check yields no partial page.
  const response = checkBarsResponse(body, expectation)
  const { series } = response
  // Only 'forming' bars become 'hot', the plane for which `isUsableCandleFact` also demands a
  // span, a matching label and an origin. A 'provisional' bar counts as closed and goes to
  // 'history'.
  const bars = response.bars.map((bar) => toCandle(bar, bar.state === 'forming' ? 'hot' : 'history'))
  // `pop` shortens `bars` itself, so this must come before `noData` and `describePage`, which
  // count closed bars only.
  const liveCandle = bars.at(-1)?._factPlane === 'hot' ? bars.pop()! : null
  return {
    bars,
    liveCandle,
    hasMore: series.has_more,
    noData: bars.length === 0 && !liveCandle,
    ...(series.next_before_ms && { nextTime: series.next_before_ms }),
    nextCursor: null,
    meta: describePage(response, bars, expectation),
  }
}

/**
 * `time` and `startTime` both take the bar's start, which is what the label 'open' requires of a
 * live bar.
 */
export function toCandle(bar: BarV3, plane: Candle['_factPlane'] = 'history'): Candle {
  const candle: Candle = {
    time: bar.start_ms,
    startTime: bar.start_ms,
    endTime: bar.end_ms,
    timeLabel: 'open',
    open: bar.open,
    high: bar.high,
    low: bar.low,
    close: bar.close,
    volume: bar.volume,
    turnover: bar.turnover,
    _factRevision: bar.revision,
    _factState: bar.state,
    _factOrigin: bar.origin,
    _factPlane: plane,
    _factUpdatedAt: bar.updated_at,
  }
  // Open interest and settlement are tested by type, so a 0 is kept. The previous prices and the
  // adjustment factor below are tested for truth, so a 0 there is left out like a missing value.
  if (typeof bar.open_interest === 'number') candle.oi = bar.open_interest
  if (typeof bar.settle === 'number') candle.settle = bar.settle
  if (bar.previous_close) candle.prevClose = bar.previous_close
  if (bar.previous_settlement) candle.prevSettle = bar.previous_settlement
  if (bar.adjustment_factor) candle.adjustmentFactor = bar.adjustment_factor
  if (bar.lineage_id && typeof bar.lineage_id === 'string') candle._factLineageId = bar.lineage_id
  return candle
}

/**
 * `sealed` is the page's list after the live bar was removed, so a forming bar at the end affects
 * neither the session flag nor the status.
 */
function describePage(response: BarsResponseV3, sealed: Candle[], expectation: PageExpectation): CandlePageMeta {
  const { readiness, series, as_of_ms: asOfMs } = response
  const { quality } = series
  const backfill = response.backfill ?? NO_BACKFILL
  const { mode, dataPlane, instrumentId, requestedAdjustment } = expectation
  // One provisional bar is enough to mark a backtest's page. On a 'mixed' page such bars raise no
  // flag.
  const hasSessionData = dataPlane === 'backtest_closed' && sealed.some((bar) => bar._factState === 'provisional')
  // A quality of 'unspecified' passes, which leaves the decision to `readiness`.
  const isSound = readiness === 'ready' && (quality === 'complete' || quality === 'unspecified')
  // A page that is ready and complete still counts as degraded when its adjustment could not be
  // applied.
  const isQualityDegraded = !isSound || series.adjustment_degraded
  // Stale readiness with complete quality and no backfill gives `data readiness=stale
  // quality=complete backfill=not_needed/none`. This text takes precedence over the backtest note.
  // With neither, the value is false and the field is left out below.
  const klineReason = isQualityDegraded
    ? `data readiness=${readiness} quality=${quality} backfill=${backfill.state}/${backfill.scope}` +
      (backfill.reason ? ` reason=${backfill.reason}` : '')
    : hasSessionData && 'backtest includes sealed current-session bars that may be revised'
  // Optional fields are spread in conditionally, so an absent key, not a false one, says that they
  // do not apply. `generatedAt` repeats the service's time and does not read the local clock.
  return {
    source: 'data-analysis',
    mode,
    dataPlane,
    instrumentId,
    apiVersion: 'v3',
    asOfMs,
    generatedAt: asOfMs,
    degraded: isQualityDegraded || hasSessionData,
    ...((readiness === 'stale' || quality === 'stale') && { stale: true }),
    ...(hasSessionData && { includesSessionData: true }),
    klineStatus: statusOf(response, backfill, sealed.length),
    ...(klineReason && { klineReason }),
    readiness,
    seriesRevision: series.revision,
    seriesQuality: quality,
    requestedAdjustment,
    effectiveAdjustment: series.adjustment,
    adjustDegraded: series.adjustment_degraded,
    completeThrough: series.complete_through_ms,
    expectedCompleteThrough: series.expected_complete_through_ms,
    expectedFormingStart: series.expected_forming_start_ms,
    tailLagBars: series.tail_lag_bars,
    tailState: series.tail_state,
    tailReason: series.tail_reason,
    ...(series.authority_state && { authorityState: series.authority_state }),
    marketState: series.market_state,
    historyState: series.history_state,
    backfillState: backfill.state,
    backfillScope: backfill.scope,
    ...(backfill.reason && { backfillReason: backfill.reason }),
    ...(typeof backfill.retry_after_ms === 'number' && { retryAfterMs: backfill.retry_after_ms }),
  }
}

/**
 * The unavailable case is tested first and so outranks warming. Staleness is not a status: a stale
 * page can be 'ok' here while `degraded` and `stale` are set.
 */
function statusOf(
  { readiness, series: { quality } }: BarsResponseV3,
  backfill: BackfillV3,
  sealedCount: number,
): CandlePageMeta['klineStatus'] {
  // A failed backfill is tolerated as long as closed bars exist. With a live bar alone the count
  // is 0, and the page is reported as unavailable.
  const isHopeless = sealedCount === 0 && HOPELESS_BACKFILL_STATES.includes(backfill.state)
  if (readiness === 'unavailable' || quality === 'rejected' || isHopeless) return 'source_unavailable'
  // A queued backfill of any other scope leaves the status alone, since the newest bars are not
  // what it waits for.
  const isTailPending = backfill.scope === 'tail' && PENDING_BACKFILL_STATES.includes(backfill.state)
  return readiness === 'warming' || quality === 'warming' || isTailPending ? 'warming' : 'ok'
}
