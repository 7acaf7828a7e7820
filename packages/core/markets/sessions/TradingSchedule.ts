import { CME_PROFILES } from '#packages/core/markets/calendars/builtinCalendars.ts'
import { getHolidayCalendar, type HolidayCalendar } from '#packages/core/markets/calendars/holidayCalendars.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { adjacentWeekday, DAY_MS, isWeekend, type Day } from '#packages/core/markets/zones/days.ts'
import { dailyBarTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { EVENING_FROM_MINUTE, hasNightSessions } from './futures/nightSession.ts'
import { getSessionProfile } from './profiles/getSessionProfile.ts'
import type { SessionInstrument, SessionProfile, SessionWindow } from './SessionProfile.ts'
import { sharedWindowCache, windowsOnDay, type WindowCache } from './sessionWindows.ts'

/** A trading date's hours: from one local midnight to the next, from one UTC midnight, or from the evening before. */
type DayKind = 'local' | 'utc' | 'nightFirst'

/** Bounds the search for a trading day, whatever a loaded calendar says. */
const MAX_CLOSED_DAYS = 400

const schedules = new Map<SessionProfile, Partial<Record<DayKind, TradingSchedule>>>()

/** Instruments with the same hours share one schedule. It follows later calendar updates, so it may be kept. */
export function tradingScheduleOf(instrument: SessionInstrument): TradingSchedule {
  const { type, category, kind, sessionProfile } = instrument
  const symbol = instrument.symbol ?? instrument.code
  const market = normalizeMarketCode(instrument.market, symbol)
  const profile = getSessionProfile({ symbol, market, type, category, kind, sessionProfile })
  const dayKind = market === 'FX' ? 'utc' : dayKindOf(profile)
  let byDayKind = schedules.get(profile)
  if (!byDayKind) schedules.set(profile, (byDayKind = {}))
  return (byDayKind[dayKind] ??= new TradingSchedule(profile, dayKind))
}

/**
 * Tells when an instrument trades, by trading date, with holidays, half days, night sessions and clock changes taken
 * into account. It regroups the profile's windows so that a night session belongs to the next trading day. All code
 * that cuts sessions into bars builds on it; get one from `tradingScheduleOf`.
 */
export class TradingSchedule {
  private readonly windows: WindowCache
  private readonly dailyBarZone: string

  constructor(
    readonly profile: SessionProfile,
    readonly dayKind: DayKind,
  ) {
    this.windows = sharedWindowCache(profile, dayKind, (day) => WINDOWS_OF_TRADING_DAY[dayKind](profile, day))
    this.dailyBarZone = dayKind === 'utc' ? 'UTC' : dailyBarTimeZone(profile.timezone)
  }

  /**
   * The calendar is a new object after each update, so callers can compare it to know whether their derived data is
   * still valid.
   */
  get calendar(): HolidayCalendar | undefined {
    return getHolidayCalendar(this.profile.label)
  }

  /** In time order, the night session first, with a break between any two. None on a closed date. */
  windowsOf(day: Day): readonly SessionWindow[] {
    return this.windows.get(day)
  }

  isTradingDay(day: Day): boolean {
    return this.windowsOf(day).length > 0
  }

  nextTradingDay(day: Day): Day {
    return this.adjacentTradingDay(day, 1)
  }

  previousTradingDay(day: Day): Day {
    return this.adjacentTradingDay(day, -1)
  }

  /** The instant's date, which may be a closed one; once a night has opened, the date that the night belongs to. */
  tradingDayOf(timeMs: number): Day {
    const day = zonedDay(timeMs, this.dayKind === 'utc' ? 'UTC' : this.profile.timezone)
    if (this.dayKind !== 'nightFirst') return day
    const next = adjacentWeekday(day, 1)
    const opening = this.windowsOf(next)[0]
    return opening && opening.startMs <= timeMs ? next : day
  }

  /** The last trading day whose first session has opened. */
  lastOpenedDay(timeMs: number): Day {
    const day = this.tradingDayOf(timeMs)
    const opening = this.windowsOf(day)[0]
    return opening && opening.startMs <= timeMs ? day : this.previousTradingDay(day)
  }

  /** When the last session ended. Undefined while one is under way. */
  restingSince(timeMs: number): number | undefined {
    const session = this.windowsOf(this.lastOpenedDay(timeMs)).findLast(({ startMs }) => startMs <= timeMs)
    return session && session.endMs <= timeMs ? session.endMs : undefined
  }

  /** The time that the date's daily bar carries: 00:00 local time in Asia, 00:00 UTC elsewhere. */
  dailyBarTime(day: Day): number {
    return instantOnDay(day, 0, this.dailyBarZone)
  }

  dayOfDailyBar(barTimeMs: number): Day {
    return zonedDay(barTimeMs, this.dailyBarZone)
  }

  private adjacentTradingDay(day: Day, direction: 1 | -1): Day {
    for (let distance = 1; distance <= MAX_CLOSED_DAYS; distance++) {
      if (this.isTradingDay(day + distance * direction)) return day + distance * direction
    }
    return NaN
  }
}

const WINDOWS_OF_TRADING_DAY: Record<DayKind, (profile: SessionProfile, day: Day) => readonly SessionWindow[]> = {
  local: windowsOnDay,
  utc: (profile, day) => windowsBetween(profile, day * DAY_MS, (day + 1) * DAY_MS),
  nightFirst: (profile, day) => {
    if (isWeekend(day)) return []
    const fromMs = instantOnDay(adjacentWeekday(day, -1), EVENING_FROM_MINUTE, profile.timezone)
    return windowsBetween(profile, fromMs, instantOnDay(day, EVENING_FROM_MINUTE, profile.timezone))
  },
}

function dayKindOf({ label, is247 }: SessionProfile): DayKind {
  if (is247 || CME_PROFILES.includes(label)) return 'utc'
  return hasNightSessions(label) ? 'nightFirst' : 'local'
}

/** Cut to the range, and joined where they touch. */
function windowsBetween(profile: SessionProfile, fromMs: number, untilMs: number): SessionWindow[] {
  const joined: { startMs: number; endMs: number }[] = []
  const lastDay = zonedDay(untilMs, profile.timezone)
  for (let day = zonedDay(fromMs, profile.timezone); day <= lastDay; day++) {
    for (const window of windowsOnDay(profile, day)) {
      const startMs = Math.max(window.startMs, fromMs)
      const endMs = Math.min(window.endMs, untilMs)
      if (startMs >= endMs) continue
      const previous = joined.at(-1)
      if (previous?.endMs === startMs) previous.endMs = endMs
      else joined.push({ startMs, endMs })
    }
  }
  return joined
}
