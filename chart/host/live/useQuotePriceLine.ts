/*
 * Keeps the engine's latest quote price in step with the instrument that a chart shows. Quotes
 * arrive through onQuoteOf, and a change of bars, loading state, replay or preferences makes the
 * price be cleared or shown again. For global market instruments a poll asks for quotes while the
 * stream brings none. Its result is not handed to the engine here, so it has to come back through
 * the quote subscription. Releasing a series clears its price and aborts a poll under way.
 */
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { isReplayProjection } from '#chart/host/replay/shownSession.ts'
import { priceBasisOf } from '#market-data/bars/Series.ts'
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { loadedSessionOf, watchWorkspace } from '#market-data/charts/chartItems.ts'
import { refreshChartQuotes } from '#market-data/charts/quotes/refreshChartQuotes.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { isGlobalMarketInstrument } from '#packages/core/instruments/classifyInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { forEachLiveSeries, liveQuoteOf, onQuoteOf } from './liveQuote.ts'

/**
 * Serves both as the time between polls and as the age from which a streamed quote no longer
 * counts as fresh.
 */
const POLL_INTERVAL_MS = 10_000

const log = createLogger('ChartLiveTail')

/** Hands every quote of the chart's instrument to the engine, which moves the price line and the forming bar. */
export function useQuotePriceLine(chart: HostedChart): void {
  useChartFeed(chart, startPriceLine)
}

function startPriceLine(chart: HostedChart): Release {
  return forEachLiveSeries(chart, (series) => {
    const following = followQuotes(chart, series)
    return isGlobalMarketInstrument(series.symbol)
      ? releaseAll(following, pollWhileStreamIsSilent(series.symbol))
      : following
  })
}

/**
 * Two triggers lead to the same controller: a new quote runs showQuote, a change around the chart
 * runs followChart. Both read the current state afresh, so their order does not matter.
 */
function followQuotes(chart: HostedChart, series: ChartDataItem): Release {
  const { controller, chartIndex } = chart
  const { symbol, timeframe } = series
  let priceBasis = priceBasisOf(symbol, timeframe)
  const clear = () => controller.setLatestQuotePrice(null)
  const showQuote = () => {
    // The prices of the user who has signed out are newer than the bars that a visitor gets.
    if (!isSignedIn()) return clear()
    // With no loaded session, no live quote, or a replay on this chart, the engine's price is left
    // as it is; clearing is the task of followChart and of the release.
    const quote = loadedSessionOf(series) && !isReplayProjection(chartIndex) && liveQuoteOf(symbol)
    if (quote) controller.setLatestQuotePrice(quote.price, quote.timestamp)
  }
  // After a change of basis the old price is dropped and not replaced at once; the next quote, or
  // the next change of the inputs, brings the new one.
  const followChart = () => {
    const previousBasis = priceBasis
    priceBasis = priceBasisOf(symbol, timeframe)
    // The engine applies its last quote to the next bars it gets, which must not be those of another price adjustment.
    if (priceBasis !== previousBasis || isReplayProjection(chartIndex)) clear()
    else showQuote()
  }
  // The whole preferences state is among the inputs, so an unrelated setting also runs
  // followChart. That does no harm, since it compares the basis itself and otherwise shows the
  // current quote again.
  const readInputs = () => {
    const { candles, loading } = chart.session
    return [candles, loading, isReplayProjection(chartIndex), useChartPreferencesStore.getState()]
  }
  return releaseAll(clear, onQuoteOf(symbol, showQuote), watchWorkspace(readInputs, followChart))
}

function pollWhileStreamIsSilent(symbol: StockInfo): Release {
  const lifetime = new AbortController()
  let isReading = false
  const poll = async () => {
    const quote = selectQuote(symbol)
    // A streamed quote received 4 seconds ago makes the poll skip its read; one from 12 seconds
    // ago, or one that came by another transport, does not.
    const isStreamed = quote?.transport === 'stream' && Date.now() - quote.receivedAt < POLL_INTERVAL_MS
    if (isReading || isStreamed || !isSignedIn()) return
    isReading = true
    // The error is caught here so that the line below still runs. A rejection that got through
    // would leave isReading set, and later polls would return early for good.
    await refreshChartQuotes([symbol], lifetime.signal).catch((error: unknown) =>
      log.debug('[全球品种价格标签]', symbol.code, error),
    )
    isReading = false
  }
  // Asks right away, so that a silent instrument need not wait for the first interval.
  void poll()
  return releaseAll(() => lifetime.abort(), startVisibilityAwarePoll(poll, POLL_INTERVAL_MS))
}
