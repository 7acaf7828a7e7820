/*
 * Applies one pair of functions to every per-bar list of a script's output, so that values and
 * colours move together and stay aligned by bar index. The results are new objects, and fields
 * without an entry per bar are carried over as they are.
 */
import type { Column } from '#packages/core/bars/BarColumns.ts'
import type { BarColors } from '#packages/core/scripts/pineOutputs.ts'
import type { ScriptOutputBatch, ScriptPlot } from '#packages/core/scripts/ScriptOutputBatch.ts'

/** How the lists that have one entry for each bar are moved to other bars. */
export interface SeriesChange {
  column: (values: Column) => Column
  colors: (list: BarColors) => BarColors
}

type BarSeries = Pick<ScriptOutputBatch, 'plotCandles' | 'bgcolors' | 'fills'>

export function mapPlot(plot: ScriptPlot, { column, colors }: SeriesChange): ScriptPlot {
  // A plot without colours per bar keeps none, so its single colour still applies.
  return { ...plot, values: column(plot.values), colors: plot.colors && colors(plot.colors) }
}

export function mapBarSeries({ plotCandles, bgcolors, fills }: BarSeries, { column, colors }: SeriesChange): BarSeries {
  return {
    plotCandles: plotCandles.map((candles) => ({
      ...candles,
      opens: column(candles.opens),
      highs: column(candles.highs),
      lows: column(candles.lows),
      closes: column(candles.closes),
      colors: colors(candles.colors),
      wickColors: colors(candles.wickColors),
      borderColors: colors(candles.borderColors),
    })),
    bgcolors: bgcolors.map((series) => ({ ...series, colors: colors(series.colors) })),
    fills: fills.map((fill) => ({ ...fill, colors: fill.colors && colors(fill.colors) })),
  }
}
