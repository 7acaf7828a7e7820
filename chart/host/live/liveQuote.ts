import { livePriceFactor } from '#market-data/charts/livePriceFactor.ts'
import { quoteKeyOf, selectQuote, subscribeToQuotes } from '#market-data/quotes/quotesStore.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { isQuotePrice } from '#chart/engine/bars/live/formingBar.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll, type Releasable, type Release } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import type { ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { isExternalFeed } from '#state/workspace/externalFeeds.ts'

/** A quote in the prices of the chart, which differ from the market's on a backward-adjusted one. */
export interface LiveQuote {
  price: number
  /** The quote's time, or 0 when it is unknown. */
  timestamp: number
  /** The day's total so far. */
  volume: number | null
}

/** Returns the instrument's newest quote, unless it has none that a chart may use. */
export function liveQuoteOf(symbol: StockInfo): LiveQuote | undefined {
  const quote = selectQuote(symbol)
  if (!quote || !isQuotePrice(quote.price) || quote.quality === 'rejected') return undefined
  const factor = livePriceFactor(symbol, quote)
  if (!factor) return undefined
  return { price: quote.price * factor, timestamp: quote.timestamp ?? 0, volume: quote.volume }
}

/** The quotes of other instruments do not wake the listener. */
export function onQuoteOf(symbol: StockInfo, listener: () => void): Release {
  return subscribeToQuotes([quoteKeyOf(symbol)], listener)
}

/** Runs a feed anew for each series that the chart shows. A chart that a drill feeds gets none. */
export function forEachLiveSeries(
  chart: HostedChart,
  start: (series: ChartDataItem) => Releasable | undefined,
): Release {
  const { chartId } = chart
  const running = new Slot()
  const readInputs = () => {
    const { symbol, timeframe } = chart.session
    return [symbol, timeframe, isExternalFeed(chartId, symbol)]
  }
  const restart = () => {
    const { symbol, timeframe } = chart.session
    running.clear()
    const feed = symbol && !isExternalFeed(chartId, symbol) && start({ chartId, symbol, timeframe })
    if (feed) running.set(feed)
  }
  return releaseAll(running, watchWorkspace(readInputs, restart))
}
