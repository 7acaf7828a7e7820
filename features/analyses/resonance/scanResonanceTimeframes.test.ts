/*
 * Checks how scans share requests and how answers are cached, with the client of the data service
 * mocked. The number and the bodies of the posted requests show what was shared or taken from the
 * cache.
 */
import { expect, test, vi } from 'vitest'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { postDataKlineJson } from '#services/data/dataKlineClient.ts'
import { scanResonanceTimeframes } from './scanResonanceTimeframes.ts'

vi.mock('#services/data/dataKlineClient.ts')

const STOCK: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock', instrumentId: 'cn.stock.sse.600519' }
const REPLY = { results: { 600519: { timeframes: { '1d': { signal: 'bullish', score: 80 } } } } }

test.each([
  { name: 'a refresh does not join the request that it has aborted', leavesFirst: true, requests: 2 },
  { name: 'a shared request goes on when one of its askers leaves', leavesFirst: false, requests: 1 },
])('$name', async ({ leavesFirst, requests }) => {
  const post = vi.mocked(postDataKlineJson).mockReset()
  // The reply waits one microtask before it looks at the signal, so an abort made right after the
  // call still makes it fail.
  post.mockImplementation(async (_path, _body, signal) => {
    await Promise.resolve()
    signal?.throwIfAborted()
    return REPLY
  })
  const first = new AbortController()
  void scanResonanceTimeframes(STOCK, ['1d'], first.signal)
  // The scan runs synchronously up to its first await, so the request is already registered and
  // listening. Aborting now ends it, and the next scan must post its own. Otherwise the next scan
  // joins, and the abort below leaves it one asker.
  if (leavesFirst) first.abort()
  const scans = scanResonanceTimeframes(STOCK, ['1d'], new AbortController().signal, { force: true })
  first.abort()

  expect(await scans).toEqual([{ timeframe: '1d', signal: 'bullish', score: 80 }])
  expect(post).toHaveBeenCalledTimes(requests)
})

test('an answer is kept for its own instrument and timeframe', async () => {
  const post = vi.mocked(postDataKlineJson).mockReset()
  // '000001' is quoted to keep its leading zeros; 600519 becomes the same string key either way.
  const score = { 600519: 80, '000001': 20 }
  post.mockImplementation(async (_path, body) => {
    const { items, timeframes } = body as { items: { symbol: keyof typeof score }[]; timeframes: string[] }
    const { symbol } = items[0]!
    const entries = timeframes.map((timeframe) => [timeframe, { signal: 'bullish', score: score[symbol] }])
    return { results: { [symbol]: { timeframes: Object.fromEntries(entries) } } }
  })
  const scoresOf = async (stock: StockInfo, ...timeframes: string[]) =>
    (await scanResonanceTimeframes(stock, timeframes, new AbortController().signal)).map((scan) => scan.score)
  const other: StockInfo = { ...STOCK, code: '000001', instrumentId: 'cn.stock.sse.000001' }
  // The cache must be empty at the start, or the first question would post nothing. The third
  // question finds `1d` cached and posts only `1w`. The score of 20 shows that the other code did
  // not get the first one's answer.
  expect([await scoresOf(STOCK, '1d'), await scoresOf(other, '1d'), await scoresOf(STOCK, '1d', '1w')]).toEqual([
    [80],
    [20],
    [80, 80],
  ])
  expect(post.mock.calls.map(([, body]) => (body as { timeframes: string[] }).timeframes)).toEqual([
    ['1d'],
    ['1d'],
    ['1w'],
  ])
})
