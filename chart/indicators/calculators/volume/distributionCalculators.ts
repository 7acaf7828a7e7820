import { createRowGrid, DEFAULT_VALUE_AREA_PERCENT, findValueArea } from '#chart/engine/volume-profile/profileRows.ts'
import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { ratio } from '#packages/core/indicators/series/columns.ts'
import { priceChannel } from '#packages/core/indicators/series/extremes.ts'
import { typicalPrice } from '#packages/core/indicators/series/prices.ts'
import { rollingSum, smaFullWindow, trailingMean } from '#packages/core/indicators/series/rolling.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { ChipGrid } from './profiles/ChipGrid.ts'
import { RollingVolumeProfile } from './profiles/RollingVolumeProfile.ts'

export const distributionCalculators: CalculatorGroup = {
  CHIPDIST: calculateChipDist,
  VPVR: calculateVpvr,
  TWAP: calculateTwap,
}

const MIN_CHIP_BINS = 10
const MAX_CHIP_BINS = 500
/** The float is unknown, so a bar with this many times the average volume is taken to turn all of it over. */
const FULL_TURNOVER_VOLUMES = 10
const MIN_TURNOVER = 0.01

/** Chip distribution: what today's holders paid, supposing that every bar's turnover replaces some of them. */
function calculateChipDist(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low, close, volume } = bars
  const binCount = paramOrDefault(params.bins, 80)
  const levels = {
    poc: emptyColumn(bars.length),
    costCenter: emptyColumn(bars.length),
    avgCost: emptyColumn(bars.length),
  }
  if (bars.length === 0 || binCount <= 0) return toResult('CHIPDIST', levels)

  const decayFactor = clamp(paramOrDefault(params.decayFactor, 0.15), 0, 1)
  const relativeVolume = ratio(volume, trailingMean(volume, periodParam(params.lookback, 100)), 0)
  const grid = new ChipGrid(clamp(Math.floor(binCount), MIN_CHIP_BINS, MAX_CHIP_BINS), low[0]!, high[0]!)
  for (let i = 0; i < bars.length; i++) {
    grid.growTo(low[i]!, high[i]!)
    grid.decay(decayFactor * clamp(relativeVolume[i]! / FULL_TURNOVER_VOLUMES, MIN_TURNOVER, 1))
    grid.add(low[i]!, high[i]!, (high[i]! + low[i]! + 2 * close[i]!) / 4, volume[i]!)
    const reading = grid.read()
    if (!reading) continue
    levels.poc[i] = reading.poc
    levels.costCenter[i] = reading.costCenter
    levels.avgCost[i] = reading.avgCost
  }
  return toResult('CHIPDIST', levels)
}

/** Far above what the settings offer; it only keeps an absurd count from filling the memory. */
const MAX_PROFILE_BINS = 1000

/** The point of control and the value area of the volume profile over the `lookback` bars that end at each bar. */
function calculateVpvr(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { volume } = bars
  const lookback = periodParam(params.lookback, 100)
  const rowCount = Math.min(MAX_PROFILE_BINS, periodParam(params.bins, 50))
  const profile = new RollingVolumeProfile(bars, rowCount)
  const { upper, lower } = priceChannel(bars, lookback)
  const windowVolume = rollingSum(volume, lookback)
  const levels = { poc: emptyColumn(bars.length), vah: emptyColumn(bars.length), val: emptyColumn(bars.length) }
  for (let i = lookback - 1; i < bars.length; i++) {
    const grid = createRowGrid(lower[i]!, upper[i]!, rowCount)
    const leaving = i - lookback
    // While the grid is unchanged, one bar is added and one removed. Removing leaves rounding errors behind, so the
    // rows are rebuilt once per window, and whenever the removed bar outweighs all that remain.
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

/** The plain average of the typical price; over all bars so far when the period is not positive. */
function calculateTwap(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const price = typicalPrice(bars)
  const isCumulative = paramOrDefault(params.period, 20) <= 0
  return toResult('TWAP', {
    twap: isCumulative ? trailingMean(price, Infinity) : smaFullWindow(price, periodParam(params.period, 20)),
  })
}
