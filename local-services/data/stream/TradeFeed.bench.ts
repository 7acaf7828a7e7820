/*
 * Times one tick of trades, order book and order flow against one tick of quotes and bars for the
 * same four instruments. Both sides go through InstrumentFeed and end in JSON text, so the cost of
 * reading the market and of serializing the events is counted together.
 */
import { Faults } from '#local-services/data/faults/Faults.ts'
import type { Sources } from '#local-services/data/Sources.ts'
import { MarketClock } from '#local-services/market/MarketClock.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { InstrumentFeed } from './InstrumentFeed.ts'
import type { Interest } from './planSubscription.ts'

const START_MS = Date.parse('2026-12-22T09:40:00+08:00')
const SYMBOLS = ['600519.SH', '000001.SZ', 'CU9999.SHF', 'BTC/USDT']

/** Sends the next tick of four instruments at each call. Each side has a market of its own, so that neither warms the other's. */
function sendTicks(interest: Pick<Interest, 'wantsQuotes' | 'intervals' | 'scopedChannels'>): () => unknown {
  const market = new SimulatedMarket()
  const sources: Sources = { market, clock: new MarketClock(), faults: new Faults() }
  const feeds = SYMBOLS.map((symbol) => {
    const instrument = market.catalogueAt(START_MS).findBySymbol(symbol)!
    return new InstrumentFeed(sources, { instrument, instrumentId: instrument.instrumentId, shard: 0, ...interest })
  })
  // The closure keeps this time between calls, so the windows adjoin: the first runs from 09:40:00
  // to one tick later, and the next begins where that one ended.
  let nowMs = START_MS
  return () => {
    const sinceMs = nowMs
    nowMs += TICK_MS
    // The spread runs the iterable to its end, so no event is left unproduced.
    return feeds.map((feed) => JSON.stringify([...feed.newsSince(sinceMs, nowMs)]))
  }
}

await compareSpeed({
  name: 'a tick of four instruments with book, trades and order flow, against their quotes and bars',
  goal: 3,
  subject: sendTicks({ wantsQuotes: false, intervals: [], scopedChannels: ['trade', 'depth', 'orderflow'] }),
  baseline: sendTicks({ wantsQuotes: true, intervals: ['1m', '1d'], scopedChannels: [] }),
})
