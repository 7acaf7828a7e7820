// The minute axis of the intraday view, and how bars are laid onto it.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { barsOfDay } from '#packages/core/markets/bar-grid/barGrid.ts'
import { tradingScheduleOf, type TradingSchedule } from '#packages/core/markets/sessions/TradingSchedule.ts'
import {
  dateKeyOfDay,
  DAY_MS,
  dayOfDateKey,
  HOUR_MS,
  MINUTE_MS,
  twoDigits,
  type Day,
} from '#packages/core/markets/zones/days.ts'

/** Both markets keep this offset all year. */
const ZONE_OFFSET_MS = 8 * HOUR_MS
const MAX_LOGGED_MISSES = 5

/** "CN" stands for Shanghai, Shenzhen and Beijing. It names a minute by its end, and Hong Kong by its start. */
export type IntradayMarket = 'CN' | 'HK'

export interface IntradayPlotBar {
  /** The bar's key: its end for "CN", and otherwise its start. */
  time: number
  open: number
  high: number
  low: number
  close: number
  volume: number
  turnover: number
  /** False for a minute that is known from a quote alone. */
  quantityKnown: boolean
}

/** The keys are trading dates, written "YYYY-MM-DD". */
export type SessionOpens = ReadonlyMap<string, number>

export type SlotValues = (number | null)[]

/** Each list has one element for each slot. */
export interface AxisSeries {
  axis: string[]
  opens: SlotValues
  prices: SlotValues
  volumes: SlotValues
  /** The plain mean of the day's prices so far. It is not weighted by volume. */
  avgPrices: SlotValues
  /** The index of the slot's bar, or −1. */
  barIndices: number[]
  /** The slots of each day, `end` excluded. */
  days: { date: string; start: number; end: number }[]
}

const log = createLogger('Intraday')

export function intradayScheduleOf(market: IntradayMarket): TradingSchedule {
  return tradingScheduleOf(market === 'CN' ? { market: 'SH', code: '600000' } : { market: 'HK', code: '00700' })
}

export function dayOfTime(timeMs: number): Day {
  return Math.floor((timeMs + ZONE_OFFSET_MS) / DAY_MS)
}

/** Minutes since midnight, with a fraction. */
export function minuteOfDay(timeMs: number): number {
  return ((timeMs + ZONE_OFFSET_MS) % DAY_MS) / MINUTE_MS
}

export function tradingDateOf(timeMs: number): string {
  return dateKeyOfDay(dayOfTime(timeMs))
}

/** `bars` are in time order. With a `dayCount` above 1, each label begins with its date. */
export function mapBarsToAxis(
  bars: readonly IntradayPlotBar[],
  market: IntradayMarket = 'CN',
  dayCount = 1,
  sessionOpens?: SessionOpens,
): AxisSeries {
  const opens = market === 'CN' ? sessionOpens : undefined
  const indexByKey = new Map(bars.map(({ time }, index) => [time, index]))
  const days = new Set([...bars.map(({ time }) => dayOfTime(time)), ...Array.from(opens?.keys() ?? [], dayOfDateKey)])
  const shownDays = [...days].sort((a, b) => a - b).slice(-dayCount)
  const series: AxisSeries = { axis: [], opens: [], prices: [], volumes: [], avgPrices: [], barIndices: [], days: [] }

  for (const day of shownDays) {
    const date = dateKeyOfDay(day)
    const start = series.axis.length
    let sum = 0
    let count = 0
    for (const { key, labelMs } of slotsOf(market, day)) {
      const index = indexByKey.get(key) ?? -1
      const bar = bars[index]
      const opening = series.axis.length === start ? opens?.get(date) : undefined
      const price = priceOrNull(bar ? bar.close : opening)
      series.axis.push(dayCount > 1 ? `${date} ${minuteLabelOf(labelMs)}` : minuteLabelOf(labelMs))
      series.barIndices.push(index)
      series.opens.push(bar ? bar.open : price)
      series.prices.push(price)
      series.volumes.push(bar?.quantityKnown ? bar.volume : null)
      series.avgPrices.push(price === null ? null : (sum += price) / ++count)
    }
    series.days.push({ date, start, end: series.axis.length })
  }
  if (bars.length > 0 && series.barIndices.every((index) => index < 0)) {
    const missed = bars.slice(0, MAX_LOGGED_MISSES).map(({ time }) => new Date(time).toISOString())
    log.warn(`None of ${bars.length} bars lies on the minute axis.`, missed)
  }
  return series
}

interface Slot {
  /** Of the bar that belongs here. */
  key: number
  labelMs: number
}

/** A day begins with a slot for its opening, before the first minute ends. Every other slot is labelled by its minute's end. */
function slotsOf(market: IntradayMarket, day: Day): Slot[] {
  const { starts, ends } = barsOfDay(intradayScheduleOf(market), day, 1)
  const [openingMs] = starts
  if (openingMs === undefined) return []
  const minutes = Array.from(ends, (end, at) => ({ key: market === 'CN' ? end : starts[at]!, labelMs: end }))
  // In Hong Kong the opening's time is the key of the first minute.
  return [{ key: market === 'CN' ? openingMs : NaN, labelMs: openingMs }, ...minutes]
}

function minuteLabelOf(timeMs: number): string {
  const minute = minuteOfDay(timeMs)
  return `${twoDigits(Math.floor(minute / 60))}:${twoDigits(minute % 60)}`
}

export function priceOrNull(value: number | null | undefined): number | null {
  return value && value > 0 && value < Infinity ? value : null
}
