/*
 * Measures the reading of bars at three depths: checking a parsed reply, a first page through a
 * new service, and a repeated read from a filled one. A simulated market writes the replies, and a
 * replaced global `fetch` hands them out in place of a server. That `fetch` is shared by the whole
 * module and answers with the text served last, so the order of the steps below matters.
 */
import { answerBars } from '#local-services/data/bars/answerBars.ts'
import { Faults } from '#local-services/data/faults/Faults.ts'
import { MarketClock } from '#local-services/market/MarketClock.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { KlineIndexedDbCache } from './cache/KlineIndexedDbCache.ts'
import { KlineService } from './KlineService.ts'
import { parseBarsResponseV3 } from './pages/BarsPage.ts'

const instrumentId = 'global.crypto-spot.binance.btcusdt'
const COIN: StockInfo = { code: 'BTC/USDT', name: '', market: 'FX', type: 'crypto', instrumentId }

const nowMs = Date.now()
const sources = { market: new SimulatedMarket(), clock: new MarketClock(), faults: new Faults() }
const instrument = sources.market.catalogueAt(nowMs).find(instrumentId)!
/**
 * Bound before `serve` replaces the global, which would otherwise end up calling itself.
 */
const fetchAddress = fetch.bind(globalThis)

/** Series are written when the page is idle, which a bench never is: the writes would fall into later rounds. */
class ReadOnlyDatabase extends KlineIndexedDbCache {
  override setKline = async () => {}
}

function replyText(limit: number, beforeMs = Infinity): string {
  const series = { instrument, instrumentId, interval: '1h' } as const
  return JSON.stringify(
    answerBars(sources, { series, adjustment: 'raw', prepost: false, fromMs: 0, beforeMs, limit }, nowMs),
  )
}

/** Lets every request of the page fetch this text. A blob is faster than any socket, which makes the baseline strict. */
function serve(text: string): string {
  const address = URL.createObjectURL(new Blob([text]))
  // The address asked for is ignored and only the signal is passed on, so a text must be served
  // before the read that is to receive it.
  globalThis.fetch = (_, init) => fetchAddress(address, { signal: init?.signal })
  return address
}

/**
 * Fills a service through its own reads. With 5000 and 2 it asks for the newest 5000 bars, then
 * for up to 5000 that start before the first of them.
 */
async function serviceHolding(pageSize: number, pageCount: number): Promise<KlineService> {
  const service = new KlineService(new ReadOnlyDatabase())
  serve(replyText(pageSize))
  const [first] = await service.getCandles(COIN, '1h', undefined, { countBack: pageSize })
  for (let page = 1; page < pageCount; page++) {
    serve(replyText(pageSize, first!.time))
    await service.getEarlierCandles(COIN, '1h', first!.time, pageSize)
  }
  return service
}

adoptCredentials('bench', 'bench')
const text = replyText(1000)
const question = { instrumentId, interval: '1h', adjustment: 'raw', prepost: false, limit: 1000 } as const

await compareSpeed({
  name: '1,000 bars from reply text to checked candles, against JSON.parse',
  goal: 1.3,
  // The subject repeats the baseline's `JSON.parse`, so the difference between them is the cost of
  // the checks.
  subject: () =>
    parseBarsResponseV3(JSON.parse(text), {
      ...question,
      requestedAdjustment: 'raw',
      mode: 'first_page',
      dataPlane: 'mixed',
    }),
  baseline: () => JSON.parse(text),
})

const address = serve(text)
const database = new ReadOnlyDatabase()
await compareSpeed({
  name: 'a first page with empty caches, against fetch and JSON.parse',
  goal: 2,
  async subject() {
    // A new service for each round starts with an empty memory; destroying it keeps its timers out
    // of later rounds.
    const service = new KlineService(database)
    await service.getCandles(COIN, '1h', undefined, { requestPriority: 'urgent' })
    service.destroy()
  },
  baseline: async () => JSON.parse(await (await fetchAddress(address)).text()),
})

/**
 * Filled one after the other, as both replace the global `fetch`, and only now, as that would
 * change the reply in the comparison above.
 */
const [long, short] = [await serviceHolding(5000, 2), await serviceHolding(100, 1)]
await compareSpeed({
  name: `${long.getCachedCandles(COIN, '1h')?.length} bars from memory, against 100`,
  goal: 1.5,
  // Asks for all that two pages of 5000 can hold, as the baseline does with its single page of
  // 100.
  subject: () => long.getCandles(COIN, '1h', undefined, { countBack: 10_000 }),
  baseline: () => short.getCandles(COIN, '1h', undefined, { countBack: 100 }),
})
