/*
 * Takes the realtime bar events from the window, picks those of the chart's series and writes them
 * to the end of its session. A bar passes through three steps: streamBarToCandle checks and
 * converts it, its prices are scaled by the live price factor, and the snapshot store patches it
 * in. Where a patch cannot help, a request goes out instead: a refresh for derived timeframes and
 * invalidated bars, a gap announcement if trading time lies between the last bar and the new one.
 */
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { isUsableCandleFact } from '#market-data/bars/candleFacts.ts'
import {
  announceBarGap,
  announceStreamBar,
  requestAuthoritativeRefresh,
  type ChartDataItem,
} from '#market-data/charts/chartEvents.ts'
import { loadedSessionOf } from '#market-data/charts/chartItems.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { livePriceFactor, scaleCandle } from '#market-data/charts/livePriceFactor.ts'
import { classifyLiveBarUpdate } from '#market-data/charts/seriesStatus.ts'
import {
  REALTIME_BAR_EVENT,
  REALTIME_BAR_INVALIDATED_EVENT,
  type RealtimeBarDetail,
  type RealtimeBarInvalidation,
} from '#market-data/live/liveEvents.ts'
import { streamIntervalOf } from '#market-data/live/Subscriptions.ts'
import type { Candle, CandleFactState } from '#packages/core/bars/Candle.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { normalizeInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { forEachLiveSeries } from './liveQuote.ts'
import { isBarMissingBetween } from './seriesGaps.ts'

/**
 * A provisional bar may be either forming or closed; the other fact states fit just one side. A
 * final bar sent as forming is therefore refused.
 */
const FACT_STATES: Record<RealtimeBarDetail['state'], readonly CandleFactState[]> = {
  forming: ['forming', 'provisional'],
  closed: ['final', 'corrected', 'provisional'],
}

/** Writes the stream's bars of the chart's series into its session, and reports what the stream cannot mend itself. */
export function useStreamBars(chart: HostedChart): void {
  useChartFeed(chart, startStreamBars)
}

const startStreamBars = (chart: HostedChart) => forEachLiveSeries(chart, listenToStream)

/** Returns null for a bar that contradicts itself. */
export function streamBarToCandle(event: RealtimeBarDetail): Candle | null {
  const { bar, state, factState, revision, serverTime } = event
  const { time, startTime, endTime, timeLabel, open, high, low, close, volume, turnover, oi, settle } = bar
  const { previousClose: prevClose, previousSettlement: prevSettle } = bar
  // Optional figures are spread in so that an absent one leaves no key behind, not a key holding
  // undefined. The quote timestamp is set on forming bars alone; deriveQuoteTailBar compares it
  // with a quote's time to turn older quotes away.
  const candle: Candle = {
    time,
    startTime,
    endTime,
    timeLabel,
    open,
    high,
    low,
    close,
    volume,
    turnover,
    ...(oi !== undefined && { oi }),
    ...(settle !== undefined && { settle }),
    ...(prevClose !== undefined && { prevClose }),
    ...(prevSettle !== undefined && { prevSettle }),
    _factRevision: revision,
    _factState: factState,
    _factOrigin: event.factOrigin.trim(),
    _factPlane: 'hot',
    _factUpdatedAt: serverTime,
    _factLineageId: `${event.streamId}:${event.sequence}`,
    ...(state === 'forming' && { _quoteTimestamp: serverTime }),
  }
  // Open 10, close 11 and high 10.5 fail here, since the high lies under the close. NaN fails as
  // well, because comparisons with it are false.
  const isInOrder = high >= Math.max(open, close) && low <= Math.min(open, close) && volume >= 0
  return isInOrder && FACT_STATES[state].includes(factState) && isUsableCandleFact(candle) ? candle : null
}

/**
 * Subscribes to new bars and to invalidated ones; the returned release ends both subscriptions.
 */
function listenToStream(series: ChartDataItem): Release {
  const interval = streamIntervalOf(series.timeframe)
  const instrumentId = normalizeInstrumentId(series.symbol.instrumentId)
  const codeKey = symbolCodeKey(series.symbol)
  // An instrument id decides alone if the series has one. The code key is compared only for a
  // series without an id, so an event with the right code but another id is not taken.
  const isOfSeries = (event: RealtimeBarDetail | RealtimeBarInvalidation) =>
    event.timeframe === interval && (instrumentId ? event.instrumentId === instrumentId : event.symbol === codeKey)

  return releaseAll(
    listen(window, REALTIME_BAR_EVENT, ({ detail }: CustomEvent<RealtimeBarDetail>) => {
      if (!isOfSeries(detail)) return
      // A custom timeframe is built from these bars, and is read again when one of them has closed.
      if (interval === series.timeframe) takeBar(series, detail)
      else if (detail.state === 'closed') requestAuthoritativeRefresh(series, { reason: 'server-derived-period' })
    }),
    listen(window, REALTIME_BAR_INVALIDATED_EVENT, ({ detail }: CustomEvent<RealtimeBarInvalidation>) => {
      // The bar's start is sent along, so the refresh knows which bar was withdrawn.
      if (isOfSeries(detail))
        requestAuthoritativeRefresh(series, { reason: 'provider-correction', barTime: detail.start })
    }),
  )
}

/**
 * Does nothing for a series that is not loaded, a bar that was refused, or a missing price factor:
 * unscaled prices must not get among adjusted ones.
 */
function takeBar(series: ChartDataItem, event: RealtimeBarDetail): void {
  const { chartId, symbol, timeframe } = series
  const session = loadedSessionOf(series)
  const unadjusted = streamBarToCandle(event)
  const factor = session && unadjusted && livePriceFactor(symbol)
  if (!factor) return
  const bar = scaleCandle(unadjusted, factor)
  // Read before the patch, which can change the list in place; afterwards the last entry could be
  // the new bar itself, and no gap would be seen.
  const last = session.candles.at(-1)
  const realtimeTailUpdateKind = classifyLiveBarUpdate(last, bar, series)
  // If the store does not take the bar, neither the bar nor a gap before it is announced.
  if (!chartSnapshotStore.patchTail(chartId, [bar], { symbol, timeframe, realtimeTailUpdateKind })) return
  announceStreamBar(series)
  // An update of the current bar has the same time as the last one and so does not count as a gap.
  // In an empty session there is nothing to compare with.
  if (last && isBarMissingBetween(series, last, bar)) {
    announceBarGap(series, { reason: 'bar-time', previousBarTime: last.time, receivedBarTime: bar.time })
  }
}
