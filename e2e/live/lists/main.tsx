// A page with nothing but a session and a list of 300 instruments from all markets, which a journey can look into.
import { memo } from 'react'
import { createRoot } from 'react-dom/client'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { fetchBatchQuotes, quoteMapKey } from '#market-data/facade/quoteSnapshots.ts'
import { defaultPickerCategories } from '#market-data/instruments/categories/pickerCategories.ts'
import { isPollingFallbackSymbol } from '#market-data/live/liveStatus.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import { useQuote } from '#market-data/quotes/useQuote.ts'
import { fetchWatchlistQuotes } from '#market-data/quotes/watchlist/fetchWatchlistQuotes.ts'
import { useMobileWatchlistQuotes } from '#market-data/quotes/watchlist/useMobileWatchlistQuotes.ts'
import type { WatchlistQuotes } from '#market-data/quotes/watchlist/WatchlistQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { startSession } from '#services/auth/startSession.ts'

const ROW_COUNT = 300

const Row = memo(function Row({ stock }: { stock: StockInfo }) {
  return <li>{useQuote(stock)?.price}</li>
})

function List({ stocks }: { stocks: StockInfo[] }) {
  useMobileWatchlistQuotes(stocks)
  return stocks.map((stock) => <Row key={quoteMapKey(stock)} stock={stock} />)
}

/** The first of every category, then the second of each, and so on. */
async function pickStocks(): Promise<StockInfo[]> {
  const scopes = defaultPickerCategories().flatMap(({ key: category, subcategories }) =>
    subcategories.map(({ key }) => ({ key: `${category}/${key}`, category, subcategory: key })),
  )
  const groups = await marketDataApi.searchPickerCatalogGroups({ scopes, keyword: '', limit: 40 })
  const ranked = groups.flatMap(({ items }) => items.map((stock, rank) => ({ stock, rank })))
  return ranked
    .sort((a, b) => a.rank - b.rank)
    .slice(0, ROW_COUNT)
    .map(({ stock }) => stock)
}

let stocks: StockInfo[] = []
let previousQuotes: WatchlistQuotes = {}

const probe = {
  showList: async () => {
    stocks = await pickStocks()
    createRoot(document.body.appendChild(document.createElement('ul'))).render(<List stocks={stocks} />)
  },
  /** The time of each price in the store, of the instruments that the stream has refused. */
  refusedTimes: () => stocks.filter(isPollingFallbackSymbol).map((stock) => selectQuote(stock)?.timestamp ?? 0),
  /** Refreshes as the desktop's watchlist does. Returns the symbols of the rows that then differ from the store. */
  refreshAndCompare: async () => {
    const wsConnected = realtimeDataManager.state === 'connected'
    const stream = { wsPreferred: true, wsConnected, realtimeWatchlistKeySet: new Set(stocks.map(quoteMapKey)) }
    previousQuotes = (await fetchWatchlistQuotes({ watchlist: stocks, previousQuotes, ...stream })).quotes
    const differs = (stock: StockInfo) =>
      previousQuotes[quoteMapKey(stock)]?.price !== (selectQuote(stock)?.price ?? NaN)
    return stocks.filter(differs).map(({ displaySymbol }) => displaySymbol)
  },
  countBatchQuotes: async () => Object.keys(await fetchBatchQuotes(stocks)).length,
}

export type ListProbe = typeof probe

Object.assign(window, { probe })
startSession()
