import type { CalculatorParams } from '#chart/indicators/math/params.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Pure. Each series of the result owns its memory: it is no view of the bars or of another series. */
export type Calculator = (bars: BarColumns, params: CalculatorParams) => IndicatorResult

export type CalculatorGroup = Readonly<Record<string, Calculator>>

/**
 * Wraps the columns as a result, changing them in place: infinities become empty entries, since one would flatten the
 * whole price scale.
 */
export function toResult(type: string, values: Record<string, Column>): IndicatorResult {
  for (const column of Object.values(values)) emptyInfinities(column)
  return { type, values }
}

function emptyInfinities(column: Column): void {
  const { length } = column
  for (let i = 0; i < length; i++) if (Math.abs(column[i]!) > Number.MAX_VALUE) column[i] = NaN
}
