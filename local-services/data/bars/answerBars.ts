/*
 * Builds the wire answer to one bars request. The page of bars and the description of the whole
 * series are read separately, so an old page still reports the present tail. If a series fault
 * strikes, its change is laid over the healthy answer last, and so wins over the computed fields.
 */
import { isOfSeries, type SeriesCondition } from '#local-services/data/faults/Fault.ts'
import { BAR_ORIGIN, type Sources } from '#local-services/data/Sources.ts'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { BarsResponseV3, BarV3, MarketState, SeriesV3 } from '#packages/core/wire/bars.ts'
import type { BarsRequest } from './readBarsRequest.ts'
import { readSeries, stateOf, type Series, type ServedBar } from './Series.ts'

type Change = Partial<Omit<BarsResponseV3, 'series'>> & { series?: Partial<SeriesV3> }

/**
 * Each entry gives just the fields that differ from a healthy answer. Its `series` part is merged
 * field by field.
 */
const CONDITIONS: Record<SeriesCondition, (request: BarsRequest) => Change> = {
  // `has_more` and `next_before_ms` must change together, because a client rejects a page where
  // one contradicts the other.
  warming: () => ({
    readiness: 'warming',
    series: { quality: 'warming', history_state: 'empty', has_more: false, next_before_ms: null },
    bars: [],
    backfill: { state: 'in_progress', scope: 'tail', retry_after_ms: 1000 },
  }),
  partial: () => ({
    series: { quality: 'partial', history_state: 'shallow' },
    backfill: { state: 'upstream_incomplete', scope: 'history_prefix' },
  }),
  stale: () => ({
    readiness: 'stale',
    series: { quality: 'stale', tail_state: 'lagging', tail_lag_bars: 1, tail_reason: 'stale_data' },
  }),
  // A request for raw prices loses nothing, so the flag stays false for it.
  adjustmentDegraded: ({ adjustment }) => ({
    series: { adjustment: 'raw', adjustment_degraded: adjustment !== 'raw' },
  }),
}

export function answerBars(sources: Sources, request: BarsRequest, nowMs: number): BarsResponseV3 {
  const { series, adjustment, prepost } = request
  const fault = sources.faults.strike('series', isOfSeries(series))
  // The bars are read raw, while `request` keeps the adjustment that was asked for, which the
  // condition below needs to set its flag.
  const served = fault?.condition === 'adjustmentDegraded' ? ({ ...request, adjustment: 'raw' } as const) : request
  const { bars, nextBeforeMs } = readPage(sources, served, nowMs)
  const change = fault && CONDITIONS[fault.condition](request)
  // The order of the spreads matters. `change` may hold a partial `series`, which the full
  // `series` after it replaces, and the partial fields are then spread in at its end.
  return {
    api_version: 'v3',
    as_of_ms: nowMs,
    readiness: 'ready',
    bars: bars.map((bar) => toWireBar(series, bar)),
    backfill: { state: 'not_needed', scope: 'none' },
    ...change,
    series: {
      instrument_id: series.instrumentId,
      interval_code: series.interval,
      prepost,
      adjustment,
      adjustment_degraded: false,
      ...describeSeries(sources, request, nowMs),
      has_more: nextBeforeMs !== null,
      next_before_ms: nextBeforeMs,
      ...change?.series,
    },
  }
}

function readPage(sources: Sources, { series, adjustment, fromMs, beforeMs, limit }: BarsRequest, nowMs: number) {
  const page = readSeries(sources, series, { nowMs, beforeMs, limit, adjustment })
  // Struck once for each page read, so a fault limited to some reads is used up by pages and not
  // by bars.
  const missing = sources.faults.strike('missingFromHttp', isOfSeries(series))?.startsMs ?? []
  const bars = page.bars.filter(({ startMs }) => startMs >= fromMs && !missing.includes(startMs))
  // Taken before the filter, so that hidden bars do not affect whether an earlier page exists.
  const oldest = page.bars[0]
  // If the oldest bar starts at or before `fromMs`, the range is exhausted, whatever the market
  // still holds.
  const hasMore = page.hasMore && oldest !== undefined && oldest.startMs > fromMs
  // The next page ends where the shown bars begin. If bars 100 to 400 were read and 100 is hidden,
  // the cursor is 200, so the next page can still deliver 100. If all are hidden, the oldest one
  // read keeps the paging moving.
  return { bars, nextBeforeMs: hasMore ? (bars[0] ?? oldest).startMs : null }
}

/** The whole series as it stands now, whichever page was asked for. */
function describeSeries(sources: Sources, { series, adjustment }: BarsRequest, nowMs: number) {
  // Two bars are enough to hold a forming bar and the final one before it. Only their times are
  // used, so no adjustment is passed.
  const tail = readSeries(sources, series, { nowMs, limit: 2 }).bars
  // Each payout lowers all prices before it.
  const payouts = adjustment === 'qfq' ? sources.market.exDates(series.instrument, nowMs).length : 0
  // Stays 0 while no bar has closed yet, as for a listing before its first trade.
  const completeThroughMs = tail.findLast(({ isFinal }) => isFinal)?.endMs ?? 0
  // Two corrections and one payout give revision 4. The expected and the actual completion are the
  // same value, which agrees with a lag of 0.
  return {
    revision: 1 + sources.faults.all('correctedBar', isOfSeries(series)).length + payouts,
    quality: 'complete',
    complete_through_ms: completeThroughMs,
    expected_complete_through_ms: completeThroughMs,
    expected_forming_start_ms: tail.find(({ isFinal }) => !isFinal)?.startMs ?? 0,
    tail_lag_bars: 0,
    tail_state: 'current',
    authority_state: 'authoritative',
    market_state: marketStateOf(series.instrument, nowMs),
    tail_reason: '',
    history_state: 'complete',
  } satisfies Partial<SeriesV3>
}

function marketStateOf(instrument: Instrument, nowMs: number): MarketState {
  const day = instrument.schedule.tradingDayOf(nowMs)
  const status = statusOn(instrument, day)
  if (status === 'suspended') return 'suspended'
  // A window excludes its end, so at the very instant of `endMs` the market counts as closed.
  const isInSession = instrument.schedule.windowsOf(day).some(({ startMs, endMs }) => startMs <= nowMs && nowMs < endMs)
  return status === 'active' && isInSession ? 'open' : 'closed'
}

/**
 * The optional fields are spread in conditionally, so that an undefined value leaves its key out
 * of the object.
 */
function toWireBar({ instrumentId, interval }: Series, bar: ServedBar): BarV3 {
  return {
    instrument_id: instrumentId,
    interval_code: interval,
    start_ms: bar.startMs,
    end_ms: bar.endMs,
    open: bar.open,
    high: bar.high,
    low: bar.low,
    close: bar.close,
    volume: bar.volume,
    turnover: bar.turnover,
    open_interest: bar.openInterest,
    settle: bar.settle,
    ...(bar.previousClose !== undefined && { previous_close: bar.previousClose }),
    ...(bar.previousSettlement !== undefined && { previous_settlement: bar.previousSettlement }),
    ...(bar.adjustmentFactor !== undefined && { adjustment_factor: bar.adjustmentFactor }),
    state: stateOf(bar),
    revision: bar.revision,
    origin: BAR_ORIGIN,
    quality: 'complete',
    updated_at: bar.updatedAtMs,
  }
}
