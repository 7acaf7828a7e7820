/*
 * Splits the bars into price waves and spreads each wave's figures over the columns. Volume and
 * direction cover each bar of a wave, while the end mark and the effort sit on its last bar alone.
 */
import { toResult } from '#chart/indicators/calculators/Calculator.ts'
import type { CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { atrWithFloor } from './atrWithFloor.ts'
import { normalizeWeisParams, splitWeisWaves } from './splitWeisWaves.ts'

/** The volume gathered along each price wave. `effort` is a finished wave's volume for each true range of progress. */
export function calculateWeisWave(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // The same ranges set the turning threshold and scale the effort.
  const atr = atrWithFloor(bars)
  const volume = emptyColumn(bars.length)
  const dir = emptyColumn(bars.length)
  const waveEnd = emptyColumn(bars.length)
  const effort = emptyColumn(bars.length)
  for (const wave of splitWeisWaves(bars, normalizeWeisParams(params), atr)) {
    const { startIdx, endIdx, priceChange } = wave
    // The total restarts with each wave: volumes of 100, 200 and 50 become 100, 300 and 350.
    for (let i = startIdx; i <= endIdx; i++) volume[i] = bars.volume[i]! + (i > startIdx ? volume[i - 1]! : 0)
    dir.fill(wave.dir, startIdx, endIdx + 1)
    // The last wave can still grow, so it gets no end mark and no effort.
    if (!wave.completed) continue
    waveEnd[endIdx] = 1
    // A volume of 600 over a move of 3 with a range of 1.5 gives 600 / 2 = 300. Without progress
    // the entry stays empty.
    if (priceChange !== 0) effort[endIdx] = wave.volume / (Math.abs(priceChange) / atr[endIdx]!)
  }
  return toResult('WEIS_WAVE', { volume, dir, waveEnd, effort })
}
