import { dateOfDay, dayOfDate, weekdayOfDay, type Day } from '#packages/core/markets/zones/days.ts'

export interface DaySpan {
  from: Day
  to: Day
}

interface SpanRule {
  words: RegExp
  /** `today` is the date where the instrument trades, and `match` the words that were found. */
  read: (today: Day, match: string[]) => DaySpan
}

/** "More than last year" is about now. */
const beforeNow = (words: string) =>
  new RegExp(String.raw`(?<!than |from |vs |比|较|較)(?:${words})(?!同期|比| ?대비)`, 'i')

/** From special words to general ones: "last year" is not the year so far. */
const RULES: SpanRule[] = [
  {
    words:
      /(20\d\d)[-/.年](\d{1,2})[-/.月](\d{1,2})日? ?(?:to|until|and|[-–~〜至到]|から) ?(20\d\d)[-/.年](\d{1,2})[-/.月](\d{1,2})日?/i,
    read: (_, match) => ({ from: dayOf(match.slice(1, 4)), to: dayOf(match.slice(4)) }),
  },
  {
    words: /(20\d\d)[-/.年](\d{1,2})[-/.月](\d{1,2})日?/,
    read: (_, match) => oneDay(dayOf(match.slice(1))),
  },
  {
    words: /(\d{1,2}) ?[月월] ?(\d{1,2}) ?[日号號일]/,
    read(today, [, month, day]) {
      const { year } = dateOfDay(today)
      const thisYear = dayOfDate(year, Number(month), Number(day))
      return oneDay(thisYear <= today ? thisYear : dayOfDate(year - 1, Number(month), Number(day)))
    },
  },
  {
    words:
      /52[\s-]?(?:weeks?|周|週|週間|주)|(?:past|last) (?:12 months|365 days)|(?:past|one|1)[\s-]year|[近过過]去?一年|過去1年|최근 1년/i,
    read: (today) => ({ from: yearBefore(today) + 1, to: today }),
  },
  { words: beforeNow('last year|去年|昨年|작년'), read: (today) => wholeYear(dateOfDay(today).year - 1) },
  {
    words: /this year|year to date|\bytd\b|今年(?:以来|以來)?|年初至今|年初来|올해/i,
    read: (today) => ({ from: dayOfDate(dateOfDay(today).year, 1, 1), to: today }),
  },
  { words: /\bin (20\d\d)\b|(20\d\d) ?[年년]/i, read: (_, [, english, other]) => wholeYear(Number(english ?? other)) },
  {
    words: beforeNow('last month|上个月|上個月|上月|先月|지난달'),
    read: (today) => ({ from: monthStart(today, -1), to: monthStart(today) - 1 }),
  },
  { words: /this month|这个月|這個月|本月|今月|이번 달/i, read: (today) => ({ from: monthStart(today), to: today }) },
  {
    words: beforeNow('last week(?! \\w)|上周|上週|上个?星期|先週|지난주'),
    read: (today) => ({ from: monday(today) - 7, to: monday(today) - 1 }),
  },
  {
    words: /this week|本周|本週|这周|這週|这个?星期|今週|이번 주/i,
    read: (today) => ({ from: monday(today), to: today }),
  },
  { words: /\byesterday\b|昨[天日]|어제/i, read: (today) => oneDay(today - 1) },
  { words: /\btoday\b|今天|今日|오늘/i, read: oneDay },
]

const ALL_WORDS = new RegExp(RULES.map(({ words }) => words.source).join('|'), 'gi')

/** The days that a question asks about by a date or words like "this week". Undefined when there are none, or none yet. */
export function datesInQuestion(question: string, today: Day): DaySpan | undefined {
  for (const { words, read } of RULES) {
    const match = words.exec(question)
    if (!match) continue
    const span = read(today, match)
    return span.from <= today ? { from: span.from, to: Math.min(span.to, today) } : undefined
  }
  return undefined
}

/** The past year that a question is about, if it is about a whole one. */
export function wholeYearIn(question: string, today: Day): number | undefined {
  const span = datesInQuestion(question, today)
  const { year } = dateOfDay(span?.from ?? today)
  return span?.from === dayOfDate(year, 1, 1) && span.to === dayOfDate(year, 12, 31) ? year : undefined
}

export function withoutDates(question: string): string {
  return question.replaceAll(ALL_WORDS, ' ')
}

/** Of the year, the month and the day as they were written. */
function dayOf(parts: string[]): Day {
  const [year, month, day] = parts.map(Number)
  return dayOfDate(year!, month!, day!)
}

function oneDay(day: Day): DaySpan {
  return { from: day, to: day }
}

function wholeYear(year: number): DaySpan {
  return { from: dayOfDate(year, 1, 1), to: dayOfDate(year, 12, 31) }
}

function yearBefore(day: Day): Day {
  const { year, month, day: date } = dateOfDay(day)
  return dayOfDate(year - 1, month, date)
}

function monthStart(day: Day, later = 0): Day {
  const { year, month } = dateOfDay(day)
  return dayOfDate(year, month + later, 1)
}

function monday(day: Day): Day {
  return day - ((weekdayOfDay(day) + 6) % 7)
}
