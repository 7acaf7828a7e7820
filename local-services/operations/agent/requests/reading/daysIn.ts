import { placesOfDays } from '#local-services/operations/agent/answerer/datesInQuestion.ts'

/** "From last month on" begins there. Elsewhere, "up from last month" compares with it. */
const FROM = /\bfrom /g
/** "Go to March" means the month. */
const TO_MONTH = /\b(?:to|of) (?=(?:march|may)\b)/g
/** "Show me 2024" */
const YEAR_SHOWN = /\bshow me (?=(?:19|20)\d\d$)/g
const BEFORE = /^(?:to|of|me) /

export function daysIn(text: string): { start: number; end: number }[] {
  const plain = text.replaceAll(FROM, '     ').replaceAll(TO_MONTH, 'in ').replaceAll(YEAR_SHOWN, 'show in ')
  // The small word belongs to the verb.
  return placesOfDays(plain).map(({ start, end }) => ({ start: start + (BEFORE.exec(text.slice(start)) ? 3 : 0), end }))
}
