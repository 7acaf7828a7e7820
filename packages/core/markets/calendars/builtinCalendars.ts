import { byEdition } from '#packages/core/markets/edition.ts'
import type { SessionProfileId, SessionSegment } from '#packages/core/markets/sessions/SessionProfile.ts'
import {
  CME_HALF_DAYS,
  CME_HOLIDAYS,
  CN_HOLIDAYS,
  COUNTRY_MARKET_HOLIDAYS,
  HK_HALF_DAYS,
  HK_HOLIDAYS,
  US_HALF_DAYS,
  US_HOLIDAYS,
  type DatesByYear,
} from './closedDays.ts'

/** A closed day, or the segments that replace the weekly schedule on a shortened one. */
export type CalendarEntry = 'closed' | readonly SessionSegment[]

export const CN_PROFILES: readonly SessionProfileId[] = [
  'cn-stock',
  'cn-futures-cffex',
  'cn-futures-commodity',
  'cn-futures-sge',
]
export const US_PROFILES: readonly SessionProfileId[] = ['us-stock-rth', 'us-stock-extended']
/** The markets that trade round the clock from Sunday to Friday, New York time. */
export const CME_PROFILES: readonly SessionProfileId[] = [
  'cme-metals',
  'cme-energy',
  'cme-grains',
  'cme-index',
  'intl-metals-spot',
  'intl-energy-spot',
  'forex-spot',
]

export const HK_HALF_DAY: readonly SessionSegment[] = [{ startMinute: 570, endMinute: 730 }]
export const US_HALF_DAY: readonly SessionSegment[] = [{ startMinute: 570, endMinute: 780 }]
const CME_HALF_DAY: readonly SessionSegment[] = [{ startMinute: 0, endMinute: 810 }]

interface BuiltinCalendar {
  profiles: readonly SessionProfileId[]
  closed: DatesByYear
  shortened?: { dates: DatesByYear; segments: readonly SessionSegment[] }
}

const BUILTIN_CALENDARS: readonly BuiltinCalendar[] = [
  { profiles: CN_PROFILES, closed: CN_HOLIDAYS },
  { profiles: ['hk-stock'], closed: HK_HOLIDAYS, shortened: { dates: HK_HALF_DAYS, segments: HK_HALF_DAY } },
  { profiles: US_PROFILES, closed: US_HOLIDAYS, shortened: { dates: US_HALF_DAYS, segments: US_HALF_DAY } },
  { profiles: CME_PROFILES, closed: CME_HOLIDAYS, shortened: { dates: CME_HALF_DAYS, segments: CME_HALF_DAY } },
  ...byEdition<BuiltinCalendar[]>({
    cn: [],
    global: [
      { profiles: ['jp-stock-rth'], closed: COUNTRY_MARKET_HOLIDAYS.JP },
      { profiles: ['kr-stock-rth'], closed: COUNTRY_MARKET_HOLIDAYS.KR },
      { profiles: ['in-stock-rth'], closed: COUNTRY_MARKET_HOLIDAYS.IN },
      { profiles: ['tw-stock-rth'], closed: COUNTRY_MARKET_HOLIDAYS.TW },
    ],
  }),
]

export function buildBuiltinCalendars(): [SessionProfileId, ReadonlyMap<string, CalendarEntry>][] {
  return BUILTIN_CALENDARS.flatMap(({ profiles, closed, shortened }) => {
    const calendar = new Map([
      ...entriesOf(closed, 'closed'),
      ...(shortened ? entriesOf(shortened.dates, shortened.segments) : []),
    ])
    return profiles.map((id): [SessionProfileId, typeof calendar] => [id, calendar])
  })
}

function entriesOf(table: DatesByYear, entry: CalendarEntry): [string, CalendarEntry][] {
  return Object.entries(table).flatMap(([year, dates]) =>
    dates.split(' ').map((date): [string, CalendarEntry] => [`${year}-${date}`, entry]),
  )
}
