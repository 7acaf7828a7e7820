/*
 * Runs one strategy template through `findFills` on the five-minute bars of nine symbols, from
 * stocks and indices to a crypto pair, and expects each run to both buy and sell.
 */
import { expect, test } from 'vitest'
import { findStrategyTemplate } from '#features/alerts/editor/strategyTemplates.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { instrumentOf, START_MS } from '#local-services/operations/alerts/alerts.testing.ts'
import { findFills } from './findFills.ts'

test.each(['600519.SH', '00700.HK', 'HSI.HK', 'AAPL', 'DJI', 'JPN225', '005930.KR', 'AU9999.SHF', 'BTC/USDT'])(
  'a ready strategy buys and sells %s, whatever one unit costs',
  (symbol) => {
    const reply = findFills({
      seed: market.seed,
      instrumentId: instrumentOf(symbol).instrumentId,
      timeframe: '5m',
      code: findStrategyTemplate('pine-ma-crossover-strategy')!.code,
      storedAtMs: START_MS,
      atMs: START_MS,
      sinceBarMs: -Infinity,
    })
    // An error reply makes this false, which the matcher below refuses.
    const told = 'fills' in reply && reply.fills.map(({ source, direction }) => `${source} ${direction}`)
    // Further fills, repeats and their order do not matter.
    expect(told).toEqual(expect.arrayContaining(['strategy_entry long', 'strategy_exit short']))
  },
)
