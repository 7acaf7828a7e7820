import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

/**
 * Of each stock of a market. A figure is read of all stocks before the next one, and kept by itself, so only the lines of
 * the last few indicators are asked for again. Twelve of them took 30 MB more.
 */
const MAX_INDICATORS = 4

type Lines = Readonly<Record<string, ArrayLike<number>>>

/**
 * A stock's newest bars on one timeframe, adjusted forward, and the chart's indicators on them. The bars are columns,
 * since the records of a whole market would take 50 MB.
 */
export class StockBars {
  private readonly indicators = new LruMap<string, Lines>(MAX_INDICATORS)

  constructor(
    readonly columns: BarColumns,
    private readonly symbol: string,
  ) {}

  /** The lines of an indicator by their names. Parameters that aren't given have their usual values. */
  indicator(type: string, parameters: IndicatorParams = {}): Lines {
    const key = `${type} ${JSON.stringify(parameters)}`
    let lines = this.indicators.get(key)
    if (!lines) {
      const all = { ...getIndicatorMeta(type)?.defaultParams, ...parameters }
      lines = indicatorEngine.calculate(type, this.columns, all, this.symbol).values
      this.indicators.set(key, lines)
    }
    return lines
  }
}
