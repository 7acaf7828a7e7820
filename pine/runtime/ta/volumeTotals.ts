import type { PineRun } from '#pine/interpreter/run/PineRun.ts'
import { builtin, type PineBuiltin, type PineBuiltinTable } from '#pine/runtime/PineBuiltin.ts'
import { orZero } from './kernels.ts'

export function registerVolumeTotals(): PineBuiltinTable {
  return {
    'ta.obv': volumeTotal(({ bar, candles, barIndex }) => Math.sign(bar.close - (candles.close[barIndex - 1] ?? NaN))),
    'ta.wvad': volumeTotal(({ bar: { open, high, low, close } }) => (close - open) / (high - low)),
    'ta.accdist': volumeTotal(({ bar: { high, low, close } }) => (close - low - (high - close)) / (high - low)),
  }
}

/**
 * Adds up a share of each bar's volume. A bar for which the share is no number, such as one without a range, adds
 * nothing. After a bar on which the call did not run, the total starts again.
 */
function volumeTotal(shareOf: (run: PineRun) => number): PineBuiltin {
  return builtin([], ({ run }) => {
    const totals = run.series.createSeries()
    return () => {
      const total = orZero(totals.at(1)) + orZero(shareOf(run) * run.bar.volume)
      totals.record(total)
      return total
    }
  })
}
