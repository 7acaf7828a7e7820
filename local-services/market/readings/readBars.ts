/*
 * Builds pages of bars from a price history, either by cutting trading days into minute bars or by
 * summing whole days into daily and longer ones. Both ways walk from the newest day that has begun
 * towards the oldest, stop once the limit is met, and reverse what they gathered. On the way,
 * figures in ticks become prices, are multiplied by the scale of their day, and reach `toBar`,
 * which settles whether the bar is final.
 */
import { ticksBetween } from '#local-services/market/prices/DayPath.ts'
import { extend, type Figures } from '#local-services/market/prices/Figures.ts'
import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { CALENDAR_PERIODS, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import type { Adjustment, BarInterval } from '#packages/core/wire/bars.ts'
import { adjustPrice } from '#packages/core/wire/staticBars.ts'
import {
  lastBegunDay,
  lastTickMs,
  revealedDay,
  revealedUntil,
  toPrices,
  type MarketBar,
  type Prices,
} from './MarketBar.ts'

const INTRADAY_MINUTES = {
  '1m': 1,
  '5m': 5,
  '15m': 15,
  '30m': 30,
  '1h': 60,
  '2h': 120,
  '4h': 240,
  '6h': 360,
  '8h': 480,
  '12h': 720,
} as const
const PERIODS = ['1d', ...CALENDAR_PERIODS] as const

type Period = (typeof PERIODS)[number]

export interface BarQuery {
  interval: BarInterval
  nowMs: number
  /** The newest so many; a forming bar counts. */
  limit: number
  /** Only bars that start before this time are read. */
  beforeMs?: number
  /**
   * Bars are unadjusted without one. A payout makes no step in adjusted prices: "qfq" keeps the newest ones as they were
   * traded, and "hfq" the oldest. Volume and turnover are always those that were traded.
   */
  adjustment?: Adjustment | undefined
  /** The time whose prices "qfq" keeps; `nowMs`, unless another is given. */
  adjustedToMs?: number | undefined
}

export interface BarPage {
  /** Oldest first. Only the last can be forming. */
  bars: MarketBar[]
  hasMore: boolean
}

export function readBars(history: PriceHistory, query: BarQuery): BarPage {
  const { interval } = query
  const scaleAt = scalesOf(history, query)
  return isPeriod(interval)
    ? readPeriods(history, interval, query, scaleAt)
    : readIntraday(history, INTRADAY_MINUTES[interval], query, scaleAt)
}

/** What the prices of the day at an index are multiplied by. */
type ScaleAt = (index: number) => number

const UNADJUSTED: ScaleAt = () => 1

function scalesOf(history: PriceHistory, { adjustment = 'raw', nowMs, adjustedToMs = nowMs }: BarQuery): ScaleAt {
  if (adjustment === 'raw') return UNADJUSTED
  // Dividing by the factor of the kept day makes its own scale 1. With factors of 1, 1.1 and 1.21
  // and the last one kept, "qfq" scales by about 0.826, 0.909 and 1, while "hfq" uses the factors
  // as they are.
  const kept = adjustment === 'qfq' ? history.factorAt(lastBegunDay(history, adjustedToMs)) : 1
  // Neighbouring days nearly always lie between the same two payouts.
  let [first, next, scale] = [0, 0, 1]
  return (index) => {
    // The range from `first` up to, but not including, `next` starts out empty, so the first call
    // looks its scale up.
    if (index < first || index >= next) {
      const { exDays } = history
      // Before the first ex-dividend day this is −1, which finds no entry, so the range starts at
      // 0 with a factor of 1. The search needs `exDays` in ascending order.
      const at = exDays.findLastIndex((exDay) => exDay.index <= index)
      first = exDays[at]?.index ?? 0
      next = exDays[at + 1]?.index ?? Infinity
      scale = (exDays[at]?.factor ?? 1) / kept
    }
    return scale
  }
}

function isPeriod(interval: BarInterval): interval is Period {
  // An interval missing from the minute table counts as a period, so a new intraday interval must
  // be added there.
  return !(interval in INTRADAY_MINUTES)
}

function readIntraday(
  history: PriceHistory,
  minutes: number,
  { nowMs, limit, beforeMs = Infinity, adjustment }: BarQuery,
  scaleAt: ScaleAt,
): BarPage {
  const { schedule, futures } = history.instrument
  // `beforeMs` itself is excluded, while the comparisons below include their bound, hence the 1
  // taken off.
  const lastStartMs = Math.min(nowMs, beforeMs - 1)
  const newestFirst: MarketBar[] = []
  for (let index = lastBegunDay(history, lastStartMs); index >= 0; index--) {
    // Checked before the day's path is fetched, so a full page costs no further day. The check in
    // the inner loop covers a page that fills up in the middle of a day.
    if (newestFirst.length >= limit) return { bars: newestFirst.reverse(), hasMore: true }
    const day = history.days.dayAt(index)
    const windows = schedule.windowsOf(day)
    const { starts, ends } = barsOfDay(schedule, day, minutes)
    const path = history.pathAt(index)
    const scale = scaleAt(index)
    const openInterest = futures ? history.openInterestAt(index) : null
    for (let i = starts.findLastIndex((startMs) => startMs <= lastStartMs); i >= 0; i--) {
      if (newestFirst.length >= limit) return { bars: newestFirst.reverse(), hasMore: true }
      const [startMs, endMs] = [starts[i]!, ends[i]!]
      // A forming bar ends with the newest visible tick. As `startMs` is at most `nowMs`, this
      // lies after the start, so the range read below is never empty.
      const untilMs = Math.min(endMs, revealedUntil(nowMs))
      const span = { startMs, endMs, index, ticks: ticksBetween(windows, startMs, untilMs), openInterest }
      const prices = scaled(toPrices(history, path.between(startMs, untilMs)!), scale)
      const bar = toBar(history, prices, span, nowMs)
      if (adjustment === 'hfq') bar.adjustmentFactor = scale
      if (i === 0) tellPreviousClose(bar, history, index, scaleAt)
      newestFirst.push(bar)
    }
  }
  return { bars: newestFirst.reverse(), hasMore: false }
}

function readPeriods(
  history: PriceHistory,
  period: Period,
  { nowMs, limit, beforeMs = Infinity, adjustment }: BarQuery,
  scaleAt: ScaleAt,
): BarPage {
  const { schedule } = history.instrument
  const startOf = (day: Day) => (period === '1d' ? day : periodStartDay(day, period))
  const newestFirst: MarketBar[] = []
  // The walk starts at `nowMs` even when `beforeMs` is earlier. Starting at `beforeMs` could land
  // inside a period and leave its later days out of the bar.
  let last = lastBegunDay(history, nowMs)
  while (last >= 0 && newestFirst.length < limit) {
    const firstDay = startOf(history.days.dayAt(last))
    // A period may begin on a day without trading, so its first index is the one after the last
    // trading day before it.
    const first = history.days.indexUpTo(firstDay - 1) + 1
    const startMs = schedule.dailyBarTime(firstDay)
    if (startMs < beforeMs) {
      const range = { first, last, startMs, holds: (day: Day) => startOf(day) === firstDay }
      const bar = sumDays(history, range, nowMs, scaleAt)
      // A bar that spans a payout has days of different scales; it tells the one that its close
      // was multiplied by.
      if (adjustment === 'hfq') bar.adjustmentFactor = scaleAt(last)
      if (period === '1d') {
        tellPreviousClose(bar, history, first, scaleAt)
        const settlement = history.changedSettlement(first)
        if (settlement !== undefined) bar.previousSettlement = history.toPrice(settlement)
      }
      newestFirst.push(bar)
    }
    last = first - 1
  }
  return { bars: newestFirst.reverse(), hasMore: last >= 0 }
}

/** Adjusted prices have no step on an ex-dividend day, so the close before is the right one there. */
function tellPreviousClose(bar: MarketBar, history: PriceHistory, index: number, scaleAt: ScaleAt): void {
  // The comparison is by identity: adjusted bars get no previous close even where their scale
  // happens to be 1.
  if (scaleAt === UNADJUSTED && history.isExDay(index)) bar.previousClose = history.toPrice(history.closeBefore(index))
}

interface DayRange {
  first: number
  last: number
  startMs: number
  holds: (day: Day) => boolean
}

function sumDays(
  history: PriceHistory,
  { first, last, startMs, holds }: DayRange,
  nowMs: number,
  scaleAt: ScaleAt,
): MarketBar {
  const { schedule, futures } = history.instrument
  let [figures, ticks, scale] = [undefined as Figures | undefined, 0, scaleAt(first)]
  const hasPayout = scaleAt(last) !== scale
  let beforePayout: Prices | undefined
  for (let index = first; index <= last; index++) {
    // Days of one scale are summed in ticks, and the sum is converted when the scale changes. With
    // scales of 0.9, 0.9 and 1, the first two days are scaled together and then joined with the
    // third.
    if (hasPayout && figures && scaleAt(index) !== scale) {
      beforePayout = joined(beforePayout, scaled(toPrices(history, figures), scale))
      figures = undefined
      scale = scaleAt(index)
    }
    figures = extend(figures, revealedDay(history, index, nowMs))
    ticks += ticksBetween(schedule.windowsOf(history.days.dayAt(index)), -Infinity, revealedUntil(nowMs))
  }
  let closingDay = history.days.dayAt(last)
  // The bar ends with the last trading day of its period, which may still lie ahead. If a period
  // ran from Monday to Friday, a read on Wednesday would move on to Friday, and the bar would stay
  // unfinished until that day's close.
  while (holds(schedule.nextTradingDay(closingDay))) closingDay = schedule.nextTradingDay(closingDay)
  const endMs = schedule.windowsOf(closingDay).at(-1)!.endMs
  const bar = toBar(
    history,
    joined(beforePayout, scaled(toPrices(history, figures!), scale)),
    { startMs, endMs, index: last, ticks, openInterest: futures ? history.openInterestAt(last) : null },
    nowMs,
  )
  // `toBar` leaves the settlement null, so intraday bars never carry one.
  if (futures && bar.isFinal) bar.settle = history.toPrice(history.settlementAt(last))
  return bar
}

function scaled(prices: Prices, scale: number): Prices {
  if (scale === 1) return prices
  return {
    open: adjustPrice(prices.open, scale),
    high: adjustPrice(prices.high, scale),
    low: adjustPrice(prices.low, scale),
    close: adjustPrice(prices.close, scale),
    volume: prices.volume,
    turnover: prices.turnover,
  }
}

/**
 * The order of the arguments matters, and both must already be scaled, since their highs and lows
 * are compared directly.
 */
function joined(earlier: Prices | undefined, later: Prices): Prices {
  if (!earlier) return later
  return {
    open: earlier.open,
    high: Math.max(earlier.high, later.high),
    low: Math.min(earlier.low, later.low),
    close: later.close,
    volume: earlier.volume + later.volume,
    turnover: earlier.turnover + later.turnover,
  }
}

interface BarSpan {
  startMs: number
  endMs: number
  /** The index of the bar's last day. */
  index: number
  ticks: number
  openInterest: number | null
}

function toBar(
  history: PriceHistory,
  { open, high, low, close, volume, turnover }: Prices,
  { startMs, endMs, index, ticks, openInterest }: BarSpan,
  nowMs: number,
): MarketBar {
  // The last tick is visible before the bar ends, so the revision needs one more step for the end
  // itself: a bar of 60 ticks stands at 60 during its last tick and at 61 once final.
  const isFinal = endMs <= nowMs
  const updatedAtMs = isFinal ? endMs : lastTickMs(history, index, nowMs)
  return {
    startMs,
    endMs,
    open,
    high,
    low,
    close,
    volume,
    turnover,
    openInterest,
    settle: null,
    isFinal,
    revision: ticks + Number(isFinal),
    updatedAtMs,
  }
}
