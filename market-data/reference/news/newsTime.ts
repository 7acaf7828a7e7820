import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/** Smaller numbers are seconds: as milliseconds they would lie before September 2001. */
const LEAST_MILLISECONDS = 1e12
const DATE = /^\d{4}-\d\d-\d\d$/
const DATE_AND_TIME = /^\d{4}-\d\d-\d\dT\d\d/
const ZONE_SUFFIX = /(?:Z|[+-]\d\d(?::?\d\d)?)$/i
const BEIJING = '+08:00'

interface Timed {
  timestamp?: number | undefined
  datetime?: string | undefined
}

/** When an item appeared, in milliseconds, or 0 when it doesn't say. */
export function newsTimeMs({ timestamp, datetime }: Timed): number {
  if (isFiniteNumber(timestamp) && timestamp > 0) return timestamp < LEAST_MILLISECONDS ? timestamp * 1000 : timestamp
  return parseNewsDatetime(datetime) ?? 0
}

/** Times without a zone are Beijing's. */
export function parseNewsDatetime(text: unknown): number | undefined {
  const written = trimmedText(text).replace(' ', 'T')
  const hasZone = DATE_AND_TIME.test(written) && ZONE_SUFFIX.test(written.slice('YYYY-MM-DD'.length))
  const whole = DATE.test(written)
    ? `${written}T00:00:00${BEIJING}`
    : DATE_AND_TIME.test(written) && !hasZone
      ? written + BEIJING
      : written
  const timeMs = Date.parse(whole)
  return Number.isNaN(timeMs) ? undefined : timeMs
}
