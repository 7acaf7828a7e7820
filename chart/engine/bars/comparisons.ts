import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { alignmentKeyOf } from './barDates.ts'

/** An instrument to draw beside the chart's own, with its bars in the chart's timeframe, oldest first. */
export interface ComparisonInput {
  id: string
  label: string
  color: string
  hidden?: boolean
  market: string
  code: string
  candles: readonly Candle[]
}

export interface ComparisonSeries {
  id: string
  symbol: string
  color: string
  hidden: boolean
  /** The comparison's latest close at each bar of the chart, or NaN before its first bar. */
  aligned: Column
}

type Closes = Pick<BarColumns, 'length' | 'close'>
type Values = ArrayLike<number | null | undefined>

/** Returns each comparison's closes at the chart's bars. `timeframe` must be in its canonical spelling. */
export function alignComparisons(
  inputs: readonly ComparisonInput[],
  times: Column,
  instrument: SessionInstrument,
  timeframe: string,
): ComparisonSeries[] {
  if (inputs.length === 0 || times.length === 0) return []
  const mainKeys = times.map(alignmentKeyOf(instrument, timeframe))
  return inputs.map((input) => ({
    id: input.id,
    symbol: input.label,
    color: input.color,
    hidden: input.hidden === true,
    aligned: alignComparisonCloses(mainKeys, input, timeframe),
  }))
}

/**
 * Returns the first bar of the range at which both series have a positive price, or -1. `values[0]` belongs to
 * `firstIndex`.
 */
export function findComparisonAnchor(
  candles: Closes,
  values: Values,
  start: number,
  end: number,
  firstIndex = 0,
): number {
  const last = Math.min(end, candles.length - 1)
  for (let i = Math.max(0, Math.floor(start)); i <= last; i++) {
    if (isPrice(values[i - firstIndex] ?? NaN) && isPrice(candles.close[i]!)) return i
  }
  return -1
}

/**
 * Returns the factor that makes the comparison start on the chart's close at the anchor, or on the percent scale's
 * zero.
 */
export function comparisonRebaseFactor(
  candles: Closes,
  values: Values,
  anchor: number,
  percentBase: number | null,
  firstIndex = 0,
): number {
  const base = percentBase !== null && percentBase > 0 ? percentBase : candles.close[anchor]!
  return base / values[anchor - firstIndex]!
}

function alignComparisonCloses(
  mainKeys: Column,
  { market, code, candles }: ComparisonInput,
  timeframe: string,
): Column {
  const keyOf = alignmentKeyOf({ market, code }, timeframe)
  const aligned = emptyColumn(mainKeys.length)
  let from = 0
  let latestClose = NaN
  for (const { time, close } of candles) {
    if (!(Number.isFinite(time) && Number.isFinite(close) && close > 0)) continue
    const key = keyOf(time)
    while (from < mainKeys.length && mainKeys[from]! < key) aligned[from++] = latestClose
    latestClose = close
  }
  return aligned.fill(latestClose, from)
}

function isPrice(value: number): boolean {
  return value > 0 && value < Infinity
}
