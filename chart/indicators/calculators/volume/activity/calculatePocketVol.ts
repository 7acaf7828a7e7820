/*
 * Labels bars by comparing their volume with a moving average and with the heaviest recent falling
 * bar.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { buildColumn, change, delay } from '#chart/indicators/math/columns.ts'
import { windowExtreme } from '#chart/indicators/math/extremes.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { smaFullWindow } from '#chart/indicators/math/rolling.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

const VolumeClass = { plain: 0, dry: 1, heavyDown: 2, heavyUp: 3, pocketPivot: 4 } as const

/** Sorts the volume into classes. A pocket pivot is a rise on more volume than any recent fall, even below average. */
export function calculatePocketVol(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { open, close, volume } = bars
  if (bars.length === 0) return toResult('POCKETVOL', { volume: emptyColumn(0), volType: emptyColumn(0) })
  const dryFraction = paramOrDefault(params.dryFraction, 0.2)
  const volSma = smaFullWindow(volume, periodParam(params.maLength, 50))
  // The first bar has no earlier close, so its move is taken from its own open.
  const moves = change(close).fill(close[0]! - open[0]!, 0, 1)
  const downVolume = buildColumn(bars.length, (i) => (moves[i]! < 0 ? volume[i]! : 0))
  // The delay keeps the current bar out of the window it is compared with.
  const heaviestFall = delay(windowExtreme(downVolume, periodParam(params.ppvLookback, 10), 'high'))

  const volType = buildColumn(bars.length, (i) => {
    const isUp = moves[i]! > 0
    // This test comes first, so it wins over dry and heavy. Without a fall in the lookback nothing
    // qualifies, or else any rise with volume would.
    if (isUp && heaviestFall[i]! > 0 && volume[i]! > heaviestFall[i]!) return VolumeClass.pocketPivot
    if (volume[i]! < volSma[i]! * dryFraction) return VolumeClass.dry
    // An unchanged close counts as heavy down here. While the average is still NaN, both
    // comparisons with it fail and the bar ends up plain.
    if (volume[i]! > volSma[i]!) return isUp ? VolumeClass.heavyUp : VolumeClass.heavyDown
    return VolumeClass.plain
  })
  return toResult('POCKETVOL', { volume: volume.slice(), volType, volSma })
}
