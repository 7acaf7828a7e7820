import type { Day } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import {
  AHEAD,
  DAYS_AHEAD,
  dayStart,
  HOLIDAYS,
  KOREAN_DAYS,
  LAST_NIGHT,
  NOT_WHICH,
  NUMBER,
  numberOf,
  oneDay,
  PERIODS,
  PREVIOUS_SESSION,
  RULES,
  weekStart,
  type DaySpan,
  type SpanRule,
} from './dateRules.ts'

export { numberOf } from './dateRules.ts'

const IN_KOREAN = Object.keys(KOREAN_DAYS).join('|')
/** Trading days, whose dates depend on the market. Not the days of an average. */
const LAST_DAYS = new RegExp(
  `(?:过去|過去|最近|近|[前这](?!一))\\s*(${NUMBER})\\s*个?(?:交易)?[天日](?![均线])|(?:past|last|(?<!average )over|(?<=\\b(?:did|has) .{1,60})in)\\s+(${NUMBER})\\s+(?:trading )?days|(?:直近|ここ|この)(${NUMBER})日間?|(?<![\\d月])(${NUMBER})日間(?![前後])|최근 (${NUMBER})일|(${NUMBER})일 ?(?:동안|간)|(?:최근|지난) (${IN_KOREAN})|(${IN_KOREAN}) ?(?:동안|간)|(?<!\\d)${NOT_WHICH}(${NUMBER})\\s*[日天](?=[涨跌振内来]|平均成交|均量|新[高低]|(?<=天)最[高低])|(?<=volume )(?:over )?(${NUMBER}) ?d(?:ays)?\\b(?! ago)|(?<!best |worst |biggest |largest )(${NUMBER})(?:[- ]day|d) (?:average volume|volume|change|return|gain|loss|move|performance|(?:high|low)\\b)`,
  'gi',
)
const FEW_DAYS = /[这前]几天|最近几天|近几[天日]|(?:past|last) few days|ここ数日|요 며칠|최근 며칠/i
const FEW = 5
/** Hours, times of day and counts of bars, about which no topic can tell. */
const TIMES = new RegExp(
  [
    `(?:过去|過去|最近|近)\\s*${NUMBER}\\s*个?(?:小时|分钟)|直近${NUMBER}(?:时间|時間|分)|최근 ${NUMBER}(?:시간|분)`,
    // Coins count so, and no bar lasts so long.
    String.raw`(?<!\d)24 ?(?:小时|时间|時間|시간|h|hrs?|hours?)(?![a-z])`,
    `\\b(?:past|last)\\s+(?:${NUMBER} )?(?:hours?|minutes?)\\b|\\b(?:half )?(?:an? |${NUMBER} )(?:hour|minute)s? ago\\b`,
    `(?:半|${NUMBER})\\s*个?(?:小时|分钟|时间|時間|分|시간|분) ?(?:之|以)?[前전]`,
    String.raw`(?:上午|下午|早上|中午|晚上|午前|午後|오전|오후) ?\d{1,2} ?[点时時시](?:半|\d{1,2}分)?`,
    // "RSI超过70时提醒我" names no hour.
    String.raw`(?<![\d破过穿于达])\d{1,2}(?:点(?:半|[钟整]|\d{1,2}分|(?=[的时]))|[时時](?![间間])|시(?!간))`,
    String.raw`\b(?:at )?\d{1,2}(?::\d\d)? ?(?:am|pm|o'clock)\b|(?<![\d:])\d{1,2}:\d\d(?![\d:])|\b(?:at )(?:noon|midnight)\b`,
    String.raw`(?<!\d)(?:第[一二三四]|最后一)周|\b(?:first|second|third|fourth|last(?= week of)) week\b`,
    String.raw`[早尾夜]盘|\bnight session\b|[上下]午(?!好)|\b(?:this|in the) (?:morning|afternoon)\b`,
    String.raw`(?:最近|过去|過去|近) ?\d+ ?[根本]K?线?|\b(?:past|last) \d+ (?:bars|candles)\b`,
  ].join('|'),
  'i',
)
const LIKE_BEFORE = /前年(?:同期)?比/
/** What names times beside days. */
const OTHER_TIMES = new RegExp([LIKE_BEFORE, TIMES, FEW_DAYS, HOLIDAYS].map(({ source }) => source).join('|'), 'gi')

/** "Since Monday" and "3月2日以来" go on until now. */
const SINCE = /^since\b/i
const SINCE_BEFORE = /\bsince(?: the)?\s*$|自从?\s*$/i
const SINCE_AFTER =
  /^\s*(?:以来|至今|到现在|到今天|到目前|[开開]始|起(?![飞落伏色])|以降|이후|(?:to|until|till) (?:now|today)\b|onwards?\b)/i

/** They go with the days, and say nothing of what is asked. */
const BEFORE_DAYS = /(?:\b(?:from|since|after|between|over|during|within)(?: the)?|自从?)\s*$/i
const BEHIND_DAYS =
  /^\s*(?:以来|至今|[开開]始|(?:から|부터)(?: ?(?:今|現在|지금)(?:まで|까지))?|まで|까지|에(?= )|(?:to|until|till) (?:now|today)\b)/i

/** "After January 12" begins with the day behind it. */
const AFTER_BEFORE = /\bafter(?: the)?\s*$/i
const AFTER_AFTER = /^\s*(?:[之以]后|后(?![天市面期续来半复])|の?後(?![場半])|[후뒤](?!\p{Script=Hangul}))/u

/** Whoever asks about the time "before February 10" doesn't say where it begins. */
const ENDS_BEFORE = /\bbefore(?: the)?\s*$/i
const ENDS_AFTER = /^\s*(?:[之以]前|前(?!后|[天日周一二三四五六七八九十几\d]))/

/** Stands between the two ends of a span. */
const UNTIL = /^(?:起|开始)?\s*(?:to|until|till|through|[-–—~〜～至到]|から|부터|에서)\s*(?:(?:the|this) )?$/i
const BETWEEN_BEFORE = /\bbetween(?: the)?\s*$/i
const BETWEEN_AFTER = /^\s*(?:之间|期间|の間|사이)/
const AND = /^\s*(?:and|[和与跟と과와])\s*(?:the )?$/i
/** With no other end, the span lasts until today: "1月12日からどれだけ上がった", "How much did it rise from January 12?" */
const FROM_BEFORE =
  /\b(?:has|have) .{1,40}\bfrom\s*$|\bdid .{1,60}\b(?:rise|fall|gain|lose|drop|move|change|do|perform) from\s*$/i
const FROM_AFTER = /^\s*(?:から|부터)/

/** "The end of January" and "去年年底" are about one day of the time between them. */
const END_BEFORE = /\b(?:end|last (?:trading )?day)(?: of)?(?: the)?\s*$/i
const END_AFTER =
  /^\s*[的の]?(?:年?[底末](?!部)|最后一个?(?:交易)?[天日]|最終(?:営業|取引)?日|말|마지막 ?(?:거래)?[일날])/
const START_BEFORE = /\b(?:start|beginning|first (?:trading )?day)(?: of)?(?: the)?\s*$/i
const START_AFTER = /^\s*[的の]?(?:年?初|第一个?(?:交易)?[天日]|最初の(?:営業|取引)?日|초|첫 ?거래일)/

/** "Early January", "2月中旬": one of the three parts of a month or a year. */
const PARTS_BEFORE = [/\bearly (?:in )?$/i, /\bmid(?:dle of)?[ -]$/i, /\blate (?:in )?$/i]
const PARTS_AFTER = [/^ ?的?(?:上旬|初旬|초순)/, /^ ?的?(?:中旬|半ば|중순)/, /^ ?的?(?:下旬|하순)/]
const SHORTEST_MONTH = 28
const PART_OF_MONTH = 10

const EDGES_BEFORE = [END_BEFORE, START_BEFORE, ...PARTS_BEFORE]
const EDGES_AFTER = [END_AFTER, START_AFTER, ...PARTS_AFTER]

/** "The week of February 9", "2月9日那周" */
const OF_WEEK_BEFORE = /\bweek of(?: the)?\s*$/i
const OF_WEEK_AFTER = /^的?[那这]一?个?(?:周|星期|礼拜)/

/** A date that a question names, and its place there. */
interface NamedDate {
  start: number
  end: number
  rule: SpanRule
  match: RegExpExecArray
}

/** All of them, those of the first rules first. No two overlap. */
function findDates(question: string, rules = RULES): NamedDate[] {
  const found: NamedDate[] = []
  const taken = new Uint8Array(question.length)
  for (const rule of rules) {
    for (const match of question.matchAll(rule.words)) {
      if (rule.mayBePrices && isFarAhead(match)) continue
      const [start, end] = [match.index, match.index + match[0].length]
      if (end === start || taken.subarray(start, end).includes(1)) continue
      taken.fill(1, start, end)
      found.push({ start, end, rule, match })
    }
  }
  return found
}

/** Texts are read without the markets' clock, so this goes by the machine's. */
function isFarAhead({ groups: { year, lastYear } = {} }: RegExpExecArray): boolean {
  const nextYear = new Date().getFullYear() + 1
  return Number(year) > nextYear || Number(lastYear) > nextYear
}

/**
 * Answering one question asks some seven times for the dates of each of its parts, which took a tenth of the whole answer.
 * They depend on nothing but the text.
 */
const MAX_TEXTS_KNOWN = 200
const datesKnown = new LruMap<string, readonly NamedDate[]>(MAX_TEXTS_KNOWN)
const restsKnown = new LruMap<string, string>(MAX_TEXTS_KNOWN)

function datesIn(question: string): readonly NamedDate[] {
  const dates = datesKnown.get(question) ?? findDates(question)
  datesKnown.set(question, dates)
  return dates
}

/** The date that a question is about, or the two ends of its span. */
function findAskedDates(question: string): [NamedDate, NamedDate?] | undefined {
  const dates = datesIn(question)
  const [asked] = dates
  if (!asked) return undefined
  const inOrder = dates.toSorted((a, b) => a.start - b.start)
  const place = inOrder.indexOf(asked)
  for (const [one, other] of [
    [inOrder[place - 1], asked],
    [asked, inOrder[place + 1]],
  ]) {
    if (one && other && areJoined(question, one, other)) return [one, other]
  }
  return [asked]
}

function areJoined(question: string, { start, end }: NamedDate, other: NamedDate): boolean {
  const joint = withoutAny(question.slice(end, other.start), ...EDGES_AFTER, ...EDGES_BEFORE)
  const isBetween = BETWEEN_BEFORE.test(question.slice(0, start)) || BETWEEN_AFTER.test(question.slice(other.end))
  return UNTIL.test(joint) || (isBetween && AND.test(joint))
}

/** "10日涨了多少" is about ten days, and "2月3日和10日涨了多少" about the tenth. */
function findLastDays(question: string): RegExpExecArray[] {
  const dates = datesIn(question)
  return [...question.matchAll(LAST_DAYS)].filter(({ index }) => {
    return !dates.some(({ start, end }) => start <= index && index < end)
  })
}

/** Where a question names days. Those that it is about come first. */
export function placesOfDays(question: string): Pick<NamedDate, 'start' | 'end'>[] {
  const [first, last = first] = findAskedDates(question) ?? []
  const lastDays = findLastDays(question).map(({ index, 0: { length } }) => ({ start: index, end: index + length }))
  const others = datesIn(question).filter((date) => date !== first && date !== last)
  return [...lastDays, ...(first ? [{ start: first.start, end: last!.end }] : []), ...others]
}

/** The words by which a question names days, as they were written. "These days" names none. */
export function dateWordsIn(question: string): string[] {
  return placesOfDays(question).map(({ start, end }) => question.slice(start, end).trim())
}

/** What a question names beside days, as it was written. No figures are known by it. */
export function timesIn(question: string): { time?: string | undefined; holiday?: string | undefined } {
  return { time: TIMES.exec(question)?.[0], holiday: HOLIDAYS.exec(question)?.[0] }
}

/** "14:45", "2:45 pm", "下午两点半", "14時45分", "오후 2시 45분". */
const CLOCK =
  /(?<late>下午|晚上|午後|오후)? ?(?<!\d)(?<hour>\d{1,2}|两)(?::(?<minute>\d\d)|(?:点|[时時](?![间間])|시(?!간)) ?(?:(?<half>半|반)|(?<past>\d{1,2}) ?[分분])?|(?= ?[ap]m\b)) ?(?:(?<pm>pm)|am)?/gi

/** The times of day that a question names, in minutes. */
export function minutesIn(question: string): number[] {
  return [...question.matchAll(CLOCK)].flatMap(({ groups = {} }) => {
    const { late, hour, minute, half, past, pm } = groups
    const written = Number(hour) || 2
    const hours = (late || pm) && written < 12 ? written + 12 : written
    const minutes = half ? 30 : Number(minute ?? past ?? 0)
    return hours < 24 && minutes < 60 ? hours * 60 + minutes : []
  })
}

/** How many of the newest trading days a question asks about. */
export function lastDaysIn(question: string): number | undefined {
  if (FEW_DAYS.test(question)) return FEW
  const [match] = findLastDays(question)
  return match ? numberOf(match.slice(1).find(Boolean)) : undefined
}

export function asksLastNight(question: string): boolean {
  return LAST_NIGHT.test(question)
}

export function asksPreviousSession(question: string): boolean {
  return new RegExp(PREVIOUS_SESSION, 'i').test(question)
}

/** The days that a question asks about by a date or words like "this week". Undefined when there are none, or none yet. */
export function datesInQuestion(question: string, today: Day): DaySpan | undefined {
  const span = spanNamed(question, today)
  return span && span.from <= today ? { ...span, to: Math.min(span.to, today) } : undefined
}

/** As `datesInQuestion`, with the days that are still to come. */
export function spanNamed(question: string, today: Day): DaySpan | undefined {
  const [first, last] = findAskedDates(question) ?? []
  if (!first) return undefined
  if (!last) {
    if (endsThere(question, first)) return undefined
    const span = readDate(question, first, today)
    return startsThere(question, first) && span.from < today ? { ...span, to: today } : span
  }
  // "November to February 2026": whichever has no year takes the one that makes the span shortest.
  const isOpen = ({ rule, match }: NamedDate) => rule.isOfCalendar === true && !match.groups?.['year']
  const follows = isOpen(last) && !isOpen(first)
  const end = readDate(question, last, follows ? readDate(question, first, today).from + DAYS_AHEAD : today)
  // So does the first day of "from Monday to Friday".
  const { first: weekday, isLast } = first.match.groups ?? {}
  const begin = readDate(question, first, isOpen(first) || (weekday && !isLast) ? end.to : today, { hasEnd: true })
  return { from: Math.min(begin.from, end.from), to: Math.max(begin.to, end.to) }
}

function endsThere(question: string, { start, end, rule }: NamedDate): boolean {
  return (
    rule.isOfCalendar === true && (ENDS_BEFORE.test(question.slice(0, start)) || ENDS_AFTER.test(question.slice(end)))
  )
}

function startsThere(question: string, { start, end, match }: NamedDate): boolean {
  const [before, after] = [question.slice(0, start), question.slice(end)]
  const { last, lastDay } = match.groups ?? {}
  if (last || lastDay) return false
  return FROM_BEFORE.test(before) || FROM_AFTER.test(withoutAny(after, ...EDGES_AFTER))
}

function readDate(
  question: string,
  { start, end, rule, match }: NamedDate,
  today: Day,
  { hasEnd = match.groups?.['lastDay'] !== undefined } = {},
): DaySpan {
  const [before, after] = [question.slice(0, start), question.slice(end)]
  const whole = rule.read(today, match)
  const part = PARTS_BEFORE.findIndex((words, index) => words.test(before) || PARTS_AFTER[index]!.test(after))
  const span = part < 0 ? whole : partOf(whole, part)
  if (OF_WEEK_BEFORE.test(before) || OF_WEEK_AFTER.test(after)) {
    return { from: weekStart(span.from), to: Math.min(weekStart(span.from, 1) - 1, today) }
  }
  const isEnd = END_BEFORE.test(before) || END_AFTER.test(after) || /[底末]$/.test(match[0])
  const isStart = span.isStart ?? (START_BEFORE.test(before) || START_AFTER.test(after) || match[0].endsWith('初'))
  const beforeEdge = withoutAny(before, ...EDGES_BEFORE)
  const behindEdge = withoutAny(after, ...EDGES_AFTER)
  const isAfter = AFTER_BEFORE.test(beforeEdge) && !/^['’]s\b/.test(after)
  if (span.to < today && (isAfter || AFTER_AFTER.test(behindEdge))) {
    return { from: (isStart ? span.from : span.to) + 1, to: today }
  }
  // "比半年前高多少" is about the time since then.
  const isCompared = match[0].endsWith('前') && /[比较]\s*$/.test(beforeEdge)
  const lasts =
    !hasEnd && (SINCE.test(match[0]) || SINCE_BEFORE.test(beforeEdge) || SINCE_AFTER.test(behindEdge) || isCompared)
  // "去年年底到现在" counts from the last close of the year.
  const from = isEnd ? span.to + (lasts ? 1 : 0) : span.from
  const to = isStart ? span.from : span.to
  return { from, to: lasts ? today : to, isStart }
}

/** The first, second or last ten days of a month, or third of something longer. */
function partOf({ from, to }: DaySpan, part: number): DaySpan {
  const length = to - from + 1
  if (length < SHORTEST_MONTH) return { from, to }
  const days = Math.max(PART_OF_MONTH, Math.floor(length / PARTS_BEFORE.length))
  const start = from + part * days
  return { from: start, to: part === PARTS_BEFORE.length - 1 ? to : start + days - 1 }
}

/** The days to come that a question asks about, as in "Is it open on Monday?" Undefined for a date such as June 31. */
export function daysAheadIn(question: string, today: Day): DaySpan | undefined {
  const [named] = findDates(question, AHEAD)
  const span = named?.rule.read(today, named.match)
  return Number.isNaN(span?.from) ? undefined : span
}

const COMPARING = /compare|对比|比较|比較|相比|비교/i

/** "More than yesterday", "和上周比" and the like. */
const COMPARED = PERIODS.map(({ startOf, words: [, last, running] }) => {
  const english = String.raw`(?:than|compared? (?:it )?(?:to|with)|versus|vs\.?|against)\s+(?:${last})`
  const chinese = `(?:和|跟|与|同|比|较)\\s*(?:${last})|是\\s*(?:${last})的?(?:几|多少)倍`
  return {
    startOf,
    phrase: new RegExp(`${english}|${chinese}|(?:${last})(?:と比べ|より|보다|와 비교)`, 'i'),
    sides: [last, running].map((words) => new RegExp(words, 'i')),
  }
})
const ANY_SIDE = new RegExp(PERIODS.flatMap(({ words: [, last, running] }) => [last, running]).join('|'), 'gi')

/** Also of "compare today with yesterday". One pattern for its three words would take cubic time. */
function compares(question: string, { phrase, sides }: (typeof COMPARED)[number]): boolean {
  if (phrase.test(question)) return true
  const comparing = COMPARING.exec(question)
  const behind = comparing && question.slice(comparing.index + comparing[0].length)
  return behind !== null && sides.every((side) => side.test(behind))
}

export function comparesTimes(question: string): boolean {
  return COMPARED.some((compared) => compares(question, compared))
}

/**
 * The two stretches of time that "more than yesterday" or "和上周比" compares: the one that is running, and the one
 * before it. Undefined for a question that compares nothing.
 */
export function spansCompared(
  question: string,
  today: Day,
  previousTradingDay: (day: Day) => Day,
): { now: DaySpan; before: DaySpan } | undefined {
  // "The close of March 3 and of yesterday" compares nothing with now.
  if (dateWordsIn(question.replaceAll(ANY_SIDE, ' ')).length > 0) return undefined
  const compared = COMPARED.find((one) => compares(question, one))
  if (!compared) return undefined
  const { startOf } = compared
  const start = startOf(today)
  const before = startOf === dayStart ? oneDay(previousTradingDay(today)) : { from: startOf(today, -1), to: start - 1 }
  return { now: { from: start, to: today }, before }
}

export function withoutDates(question: string): string {
  const rest = restsKnown.get(question) ?? cutDates(question)
  restsKnown.set(question, rest)
  return rest
}

/** "上个交易日", "春节以来", "until February 10" */
export function saysOnlyDays(text: string): boolean {
  const rest = withoutDates(text)
  return rest !== text && !/[\p{L}\d]/u.test(rest.replaceAll(DATE_JOINTS, ''))
}
const DATE_JOINTS =
  /\b(?:from|since|before|until|till|up to|in|on|for|during|over)\b|から|まで|부터|까지|以?来|[从自到内间にで의에の的]/gi

function cutDates(question: string): string {
  // From the last one on, so that the places of those before it stay.
  return placesOfDays(question)
    .toSorted((a, b) => b.start - a.start)
    .reduce((left, { start, end }) => {
      const [before, after] = [left.slice(0, start), left.slice(end)]
      // "1月最后一天", "3月2日以来" and "the last trading day of January" name no instrument.
      return `${withoutAny(before, ...EDGES_BEFORE, BEFORE_DAYS)} ${withoutAny(after, ...EDGES_AFTER, SINCE_AFTER, AFTER_AFTER, BETWEEN_AFTER, BEHIND_DAYS)}`
    }, question)
    .replaceAll(OTHER_TIMES, ' ')
}

function withoutAny(text: string, ...words: RegExp[]): string {
  return words.reduce((rest, found) => rest.replace(found, ''), text)
}

/** Also without the times that a comparison names, as in "more than yesterday". */
export function withoutTimes(question: string): string {
  return withoutDates(question).replaceAll(ANY_SIDE, ' ')
}
