// Which briefs exist: two for each trading day of the mainland, from the start of the year before.
import { quoteShares, type QuotedShare } from '#local-services/data/overview/readStockMarket.ts'
import { isPublished, tradingDaysBack, type Steps } from '#local-services/market/days/MarketDays.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { dateKeyOfDay, dateOfDay, dayOfDate, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { BriefSession } from '#packages/core/wire/dailyBriefs.ts'

/** Minutes after midnight in Beijing, the later brief first. */
const PUBLISHED_AT = { close: 15 * 60, noon: 11 * 60 + 30 } satisfies Record<BriefSession, number>
const SESSIONS = Object.keys(PUBLISHED_AT) as BriefSession[]

const ID = /^(\d{4}-\d{2}-\d{2})-(noon|close)$/

export interface Brief {
  day: Day
  session: BriefSession
}

/** The newest first. Both days belong to the range. */
export function briefsBetween(first: Day, last: Day, nowMs: number): Brief[] {
  const today = zonedDay(nowMs, BEIJING_TIME_ZONE)
  const from = Math.max(first, dayOfDate(dateOfDay(today).year - 1, 1, 1))
  return tradingDaysBack(from, Math.min(last, today)).flatMap((day) =>
    SESSIONS.filter((session) => isPublished(day, PUBLISHED_AT[session], nowMs)).map((session) => ({ day, session })),
  )
}

/** Returns undefined for what is no brief's id, and for a brief that isn't out yet. */
export function findBrief(id: string, nowMs: number): Brief | undefined {
  const [, date = '', session] = ID.exec(id) ?? []
  const day = dayOfDateKey(date)
  return briefsBetween(day, day, nowMs).find((brief) => brief.session === session)
}

export function idOfBrief({ day, session }: Brief): string {
  return `${dateKeyOfDay(day)}-${session}`
}

/** The moment that a brief shows, at which it is also published. */
export function momentOfBrief({ day, session }: Brief): number {
  return instantOnDay(day, PUBLISHED_AT[session], BEIJING_TIME_ZONE)
}

export function quoteForBrief(market: SimulatedMarket, brief: Brief): Steps<QuotedShare[]> {
  return quoteShares(market, 'CN', momentOfBrief(brief))
}
