// Builds longer bars from shorter ones: custom timeframes from the service's minutes, and weeks from the static days.
import { countBefore } from '#market-data/bars/candleFacts.ts'
import type { Candle, CandleFactState } from '#packages/core/bars/Candle.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { barAt } from '#packages/core/markets/bar-grid/barGrid.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { periodStartDay } from '#packages/core/markets/zones/periodStartDate.ts'
import type { BarsPage } from './BarsPage.ts'

/** A bar is in the first of these states that any of its parts is in. */
const STATES_LEAST_SETTLED_FIRST: CandleFactState[] = ['forming', 'provisional', 'corrected', 'final']

/**
 * Returns the newest `countBack` bars of `timeframe` that the page's bars add up to. A bar of which only a part lies
 * on the page is left out, except the newest bar of the series, which is still forming.
 */
export function aggregatePage(
  page: BarsPage,
  instrument: SessionInstrument,
  timeframe: string,
  { countBack, to: beforeMs }: { countBack: number; to?: number | undefined },
): BarsPage {
  const parts = (page.liveCandle ? [...page.bars, page.liveCandle] : page.bars).filter(
    (part) => part._factState !== 'rejected',
  )
  const whole = aggregateCandles(parts, instrument, timeframe)
  if (whole.length === 0) return { ...page, bars: [], liveCandle: null }
  if (page.hasMore && whole[0]!.time < parts[0]!.time) whole.shift()

  const newest = whole.at(-1)
  if (newest && parts.at(-1)!.endTime! < newest.endTime!) {
    if (beforeMs === undefined) whole[whole.length - 1] = { ...newest, _factState: 'forming', _factPlane: 'hot' }
    else if (newest.endTime! > beforeMs) whole.pop()
  }
  const hasMore = page.hasMore || whole.length > countBack
  const bars = whole.slice(-countBack)
  const nextTime = hasMore ? (bars[0]?.time ?? page.nextTime) : undefined
  const liveCandle = bars.at(-1)?._factState === 'forming' ? bars.pop()! : null
  return { ...page, bars, liveCandle, hasMore, nextTime, noData: bars.length === 0 && !liveCandle }
}

function aggregateCandles(parts: Candle[], instrument: SessionInstrument, timeframe: string): Candle[] {
  const schedule = tradingScheduleOf(instrument)
  const minutes = intradayTimeframeMinutes(timeframe)
  const candles: Candle[] = []
  for (let first = 0; first < parts.length;) {
    const { time } = parts[first]!
    const startTime = minutes
      ? Math.min(barAt(schedule, time, minutes).startMs, time)
      : schedule.dailyBarTime(periodStartDay(schedule.dayOfDailyBar(time), '1w'))
    const endTime = barCloseTime(instrument, timeframe, time)
    const next = Math.max(countBefore(parts, endTime), first + 1)
    candles.push(joinParts(parts.slice(first, next), startTime, endTime))
    first = next
  }
  return candles
}

function joinParts(parts: Candle[], startTime: number, endTime: number): Candle {
  const [first, last] = [parts[0]!, parts.at(-1)!]
  const sum = (figureOf: (part: Candle) => number | undefined) =>
    parts.reduce((total, part) => total + (figureOf(part) ?? 0), 0)
  return {
    ...last,
    time: startTime,
    startTime,
    endTime,
    open: first.open,
    ...(first.prevClose !== undefined && { prevClose: first.prevClose }),
    high: Math.max(...parts.map(({ high }) => high)),
    low: Math.min(...parts.map(({ low }) => low)),
    volume: sum(({ volume }) => volume),
    turnover: sum(({ turnover }) => turnover),
    // The sum rises with every change of a part. The last part's own revision would fall back when a new part begins.
    _factRevision: sum(({ _factRevision }) => _factRevision),
    _factState: STATES_LEAST_SETTLED_FIRST.find((state) => parts.some((part) => part._factState === state)),
    _factUpdatedAt: Math.max(...parts.map((part) => part._factUpdatedAt ?? 0)),
  }
}
