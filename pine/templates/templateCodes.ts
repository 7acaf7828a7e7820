import * as crossover from './crossoverStrategyCodes.ts'
import * as indicator from './indicatorCodes.ts'
import * as level from './levelStrategyCodes.ts'

/** The ready scripts, by the ids under which `locales/template/` has their names and descriptions. */
export const TEMPLATE_CODES = {
  'pine-click-anchored-vwap': indicator.anchoredVwap,
  'pine-stochastic': indicator.stochastic,
  'pine-pivot-points': indicator.pivotPoints,
  'pine-chandelier-exit': indicator.trailingStop,
  'pine-ma-crossover-strategy': crossover.maCrossover,
  'pine-rsi-strategy': level.rsi,
  'pine-stochastic-strategy': crossover.stochasticCrossover,
  'pine-macd-strategy': crossover.macd,
  'pine-supertrend-strategy': crossover.superTrend,
  'pine-kdj-strategy': crossover.kdj,
  'pine-cci-strategy': level.cci,
  'pine-wr-strategy': level.williamsR,
  'pine-obv-strategy': crossover.obv,
  'pine-roc-strategy': level.roc,
  'pine-trix-strategy': crossover.trix,
  'pine-sar-strategy': crossover.sar,
  'pine-bias-strategy': level.bias,
  'pine-psy-strategy': level.psy,
  'pine-emv-strategy': level.emv,
}
