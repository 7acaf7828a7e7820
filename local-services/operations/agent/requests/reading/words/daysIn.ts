import { placesOfDays } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'

/** "From last month on" begins there. Elsewhere, "up from last month" compares with it. */
const FROM = /\bfrom /g
/** "Go to March" means the month. */
const TO_MONTH = /\b(?:to|of) (?=(?:march|may)\b)/g
/** "Show me 2024" */
const YEAR_SHOWN = /\bshow me (?=(?:19|20)\d\d$)/g
const ON_NUMBER = /^on \d+$/
const BEFORE = /^(?:to|of|me) /
/** "From last November until now" */
const UNTIL_NOW =
  /^(?: ?から(?:今日?|現在)まで| ?부터 ?(?:지금|현재|오늘)까지| ?以来| ?[到至](?:现在|今天|目前|今)| (?:until|till|up to|to) (?:now|today))/

export function daysIn(text: string): { start: number; end: number }[] {
  const plain = text.replaceAll(FROM, '     ').replaceAll(TO_MONTH, 'in ').replaceAll(YEAR_SHOWN, 'show in ')
  // "A line on 2010" is at that price. Elsewhere, the small word belongs to the verb.
  const days = placesOfDays(plain).filter(({ start, end }) => !ON_NUMBER.test(text.slice(start, end)))
  return days.map(({ start, end }) => ({
    start: start + (BEFORE.exec(text.slice(start)) ? 3 : 0),
    end: end + (UNTIL_NOW.exec(text.slice(end))?.[0].length ?? 0),
  }))
}
