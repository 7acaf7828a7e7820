/*
 * Measures how long the live order flow takes to show one tick while it holds thousands of trades
 * on each side. The methods of the realtime manager are replaced first, so that `tell` can hand
 * made-up events to whatever has subscribed. The lists are then filled once, and each round sends
 * a tick and a new line. The baseline renders the book, the chart and a few trade rows directly
 * from a view kept aside, in a root of its own.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { CvdChart } from './CvdChart.tsx'
import { LiveFlow } from './LiveFlow.tsx'
import { OrderBook } from './OrderBook.tsx'
import { OrderFlowFeed, type OrderFlowViewState } from './OrderFlowFeed.ts'
import { TradeRow } from './TradeLists.tsx'

const TRADES_A_SIDE = 5000
const SHOWN_TRADES = 8
const LEVELS = 10
const STOCK: StockInfo = {
  code: 'BTC/USDT',
  name: 'Bitcoin',
  market: 'FX',
  type: 'crypto',
  instrumentId: 'crypto.spot.binance.btcusdt',
}

type Listener = (event: unknown) => void
const listeners: Record<string, Listener[]> = { Tick: [], Depth: [], OrderFlow: [], Derived: [] }
const ignore = () => {}
// This must come before the feed and `LiveFlow` subscribe, or their listeners wouldn't land in the
// lists that `tell` goes through.
Object.assign(realtimeDataManager, {
  subscribe: ignore,
  unsubscribe: ignore,
  subscribeChannel: ignore,
  unsubscribeChannel: ignore,
  ...Object.fromEntries(
    Object.entries(listeners).map(([name, list]) => [
      `add${name}Listener`,
      (listener: Listener) => {
        list.push(listener)
        return () => void list.splice(list.indexOf(listener), 1)
      },
    ]),
  ),
})
/**
 * Each event carries the fields of the stock, and the event's own fields win over them.
 */
const tell = (name: string, event: object) => {
  for (const listener of listeners[name]!) listener({ ...STOCK, symbol: STOCK.code, ...event })
}

await speak('en')
const feed = new OrderFlowFeed(STOCK, realtimeDataManager)
const stopFeed = feed.subscribe(ignore)
const rootOf = () => createRoot(document.body.appendChild(document.createElement('div')))
const [ours, plain] = [rootOf(), rootOf()]
flushSync(() => ours.render(<LiveFlow stock={STOCK} segment="book" />))

/**
 * Raised by each tick and each baseline paint, so that prices, volumes and lines differ from round
 * to round. Prices run from 60,000 to 60,006.
 */
let count = 0
const priceNow = () => 60_000 + (count % 7)
const levelsOf = (side: number) =>
  Array.from({ length: LEVELS }, (_, i) => ({ price: priceNow() + side * (i + 1), volume: 1 + ((count + i) % 9) }))

function tick(): void {
  const price = priceNow()
  const tickTime = Date.now()
  // `seq` is evaluated first, so volume and direction follow the raised count, while the price was
  // taken before it. Odd counts are buys and even ones sells.
  tell('Tick', {
    seq: ++count,
    tick_time: tickTime,
    price,
    volume: 1 + (count % 3),
    turnover: price,
    trade_direction: count % 2 ? 1 : -1,
  })
  tell('Depth', { bids: levelsOf(-1), asks: levelsOf(1) })
}
const startMs = Date.now() - 600 * SECOND_MS
const line = () =>
  Array.from({ length: 240 }, (_, i) => ({ time: startMs + i * SECOND_MS + count, cvd: (i * count) % 97, price: i }))
/**
 * Makes 10,000 trades, 1 ms apart and by turns buy and sell, each with its own `eventId`, since
 * trades with the same id would be merged.
 */
const recentTrades = Array.from({ length: 2 * TRADES_A_SIDE }, () => {
  const side = ++count % 2 ? 1 : -1
  return { eventId: count, time: startMs + count, price: 60_000, volume: 1, turnover: 60_000, side }
})
tell('OrderFlow', { recentTrades, cvd: line() })
tick()
await Promise.resolve()
// Stops the run if the lists aren't full, because the times would then be those of a lighter load.
if (feed.getView().buys.length < TRADES_A_SIDE) throw new Error(`Only ${feed.getView().buys.length} trades`)

// Its last view is painted for comparison, while the screen's own feed goes on.
stopFeed()

const shown: OrderFlowViewState = feed.getView()
function paint(): void {
  count++
  // New prices and volumes make each row's text change, so React can't skip the work on the page.
  const trades = shown.buys.slice(0, SHOWN_TRADES).map((trade) => ({ ...trade, price: priceNow(), volume: count }))
  flushSync(() =>
    plain.render(
      <>
        <OrderBook
          stock={STOCK}
          view={{ ...shown, bids: levelsOf(-1), asks: levelsOf(1), lastPrice: priceNow() }}
          isOpen
          retry={ignore}
        />
        <CvdChart stock={STOCK} points={line()} timeZone="UTC" />
        {trades.map((trade) => (
          <TradeRow key={trade.tradeId} trade={trade} largestVolume={1} stock={STOCK} timeZone="UTC" />
        ))}
      </>,
    ),
  )
  // Reading a size makes the browser lay out the page at once, so that the layout falls within the
  // measured time.
  document.body.getBoundingClientRect()
}

await compareSpeed({
  name: 'a tick with 5,000 trades on each side, until laid out, against painting the visible rows and the line anew',
  goal: 1.5,
  async subject() {
    tick()
    tell('OrderFlow', { recentTrades: [], cvd: line() })
    // Lets queued microtasks run before React is flushed and the layout is read, so that the round
    // includes what they do.
    await Promise.resolve()
    flushSync(ignore)
    document.body.getBoundingClientRect()
  },
  baseline: paint,
})
ours.unmount()
plain.unmount()
