import { indicatorCalculators } from '#chart/indicators/calculators/indicatorCalculators.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { MarketQuote } from '#local-services/market/readings/readQuote.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { AlertIndicatorParams } from '#packages/core/alerts/Alert.ts'
import { ALERT_TIMEFRAMES, type AlertTimeframe } from '#packages/core/alerts/alertIndicators.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'

/** The closed bars that an indicator is computed on. */
export const HISTORY_BARS = 1000

/** One line of an indicator. Lines with the same `resultKey` come from one computation. */
export interface Line {
  type: string
  params: AlertIndicatorParams
  name: string
  resultKey: string
}

export function lineOf(type: string, params: AlertIndicatorParams, name: string): Line {
  return { type, params, name, resultKey: type + JSON.stringify(params) }
}

/** At least as many bars as can begin in a span of time. Bars at the end of a session are short, hence the margin. */
export function barsWithin(spanMs: number, timeframe: AlertTimeframe): number {
  const minutes = intradayTimeframeMinutes(timeframe)
  return Math.ceil(spanMs / (minutes ? minutes * MINUTE_MS : DAY_MS)) + Math.ceil(spanMs / DAY_MS) * 4
}

/** What the rules of one instrument read. Each quote, series and indicator is read once, however many rules ask. */
export class Feed {
  private quote: MarketQuote | undefined
  private quoteAtMs = NaN
  /** By timeframe and last ex-date. A rule that catches up over an ex-date needs the prices of both sides. */
  private readonly series = new LruMap<string, ClosedBars>(2 * ALERT_TIMEFRAMES.length)
  /** The time that the rules are being brought up to. Bars are read that far at once. */
  horizonMs = 0
  /** When ex-dates opened, as far as they are known at `untilMs`. */
  private exDates = { untilMs: NaN, openingsMs: [] as number[] }

  constructor(
    private readonly market: SimulatedMarket,
    readonly instrument: Instrument,
  ) {}

  quoteAt(atMs: number): MarketQuote {
    if (atMs !== this.quoteAtMs) {
      this.quote = this.market.quote(this.instrument, atMs)
      this.quoteAtMs = atMs
    }
    return this.quote!
  }

  /** Whether the quote has passed to another trading day since an earlier time. Some days begin with an auction. */
  hasNewDay(atMs: number, sinceMs: number): boolean {
    const { schedule } = this.instrument
    const dayOf = ({ asOfMs }: MarketQuote) => schedule.tradingDayOf(asOfMs)
    // The kept quote is the one that the next rule asks for.
    return dayOf(this.quoteAt(atMs)) !== dayOf(this.market.quote(this.instrument, sinceMs))
  }

  /** In the prices that were traded, like the quotes. */
  bars(interval: AlertTimeframe, nowMs: number, limit: number, adjustment?: Adjustment): MarketBar[] {
    return this.market.bars(this.instrument, { interval, nowMs, limit, adjustment }).bars
  }

  /**
   * The result holds the history that a check at `atMs` needs, and every bar that closes up to the horizon or the next
   * ex-date. Its prices are forward-adjusted, or a payout would pass for a fall.
   */
  closedBars(timeframe: AlertTimeframe, atMs: number): ClosedBars {
    const [lastPayoutMs, nextPayoutMs] = this.payoutsAround(atMs)
    const key = `${timeframe} ${lastPayoutMs}`
    let series = this.series.get(key)
    const untilMs = Math.max(atMs, Math.min(this.horizonMs, nextPayoutMs - 1))
    if (series && atMs < series.fromMs) series = undefined
    if (series && !this.hasClosedSince(series, untilMs)) return series
    const limit = HISTORY_BARS + 1 + barsWithin(untilMs - atMs, timeframe)
    // Between two ex-dates a closed bar never changes, so only the newer ones are read.
    const unread = series ? Math.min(limit, 2 + barsWithin(untilMs - series.untilMs, timeframe)) : limit
    const newer = this.bars(timeframe, untilMs, unread, 'qfq')
    const known = series?.bars.filter(({ startMs }) => startMs < newer[0]!.startMs) ?? []
    series = new ClosedBars([...known, ...newer].slice(-limit), atMs, untilMs)
    this.series.set(key, series)
    return series
  }

  /** When the bars of a timeframe close, from before `sinceMs` up to the horizon. */
  closings(timeframe: AlertTimeframe, sinceMs: number): number[] {
    const endsMs: number[] = []
    for (let atMs = sinceMs; atMs <= this.horizonMs; atMs = this.payoutsAround(atMs)[1])
      endsMs.push(...this.closedBars(timeframe, atMs).endsMs)
    return endsMs
  }

  /** The openings of the ex-dates before and after a time, as far as the horizon shows them. */
  private payoutsAround(atMs: number): [lastMs: number, nextMs: number] {
    const untilMs = Math.max(atMs, this.horizonMs)
    if (this.exDates.untilMs !== untilMs) {
      const openingsMs = this.market.exDates(this.instrument, untilMs).map(({ openingMs }) => openingMs)
      this.exDates = { untilMs, openingsMs }
    }
    const { openingsMs } = this.exDates
    return [
      openingsMs.findLast((openingMs) => openingMs <= atMs) ?? -Infinity,
      openingsMs.find((openingMs) => openingMs > atMs) ?? Infinity,
    ]
  }

  private hasClosedSince({ nextCloseMs, untilMs }: ClosedBars, atMs: number): boolean {
    if (atMs <= untilMs) return false
    // While no bar is forming, the next one shows first in the quote.
    return nextCloseMs === undefined ? this.quoteAt(atMs).asOfMs > untilMs : atMs >= nextCloseMs
  }
}

export class ClosedBars {
  readonly columns: BarColumns
  readonly endsMs: number[]
  /** The end of the forming bar, if there is one. */
  readonly nextCloseMs: number | undefined
  private readonly results = new Map<string, IndicatorResult>()

  constructor(
    /** The bars include the one that is still forming. */
    readonly bars: MarketBar[],
    readonly fromMs: number,
    readonly untilMs: number,
  ) {
    const last = bars.at(-1)
    this.nextCloseMs = last && !last.isFinal ? last.endMs : undefined
    const closed = this.nextCloseMs === undefined ? bars : bars.slice(0, -1)
    this.columns = toColumns(closed)
    this.endsMs = closed.map(({ endMs }) => endMs)
  }

  /** The last bar that has closed by then, or −1. */
  indexAt(atMs: number): number {
    const { endsMs } = this
    return atMs >= this.untilMs ? endsMs.length - 1 : lastIndexWhere(endsMs.length, (index) => endsMs[index]! <= atMs)
  }

  /** Calls the indicator engine's calculators directly: its caches would keep results that nobody asks for again. */
  line({ type, params, name, resultKey }: Line): Column {
    let result = this.results.get(resultKey)
    if (!result) this.results.set(resultKey, (result = indicatorCalculators.get(type)!(this.columns, params)))
    return result.values[name] ?? emptyColumn(this.columns.length)
  }
}
