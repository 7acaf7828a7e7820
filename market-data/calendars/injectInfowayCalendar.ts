import {
  HK_HALF_DAY,
  US_HALF_DAY,
  US_PROFILES,
  type CalendarEntry,
} from '#packages/core/markets/calendars/builtinCalendars.ts'
import { INFOWAY_MARKETS, type InfowayMarket } from '#packages/core/markets/calendars/infowayMarkets.ts'
import { COUNTRY_MARKETS } from '#packages/core/markets/marketCode.ts'
import { profileOfCountry, type SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import { dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { amendCalendars, daysFrom } from './amendCalendars.ts'

const MAX_RANGE_DAYS = 400
/**
 * The longest real gap, Taipei's lunar new year, is 12 days. A gap longer than this one means that the list has a hole.
 */
const MAX_GAP_DAYS = 14
/** How many closed days a range may begin or end with: the holidays around New Year, and a weekend. */
const MAX_EDGE_CLOSED_DAYS = 4

/** The range that an answer really covers, where the service tells. */
export interface InfowayCoverage {
  coverageBegin?: string
  coverageEnd?: string
}

const MARKETS = new Map<InfowayMarket, { profiles: readonly SessionProfileId[]; halfDay?: CalendarEntry }>([
  ['HK', { profiles: ['hk-stock'], halfDay: HK_HALF_DAY }],
  ['US', { profiles: US_PROFILES, halfDay: US_HALF_DAY }],
  ...COUNTRY_MARKETS.map((market) => [INFOWAY_MARKETS[market], { profiles: [profileOfCountry(market)] }] as const),
])

/** Applies the vendor's list of trading days. Returns false, and changes nothing, when the list is unusable. */
export function injectInfowayCalendar(
  market: InfowayMarket,
  [row]: readonly unknown[],
  coverage?: InfowayCoverage,
): boolean {
  if (!isRecord(row)) return false
  const begin = readDay(coverage?.coverageBegin || row['beginDay'])
  const end = readDay(coverage?.coverageEnd || row['endDay'])
  if (!(begin <= end && end - begin <= MAX_RANGE_DAYS)) return false

  const tradeDays = readDays(row['trade_days'], begin, end)
  const known = vouchedDays(tradeDays, begin, end)
  if (!known) return false

  const { profiles, halfDay } = MARKETS.get(market)!
  const rulings = new Map<Day, CalendarEntry | 'open'>(known.map((day) => [day, 'closed']))
  for (const day of tradeDays) rulings.set(day, 'open')
  for (const day of readDays(row['half_trade_days'], begin, end)) rulings.set(day, halfDay ?? 'open')
  amendCalendars(profiles, rulings)
  return true
}

/**
 * Returns the days on which an unlisted date means that the market is closed, or null for an empty list or one with
 * a hole. A few unlisted days at either end of the range are holidays; more mean that the list was cut short there.
 */
function vouchedDays(tradeDays: Day[], begin: Day, end: Day): Day[] | null {
  const [first, last] = [tradeDays[0], tradeDays.at(-1)]
  if (first === undefined || last === undefined) return null
  if (tradeDays.some((day, index) => day - (tradeDays[index - 1] ?? day) > MAX_GAP_DAYS)) return null
  return daysFrom(
    first - begin <= MAX_EDGE_CLOSED_DAYS ? begin : first,
    end - last <= MAX_EDGE_CLOSED_DAYS ? end : last,
  )
}

function readDays(dates: unknown, begin: Day, end: Day): Day[] {
  const days = Array.isArray(dates) ? dates.map(readDay) : []
  return days.filter((day) => day >= begin && day <= end).toSorted((a, b) => a - b)
}

function readDay(date: unknown): Day {
  return dayOfDateKey(trimmedText(date))
}
