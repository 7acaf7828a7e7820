import { resolveDisplayTimeZone } from '#app/i18n/time/zoneTexts.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { timePartsInZone, type TimeParts } from '#chart/engine/time/TimeParts.ts'
import { intradayTimeframeMinutes } from '#packages/core/markets/bar-grid/intradayTimeframeMinutes.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { dailyBarTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zoneOffsetMs } from '#packages/core/markets/zones/zoneOffset.ts'

/** The cache holds enough bar times for several screens of the thinnest candles. */
const REMEMBERED_TIMES = 16_384

/** What tells how the chart names its bars. */
export type TimedChart = Pick<PassContext, 'viewport' | 'currentMarket' | 'currentSymbolCode' | 'currentTimeframe'>

const readers = new WeakMap<TimedChart, { timeframe: string; reader: BarTimeReader }>()

/** Returns the reader for what the chart shows now. */
export function barTimeReaderOf(context: TimedChart): BarTimeReader {
  const { currentMarket: market, currentSymbolCode: code, currentTimeframe: timeframe } = context
  const marketZone = context.viewport.getMarketTimezone()
  const { reader: known, timeframe: knownTimeframe } = readers.get(context) ?? {}
  const isSameInstrument = known?.instrument.code === code && known.instrument.market === market
  if (isSameInstrument && known.marketZone === marketZone && knownTimeframe === timeframe) return known
  const reader = new BarTimeReader({ market, code }, timeframe, marketZone)
  readers.set(context, { timeframe, reader })
  return reader
}

/**
 * Converts bar times to the date and clock time that the chart shows for them, for one instrument and timeframe.
 * Results are cached, since each needs a lookup in the trading hours.
 */
export class BarTimeReader {
  /** The timeframe in its canonical spelling. */
  readonly timeframe: string
  /** The length of a bar in minutes, or null unless the timeframe is intraday. */
  readonly barMinutes: number | null
  /** True for bars of a day or longer, which have a date and no time of day. */
  readonly isDated: boolean
  private readonly zone: string
  /** A cache: a pan asks for the same bars in every frame, and each needs a lookup in the trading hours. */
  private readonly wallMinutes = new Map<number, number>()

  constructor(
    readonly instrument: { market: string; code: string },
    timeframe: string,
    readonly marketZone: string,
  ) {
    this.timeframe = normalizeTimeframe(timeframe)
    this.barMinutes = intradayTimeframeMinutes(timeframe)
    this.isDated = isDatedTimeframe(timeframe)
    this.zone = this.isDated
      ? (resolveDisplayTimeZone(instrument.market, instrument.code) ?? dailyBarTimeZone(marketZone))
      : marketZone
  }

  displayTime(barTime: number): number {
    return resolveBarDisplayTime(barTime, this.instrument, this.timeframe)
  }

  /**
   * Returns the bar's displayed time as wall-clock minutes since 1970, so that two can be compared without a calendar.
   */
  wallMinute(barTime: number): number {
    // A map finds small integers much faster than the doubles that milliseconds are.
    const key = barTime / MINUTE_MS
    let minute = this.wallMinutes.get(key)
    if (minute === undefined) {
      const time = this.displayTime(barTime)
      minute = Math.floor((time + zoneOffsetMs(time, this.zone)) / MINUTE_MS)
      if (this.wallMinutes.size >= REMEMBERED_TIMES) this.wallMinutes.clear()
      this.wallMinutes.set(key, minute)
    }
    return minute
  }

  parts(barTime: number): TimeParts {
    return timePartsInZone(this.wallMinute(barTime) * MINUTE_MS, 'UTC')
  }
}
