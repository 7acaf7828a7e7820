import { toColumns } from '#local-services/data/bars/Series.ts'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { valueCompany } from '#local-services/market/companies/valuation.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { ConditionTimeframe } from '#packages/core/canvas/conditions.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { StockBars } from './StockBars.ts'

/** Enough for a year's high and for the slowest indicator to settle. */
const READ_BARS = 500

/** One stock on the day that is screened. Each figure is read when a condition first asks for it. */
export class StockDay {
  private readonly series = new Map<ConditionTimeframe, StockBars>()
  private valued: ReturnType<typeof valueCompany> | undefined
  private quoted: MarketQuote | undefined

  constructor(
    readonly market: SimulatedMarket,
    readonly instrument: Instrument,
    readonly day: Day,
    /** The moment of the figures: now, or an evening of the past. */
    readonly atMs: number,
  ) {}

  /** The figures of the watchlist. */
  get quote(): MarketQuote {
    return (this.quoted ??= this.market.quote(this.instrument, this.atMs))
  }

  /** The daily bars of the chart, adjusted forward, the present day included. */
  get bars(): BarColumns {
    return this.on('1d').columns
  }

  get company(): ReturnType<typeof valueCompany> {
    return (this.valued ??= valueCompany(this.instrument, this.day, this.quote.last))
  }

  /** Weeks and months end with this day. */
  on(timeframe: ConditionTimeframe): StockBars {
    let series = this.series.get(timeframe)
    if (!series) {
      const query = { interval: timeframe, limit: READ_BARS, nowMs: this.atMs, adjustment: 'qfq' } as const
      series = new StockBars(toColumns(this.market.bars(this.instrument, query).bars), this.instrument.displaySymbol)
      this.series.set(timeframe, series)
    }
    return series
  }

  /** The same stock so many of its daily bars ago, at the same time of the day. Undefined before its listing. */
  earlier(bars: number): StockDay | undefined {
    const { time, length } = this.bars
    const [thenMs, nowMs] = [time.at(-1 - bars), time.at(-1)]
    if (thenMs === undefined || nowMs === undefined) return undefined
    const { instrument, market, atMs } = this
    const day = zonedDay(thenMs, instrument.schedule.profile.timezone)
    const stock = new StockDay(market, instrument, day, atMs - nowMs + thenMs)
    stock.series.set('1d', new StockBars(sliceBars(this.bars, 0, length - bars), instrument.displaySymbol))
    return stock
  }

  /** Not for a suspended share, whose newest bars are of an earlier time. */
  get isTraded(): boolean {
    return statusOn(this.instrument, this.day) === 'active'
  }

  /** In percent, over so many trading days. Undefined for a suspended share. */
  changeOver(days: number): number | undefined {
    if (!this.isTraded) return undefined
    const { close } = this.bars
    const before = close.at(-1 - days)
    return before ? (100 * (close.at(-1)! - before)) / before : undefined
  }
}
