/*
 * Turns an exchange's open and closed flags into one ruling per day and passes the rulings to
 * amendCalendars with the session profiles of that exchange. Rows that are malformed, out of range
 * or contradictory drop out first, so the days they name keep their present entry.
 */
import { CN_PROFILES } from '#packages/core/markets/calendars/builtinCalendars.ts'
import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import { dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { amendCalendars } from './amendCalendars.ts'

export type CalendarExchange = 'SSE' | 'HKEX'

const PROFILES: Record<CalendarExchange, readonly SessionProfileId[]> = { SSE: CN_PROFILES, HKEX: ['hk-stock'] }

/** Applies rows of `calDate` and `isOpen`. Returns false, and changes nothing, when no requested day is open. */
export function applyExchangeCalendar(
  exchange: CalendarExchange,
  rows: readonly unknown[],
  asked: { first: Day; last: Day },
): boolean {
  const rulings = new Map<Day, 'open' | 'closed'>()
  const disputed = new Set<Day>()
  for (const { calDate, isOpen } of rows.filter(isRecord)) {
    const day = dayOfDateKey(trimmedText(calDate))
    // The range test is negated because a NaN day fails both comparisons and has to be skipped
    // too.
    if (typeof isOpen !== 'boolean' || !(day >= asked.first && day <= asked.last)) continue
    const ruling = isOpen ? 'open' : 'closed'
    if ((rulings.get(day) ?? ruling) !== ruling) disputed.add(day)
    rulings.set(day, ruling)
  }
  // Removal waits for the end of the loop, since a later row for the same day would set a ruling
  // again.
  for (const day of disputed) rulings.delete(day)

  // Without this check, an answer of closed rows alone would shut each weekday it names.
  if (![...rulings.values()].includes('open')) return false
  amendCalendars(PROFILES[exchange], rulings)
  return true
}
