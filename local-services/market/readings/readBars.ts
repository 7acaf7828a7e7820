import { ticksBetween } from '#local-services/market/prices/DayPath.ts'
import { extend, type Figures } from '#local-services/market/prices/Figures.ts'
import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { CALENDAR_PERIODS, periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import { lastBegunDay, lastTickMs, revealedDay, revealedUntil, toPrices, type MarketBar } from './MarketBar.ts'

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
}

export interface BarPage {
  /** Oldest first. Only the last can be forming. */
  bars: MarketBar[]
  hasMore: boolean
}

export function readBars(history: PriceHistory, query: BarQuery): BarPage {
  const { interval } = query
  return isPeriod(interval)
    ? readPeriods(history, interval, query)
    : readIntraday(history, INTRADAY_MINUTES[interval], query)
}

function isPeriod(interval: BarInterval): interval is Period {
  return !(interval in INTRADAY_MINUTES)
}

function readIntraday(
  history: PriceHistory,
  minutes: number,
  { nowMs, limit, beforeMs = Infinity }: BarQuery,
): BarPage {
  const { schedule, futures } = history.instrument
  const lastStartMs = Math.min(nowMs, beforeMs - 1)
  const newestFirst: MarketBar[] = []
  for (let index = lastBegunDay(history, lastStartMs); index >= 0; index--) {
    if (newestFirst.length >= limit) return { bars: newestFirst.reverse(), hasMore: true }
    const day = history.days.dayAt(index)
    const windows = schedule.windowsOf(day)
    const { starts, ends } = barsOfDay(schedule, day, minutes)
    const path = history.pathAt(index)
    const openInterest = futures ? history.openInterestAt(index) : null
    for (let i = starts.findLastIndex((startMs) => startMs <= lastStartMs); i >= 0; i--) {
      if (newestFirst.length >= limit) return { bars: newestFirst.reverse(), hasMore: true }
      const [startMs, endMs] = [starts[i]!, ends[i]!]
      const untilMs = Math.min(endMs, revealedUntil(nowMs))
      const span = { startMs, endMs, index, ticks: ticksBetween(windows, startMs, untilMs), openInterest }
      newestFirst.push(toBar(history, path.between(startMs, untilMs)!, span, nowMs))
    }
  }
  return { bars: newestFirst.reverse(), hasMore: false }
}

function readPeriods(history: PriceHistory, period: Period, { nowMs, limit, beforeMs = Infinity }: BarQuery): BarPage {
  const { schedule } = history.instrument
  const startOf = (day: Day) => (period === '1d' ? day : periodStartDay(day, period))
  const newestFirst: MarketBar[] = []
  let last = lastBegunDay(history, nowMs)
  while (last >= 0 && newestFirst.length < limit) {
    const firstDay = startOf(history.days.dayAt(last))
    const first = history.days.indexUpTo(firstDay - 1) + 1
    const startMs = schedule.dailyBarTime(firstDay)
    if (startMs < beforeMs)
      newestFirst.push(sumDays(history, { first, last, startMs, holds: (day) => startOf(day) === firstDay }, nowMs))
    last = first - 1
  }
  return { bars: newestFirst.reverse(), hasMore: last >= 0 }
}

interface DayRange {
  first: number
  last: number
  startMs: number
  holds: (day: Day) => boolean
}

function sumDays(history: PriceHistory, { first, last, startMs, holds }: DayRange, nowMs: number): MarketBar {
  const { schedule, futures } = history.instrument
  let [figures, ticks] = [undefined as Figures | undefined, 0]
  for (let index = first; index <= last; index++) {
    figures = extend(figures, revealedDay(history, index, nowMs))
    ticks += ticksBetween(schedule.windowsOf(history.days.dayAt(index)), -Infinity, revealedUntil(nowMs))
  }
  let closingDay = history.days.dayAt(last)
  while (holds(schedule.nextTradingDay(closingDay))) closingDay = schedule.nextTradingDay(closingDay)
  const endMs = schedule.windowsOf(closingDay).at(-1)!.endMs
  const bar = toBar(
    history,
    figures!,
    { startMs, endMs, index: last, ticks, openInterest: futures ? history.openInterestAt(last) : null },
    nowMs,
  )
  if (futures && bar.isFinal) bar.settle = history.toPrice(history.settlementAt(last))
  return bar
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
  figures: Figures,
  { startMs, endMs, index, ticks, openInterest }: BarSpan,
  nowMs: number,
): MarketBar {
  const isFinal = endMs <= nowMs
  const { open, high, low, close, volume, turnover } = toPrices(history, figures)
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
