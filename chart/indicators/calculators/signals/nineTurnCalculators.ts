/*
 * Numbers the bars of a run in one direction and gives each shown number a price to stand at. The
 * parameters are first brought into one consistent rule, then the same counting routine runs once
 * for each direction, and the anchors copy the high or the low of those bars that show a count.
 */
import { toResult, type CalculatorGroup } from '#chart/indicators/calculators/Calculator.ts'
import { paramOrDefault, type CalculatorParams } from '#chart/indicators/math/params.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { buildColumn } from '#packages/core/indicators/series/columns.ts'
import { finiteCloses } from '#packages/core/indicators/series/prices.ts'
import { clamp } from '#packages/core/math/clamp.ts'

export const nineTurnCalculators: CalculatorGroup = {
  NINE_TURN: calculateNineTurn,
}

interface CountRule {
  lookback: number
  firstShown: number
  lastShown: number
}

/**
 * Counts the closes in a row above, or below, the close `lookback` bars before. A run past `count` shows nothing more.
 */
function calculateNineTurn(bars: BarColumns, params: CalculatorParams): IndicatorResult {
  // This comes before firstShown, which is clamped to it: a count of 9 with showFrom 12 shows just
  // the ninth bar.
  const lastShown = Math.max(2, Math.round(paramOrDefault(params.count, 9)))
  const rule = {
    lookback: Math.max(1, Math.round(paramOrDefault(params.lookback, 4))),
    firstShown: clamp(Math.round(paramOrDefault(params.showFrom, 1)), 1, lastShown),
    lastShown,
  }
  const close = finiteCloses(bars)
  const up = shownCounts(close, 1, rule)
  const down = shownCounts(close, -1, rule)
  const anchors = (counts: Column, prices: Column) =>
    buildColumn(bars.length, (i) => (Number.isNaN(counts[i]) ? NaN : prices[i]!))
  return toResult('NINE_TURN', { up, down, upAnchor: anchors(up, bars.high), downAnchor: anchors(down, bars.low) })
}

function shownCounts(close: Column, direction: 1 | -1, { lookback, firstShown, lastShown }: CountRule): Column {
  const counts = emptyColumn(close.length)
  let count = 0
  for (let i = lookback; i < close.length; i++) {
    // An equal close has sign 0 and a NaN difference matches neither direction, so both end the
    // run.
    count = Math.sign(close[i]! - close[i - lookback]!) === direction ? count + 1 : 0
    // The count itself goes on past lastShown, so a long run must break before numbers appear
    // again.
    if (count >= firstShown && count <= lastShown) counts[i] = count
  }
  return counts
}
