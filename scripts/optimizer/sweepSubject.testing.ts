/*
 * Builds a ready sweep subject from nothing but script code, for tests and benchmarks that need no
 * real market data. A caller overrides just the options it cares about, as with 5000 bars and no
 * warm-up.
 */
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { SweepSubject } from './sweep/sweepStrategy.ts'

export const STOCK: StockInfo = { code: 'AAPL', market: 'US', type: 'stock', name: 'Apple' }

/** The script on a random walk, with the script's own settings. */
export function subjectOf(
  code: string,
  { barCount = 600, warmupCount = 100, seed = 1, symbol = STOCK } = {},
): SweepSubject {
  // `as const` keeps `mode` a literal type instead of widening it to string. The bar count here
  // must match the candles made below.
  const dataMeta = {
    mode: 'fallback_chart',
    dataSourceLabel: '',
    usedFallback: true,
    usedChartSnapshotOnly: true,
    historyExtended: false,
    containsRealtimeTail: false,
    realtimeTailRemoved: false,
    loadedBarCount: barCount,
  } as const
  const candles = randomWalk(barCount, seed)
  return {
    code,
    scriptId: null,
    bars: { symbol, timeframe: '5m', adjustment: 'none', candles, warmupCount, dataMeta, notices: [] },
    settings: { backtestConfig: {}, explicitFields: [], tradeDirection: 'both' },
  }
}
