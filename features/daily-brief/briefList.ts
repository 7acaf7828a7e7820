import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { BriefSession, DailyBrief, DailyBriefPage } from '#packages/core/wire/dailyBriefs.ts'

const RECENT_DAYS = 3
const CLOSE_HOUR = 16
const NEAR_END_PX = 80

/** Both editions of one day. */
export interface DailyBriefDay {
  date: string
  noon?: DailyBrief
  close?: DailyBrief
}

/** Whether a brief is worth a dot: it is at most three days old in Beijing. */
export function isRecentBrief(briefDate: string, now: number): boolean {
  return zonedDay(now, BEIJING_TIME_ZONE) - dayOfDateKey(briefDate.replaceAll(/\D/g, '')) <= RECENT_DAYS
}

/** The newest day first. */
export function groupBriefsByDate(items: readonly DailyBrief[]): DailyBriefDay[] {
  const days = new Map<string, DailyBriefDay>()
  for (const brief of items) {
    const { briefDate: date, session } = brief
    days.set(date, { ...days.get(date), date, [session === 'close' ? 'close' : 'noon']: brief })
  }
  return [...days.values()].sort((a, b) => (a.date < b.date ? 1 : -1))
}

export function defaultBriefSession({ noon, close }: DailyBriefDay): BriefSession {
  if (close) return 'close'
  return noon || new Date().getHours() < CLOSE_HOUR ? 'noon' : 'close'
}

export function pickBriefSession(day: DailyBriefDay, session: BriefSession): DailyBrief | undefined {
  return session === 'close' ? day.close : day.noon
}

/** A brief that came out meanwhile moves the others on to the next page, so some may be there already. */
export function mergeBriefPages(held: DailyBrief[], incoming: readonly DailyBrief[]): DailyBrief[] {
  const ids = new Set(held.map(({ id }) => id))
  const fresh = incoming.filter(({ id }) => !ids.has(id))
  return fresh.length > 0 ? [...held, ...fresh] : held
}

export function hasMoreBriefs(page: DailyBriefPage | undefined): boolean {
  return page !== undefined && page.page < page.totalPages
}

/** Only a direction in which the element can scroll has an end to come near to. */
export function isNearScrollEnd(element: HTMLElement): boolean {
  const { scrollHeight, scrollTop, clientHeight, scrollWidth, scrollLeft, clientWidth } = element
  const isNear = (size: number, passed: number, shown: number) => size > shown && size - passed - shown < NEAR_END_PX
  return isNear(scrollHeight, scrollTop, clientHeight) || isNear(scrollWidth, scrollLeft, clientWidth)
}
