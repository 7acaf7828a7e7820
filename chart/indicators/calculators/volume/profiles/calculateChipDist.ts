/*
 * Runs one `ChipGrid` through the bars from oldest to newest and records its reading after each.
 * The grid carries all earlier volume, so every value depends on the whole history before it.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import { ratio } from '#chart/indicators/math/columns.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { trailingMean } from '#chart/indicators/math/rolling.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { ChipGrid } from './ChipGrid.ts'

const MIN_BIN_COUNT = 10
const MAX_BIN_COUNT = 500
/** The float is unknown, so a bar with this many times the average volume is taken to turn all of it over. */
const FULL_TURNOVER_VOLUMES = 10
const MIN_TURNOVER = 0.01

/** Chip distribution: what today's holders paid, supposing that every bar's turnover replaces some of them. */
export function calculateChipDist(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low, close, volume } = bars
  const binCount = paramOrDefault(params.bins, 80)
  const levels = {
    poc: emptyColumn(bars.length),
    costCenter: emptyColumn(bars.length),
    avgCost: emptyColumn(bars.length),
  }
  // The grid below starts from the first bar's prices, so there must be one.
  if (bars.length === 0 || binCount <= 0) return toResult('CHIPDIST', levels)

  const decayFactor = clamp(paramOrDefault(params.decayFactor, 0.15), 0, 1)
  const relativeVolume = ratio(volume, trailingMean(volume, periodParam(params.lookback, 100)), 0)
  const grid = new ChipGrid(clamp(Math.floor(binCount), MIN_BIN_COUNT, MAX_BIN_COUNT), low[0]!, high[0]!)
  for (let i = 0; i < bars.length; i++) {
    // Growing comes first, since the grid puts prices outside its bounds into its end bins. Decay
    // precedes `add` so that the new volume enters whole.
    grid.growTo(low[i]!, high[i]!)
    // At twice the average volume and a factor of 0.15, 0.15 * 2 / 10 = 3 % of the held weight
    // goes. The lower bound lets weight fade even on a bar without volume.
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
