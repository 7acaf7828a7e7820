import type { Column } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'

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
  /** Its latest close at each bar of the chart; NaN before it has one. */
  aligned: Column
}
