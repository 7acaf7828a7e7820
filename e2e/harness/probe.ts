// Joins the product's page in the build of `probedProduct.ts`. It shows a journey what a canvas cannot tell it.
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { parseSymbolText, buildSymbolInfo } from '#market-data/instruments/chartSymbolInfo.ts'
import { loadStockList } from '#market-data/instruments/searchUniverse.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { quoteKeyOf, subscribeToQuotes } from '#market-data/quotes/quotesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'

const probe = {
  workspace: useAppStore.getState,
  drawings: useDrawingsStore.getState,
  theme: useThemeStore.getState,
  streamState: () => realtimeDataManager.state,

  /** Opens a symbol such as "600519.SH" on the main chart, as a pick from a list does. */
  async open(text: string, timeframe: string) {
    const { code, market } = parseSymbolText(text)!
    const { name, type } = buildSymbolInfo(code, market)
    const result = await selectChartSymbol({ code, market, name, type })
    useAppStore.getState().setTimeframe(timeframe)
    return result
  },

  /** Subscribes mainland stocks as a list would. Returns a function that tells how many quotes of them have come. */
  async watchStocks(count: number) {
    const stocks = (await loadStockList()).slice(0, count)
    let received = 0
    for (const stock of stocks) {
      realtimeDataManager.subscribe(stock)
      subscribeToQuotes([quoteKeyOf(stock)], () => received++)
    }
    return () => received
  },

  mainChart() {
    const { candles, ...session } = useAppStore.getState().getChartSession('chart-0')
    const bars = candles.map(({ time, open, high, low, close, volume }) => ({ time, open, high, low, close, volume }))
    return { ...session, bars, lastBarState: candles.at(-1)?._factState }
  },
}

export type Probe = typeof probe

Object.assign(window, { probe })
