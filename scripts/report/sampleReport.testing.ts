import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import type { BacktestConfig } from '#pine/backtest/BacktestConfig.ts'
import { BacktestEngine } from '#pine/backtest/BacktestEngine.ts'
import { collectBacktestWarnings } from '#scripts/backtest/collectBacktestWarnings.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'

export const SHARE: StockInfo = { code: '600519', name: 'Sample', market: 'SH', type: 'stock' }

/** 1 January 2024 in Shanghai, which is still 31 December in UTC. */
const FIRST_BAR_MS = Date.parse('2024-01-01T00:00+08:00')

interface Sample {
  /** One bar for each calendar day. */
  closes: number[]
  /** The strategy without its declaration. Its orders fill at the close. */
  orders: string
  symbol?: StockInfo
  config?: BacktestConfig
}

/** The report of a real run, with a capital of 1,000 and no commission unless `config` says otherwise. */
export function sampleReport({ closes, orders, symbol = SHARE, config }: Sample): BacktestReport {
  const candles = barsOf(
    closes,
    closes.map((_, day) => FIRST_BAR_MS + day * DAY_MS),
  )
  const settings = { initialCapital: 1000, commission: 0, processOrdersOnClose: true, lotSize: 1, ...config }
  const strategyConfig = { ...settings, liquidateAtEnd: false }
  const scriptResult = runScript(`strategy("Sample")\n${orders}`, { strategyConfig }, { bars: candles, options: {} })
  if (scriptResult.errors[0]) throw new Error(scriptResult.errors[0].message)
  return {
    ...new BacktestEngine(settings, collectBacktestWarnings).run(candles, scriptResult),
    symbol,
    timeframe: '1d',
    tradeDirection: 'both',
    candles,
    backtestBarCount: candles.length,
    dataMeta: {
      mode: 'chart_snapshot_extended',
      dataSourceLabel: '',
      usedFallback: false,
      usedChartSnapshotOnly: true,
      historyExtended: false,
      containsRealtimeTail: false,
      realtimeTailRemoved: false,
      loadedBarCount: candles.length,
    },
    notices: [],
    hasUnsafeLookahead: false,
  }
}

/** Orders that hold `qty` from the first bar of each pair to the second. A pair without an end stays open. */
export function holding(qty: number, ...spans: [entryBar: number, exitBar?: number][]): string {
  return spans
    .flatMap(([entryBar, exitBar = -1]) => [
      `if bar_index == ${entryBar}\n    strategy.entry("L", strategy.long, qty=${qty})`,
      `if bar_index == ${exitBar}\n    strategy.close("L")`,
    ])
    .join('\n')
}
