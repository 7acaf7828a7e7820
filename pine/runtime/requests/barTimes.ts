// When bars close, and which bars make up a longer one. A request may only show what had closed, so both must agree
// with the charts. Without an instrument there are no trading hours, and the UTC clock stands in.
import { createBarColumns, sliceBars, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'
import { barCloseTime, hkCloseAuctionBarEnd } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { barAt } from '#packages/core/markets/bar-grid/barGrid.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { DAY_MS, dateOfDay, dayOfDate, MINUTE_MS, SECOND_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { parsePineTimeframe, type PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import type { PineBarSeries } from '#pine/PineExecuteOptions.ts'

const MAX_REQUEST_MINUTES = 1440
const INFERENCE_GAPS = 200
const FIRST_MONDAY = dayOfDate(1970, 1, 5)
const MINUTE = parsePineTimeframe('1')!
const UNIT_RANKS = { seconds: 0, minutes: 0, days: 1, weeks: 2, months: 3 }

const PERIOD_WORDS = new Map(
  Object.entries({ D: 'd 1d daily', W: 'w 1w weekly', M: 'm 1mo monthly', 60: '1h' }).flatMap(([period, words]) =>
    words.split(' ').map((word) => [word, period]),
  ),
)

export interface TimedBars {
  bars: BarColumns
  timeframe: PineTimeframeInfo
  instrument?: SessionInstrument
  closeTimes: Column
}

/** The timeframes that a request serves. Quarters and years are none of them, and "12M" must never mean twelve minutes. */
export function normalizeRequestTimeframe(text: string): string | undefined {
  const trimmed = text.trim()
  if (trimmed === '1M') return 'M'
  const minutes = Number(/^(\d+)m?$/.exec(trimmed)?.[1])
  return minutes >= 1 && minutes <= MAX_REQUEST_MINUTES ? String(minutes) : PERIOD_WORDS.get(trimmed.toLowerCase())
}

/** Whether `b` is coarser than `a`. 1440 minutes are finer than a day. */
export function isCoarserTimeframe(a: PineTimeframeInfo, b: PineTimeframeInfo): boolean {
  return (UNIT_RANKS[b.unit] - UNIT_RANKS[a.unit] || b.seconds - a.seconds) > 0
}

export function withCloseTimes({ bars, timeframe: given, instrument }: PineBarSeries): TimedBars {
  const timeframe = given ? (parsePineTimeframe(given) ?? MINUTE) : inferRequestTimeframe(bars)
  const closeTimeOf = closeTimeReader(instrument, timeframe.period)
  const closeTimes = bars.time.map((time, index) => {
    // Without trading hours, a month's length is only a bound.
    return instrument ? closeTimeOf(time) : Math.min(closeTimeOf(time), bars.time[index + 1] ?? Infinity)
  })
  return { bars, timeframe, instrument, closeTimes }
}

/** Returns a function from the time of a bar to the time of its close. */
export function closeTimeReader(instrument: SessionInstrument | undefined, period: string): (time: number) => number {
  const timeframe = parsePineTimeframe(period) ?? MINUTE
  const lengthMs = timeframe.unit === 'months' ? timeframe.multiplier * 31 * DAY_MS : timeframe.seconds * SECOND_MS
  if (!instrument || timeframe.unit === 'seconds') return (time) => time + lengthMs
  const id = timeframeIdOf(timeframe)
  if (timeframe.unit !== 'minutes') return (time) => barCloseTime(instrument, id, time)
  const schedule = tradingScheduleOf(instrument)
  return (time) => {
    const closeTime = barCloseTime(instrument, id, time)
    // The grid gives a bar of the extended hours the close of the next regular one, hours later.
    return barAt(schedule, time, timeframe.multiplier).startMs > time ? Math.min(closeTime, time + lengthMs) : closeTime
  }
}

/** Bars that had closed by this time are older than the series. A future's first day begins the evening before. */
export function timeBeforeFirstBar({ bars, timeframe, instrument }: TimedBars): number {
  const first = bars.time[0] ?? Infinity
  if (!instrument || isIntraday(timeframe) || bars.length === 0) return first
  const schedule = tradingScheduleOf(instrument)
  return schedule.windowsOf(schedule.previousTradingDay(schedule.dayOfDailyBar(first))).at(-1)?.endMs ?? first
}

/** Joins bars into those of a timeframe, unless theirs is as coarse. */
export function resampleCandles(source: TimedBars, timeframe: PineTimeframeInfo): TimedBars {
  if (!isCoarserTimeframe(source.timeframe, timeframe)) return source
  const { bars, instrument } = source
  const groupOf = periodReader(source, timeframe)
  const closeTimeOf = closeTimeReader(instrument, timeframe.period)
  const joined = createBarColumns(bars.length)
  const closeTimes: number[] = []
  let lastKey = NaN
  for (let i = 0; i < bars.length; i++) {
    const { key, time } = groupOf(bars.time[i]!)
    const isFirst = key !== lastKey
    const at = isFirst ? closeTimes.length : closeTimes.length - 1
    lastKey = key
    if (isFirst) {
      joined.time[at] = time
      joined.open[at] = bars.open[i]!
      closeTimes[at] = instrument ? closeTimeOf(time) : -Infinity
    }
    joined.high[at] = isFirst ? bars.high[i]! : Math.max(joined.high[at]!, bars.high[i]!)
    joined.low[at] = isFirst ? bars.low[i]! : Math.min(joined.low[at]!, bars.low[i]!)
    joined.close[at] = bars.close[i]!
    joined.volume[at]! += bars.volume[i] || 0
    // A week that reaches into the next month closes after its month does.
    closeTimes[at] = Math.max(closeTimes[at]!, source.closeTimes[i]!)
  }
  return {
    bars: sliceBars(joined, 0, closeTimes.length),
    timeframe,
    instrument,
    closeTimes: Float64Array.from(closeTimes),
  }
}

export function toHeikinAshi(source: TimedBars): TimedBars {
  const { length, time, open, high, low, close, volume } = source.bars
  const bars = { ...createBarColumns(length), time, volume }
  for (let i = 0; i < length; i++) {
    bars.open[i] = i === 0 ? (open[0]! + close[0]!) / 2 : (bars.open[i - 1]! + bars.close[i - 1]!) / 2
    bars.close[i] = (open[i]! + high[i]! + low[i]! + close[i]!) / 4
    bars.high[i] = Math.max(high[i]!, bars.open[i]!, bars.close[i]!)
    bars.low[i] = Math.min(low[i]!, bars.open[i]!, bars.close[i]!)
  }
  return { ...source, bars }
}

/**
 * For a bar's time, what tells the bar of the target that it belongs to from the others, and the time that this one
 * carries. For days and longer the key is the first day.
 */
export function periodReader(
  source: Pick<TimedBars, 'timeframe' | 'instrument'>,
  target: PineTimeframeInfo,
): (time: number) => { key: number; time: number } {
  const { instrument } = source
  const schedule = instrument && tradingScheduleOf(instrument)
  if (isIntraday(target)) {
    return (time) => {
      if (!instrument || !schedule) return { key: Math.floor(time / (target.seconds * SECOND_MS)), time }
      const isAuction = hkCloseAuctionBarEnd(instrument, '1m', time) !== null
      const start = isAuction ? time : barAt(schedule, time, target.seconds / 60).startMs
      return { key: start, time: start }
    }
  }
  const dayOf = (time: number) => {
    if (!schedule) return Math.floor(time / DAY_MS)
    return isIntraday(source.timeframe) ? schedule.tradingDayOf(time) : schedule.dayOfDailyBar(time)
  }
  return (time) => {
    const day = firstDayOfPeriod(dayOf(time), target)
    return { key: day, time: schedule?.dailyBarTime(day) ?? time }
  }
}

/** The first day of the period that holds the day. */
export function firstDayOfPeriod(day: Day, { unit, multiplier }: PineTimeframeInfo): Day {
  const roundDown = (count: number, step: number) => Math.floor(count / step) * step
  if (unit === 'days') return roundDown(day, multiplier)
  if (unit === 'weeks') return FIRST_MONDAY + roundDown(periodStartDay(day, '1w') - FIRST_MONDAY, 7 * multiplier)
  const { year, month } = dateOfDay(day)
  return dayOfDate(year, 1 + roundDown(month - 1, multiplier), 1)
}

export function isIntraday({ unit }: PineTimeframeInfo): boolean {
  return UNIT_RANKS[unit] === 0
}

function timeframeIdOf({ period, unit, multiplier }: PineTimeframeInfo): string {
  const standard = { D: '1d', W: '1w', M: '1mo', '3M': '1q', '12M': '1y' }[period]
  return standard ?? `custom_${multiplier}${unit === 'minutes' ? 'm' : period.at(-1)}`
}

/** Only for bars that come without their timeframe: breaks in the trading day make this guess too long. */
function inferRequestTimeframe({ time }: BarColumns): PineTimeframeInfo {
  const gaps = time.subarray(1, INFERENCE_GAPS + 1).map((next, index) => (next - time[index]!) / MINUTE_MS)
  const sorted = gaps.filter((gap) => gap > 0).sort()
  const minutes = sorted[sorted.length >> 1] ?? 60
  const days = minutes / MAX_REQUEST_MINUTES
  const period =
    days >= 20 ? 'M' : days >= 5 ? 'W' : days >= 0.75 ? 'D' : String(clamp(Math.round(minutes), 1, MAX_REQUEST_MINUTES))
  return parsePineTimeframe(period)!
}
