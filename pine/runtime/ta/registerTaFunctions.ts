/*
 * Joins the tables of the ta modules into one and adds a further entry for each alias. The aliases
 * come from two lists, names that drop the "ta." prefix and other names for a few functions, and
 * they point at the same builtin as the full name.
 */
import type { PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { registerBands } from './bands.ts'
import { registerEvents } from './events.ts'
import { registerExtremes } from './extremes.ts'
import { registerMovingAverages } from './movingAverages.ts'
import { registerOscillators } from './oscillators.ts'
import { registerStatistics } from './statistics.ts'
import { registerVolatility } from './volatility.ts'
import { registerVolumeTotals } from './volumeTotals.ts'

/** These may also be called without "ta.". */
const BARE_NAMES =
  `sma ema wma vwma rma swma hma alma dema tema kama vwap rsi stoch kdj macd cci mfi obv mom roc cmo cog
  fisher vidya dev stochrsi bb bbw kc tr atr supertrend adx dmi sar willr linreg stdev variance correlation median
  percentrank percentile_nearest_rank highest lowest highestbars lowestbars pivothigh pivotlow change cum barssince
  valuewhen rising falling crossover crossunder cross`.split(/\s+/)

/** The aliases of each function. */
const OTHER_NAMES = {
  'ta.willr': ['ta.williamsR', 'ta.wpr', 'wpr', 'williamsr'],
  'ta.sar': ['ta.psar', 'psar'],
  'ta.bb': ['ta.boll', 'boll'],
}

/**
 * Pairs of alias and target, such as ['sma', 'ta.sma'] and ['wpr', 'ta.willr'].
 */
const ALIASES = [
  ...BARE_NAMES.map((name) => [name, `ta.${name}`] as const),
  ...Object.entries(OTHER_NAMES).flatMap(([target, names]) => names.map((name) => [name, target] as const)),
]

export function registerTaFunctions(): PineBuiltinTable {
  const table = {
    ...registerMovingAverages(),
    ...registerBands(),
    ...registerOscillators(),
    ...registerVolatility(),
    ...registerExtremes(),
    ...registerEvents(),
    ...registerStatistics(),
    ...registerVolumeTotals(),
  }
  // Runs after the tables are joined, since each target is looked up there. A target missing from
  // them would store undefined under its alias, as the ! only quiets the type checker.
  for (const [alias, target] of ALIASES) table[alias] = table[target]!
  return table
}
