/*
 * Turns a research target into one label and a usable time zone, falling back to UTC with a
 * translated note when the zone is missing or unknown.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import type { ResearchTarget } from '#packages/core/agent/Turn.ts'
import { zonedDateTimeParts } from '#packages/core/markets/zones/zonedDate.ts'

/** What a research was about, and the zone in which its times are told. */
export function researchTargetLabel(target: ResearchTarget, t: Translate) {
  const { name, displaySymbol, instrumentId, timezone, fromMs } = target
  const names = [name.trim(), displaySymbol.trim() || instrumentId]
  // The set drops a repeated part: a name 'ABC' with the symbol 'ABC' gives 'ABC', not 'ABC ABC'.
  // Empty parts leave no stray space.
  const label = [...new Set(names)].filter(Boolean).join(' ')
  if (timezone && isKnownZone(fromMs, timezone)) return { label, timezone, timezoneNote: '' }
  const timezoneNote = t(`chartAgent.research.${timezone ? 'timezoneInvalid' : 'timezoneMissing'}`)
  return { label, timezone: 'UTC', timezoneNote }
}

function isKnownZone(timeMs: number, zone: string): boolean {
  try {
    // The formatter is built for its side effect: Intl throws a RangeError for a zone it doesn't
    // know, and the catch turns that into false.
    return zonedDateTimeParts(timeMs, zone) !== undefined && Boolean(new Intl.DateTimeFormat('en', { timeZone: zone }))
  } catch {
    return false
  }
}
