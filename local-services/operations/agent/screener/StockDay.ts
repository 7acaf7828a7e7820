import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { valueCompany } from '#local-services/market/companies/valuation.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'

/** Enough for a year's high and for the slowest indicator to settle. */
const READ_BARS = 500

/** One stock on the day that is screened. Each figure is read when a condition first asks for it. */
export class StockDay {
  private read: { bars: MarketBar[]; columns: BarColumns } | undefined
  private readonly indicators = new Map<string, Record<string, number | undefined>>()
  private valued: ReturnType<typeof valueCompany> | undefined
  private quoted: MarketQuote | undefined

  constructor(
    readonly market: SimulatedMarket,
    readonly instrument: Instrument,
    readonly day: Day,
    /** The moment of the figures: now, or the close of a past day. */
    readonly atMs: number,
  ) {}

  /** The figures of the watchlist. */
  get quote(): MarketQuote {
    return (this.quoted ??= this.market.quote(this.instrument, this.atMs))
  }

  /** The daily bars of the chart, adjusted forward, the present day included. */
  get bars(): readonly MarketBar[] {
    return this.series.bars
  }

  get company(): ReturnType<typeof valueCompany> {
    return (this.valued ??= valueCompany(this.instrument, this.day, this.quote.last))
  }

  /** The last value of an indicator's line, with its usual parameters. */
  indicator(type: string, line: string): number | undefined {
    let lines = this.indicators.get(type)
    if (!lines) {
      const { defaultParams = {} } = getIndicatorMeta(type) ?? {}
      const { displaySymbol } = this.instrument
      const { values } = indicatorEngine.calculate(type, this.series.columns, defaultParams, displaySymbol)
      const last = (column: ArrayLike<number>) => finite(column[column.length - 1])
      lines = Object.fromEntries(Object.entries(values).map(([name, column]) => [name, last(column)]))
      this.indicators.set(type, lines)
    }
    return lines[line]
  }

  /** The mean close of the newest days; undefined for a younger listing. */
  average(days: number): number | undefined {
    const { bars } = this
    if (bars.length < days) return undefined
    return bars.slice(-days).reduce((sum, { close }) => sum + close, 0) / days
  }

  /** In percent, over so many trading days. */
  changeOver(days: number): number | undefined {
    const before = this.bars.at(-1 - days)?.close
    return before ? (100 * (this.bars.at(-1)!.close - before)) / before : undefined
  }

  private get series() {
    if (!this.read) {
      const query = { interval: '1d', limit: READ_BARS, nowMs: this.atMs, adjustment: 'qfq' } as const
      const { bars } = this.market.bars(this.instrument, query)
      this.read = { bars, columns: toColumns(bars) }
    }
    return this.read
  }
}

function finite(value: number | undefined): number | undefined {
  return Number.isFinite(value) ? value : undefined
}
