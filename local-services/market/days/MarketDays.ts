import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { DayReport } from '#local-services/market/readings/readDay.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

/** More than the trading days of 60 dates, which is the longest ranking that a screen asks for again and again. */
const MAX_DAYS = 64

export const MAINLAND = tradingScheduleOf({ market: 'SH' })

/** Minutes after midnight in Beijing. */
export const PUBLISHED_AT = { dragonTiger: 18 * 60, moneyFlow: 19 * 60 }

/** Work that pauses after each short step, so that whoever runs it can let others have a turn. */
export type Steps<Result> = Generator<undefined, Result>

export interface ShareDay {
  share: Instrument
  report: DayReport
}

/** What all A-shares did on one day. */
interface MarketDay {
  shares: readonly ShareDay[]
  /** The change of the average share, in percent. */
  averageChange: number
}

/** What all A-shares did on a trading day. A closed day never changes, so it is worked out once and kept for a while. */
export class MarketDays {
  private readonly days = new LruMap<Day, MarketDay>(MAX_DAYS)

  constructor(private readonly market: SimulatedMarket) {}

  /** Returns the shares that traded. There are none on a closed date, and none until the day is over. */
  *on(day: Day, nowMs: number): Steps<readonly ShareDay[]> {
    return (yield* this.summaryOf(day, nowMs)).shares
  }

  *summaryOf(day: Day, nowMs: number): Steps<MarketDay> {
    if ((MAINLAND.windowsOf(day).at(-1)?.endMs ?? Infinity) > nowMs) return summarize([])
    const known = this.days.get(day)
    if (known) return known
    const shares: ShareDay[] = []
    for (const share of this.market.catalogueAt(nowMs).ofClass('cn-stock')) {
      const report = this.market.day(share, day, nowMs)
      if (report) shares.push({ share, report })
      yield
    }
    const summary = summarize(shares)
    this.days.set(day, summary)
    return summary
  }

  /** How many days in a row the share has closed at its upper limit, this one included. */
  limitUpsUntil({ share, report }: ShareDay, nowMs: number): number {
    let count = 0
    for (let at: DayReport | undefined = report; at && at.close === at.limits?.up; count++)
      at = this.market.day(share, MAINLAND.previousTradingDay(at.day), nowMs)
    return count
  }
}

/** In percent, from the previous close. */
export function changeOf({ report }: ShareDay): number {
  return 100 * (report.close / report.previousClose - 1)
}

function summarize(shares: readonly ShareDay[]): MarketDay {
  return {
    shares,
    averageChange: shares.reduce((sum, at) => sum + changeOf(at), 0) / shares.length,
  }
}

export function isPublished(day: Day, minute: number, nowMs: number): boolean {
  return MAINLAND.isTradingDay(day) && nowMs >= instantOnDay(day, minute, BEIJING_TIME_ZONE)
}

/** The trading days of a range, newest first. */
export function tradingDaysBack(first: Day, last: Day): Day[] {
  const days: Day[] = []
  for (let day = last; day >= first; day--) if (MAINLAND.isTradingDay(day)) days.push(day)
  return days
}
