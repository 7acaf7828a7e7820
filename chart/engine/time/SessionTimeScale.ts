import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { marketTimeZone, marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import {
  buildCalendarBarModel,
  type CalendarBarModel,
  calendarIndexToTime,
  calendarTimeToIndex,
} from './calendarBarModel.ts'
import { SessionGrid } from './SessionGrid.ts'
import { slotToTime, timeToSlot } from './slotMapping.ts'
import { type TimeParts, timePartsInZone } from './TimeParts.ts'

const DEFAULT_MARKET = 'SH'
const INTERVAL_SAMPLE_GAPS = 40

/**
 * Maps slots to times and back, inside the loaded bars and beyond them: intraday along the instrument's trading
 * sessions, otherwise along the calendar. A slot's time is the start of its period.
 */
export class SessionTimeScale {
  private minutes = MINUTES_PER_DAY
  private marketTimeZone = marketTimeZoneForMarket(DEFAULT_MARKET)
  private schedule = tradingScheduleOf({ market: DEFAULT_MARKET })
  /** The grid of an intraday timeframe. It does not depend on the bars, so ticks never rebuild it. */
  private sessionGrid: SessionGrid | undefined
  private modelMemo:
    | { bars: ChartBars; generation: number; length: number; interval: number; model: CalendarBarModel | null }
    | undefined

  /** `details` are what the catalogue knows beyond market and code: a type or a profile may mean other hours. */
  setMarketContext(market: string, timeframe: string, symbol: string, details?: SessionInstrument): void {
    this.minutes = getMinutes(timeframe)
    // Market FX also lists metals and shares that keep New York's clock.
    this.marketTimeZone = marketTimeZone({ market, type: details?.type, code: symbol })
    this.schedule = tradingScheduleOf({
      ...details,
      market: normalizeMarketCode(market, symbol) ?? DEFAULT_MARKET,
      symbol,
    })
    this.sessionGrid = this.isSessionAwareIntraday() ? new SessionGrid(this.schedule, this.minutes) : undefined
    this.modelMemo = undefined
  }

  isSessionAwareIntraday(): boolean {
    return this.minutes > 0 && this.minutes < MINUTES_PER_DAY
  }

  getTimeframeDefaultIntervalMs(): number {
    return this.minutes * MINUTE_MS || DAY_MS
  }

  /** Returns the median gap of the latest bars. */
  computeTypicalInterval({ time }: BarColumns): number {
    const latest = time.subarray(-INTERVAL_SAMPLE_GAPS - 1)
    const gaps = latest
      .subarray(1)
      .map((barTime, i) => barTime - latest[i]!)
      .filter((gap) => gap > 0)
      .toSorted()
    return gaps[gaps.length >> 1] ?? this.getTimeframeDefaultIntervalMs()
  }

  /** Returns the start of the slot's period. Without bars it returns the current time. */
  indexToTime(index: number, bars: ChartBars, typicalInterval: number): number {
    const model = this.getCalendarBarModel(bars, typicalInterval)
    if (!model) return Date.now()
    return this.sessionGrid ? slotToTime(index, bars.time, this.sessionGrid) : calendarIndexToTime(index, bars, model)
  }

  /** Returns the slot whose period holds the time; in a gap, the next one. */
  timeToIndex(time: number, bars: ChartBars, typicalInterval: number): number {
    const model = this.getCalendarBarModel(bars, typicalInterval)
    if (!model) return 0
    if (this.sessionGrid) return timeToSlot(time, bars.time, this.sessionGrid)
    return calendarTimeToIndex(this.minutes > 0 ? this.withinTradingDate(time) : time, bars, model)
  }

  /** Returns the model by which slots continue beyond the data, or null without bars. */
  getCalendarBarModel(bars: ChartBars, interval: number): CalendarBarModel | null {
    const { generation, length } = bars
    const memo = this.modelMemo
    if (memo?.bars === bars && memo.generation === generation && memo.length === length && memo.interval === interval) {
      return memo.model
    }
    const model = buildCalendarBarModel(this.minutes, bars, interval, {
      tradesAllWeek: this.schedule.profile.is247 === true,
    })
    this.modelMemo = { bars, generation, length, interval, model }
    return model
  }

  getTimeParts(time: number, zone = this.marketTimeZone): TimeParts {
    return timePartsInZone(time, zone)
  }

  getMarketTimezone(): string {
    return this.marketTimeZone
  }

  /** A futures night belongs to the bar of the next trading date. */
  private withinTradingDate(time: number): number {
    return Math.max(time, this.schedule.dailyBarTime(this.schedule.tradingDayOf(time)))
  }
}
