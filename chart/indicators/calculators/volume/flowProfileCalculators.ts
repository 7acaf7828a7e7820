import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, periodParam, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { addScaled, cumulativeSum } from '#packages/core/indicators/series/columns.ts'
import { windowExtremeIndex } from '#packages/core/indicators/series/extremes.ts'
import { barRange, moneyFlowVolume } from '#packages/core/indicators/series/prices.ts'
import { emaSeededWithSma } from '#packages/core/indicators/series/smoothing.ts'
import { meanOf } from '#packages/core/indicators/windows.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'
import { TpoProfile } from './profiles/TpoProfile.ts'

export const FIB_LEVEL_RATIOS = [0, 0.236, 0.382, 0.5, 0.618, 0.786, 1] as const

/** The series name of each ratio. */
export const FIB_LEVEL_KEYS = ['fib0', 'fib236', 'fib382', 'fib500', 'fib618', 'fib786', 'fib1000'] as const

export const flowProfileCalculators: CalculatorGroup = {
  CVD: calculateCvd,
  TPO: calculateTpo,
  AUTOFIB: calculateAutoFib,
}

/**
 * Cumulative volume delta. Buying and selling are estimated from the close's place in the bar, not taken from trades.
 */
function calculateCvd(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const smoothing = periodParam(params.smoothing, 1)
  const raw = moneyFlowVolume(bars)
  const delta = smoothing > 1 ? emaSeededWithSma(raw, smoothing) : raw
  return toResult('CVD', { cvd: cumulativeSum(delta), delta })
}

const MAX_TICKS_PER_BAR = 2000
const AUTO_TICK_SAMPLE_BARS = 50
const SMALLEST_AUTO_TICK = 0.001
const AUTO_TICKS = [
  { rangeAbove: 100, tick: 1 },
  { rangeAbove: 10, tick: 0.1 },
  { rangeAbove: 1, tick: 0.01 },
]

/** Market profile: the price levels that the most bars touched. The window rolls; it does not follow the sessions. */
function calculateTpo(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const windowBars = periodParam(params.sessionBars, 48)
  const tickSize = paramOrDefault(params.tickSize, 0.01)
  const tick = countableTick(bars, tickSize > 0 ? tickSize : autoTick(bars))
  const share = clamp(paramOrDefault(params.valueAreaPct, 70), 50, 90) / 100

  const { firstLevels, endLevels } = coveredLevels(bars, tick)
  const profile = new TpoProfile(firstLevels, endLevels, windowBars)
  const prices = { poc: emptyColumn(bars.length), vah: emptyColumn(bars.length), val: emptyColumn(bars.length) }
  for (let i = 0; i < bars.length && windowBars <= bars.length; i++) {
    profile.advanceTo(i)
    const levels = i >= windowBars - 1 && profile.read(i, share)
    if (!levels) continue
    prices.poc[i] = levels.poc * tick
    prices.vah[i] = levels.high * tick
    prices.val[i] = levels.low * tick
  }
  return toResult('TPO', prices)
}

/**
 * Where most bars span too many ticks to count, as they do when prices are high, takes a larger tick with which all of them
 * count. A few narrow bars, such as one that has just begun, don't hold it back.
 */
function countableTick(bars: BarColumns, tick: number): number {
  let [tooWide, widest] = [0, 0]
  for (const range of barRange(bars)) {
    if (range / tick > MAX_TICKS_PER_BAR) tooWide++
    if (range > widest && range < Infinity) widest = range
  }
  let countable = tick
  if (tooWide > bars.length / 2) while (widest / countable > MAX_TICKS_PER_BAR) countable *= 10
  return countable
}

function autoTick(bars: BarColumns): number {
  const meanRange = meanOf([...barRange(bars).subarray(-AUTO_TICK_SAMPLE_BARS)])
  return AUTO_TICKS.find(({ rangeAbove }) => meanRange > rangeAbove)?.tick ?? SMALLEST_AUTO_TICK
}

/** A bar that spans too many ticks covers none. */
function coveredLevels({ length, high, low }: BarColumns, tick: number) {
  const firstLevels = emptyColumn(length)
  const endLevels = emptyColumn(length)
  for (let i = 0; i < length; i++) {
    const first = Math.floor(snapToWhole(low[i]! / tick))
    const last = Math.ceil(snapToWhole(high[i]! / tick))
    const isCountable = Number.isSafeInteger(first) && Number.isSafeInteger(last + 1)
    if (!isCountable || last < first || last - first > MAX_TICKS_PER_BAR) continue
    firstLevels[i] = first
    endLevels[i] = last + 1
  }
  return { firstLevels, endLevels }
}

/** Fibonacci levels from the earlier to the later extreme of the window. One bar that holds both counts as a fall. */
function calculateAutoFib(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  const { high, low } = bars
  const lookback = periodParam(params.lookback, 100, 2)
  const highAt = windowExtremeIndex(high, lookback, 'high')
  const lowAt = windowExtremeIndex(low, lookback, 'low')
  const start = emptyColumn(bars.length)
  const swing = emptyColumn(bars.length)
  for (let i = lookback - 1; i < bars.length; i++) {
    const highest = high[highAt[i]!]!
    const lowest = low[lowAt[i]!]!
    if (!(highest > lowest)) continue
    const isRising = lowAt[i]! < highAt[i]!
    start[i] = isRising ? lowest : highest
    swing[i] = isRising ? highest - lowest : lowest - highest
  }
  const levels = FIB_LEVEL_KEYS.map((key, level) => [key, addScaled(start, swing, FIB_LEVEL_RATIOS[level]!)] as const)
  return toResult('AUTOFIB', Object.fromEntries(levels))
}
