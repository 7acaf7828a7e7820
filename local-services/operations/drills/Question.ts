import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { Candle, LimitFlag } from '#packages/core/bars/Candle.ts'
import { priceScaleOfTick } from '#packages/core/instruments/prices/resolvePriceScale.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { dayOfDate, type Day } from '#packages/core/markets/zones/days.ts'
import { periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import { instantOnDay, zonedDay, zonedMinute } from '#packages/core/markets/zones/zoneOffset.ts'
import type { Adjustment } from '#packages/core/wire/bars.ts'
import type { DrillReview, DrillTimeframe } from '#packages/core/wire/drills.ts'

/** The trading days after a question, for its review. */
export const FUTURE_DAYS = 20
/** A Monday. Every question's first day of trading lies in this week, so that its dates tell nothing. */
const SHOWN_WEEK = dayOfDate(2001, 1, 8)
const VIEW_YEARS = 2
const INTRADAY_MINUTES = new Map<DrillTimeframe, number>([
  ['15m', 15],
  ['30m', 30],
  ['1h', 60],
])

/** Where a question lies. It is kept apart from the user's documents, because an export holds all of those. */
export interface StoredQuestion {
  instrumentId: string
  /** Absent in older questions. */
  symbol?: DrillReview['symbol']
  /** The session's bars begin with this day, the first of a week. */
  firstDay: Day
  /** The last day that the user sees before trading. */
  anchorDay: Day
  lastDay: Day
  /** Questions from before there were payouts name none, and are unadjusted. */
  adjustment?: Adjustment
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

  /** What came after the question. */
  future(timeframe: DrillTimeframe, isShown: boolean): Candle[] {
    const { schedule } = this.instrument
    let day = this.stored.lastDay
    for (let count = 0; count < FUTURE_DAYS; count++) day = schedule.nextTradingDay(day)
    const endMs = this.endOf(this.stored.lastDay)
    const bars = this.read(timeframe, this.endOf(day), this.startOf(this.stored.lastDay))
    const after = bars.filter(({ time }) => time >= endMs)
    return isShown ? after.map((bar) => this.moved(bar, timeframe)) : after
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
    const { adjustment, dealtAtMs: adjustedToMs } = this.stored
    const query = { interval, nowMs, limit, beforeMs: untilMs, adjustment, adjustedToMs }
    const toTick = (price: number) => Math.round(price * this.priceScale) / this.priceScale
    return this.market
      .bars(this.instrument, query)
      .bars.filter(({ startMs }) => startMs >= fromMs)
      .map((bar) => {
        const { startMs: time, open, high, low, close, volume, turnover } = bar
        const limitFlag = interval === '1w' ? undefined : this.limitFlagOf(bar, interval, nowMs)
        return {
          time,
          endTime: Math.min(bar.endMs, untilMs),
          open: toTick(open),
          high: toTick(high),
          low: toTick(low),
          close: toTick(close),
          volume,
          turnover,
          ...(limitFlag && { limitFlag }),
        }
      })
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

  /** Tells whether a bar closed at its day's price limit, in the prices that were traded. */
  private limitFlagOf({ startMs }: MarketBar, interval: DrillTimeframe, nowMs: number): LimitFlag | undefined {
    const { market, instrument, stored } = this
    const day = instrument.schedule.tradingDayOf(startMs)
    const { limits, high, low } = market.day(instrument, day, stored.dealtAtMs) ?? {}
    if (!limits || (high !== limits.up && low !== limits.down)) return undefined
    const [traded] = market.bars(instrument, { interval, nowMs, limit: 1, beforeMs: startMs + 1 }).bars
    if (traded!.close === limits.up) return 'up'
    return traded!.close === limits.down ? 'down' : undefined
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
