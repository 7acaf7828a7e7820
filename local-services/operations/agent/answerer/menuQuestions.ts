// What the choices of an "AI" menu ask. Their texts name an object first, whose words say nothing of what is asked.
import type { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { normalizeEntryDate, normalizeEntryInstrumentId } from '#packages/core/agent/entryChecks.ts'
import type { AgentEntry, EntryData } from '#packages/core/agent/TurnRequest.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { accountsTopic } from '#local-services/operations/agent/answerer/member/accountsTopic.ts'
import { analysesTopic } from '#local-services/operations/agent/answerer/analyses/analysesTopic.ts'
import { course, levels, volume } from '#local-services/operations/agent/answerer/instrument/barTopics.ts'
import { shareTablesTopic } from '#local-services/operations/agent/answerer/instrument/datasetTopics.ts'
import type { DaySpan } from '#local-services/operations/agent/answerer/question/dates/dateRules.ts'
import { datesInQuestion } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import {
  comparisonTopic,
  indicatorTopic,
  quoteTopic,
} from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { lessonTopic } from '#local-services/operations/agent/answerer/help/lessonTopic.ts'
import {
  briefTopic,
  overviewTopic,
  sectorTopic,
} from '#local-services/operations/agent/answerer/market/marketTopics.ts'
import { holdingsTopic } from '#local-services/operations/agent/answerer/member/memberTopics.ts'
import { patternsTopic, wyckoffTopic } from '#local-services/operations/agent/answerer/analyses/patternTopics.ts'
import {
  announcementsTopic,
  bookTopic,
  dragonTopic,
  newsTopic,
} from '#local-services/operations/agent/answerer/market/publishedTopics.ts'
import { structureTopic } from '#local-services/operations/agent/answerer/analyses/structureTopic.ts'
import type { MenuDetails } from './QuestionDetails.ts'
import type { Topic } from './Topic.ts'

/**
 * What the question is about, and which days it covers. The words in "days" become dates in
 * menuQuestionOf, where the entry's data and today are known.
 */
interface MenuChoice {
  topic: Topic
  /** "object": the days of what is asked about. "since": from these on until now. Without them: the present. */
  days?: 'today' | 'object' | 'since'
  /** The question is about a whole market, also beside a chart. */
  isAboutMarket?: true
}

/** By the intent, or by the scene and the intent where a scene means something else by it. */
const CHOICES: Record<string, MenuChoice> = {
  today: { topic: course, days: 'today' },
  levels: { topic: levels },
  volume: { topic: volume },
  distance: { topic: quoteTopic },
  stronger: { topic: comparisonTopic, days: 'object' },
  now: { topic: course, days: 'since' },
  since: { topic: course, days: 'since' },
  timing: { topic: course, days: 'object' },
  sides: { topic: bookTopic },
  seats: { topic: dragonTopic, days: 'object' },
  habits: { topic: dragonTopic },
  one_click: { topic: structureTopic },
  'news.item price': { topic: course, days: 'since' },
  'chart.indicator meaning': { topic: indicatorTopic },
  'chart.divergence meaning': { topic: analysesTopic },
  'chart.resonance meaning': { topic: analysesTopic },
  'patterns.card meaning': { topic: patternsTopic },
  'wyckoff.card meaning': { topic: wyckoffTopic },
  'learning.lesson meaning': { topic: lessonTopic },
  'research.financials meaning': { topic: accountsTopic },
  'research.valuation meaning': { topic: shareTablesTopic },
  'research.events meaning': { topic: announcementsTopic },
  'research.financials price': { topic: course, days: 'today' },
  'research.valuation price': { topic: course, days: 'today' },
  'research.ratings price': { topic: course, days: 'today' },
  'research.events price': { topic: course, days: 'today' },
  'review.market today': { topic: overviewTopic, days: 'object', isAboutMarket: true },
  'review.sector today': { topic: sectorTopic, days: 'object', isAboutMarket: true },
  'review.dragon today': { topic: dragonTopic, days: 'object', isAboutMarket: true },
  'review.news today': { topic: newsTopic, days: 'object', isAboutMarket: true },
  'review.holdings today': { topic: holdingsTopic, days: 'today' },
  'dailyBrief today': { topic: briefTopic, days: 'object' },
}

/** What a choice asks, with the instrument and the indicator that came along. */
export interface MenuQuestion extends MenuDetails {
  topic: Topic
  isAboutMarket: boolean
  /**
   * Undefined when the entry's data names no instrument. For a list of them, it is the first.
   */
  instrumentId: string | undefined
}

/** Undefined for a question that only a language model can answer. */
export function menuQuestionOf(
  { scene, intent, data }: AgentEntry,
  question: string,
  { catalogue }: MarketMoment,
): MenuQuestion | undefined {
  // The key with the scene has to be tried first, or the general one would hide it: "review.market
  // today" is the overview of a market on the reviewed day, but "today" elsewhere is the course of
  // one instrument.
  const choice = CHOICES[`${scene} ${intent}`] ?? CHOICES[intent]
  // An intent can be known in some scenes alone. "price" has no general entry, so outside the
  // scenes listed with it, the result is undefined.
  if (!choice) return undefined
  // A day number, of the same kind as zonedDay and dayOfDateKey give, so these can be compared and
  // put into one span.
  const today = catalogue.day
  // For a choice without "days", a span may be found here too, but the result below leaves it out.
  const object = choice.days === 'today' ? { from: today, to: today } : daysOfObject(data, question, catalogue)
  // "Since" starts on the last day of the object, not its first. News of Wednesday asked about on
  // Friday gives Wednesday to Friday. If no day was found, the span stays undefined.
  const days = choice.days === 'since' && object ? { from: object.to, to: today } : object
  const { id } = fieldsOf(data?.['indicator'])
  // The exact moment, which the days alone would lose: for news at 10:00, the price just before it
  // counts. A publishing time goes before a trigger time, and anything that is no finite number is
  // passed over.
  const sinceMs = [data?.['publishedAtMs'], data?.['triggeredAtMs']].find(isFiniteNumber)
  return {
    topic: choice.topic,
    isAboutMarket: choice.isAboutMarket === true,
    days: choice.days && days,
    barRange: choice.days === 'object' ? barRangeOf(data) : undefined,
    sinceMs: choice.days === 'since' ? sinceMs : undefined,
    instrumentId: normalizeEntryInstrumentId(data?.['instrumentId'] ?? listOf(data?.['instrumentIds'])[0]),
    indicatorId: typeof id === 'string' ? id : undefined,
  }
}

/**
 * The exact bars of a comparison, for choices about the object's own days. All three fields are
 * needed, since two moments without an interval don't say which bars are meant. If one is missing
 * or of the wrong type, there is no range, and the days remain.
 */
function barRangeOf(data: EntryData | undefined): MenuDetails['barRange'] {
  const { fromMs, toMs } = fieldsOf(data?.['compare'])
  const interval = data?.['interval']
  return isFiniteNumber(fromMs) && isFiniteNumber(toMs) && typeof interval === 'string'
    ? { fromMs, toMs, interval }
    : undefined
}

/** Where no data came along, the question names them. */
function daysOfObject(
  data: EntryData | undefined,
  question: string,
  catalogue: MarketMoment['catalogue'],
): DaySpan | undefined {
  // The data comes from the screen in many shapes, so each field is looked for and whatever is no
  // finite number drops out. The order of trust is moments first, then a date, then the words of
  // the question.
  const { fromMs, toMs } = fieldsOf(data?.['compare'])
  const { buys, sells, instrumentId } = fieldsOf(data?.['trade'])
  const times = [data?.['publishedAtMs'], data?.['triggeredAtMs'], fromMs, toMs].filter(isFiniteNumber)
  // Purchases and sales count together, so the span of a trade runs from its first fill to its
  // last, whichever side they are on.
  const fills = [...listOf(buys), ...listOf(sells)].map((fill) => fieldsOf(fill)['timeMs']).filter(isFiniteNumber)
  // An afternoon in New York has the next date in Beijing.
  const traded = catalogue.find(normalizeEntryInstrumentId(instrumentId) ?? '')
  // Fills are counted by the days of the exchange where they were made. Without a known
  // instrument, Beijing's days apply, as they do for the other moments.
  const fillZone = traded?.schedule.profile.timezone ?? BEIJING_TIME_ZONE
  // Where both are given, the date of the data wins over the plain date.
  const date = normalizeEntryDate(data?.['dataDate'] ?? data?.['date'])
  const days = [...times.map((ms) => zonedDay(ms, BEIJING_TIME_ZONE)), ...fills.map((ms) => zonedDay(ms, fillZone))]
  // The date is a fallback for data without any moment. Added to a fill, it could widen the span
  // to a day on which nothing was traded.
  if (days.length === 0 && date) days.push(dayOfDateKey(date))
  // Reached when the user sent no data along, or data without a usable time or date. The
  // question's text still names the day, as in "2026-03-04 10:00".
  if (days.length === 0) return datesInQuestion(question, catalogue.day)
  // The end is held at today, because there are no prices after it. Moments on days 100 and 103,
  // asked about on day 102, give 100 to 102.
  return { from: Math.min(...days), to: Math.min(Math.max(...days), catalogue.day) }
}
