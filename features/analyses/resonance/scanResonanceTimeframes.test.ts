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
  post.mockImplementation(async (_path, _body, signal) => {
    await Promise.resolve()
    signal?.throwIfAborted()
    return REPLY
  })
  const first = new AbortController()
  void scanResonanceTimeframes(STOCK, ['1d'], first.signal)
  if (leavesFirst) first.abort()
  const scans = scanResonanceTimeframes(STOCK, ['1d'], new AbortController().signal, { force: true })
  first.abort()

  expect(await scans).toEqual([{ timeframe: '1d', signal: 'bullish', score: 80 }])
  expect(post).toHaveBeenCalledTimes(requests)
})
