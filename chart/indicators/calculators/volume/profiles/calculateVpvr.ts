import { createRowGrid, DEFAULT_VALUE_AREA_PERCENT, findValueArea } from '#chart/engine/volume-profile/profileRows.ts'
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { priceChannel } from '#chart/indicators/math/extremes.ts'
import { periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { rollingSum } from '#chart/indicators/math/rolling.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { RollingVolumeProfile } from './RollingVolumeProfile.ts'

/** Far above what the settings offer; it only keeps an absurd count from filling the memory. */
const MAX_BIN_COUNT = 1000

/** The point of control and the value area of the volume profile over the `lookback` bars that end at each bar. */
export function calculateVpvr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { volume } = bars
  const lookback = periodParam(params.lookback, 100)
  const rowCount = Math.min(MAX_BIN_COUNT, periodParam(params.bins, 50))
  const profile = new RollingVolumeProfile(bars, rowCount)
  const { upper, lower } = priceChannel(bars, lookback)
  const windowVolume = rollingSum(volume, lookback)
  const levels = { poc: emptyColumn(bars.length), vah: emptyColumn(bars.length), val: emptyColumn(bars.length) }
  for (let i = lookback - 1; i < bars.length; i++) {
    const grid = createRowGrid(lower[i]!, upper[i]!, rowCount)
    const leaving = i - lookback
    // While the grid stands, two bars update the rows. Taking a bar out leaves its rounding behind, so the rows are
    // built anew once in every window, and whenever that bar outweighs all that remain.
    const gridStands = upper[i] === upper[i - 1] && lower[i] === lower[i - 1]
    if (gridStands && i % lookback !== 0 && volume[leaving]! < windowVolume[i]!) {
      profile.add(leaving, leaving, -1)
      profile.add(i, i, 1)
    } else {
      profile.reset(grid)
      profile.add(leaving + 1, i, 1)
    }
    const area = findValueArea(profile.readRows(), grid, DEFAULT_VALUE_AREA_PERCENT)
    if (!area) continue
    levels.poc[i] = area.poc
    levels.vah[i] = area.vahPrice
    levels.val[i] = area.valPrice
  }
  return toResult('VPVR', levels)
}
