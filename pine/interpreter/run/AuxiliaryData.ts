import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { MAX_AUXILIARY_BARS, MAX_FINANCIAL_DATA_POINTS } from '#pine/limits.ts'
import type { FinancialPoint, PineBarSeries, PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'

/**
 * The data that the request functions read beside the chart's bars. The constructor throws when the options bring
 * more than a run may hold. Bars that arrive under several names count once.
 */
export class AuxiliaryData {
  /** Empty when the host gave none. */
  readonly financialData: ReadonlyMap<string, readonly FinancialPoint[]>
  readonly hasCrossSymbolSource: boolean

  private readonly ownTimeframes: ReadonlyMap<string, PineBarSeries>
  private readonly crossSymbols = new Map<string, PineBarSeries | undefined>()
  private readonly countedBars = new Set<BarColumns>()
  private barCount: number

  constructor(private readonly options: PineExecuteOptions) {
    this.barCount = options.auxiliaryBarReservation ?? 0
    if (!Number.isSafeInteger(this.barCount) || this.barCount < 0) throw new PineRuntimeError('附属 K 线预算占用无效')
    this.hasCrossSymbolSource = options.getCrossSymbolCandles !== undefined
    this.ownTimeframes = new Map(Object.entries(options.lowerTimeframeCandles ?? {}))
    this.count([...this.ownTimeframes.values()])

    this.financialData = new Map(Object.entries(options.financialData ?? {}))
    const pointCount = [...this.financialData.values()].reduce((sum, points) => sum + points.length, 0)
    if (pointCount > MAX_FINANCIAL_DATA_POINTS)
      throw new PineRuntimeError(`财务数据点超过上限 ${MAX_FINANCIAL_DATA_POINTS}（请求 ${pointCount}）`)
  }

  /** Asks the host once for each, whatever the symbol's letter case. Throws when the bars would exceed the limit. */
  getCrossSymbolCandles(symbol: string, period: string): PineBarSeries | undefined {
    const key = `${period} ${symbol.trim().toUpperCase()}`
    if (!this.crossSymbols.has(key)) {
      const series = this.options.getCrossSymbolCandles?.(symbol, period)
      if (series) this.count([series])
      this.crossSymbols.set(key, series)
    }
    return this.crossSymbols.get(key)
  }

  getLowerTimeframeCandles(period: string): PineBarSeries | undefined {
    return this.ownTimeframes.get(period)
  }

  private count(series: PineBarSeries[]): void {
    const added = [...new Set(series.map(({ bars }) => bars))].filter((bars) => !this.countedBars.has(bars))
    const total = added.reduce((sum, bars) => sum + bars.length, this.barCount)
    if (total > MAX_AUXILIARY_BARS)
      throw new PineRuntimeError(`附属 K 线超过上限 ${MAX_AUXILIARY_BARS}（请求 ${total}）`)
    for (const bars of added) this.countedBars.add(bars)
    this.barCount = total
  }
}
