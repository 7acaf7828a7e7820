/*
 * Checks two rules about a user's own timeframes: what deleting one does to the shared workspace
 * store, and which instruments accept them. The first test builds its state through store actions,
 * deletes, then reads the same store back. The second passes bare instruments to a predicate.
 */
import { expect, test } from 'vitest'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { parseCustomTimeframe } from '#packages/core/markets/timeframes/timeframeMenuModel.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'
import { allowsOwnTimeframes, deleteCustomTimeframe } from './timeframeCommands.ts'

test('a deleted timeframe leaves the pins and every chart, and a chart that followed the main one still does', () => {
  const id = 'custom_90m'
  workspace().addCustomTimeframe(parseCustomTimeframe('90', 'm', 'min', []) as never)
  workspace().togglePinnedTimeframe('15m')
  workspace().togglePinnedTimeframe(id)
  workspace().setChartLayout({ rows: 2, cols: 2 })
  workspace().setTimeframe(id)
  workspace().setChartTimeframeOverride(2, '1w')
  // Chart 3 holds the id as its own override, while chart 1 has none and follows chart 0.
  workspace().setChartTimeframeOverride(3, id)
  expect(workspace().pinnedTimeframes).toContain(id)

  deleteCustomTimeframe(id)
  // Moving the main chart exposes the follower: had deletion pinned chart 1 to the default, it
  // would stay at 1d here instead of becoming 5m.
  workspace().setTimeframe('5m')
  expect(Object.values(workspace().chartSessions).map(({ timeframe }) => timeframe)).toEqual(['5m', '5m', '1w', '1d'])
  expect(workspace().pinnedTimeframes).not.toContain(id)
})

// EUR/USD passes on whole hours alone, since one accepted sample is enough.
test.each([
  { code: '600519.SH', market: 'SH', type: 'stock', allows: true },
  { code: '00700.HK', market: 'HK', type: 'stock', allows: true },
  { code: 'EUR/USD', market: 'FX', type: 'forex', allows: true },
  { code: 'AAPL', market: 'US', type: 'stock', allows: false },
  { code: 'BTC/USDT', market: 'FX', type: 'crypto', klineSource: 'binance', allows: false },
] as const)('$code has timeframes of the user’s own: $allows', ({ allows, ...symbol }) => {
  expect(allowsOwnTimeframes({ ...symbol, name: symbol.code } as StockInfo)).toBe(allows)
})
