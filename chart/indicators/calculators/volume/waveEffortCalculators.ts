import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { buildColumn, delay, ratio } from '#packages/core/indicators/series/columns.ts'
import { barRange, trueRangeSeries } from '#packages/core/indicators/series/prices.ts'
import { trailingMean } from '#packages/core/indicators/series/rolling.ts'
import { wilderStep } from '#packages/core/indicators/steps/smoothingSteps.ts'
import { clamp } from '#packages/core/math/clamp.ts'

export const waveEffortCalculators: CalculatorGroup = {
  WEIS_WAVE: calculateWeisWave,
  EFFORT_RESULT: calculateEffortResult,
}

/** The volume gathered along each price wave. `effort` is a finished wave's volume for each true range of progress. */
function calculateWeisWave(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const atr = atrWithFloor(bars)
  const volume = emptyColumn(bars.length)
  const dir = emptyColumn(bars.length)
  const waveEnd = emptyColumn(bars.length)
  const effort = emptyColumn(bars.length)
  for (const wave of splitWeisWaves(bars, normalizeWeisParams(params), atr)) {
    const { startIdx, endIdx, priceChange } = wave
    for (let i = startIdx; i <= endIdx; i++) volume[i] = bars.volume[i]! + (i > startIdx ? volume[i - 1]! : 0)
    dir.fill(wave.dir, startIdx, endIdx + 1)
    if (!wave.completed) continue
    waveEnd[endIdx] = 1
    if (priceChange !== 0) effort[endIdx] = wave.volume / (Math.abs(priceChange) / atr[endIdx]!)
  }
  return toResult('WEIS_WAVE', { volume, dir, waveEnd, effort })
}

export const EffortClass = { normal: 0, stall: 1, followThrough: 2, quietNarrow: 3, lock: 4 } as const

const VOLUME_PERIOD = 20

/**
 * Sorts the bars by volume (the effort) against range (the result). A bar locked at one price is a class of its own.
 */
function calculateEffortResult(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { open, high, low, close, volume } = bars
  const highVolume = clamp(paramOrDefault(params.hiVol, 1.8), 0.5, 10)
  const lowVolume = clamp(paramOrDefault(params.loVol, 0.6), 0.05, 2)
  const narrow = clamp(paramOrDefault(params.narrow, 0.7), 0.1, 3)
  const wide = clamp(paramOrDefault(params.wide, 1.2), 0.2, 5)
  const relVol = ratio(volume, delay(trailingMean(volume, VOLUME_PERIOD)), 0).fill(0, 0, 1)
  const spread = ratio(barRange(bars), atrWithFloor(bars))

  const isLocked = (i: number) => high[i] === low[i] && open[i] === low[i] && close[i] === low[i]
  const cls = buildColumn(bars.length, (i) => {
    if (isLocked(i)) return EffortClass.lock
    if (relVol[i]! >= highVolume && spread[i]! <= narrow) return EffortClass.stall
    if (relVol[i]! >= highVolume && spread[i]! >= wide) return EffortClass.followThrough
    return relVol[i]! <= lowVolume && spread[i]! <= narrow ? EffortClass.quietNarrow : EffortClass.normal
  })
  const up = buildColumn(bars.length, (i) => Number(close[i]! >= (i > 0 && isLocked(i) ? close[i - 1]! : open[i]!)))
  return toResult('EFFORT_RESULT', { relVol, spread, cls, up })
}

interface WeisSettings {
  /** What ends a wave: 0 a turn of `mult` true ranges, 1 a turn of `pct` percent. */
  mode: 0 | 1
  mult: number
  pct: number
}

interface WeisWave {
  dir: 1 | -1
  /** The first and the last bar. */
  startIdx: number
  endIdx: number
  volume: number
  /** The change from the previous wave's last close. */
  priceChange: number
  /** All waves but the last. */
  completed: boolean
}

export function normalizeWeisParams(params: CalculatorParams): WeisSettings {
  return {
    mode: paramOrDefault(params.mode, 0) >= 0.5 ? 1 : 0,
    mult: clamp(paramOrDefault(params.mult, 1), 0.1, 10),
    pct: clamp(paramOrDefault(params.pct, 1.5), 0.1, 30),
  }
}

/** Oldest first. A wave ends at its extreme close, the latest of equal ones. */
export function splitWeisWaves(
  bars: BarColumns,
  { mode, mult, pct }: WeisSettings,
  atr = atrWithFloor(bars),
): WeisWave[] {
  if (bars.length === 0) return []
  const { close } = bars
  const waves: WeisWave[] = []
  let start = 0
  let extreme = 0
  let direction = 0
  for (let i = 1; i < bars.length; i++) {
    direction ||= Math.sign(close[i]! - close[0]!)
    const retreat = direction * (close[extreme]! - close[i]!)
    const threshold = mode === 0 ? mult * atr[extreme]! : (pct / 100) * Math.abs(close[extreme]!)
    if (retreat <= 0) extreme = i
    else if (retreat >= threshold) {
      waves.push(waveOf(bars, direction, start, extreme))
      start = extreme + 1
      // No close since the extreme had retreated this far, so this one is the new wave's extreme.
      extreme = i
      direction = -direction
    }
  }
  waves.push(waveOf(bars, direction, start, bars.length - 1))
  return waves
}

function waveOf(bars: BarColumns, direction: number, startIdx: number, endIdx: number): WeisWave {
  let volume = 0
  for (let i = startIdx; i <= endIdx; i++) volume += bars.volume[i]!
  const priceChange = bars.close[endIdx]! - bars.close[Math.max(0, startIdx - 1)]!
  return { dir: direction < 0 ? -1 : 1, startIdx, endIdx, volume, priceChange, completed: endIdx < bars.length - 1 }
}

const PERIOD = 14
const MIN_SHARE_OF_CLOSE = 0.002
/**
 * This floor applies only at a price of 0. As a general floor it would be most of the price of a coin at 0.000000002.
 */
const RANGE_AT_ZERO = 1e-9

/** An average true range that is safe to divide by: it exists from the first bar on and never reaches 0. */
export function atrWithFloor(bars: BarColumns): Column {
  const ranges = trueRangeSeries(bars)
  let average = 0
  return buildColumn(bars.length, (i) => {
    // While the period fills, this step is the plain mean.
    if (!Number.isNaN(ranges[i])) average = wilderStep(average, ranges[i]!, Math.min(i + 1, PERIOD))
    return Math.max(average, Math.abs(bars.close[i]!) * MIN_SHARE_OF_CLOSE) || RANGE_AT_ZERO
  })
}
