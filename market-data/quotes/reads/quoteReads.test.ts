/*
 * Checks the quote reads from the caller's side, against a test quote service whose replies are
 * rewritten, withheld or failed. Lists of securities go through the shared HTTP read, its
 * fallback, the chunked snapshot read and the batch refresh, and the expectations look at the
 * quotes, the counts that come with them and what the store keeps. The service has to be
 * connected, and its behaviour set, before the read that depends on it starts.
 */
import { expect, test } from 'vitest'
import { listedStock, listedStocks, pass, within } from '#market-data/dataService.testing.ts'
import { fetchBatchQuotes, fetchQuoteSnapshotsWithMeta, quoteMapKey } from '#market-data/facade/quoteSnapshots.ts'
import { SnapshotCooldownError } from '#market-data/facade/SnapshotCache.ts'
import { connectQuoteService, failWith, NEVER } from '#market-data/quotes/quotes.testing.ts'
import { ingestQuote, ingestSnapshotQuote, selectQuote, toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { QuoteV3 } from '#packages/core/wire/quotes.ts'
import { pickQuoteForSecurity } from './AggregatedQuote.ts'
import { fetchSecurityQuotes, fetchWatchlistQuotesWithFallback } from './fetchSecurityQuotes.ts'
import { refreshQuotesInBatches, type BatchProgress } from './refreshQuotesInBatches.ts'
import { toSecurity } from './Security.ts'

/**
 * The arrow around toSecurity matters: passed to map directly, it would take the array index as
 * its second parameter, the symbol.
 */
const securities = (...symbols: string[]) => symbols.map((symbol) => toSecurity(listedStock(symbol)))
/** The snapshot of the mainland has none of these. */
const abroad = (count: number) =>
  listedStocks()
    .filter(({ instrumentId }) => /^(global|cn\.futures)/.test(instrumentId!))
    .slice(0, count)

test('a stock without a quote does not get that of the index with its code', async () => {
  const service = connectQuoteService()
  // Only the stock's answer is removed; the index with the same code is still served.
  service.rewriteQuotes(
    (reply) => (reply.quotes = reply.quotes.filter((quote) => quote.instrumentId !== 'cn.stock.szse.000001')),
  )
  // Without an identifier the lookup goes by quote key, 000001.SZ, and then by the plain symbol
  // 000001, which is where the index could slip in.
  const stock = { symbol: '000001', market: 'SZ', assetType: 'stock' }
  const { quotes, meta } = await within(0, fetchSecurityQuotes([...securities('000001.SH', '600519.SH'), stock]))
  expect(pickQuoteForSecurity(quotes, stock)).toBeNull()
  // An empty market reduces the quote key to 600519, so this finds the quote by its plain symbol.
  expect(pickQuoteForSecurity(quotes, { symbol: '600519', market: '' })).toBe(quotes['cn.stock.sse.600519'])
  // The upper-case identifier is no key of the record, so this one goes through the index of
  // lower-case identifiers.
  expect(pickQuoteForSecurity(quotes, { instrumentId: 'CN.STOCK.SSE.600519', symbol: '', market: '' })).toBe(
    quotes['600519.SH'],
  )
  expect(meta).toMatchObject({ requested: 3, returned: 2, missingSymbols: ['000001.SZ'] })
})

test('each figure of a quote is the one that was sent, also where the page keeps it', async () => {
  let sent: QuoteV3[] = []
  // The callback leaves the reply as it is and only keeps a reference to its quotes for the
  // comparison.
  connectQuoteService().rewriteQuotes((reply) => (sent = reply.quotes))
  const { quotes } = await within(0, fetchSecurityQuotes(securities('RB9999.SHF')))
  // Three wire names differ from those of the aggregated quote: last becomes price, previousClose
  // becomes preClose and asOfMs becomes time.
  const [{ last: price, previousClose: preClose, asOfMs: time, ...figures }] = sent as [QuoteV3]
  const { open, high, low, volume, turnover, openInterest, previousSettlement } = figures
  const rest = { price, preClose, open, high, low, volume, turnover, previousSettlement }
  expect(quotes['RB9999.SHF']).toMatchObject({ ...rest, time, openInterest })
  const { change, changePercent } = quotes['RB9999.SHF']!
  const kept = ingestSnapshotQuote(listedStock('RB9999.SHF'), quotes['RB9999.SHF']!)
  // The store calls the time timestamp, and must keep the change figures that the read worked out.
  expect(kept).toMatchObject({ ...rest, timestamp: time, change, changePercent })
})

test('overlapping lists ask for each instrument once in a tick', async () => {
  const service = connectQuoteService()
  const lists = [securities('600519.SH', 'BTC/USDT'), securities('BTC/USDT', 'EUR/USD')]
  const readBoth = () => within(0, Promise.all(lists.map((list) => fetchSecurityQuotes(list))))
  expect((await readBoth()).map(({ meta }) => meta.returned)).toEqual([2, 2])
  await readBoth()
  // The two lists hold four entries but three instruments, as BTC/USDT is in both. The second
  // round adds no request, because the first answers are still fresh.
  expect((await service.askedIds()).flat()).toHaveLength(3)
  await pass(3000)
  await readBoth()
  // After three seconds the answers are too old to share, so the same three instruments are asked
  // for again: 3 + 3 = 6.
  expect((await service.askedIds()).flat()).toHaveLength(6)
})

test('a caller reads for itself when the read that it joined is aborted', async () => {
  const service = connectQuoteService()
  const controller = new AbortController()
  service.answerQuotes(() => NEVER)
  // Both reads want the same instrument, and only the first has a signal. They are settled
  // together because one is expected to reject.
  const reads = Promise.allSettled(
    [controller.signal, undefined].map((signal) => fetchSecurityQuotes(securities('BTC/USDT'), signal)),
  )
  await pass(50)
  // The service has to answer again before the abort, since the second caller then sends a read of
  // its own.
  service.intercept()
  controller.abort()
  expect(await within(0, reads)).toMatchObject([
    { reason: { name: 'AbortError' } },
    { value: { meta: { returned: 1 } } },
  ])
})

test('when the read fails, the snapshot of the mainland answers what it can', async () => {
  connectQuoteService().answerQuotes(() => failWith(500))
  const { quotes, meta } = await within(1000, fetchWatchlistQuotesWithFallback(securities('600519.SH', 'BTC/USDT')))
  expect(quotes['600519.SH']?.price).toBeGreaterThan(0)
  // BTC/USDT is not in the mainland snapshot, so it is missing, and that alone makes the
  // fallback's answer degraded.
  expect(meta).toMatchObject({ degraded: true, returned: 1, missingSymbols: ['BTC/USDT'] })
})

test('a list that times out is read in chunks, and a failed chunk names its instruments', async () => {
  // With 102 instruments the whole list hangs, the chunk of 100 is served and the remaining chunk
  // of 2 fails, which gives the two failed symbols below.
  connectQuoteService().answerQuotes((ids, serve) =>
    ids.length > 100 ? NEVER : ids.length < 100 ? failWith(500) : serve(),
  )
  const stocks = abroad(102)
  const { quotes, failedSymbols } = await within(7000, fetchQuoteSnapshotsWithMeta(stocks))
  expect(stocks.filter((stock) => quotes[quoteMapKey(stock)])).toEqual(stocks.slice(0, 100))
  expect(failedSymbols).toHaveLength(2)
})

test('a list that failed whole cools down, while a batch read only answers nothing', async () => {
  connectQuoteService().cutNetwork()
  const stocks = abroad(2)
  await expect(within(0, fetchQuoteSnapshotsWithMeta(stocks))).rejects.toMatchObject({ isNetworkError: true })
  // The reversed list meets the same cooldown, so the order of the instruments does not matter to
  // it.
  await expect(within(0, fetchQuoteSnapshotsWithMeta(stocks.toReversed()))).rejects.toThrow(SnapshotCooldownError)
  expect(await within(0, fetchBatchQuotes(stocks))).toEqual({})
  // Failures turn into an empty answer, but an abort still rejects.
  await expect(fetchBatchQuotes(stocks, AbortSignal.abort())).rejects.toMatchObject({ name: 'AbortError' })
})

test('after a failed bulk read the batches report one by one, and a slow one is given up', async () => {
  const service = connectQuoteService()
  const stocks = abroad(45)
  // The bulk read of 45 fails at once. Of the batches of 20, 20 and 5, the first holds stocks[0]
  // and never gets an answer.
  service.answerQuotes((ids, serve) =>
    ids.length > 20 ? failWith(500) : ids.includes(stocks[0]!.instrumentId!) ? NEVER : serve(),
  )
  const reports: BatchProgress[] = []
  // The span of 6000 ms leaves room for the default batch timeout of 4000 ms.
  const result = await within(
    6000,
    refreshQuotesInBatches(stocks, { onBatchSettled: (report) => reports.push(report) }),
  )
  // The batch that timed out is counted as failed too, so 2 + 1 makes the total of 3, and 20 + 5
  // quotes were ingested.
  expect(result).toMatchObject({
    ingested: 25,
    totalBatches: 3,
    succeededBatches: 2,
    failedBatches: 1,
    timedOutBatches: 1,
  })
  // Reports come in the order of settling, not of the batches: the hanging batch 0 holds one of
  // the two places in the pool while 1 and 2 pass through the other.
  expect(reports).toMatchObject([
    { batchIndex: 1, settledBatches: 1, ingestedSoFar: 20 },
    { batchIndex: 2, settledBatches: 2, ingestedSoFar: 25 },
    { batchIndex: 0, settledBatches: 3, ok: false, timedOut: true },
  ])
})

test("an A-share is left to the stream only while the stream's quote is young", async () => {
  connectQuoteService()
  const stocks = ['600519.SH', 'BTC/USDT'].map(listedStock)
  // Both instruments start with a quote from the stream, so a later transport of 'snapshot' shows
  // that an HTTP quote took its place.
  for (const stock of stocks)
    ingestQuote({ ...toSnapshotQuote(stock, { price: 1, time: Date.now() }), transport: 'stream' })
  const transportsAfter = async (waitMs: number) => {
    await pass(waitMs)
    await within(0, refreshQuotesInBatches(stocks))
    return stocks.map((stock) => selectQuote(stock)?.transport)
  }
  // BTC/USDT is not a mainland instrument, so its stream quote gives way even while it is young.
  expect(await transportsAfter(6000)).toEqual(['stream', 'snapshot'])
  // The waits add up to 90 seconds without a new tick, which is beyond the freshness window of
  // 600519.SH.
  expect(await transportsAfter(84_000)).toEqual(['snapshot', 'snapshot'])
})
