import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { Candle, LimitFlag } from '#packages/core/bars/Candle.ts'
import { priceScaleOfTick } from '#packages/core/instruments/prices/resolvePriceScale.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { inferPriceLimitPct, limitHistoryOf } from '#packages/core/markets/priceLimits.ts'
import { dayOfDate, type Day } from '#packages/core/markets/zones/days.ts'
import { periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import { instantOnDay, zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'
import type { DrillTimeframe } from '#packages/core/wire/drills.ts'

/** The trading days after a question, for its review. */
export const FUTURE_DAYS = 20
/** A Monday. Every question's first day of trading lies in this week, so that its dates tell nothing. */
const SHOWN_WEEK = dayOfDate(2001, 1, 8)
/** Reaches back over the longest holiday, to the close before the first day read. */
const DAYS_TO_PREVIOUS_CLOSE = 30
const VIEW_YEARS = 2
const INTRADAY_MINUTES = new Map<DrillTimeframe, number>([
  ['15m', 15],
  ['30m', 30],
  ['1h', 60],
])

/** Where a question lies. It is kept apart from the user's documents, because an export holds all of those. */
export interface StoredQuestion {
  instrumentId: string
  /** The session's bars begin with this day, the first of a week. */
  firstDay: Day
  /** The last day that the user sees before trading. */
  anchorDay: Day
  lastDay: Day
  /** Bars are always read as of this moment, or a later correction would move them from under old fills. */
  dealtAtMs: number
}

/** The bars of a question, in their true dates and in those that are shown while it runs. */
export class Question {
  readonly instrument: Instrument
  readonly trueBars: Candle[] = []
  readonly shownBars: Candle[] = []
  readonly priceScale: number
  private readonly shiftDays: number;

  /** Pauses after each week, because working out the minutes of a long question takes a few hundred milliseconds. */
  static *open(market: SimulatedMarket, stored: StoredQuestion): Generator<undefined, Question> {
    const question = new Question(market, stored)
    const endMs = question.endOf(stored.lastDay)
    for (let day = stored.firstDay; day <= stored.lastDay; day += 7) {
      const bars = question.read('15m', Math.min(endMs, question.startOf(day + 7)), question.startOf(day))
      question.trueBars.push(...bars)
      question.shownBars.push(...bars.map((bar) => question.moved(bar, '15m')))
      yield
    }
    return question
  }

  private constructor(
    private readonly market: SimulatedMarket,
    private readonly stored: StoredQuestion,
  ) {
    const { instrumentId, dealtAtMs, anchorDay } = stored
    this.instrument = market.catalogueAt(dealtAtMs).find(instrumentId)!
    this.priceScale = priceScaleOfTick(this.instrument.tickSize).pricescale
    this.shiftDays = SHOWN_WEEK - periodStartDay(anchorDay, '1w')
  }

  get startIndex(): number {
    const endMs = this.endOf(this.stored.anchorDay)
    return this.trueBars.findLastIndex(({ time }) => time < endMs)
  }

  /** The bars of a timeframe up to the end of the session's bar `cursor`, where the last one is cut. */
  view(timeframe: DrillTimeframe, cursor: number, isShown: boolean): Candle[] {
    const isDaily = timeframe === '1d' || timeframe === '1w'
    const firstDay = isDaily ? this.stored.firstDay - VIEW_YEARS * 365 : this.stored.firstDay
    const bars = this.read(timeframe, this.trueBars[cursor]!.endTime!, this.startOf(periodStartDay(firstDay, '1w')))
    return isShown ? bars.map((bar) => this.moved(bar, timeframe)) : bars
  }

  /** What came after the question, in true dates. */
  future(timeframe: DrillTimeframe): Candle[] {
    const { schedule } = this.instrument
    let day = this.stored.lastDay
    for (let count = 0; count < FUTURE_DAYS; count++) day = schedule.nextTradingDay(day)
    const endMs = this.endOf(this.stored.lastDay)
    return this.read(timeframe, this.endOf(day), this.startOf(this.stored.lastDay)).filter(({ time }) => time >= endMs)
  }

  /** Names the longer bar that holds the session's bar `index`. */
  bucketOf(index: number, timeframe: DrillTimeframe): number {
    const { time } = this.trueBars[index]!
    const day = this.instrument.schedule.tradingDayOf(time)
    if (timeframe === '1d') return day
    if (timeframe === '1w') return periodStartDay(day, '1w')
    const { starts } = barsOfDay(this.instrument.schedule, day, INTRADAY_MINUTES.get(timeframe)!)
    return starts.findLast((startMs) => startMs <= time)!
  }

  private read(interval: DrillTimeframe, untilMs: number, fromMs: number): Candle[] {
    // The market never tells what happens at `nowMs` or later, but shows a tick from its start on.
    const nowMs = Math.min(untilMs - 1, this.stored.dealtAtMs)
    const limit = this.countBars(interval, fromMs, untilMs)
    const { bars } = this.market.bars(this.instrument, { interval, nowMs, limit, beforeMs: untilMs })
    const flagOf = this.limitFlags(interval, fromMs, untilMs)
    return bars
      .filter(({ startMs }) => startMs >= fromMs)
      .map((bar) => toCandle(bar, Math.min(bar.endMs, untilMs), flagOf(bar)))
  }

  /** An upper bound. The market works out every bar that it is asked for, so a generous one would take seconds. */
  private countBars(interval: DrillTimeframe, fromMs: number, untilMs: number): number {
    const { schedule } = this.instrument
    const [first, last] = [schedule.dayOfDailyBar(fromMs), schedule.tradingDayOf(untilMs - 1)]
    const minutes = INTRADAY_MINUTES.get(interval)
    if (!minutes) return last - first + 1
    let count = 0
    for (let day = first; day <= last; day++) {
      if (schedule.isTradingDay(day)) count += barsOfDay(schedule, day, minutes).starts.length
    }
    return count
  }

  /** Tells which bars closed at their day's price limit. */
  private limitFlags(
    interval: DrillTimeframe,
    fromMs: number,
    untilMs: number,
  ): (bar: MarketBar) => LimitFlag | undefined {
    const { assetClass, displaySymbol, names, schedule, tickSize } = this.instrument
    if (assetClass !== 'cn-stock' || interval === '1w') return () => undefined
    const limit = this.countBars('1d', fromMs, untilMs) + DAYS_TO_PREVIOUS_CLOSE
    const query = { interval: '1d', nowMs: untilMs - 1, limit } as const
    const days = this.market.bars(this.instrument, query).bars
    const previousCloses = new Map(days.map(({ startMs }, index) => [startMs, days[index - 1]?.close]))
    const limitAt = limitHistoryOf(displaySymbol, names.zh, inferPriceLimitPct(displaySymbol))
    const ticks = (price: number) => Math.round(price / tickSize)
    return ({ startMs, close }) => {
      const dayMs = schedule.dailyBarTime(schedule.tradingDayOf(startMs))
      const [previousClose, percent] = [previousCloses.get(dayMs), Math.round(100 * limitAt(dayMs))]
      if (!previousClose || percent === 0) return undefined
      const limit = (sign: 1 | -1) => Math.round((ticks(previousClose) * (100 + sign * percent)) / 100)
      if (ticks(close) === limit(1)) return 'up'
      return ticks(close) === limit(-1) ? 'down' : undefined
    }
  }

  private startOf(day: Day): number {
    return this.instrument.schedule.dailyBarTime(day)
  }

  private endOf(day: Day): number {
    return this.instrument.schedule.windowsOf(day).at(-1)!.endMs
  }

  /** Moves a bar by whole weeks of the market's own time, so that weekdays and hours stay what they were. */
  private moved(bar: Candle, timeframe: DrillTimeframe): Candle {
    const { schedule } = this.instrument
    const { timezone } = schedule.profile
    const moveTime = (time: number) =>
      instantOnDay(zonedDay(time, timezone) + this.shiftDays, zonedMinute(time, timezone), timezone)
    const isDaily = timeframe === '1d' || timeframe === '1w'
    const time = isDaily ? schedule.dailyBarTime(schedule.dayOfDailyBar(bar.time) + this.shiftDays) : moveTime(bar.time)
    return { ...bar, time, endTime: moveTime(bar.endTime!) }
  }
}

function toCandle(bar: MarketBar, endTime: number, limitFlag: LimitFlag | undefined): Candle {
  const { startMs: time, open, high, low, close, volume, turnover } = bar
  return { time, endTime, open, high, low, close, volume, turnover, ...(limitFlag && { limitFlag }) }
}
