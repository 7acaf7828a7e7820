import { toDigits } from '#local-services/operations/canvases/sentences/spokenWords.ts'
import { SPRING_FESTIVALS } from '#packages/core/markets/calendars/closedDays.ts'
import { dateOfDay, dayOfDate, dayOfDateKey, weekdayOfDay, type Day } from '#packages/core/markets/zones/days.ts'

export interface DaySpan {
  from: Day
  to: Day
  /**
   * "The start of January" means its first trading day. For any other day on which nothing was traded, the last trading day
   * before it tells the price.
   */
  isStart?: boolean
}

interface SpanRule {
  words: RegExp
  /** `today` is the date where the instrument trades, and `match` the words that were found. */
  read: (today: Day, match: string[]) => DaySpan
  /** Without a year it means the latest such day, month or quarter. */
  isOfAnyYear?: true
}

/** "More than last year" is about now. */
const beforeNow = (words: string) =>
  new RegExp(String.raw`(?<!than |from |vs |比|较|較)(?:${words})(?!同期|比| ?대비)`, 'i')

const ENGLISH_NUMBERS = ['one', 'two', 'three', 'four', 'five', 'six']
const NUMBER = `(\\d{1,3}|[二三四五六七八九]?十[一二三四五六七八九]?|[一二三四五六七八九两]|${ENGLISH_NUMBERS.join('|')})`
/** "哪一天跌得最多" and "第一周涨了多少" count nothing. */
const NOT_WHICH = '(?<![哪第每])'
/** What stands behind a length of time that a question is about: "一年的走势". */
const LASTS = '(?=[涨跌振最内]|的?(?:走势|表现|行情|情况|变化))'

const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const MONTHS = [
  'january',
  'february',
  'march',
  'april',
  'may',
  'june',
  'july',
  'august',
  'september',
  'october',
  'november',
  'december',
]
const MONTH = `(${MONTHS.map((name) => `${name.slice(0, 3)}(?:${name.slice(3)})?${name === 'september' ? '|sept' : ''}`).join('|')})`
/** "May" and "march" alone may be other words. */
const MONTH_BESIDE = MONTH.replace('(', '(?:')
const MONTH_OF_SPAN = [
  String.raw`\b${MONTH}(?= (?:to|until|till|through) ${MONTH_BESIDE}\b)`,
  String.raw`(?<=\b${MONTH_BESIDE}(?: 20\d\d)? (?:to|until|till|through) )${MONTH}\b`,
  String.raw`(?<=\bbetween )${MONTH}(?= and ${MONTH_BESIDE}\b)`,
  String.raw`(?<=\bbetween ${MONTH_BESIDE}(?: 20\d\d)? and )${MONTH}\b`,
].join('|')
const CHINESE_WEEKDAYS = '日一二三四五六'
const QUARTERS = '一二三四'
const QUARTER_NAMES = ['first', 'second', 'third', 'fourth']

const DAYS_OF_YEAR = 365
/** Earlier than any bar. */
const FIRST_YEAR = 1990

/** Mainland traders call the last session in New York so. */
const LAST_NIGHT = /昨晚|昨夜|\blast night\b|昨日の夜|어젯밤/i

/** From special words to general ones: "last year" is not the year so far. */
const RULES: SpanRule[] = [
  {
    words:
      /历史上?(?=(?:[涨跌]幅|[涨跌]得|成交.)?最[高低多大]|新[高低]|[高低][点位])|上市以来|all[- ]time|史上(?=最)|역대/i,
    read: (today) => ({ from: dayOfDate(FIRST_YEAR, 1, 1), to: today }),
  },
  {
    words: /(20\d\d)[-/.年](\d{1,2})[-/.月](\d{1,2})日?/,
    read: (_, match) => oneDay(dayOf(match.slice(1))),
  },
  {
    words: /(?<!\d)(20\d\d)([01]\d)([0-3]\d)(?!\d)/,
    read: (_, match) => oneDay(dayOf(match.slice(1))),
  },
  {
    words: /(20\d\d)[-/.年년] ?(\d{1,2})(?:月份?|월|(?![\d-/.]))/,
    read: (_, [, year, month]) => wholeMonth(dayOfDate(Number(year), Number(month), 1)),
  },
  {
    isOfAnyYear: true,
    words: new RegExp(
      String.raw`\b${MONTH}\.? (\d{1,2})(?:st|nd|rd|th)? ?(?:-|–|to|until|and) ?(?:${MONTH}\.? )?(\d{1,2})(?:st|nd|rd|th)?\b(?:,? (20\d\d))?`,
      'i',
    ),
    read(today, [, month, day, lastMonth = month, lastDay, year]) {
      const to = dateIn(year, today, monthNamed(lastMonth), Number(lastDay))
      return { from: latestDate(to, monthNamed(month), Number(day)), to }
    },
  },
  {
    isOfAnyYear: true,
    words: new RegExp(String.raw`\b${MONTH}\.? (\d{1,2})(?:st|nd|rd|th)?\b(?:,? (20\d\d))?`, 'i'),
    read: (today, [, month, day, year]) => oneDay(dateIn(year, today, monthNamed(month), Number(day))),
  },
  {
    isOfAnyYear: true,
    words: new RegExp(String.raw`\b(\d{1,2})(?:st|nd|rd|th)?(?! may [a-z])(?: of)? ${MONTH}\b(?:,? (20\d\d))?`, 'i'),
    read: (today, [, day, month, year]) => oneDay(dateIn(year, today, monthNamed(month), Number(day))),
  },
  {
    words: new RegExp(String.raw`\b${MONTH} (20\d\d)\b`, 'i'),
    read: (_, [, month, year]) => wholeMonth(dayOfDate(Number(year), monthNamed(month), 1)),
  },
  {
    isOfAnyYear: true,
    words:
      /(\d{1,2}) ?[月월] ?(\d{1,2}) ?[日号일]? ?(?:[-–~〜至到]|から|부터) ?(?:(\d{1,2}) ?[月월] ?)?(\d{1,2}) ?[日号일]/,
    read(today, [, month, day, lastMonth = month, lastDay]) {
      const to = latestDate(today, Number(lastMonth), Number(lastDay))
      return { from: latestDate(to, Number(month), Number(day)), to }
    },
  },
  {
    isOfAnyYear: true,
    words: /(\d{1,2}) ?[月월] ?(\d{1,2}) ?[日号일]/,
    read: (today, [, month, day]) => oneDay(latestDate(today, Number(month), Number(day))),
  },
  {
    isOfAnyYear: true,
    // The month stands first, unless it can't be one.
    words: /(?<![\d/.])(\d{1,2})\/(\d{1,2})(?:\/(20\d\d))?(?![\d/.])/,
    read(today, [, first, second, year]) {
      const [month, day] = Number(first) > 12 ? [second, first] : [first, second]
      return oneDay(dateIn(year, today, Number(month), Number(day)))
    },
  },
  {
    words: /(?<![\d月])(\d{1,2}) ?号(?!线|線)|\bon the (\d{1,2})(?:st|nd|rd|th)\b/i,
    read(today, [, chinese, english]) {
      const { year, month } = dateOfDay(today)
      const asked = Number(chinese ?? english)
      // Not every month has a 31st.
      const days = [0, 1, 2].map((back) => dayOfDate(year, month - back, asked))
      return oneDay(days.find((day) => day <= today && dateOfDay(day).day === asked) ?? NaN)
    },
  },
  {
    words: new RegExp(
      String.raw`${NUMBER}\s*(?:个|個)?(天|日|周|週|星期|月|年)(?:之|以)?前|\b(?:an? |${NUMBER} )(day|week|month|year)s? ago\b`,
      'i',
    ),
    read(today, [, count, unit, english, englishUnit]) {
      const back = numberOf(count ?? english)
      const name = unit ?? englishUnit!.toLowerCase()
      if (name === '年' || name === 'year') return oneDay(monthsBefore(today, 12 * back).from - 1)
      if (name === '月' || name === 'month') return oneDay(monthsBefore(today, back).from - 1)
      return oneDay(today - back * (/[天日]|day/.test(name) ? 1 : 7))
    },
  },
  {
    words:
      /52[\s-]?(?:weeks?|周|週|週間|주)|(?:past|last) (?:12 months|365 days)|(?:past|one|1)[\s-]year|[近过過]去?一年|一整年|\bwhole year\b|(?<![哪第每])一年(?=[涨跌振最内]|的?(?:走势|表现|行情|情况|变化))|過去1年|(?:최근 )?(?:1|일) ?년(?= ?(?:동안|간))|최근 1년/i,
    read: (today) => ({ from: yearBefore(today) + 1, to: today }),
  },
  {
    words: new RegExp(
      `(?:过去|過去|最近|近)\\s*${NUMBER}\\s*个?(?:周|週|星期)|${NOT_WHICH}${NUMBER}(?:周|週)${LASTS}|(?:past|last|over)\\s+${NUMBER}\\s+weeks|past week|최근 ${NUMBER}주|${NUMBER}주(?:일)? ?(?:동안|간)|일주일 ?(?:동안|간)`,
      'i',
    ),
    read: (today, match) => ({ from: today + 1 - 7 * numberOf(match.slice(1).find(Boolean)), to: today }),
  },
  {
    words: new RegExp(
      `(?:过去|過去|最近|近)\\s*${NUMBER}\\s*个?月|${NOT_WHICH}${NUMBER}个月${LASTS}|(?:past|last|over)\\s+${NUMBER}\\s+months|past month|(?:直近|过去|過去|ここ)${NUMBER}[ヶケかカヵ]月|최근 ${NUMBER}개월|${NUMBER}개월 ?(?:동안|간)`,
      'i',
    ),
    read: (today, match) => monthsBefore(today, numberOf(match.slice(1).find(Boolean))),
  },
  {
    // Not "25年涨幅", which is about 2025.
    words: new RegExp(
      `(?:过去|過去|最近|近)\\s*${NUMBER}年|${NOT_WHICH}(?<![\\d十])(\\d|[一二两三四五六七八九十])年${LASTS}|(?:past|last|over)\\s+${NUMBER}\\s+years`,
      'i',
    ),
    read: (today, match) => monthsBefore(today, 12 * numberOf(match.slice(1).find(Boolean))),
  },
  {
    isOfAnyYear: true,
    words:
      /(?:(20\d\d)[年년]? ?)?([上下]半[年期]|[상하]반기|H[12](?<=20\d\d ?H\d)(?!\d))|\b(first|second|1st|2nd) half(?: of)?(?: the year)?,?(?: (20\d\d))?\b|\b(H[12]),? (20\d\d)\b/i,
    read(today, [, year, half, ordinal, ordinalYear, short, shortYear]) {
      const isFirst = /^(?:上|상|H1|first|1st)/i.test((half ?? ordinal ?? short)!)
      const from = dateIn(year ?? ordinalYear ?? shortYear, today, isFirst ? 1 : 7, 1)
      return { from, to: monthStart(from, 6) - 1 }
    },
  },
  // Not "半年报", which is a report.
  { words: /半年(?![线报])|half a year|six months/i, read: (today) => monthsBefore(today, 6) },
  {
    words: new RegExp(
      String.raw`(上个?)?(?:周|週|星期)([一二三四五六日天])(?:至|到|[-~～])(?:周|週|星期)?([一二三四五六日天])|\b(${WEEKDAYS.join('|')}) (?:to|through|until) (${WEEKDAYS.join('|')})\b`,
      'i',
    ),
    read(today, [, isOfLastWeek, ...names]) {
      const [first, last] = names.filter(Boolean).map(weekdayNamed) as [number, number]
      const from = isOfLastWeek ? monday(today) - 7 + ((first + 6) % 7) : latestWeekday(today + 1, first).from
      return { from, to: from + ((last - first + 7) % 7) }
    },
  },
  {
    words: /上(?:个|個)?(?:周|週|星期)([一二三四五六日天])(?![均线K])/,
    read: (today, [, day]) =>
      oneDay(monday(today) - 7 + ((CHINESE_WEEKDAYS.indexOf(day!.replace('天', '日')) + 6) % 7)),
  },
  {
    words: /先週の?([日月火水木金土])曜日?|지난 ?주 ?([일월화수목금토])요일/,
    read: (today, [, ...days]) => oneDay(monday(today) - 7 + ((weekdayNamed(days.find(Boolean)!) + 6) % 7)),
  },
  {
    words: /(?<!来週の?)([日月火水木金土])曜日?|(?<!다음 ?주 ?)([일월화수목금토])요일/,
    read: (today, [, ...days]) => latestWeekday(today, weekdayNamed(days.find(Boolean)!)),
  },
  {
    words: /(?<!下个?)(?:周|週|星期)([一二三四五六日天])(?![均线K])/,
    read: (today, [, day]) => latestWeekday(today, CHINESE_WEEKDAYS.indexOf(day!.replace('天', '日'))),
  },
  {
    words: new RegExp(`(?<!next )\\b(?:last |on )?(${WEEKDAYS.join('|')})\\b`, 'i'),
    read: (today, [, day]) => latestWeekday(today, WEEKDAYS.indexOf(day!.toLowerCase())),
  },
  {
    words: /(?<![目\d] ?)前年(?![线K])|the year before last|一昨年|재작년/i,
    read: (today) => wholeYear(dateOfDay(today).year - 2),
  },
  { words: beforeNow('last year|去年|昨年|작년'), read: (today) => wholeYear(dateOfDay(today).year - 1) },
  {
    words:
      /this year|since (?:the (?:start|beginning) of the year|new year)|year to date|\bytd\b|since january|今年(?:(?:年?初)?(?:以来))?|年初至今|(?<!\d)(?:从)?年初(?:到现在|以来|开始|開始)|年初来|올해/i,
    read: (today) => ({ from: dayOfDate(dateOfDay(today).year, 1, 1), to: today }),
  },
  {
    isOfAnyYear: true,
    words: new RegExp(
      `(?<![\\d一二三四五六七八九十])(\\d{1,2}|十[一二]?|[一二三四五六七八九])[月월](?:份)?(?!\\s*\\d|线|線|K)|\\b(?:in|on|since|during|for|of|last) (${MONTHS.join('|')})\\b(?! \\d)|${MONTH_OF_SPAN}`,
      'i',
    ),
    read: (today, [, number, ...names]) =>
      wholeMonth(latestDate(today, number ? numberOf(number) : monthNamed(names.find(Boolean)), 1)),
  },
  {
    isOfAnyYear: true,
    words: new RegExp(
      [
        String.raw`(?<!than |compared to |vs )\b(?:in |since )?(?:the )?(?:Q([1-4])|(${QUARTER_NAMES.join('|')}) quarter)\b(?: of)?,?(?: (20\d\d)\b)?`,
        String.raw`(?:(20\d\d)[年년]? ?)?(?:第?([一二三四1-4])(?:季度?|四半期)|([1-4]) ?분기|Q([1-4])(?<=20\d\d ?Q\d))(?![线線足봉])`,
      ].join('|'),
      'i',
    ),
    read(today, [, short, name, year, yearBefore = year, ...written]) {
      const quarter = short ?? written.find(Boolean) ?? QUARTER_NAMES.indexOf(name!.toLowerCase()) + 1
      const from = dateIn(yearBefore, today, 3 * (QUARTERS.indexOf(String(quarter)) + 1 || Number(quarter)) - 2, 1)
      return { from, to: monthStart(from, 3) - 1 }
    },
  },
  {
    words: beforeNow('last quarter|上个?季度?(?!线)|前四半期|지난 분기'),
    read(today) {
      const from = quarterStart(today, -1)
      return { from, to: monthStart(from, 3) - 1 }
    },
  },
  {
    words: /this quarter|本季度?|这个?季度|今四半期|이번 분기/i,
    read: (today) => ({ from: quarterStart(today), to: today }),
  },
  {
    words: /\b(?:in|of|during|for|since) (20\d\d)\b|(20\d\d) ?[年년]/i,
    read: (_, [, english, other]) => wholeYear(Number(english ?? other)),
  },
  {
    words: /上上(?:个|個)?月|the month before last|先々月|지지난달/i,
    read: (today) => ({ from: monthStart(today, -2), to: monthStart(today, -1) - 1 }),
  },
  {
    words: beforeNow('last month|上个月|上月|先月|지난달'),
    read: (today) => ({ from: monthStart(today, -1), to: monthStart(today) - 1 }),
  },
  { words: /this month|这个月|本月|今月|이번 달/i, read: (today) => ({ from: monthStart(today), to: today }) },
  {
    words: /上上(?:周|週|个?星期)|the week before last|先々週|지지난주/i,
    read: (today) => ({ from: monday(today) - 14, to: monday(today) - 8 }),
  },
  {
    words: beforeNow('last week(?! of)|上周|上个?星期|先週|지난주'),
    read: (today) => ({ from: monday(today) - 7, to: monday(today) - 1 }),
  },
  {
    words: /this week|本周|这周|这个?星期|今週|이번 주/i,
    read: (today) => ({ from: monday(today), to: today }),
  },
  {
    words: /\byear[- ]end\b|年底|年末|연말/i,
    read: (today) => oneDay(dayOfDate(dateOfDay(today).year - 1, 12, 31)),
  },
  {
    words: /(?:start|beginning) of the year|年初|연초/i,
    read: (today) => ({ ...oneDay(dayOfDate(dateOfDay(today).year, 1, 1)), isStart: true }),
  },
  {
    words: /(?:start|beginning) of the month|月初|월초/i,
    read: (today) => ({ ...oneDay(monthStart(today)), isStart: true }),
  },
  { words: LAST_NIGHT, read: (today) => oneDay(today - 1) },
  { words: /大前[天日]/, read: (today) => oneDay(today - 3) },
  { words: /\bday before yesterday\b|前[天日](?!比)|一昨日|그저께|그제/i, read: (today) => oneDay(today - 2) },
  { words: /\byesterday\b|昨[天日]|어제/i, read: (today) => oneDay(today - 1) },
  {
    words:
      /\btoday\b|\bthe day['’]s (?=high|low)|当[天日](?=最[高低])|since the open\b|今天|今日|开盘(?:到现在|以来|至今)|오늘/i,
    read: oneDay,
  },
]

/** Trading days, whose dates depend on the market. Not the days of an average. */
const LAST_DAYS = new RegExp(
  `(?:过去|過去|最近|近|前(?!一))\\s*${NUMBER}\\s*(?:个|個)?(?:交易)?[天日](?![均线])|(?:past|last)\\s+${NUMBER}\\s+(?:trading )?days|直近${NUMBER}日|최근 ${NUMBER}일|(?<![\\d月到至~～–-]\\s*)${NOT_WHICH}${NUMBER}\\s*[日天](?=[涨跌振内]|平均成交|均量)|(?<=volume )over ${NUMBER} days|(?<!best |worst |biggest |largest )${NUMBER}[- ]day (?:average volume|volume|change|return|gain|loss|move|performance)`,
  'i',
)
const FEW_DAYS = /[这前]几天|最近几天|近几[天日]|(?:past|last) few days|ここ数日|요 며칠|최근 며칠/i
const FEW = 5
/** Hours, times of day and counts of bars, about which no topic can tell. */
const TIMES = new RegExp(
  [
    `(?:过去|過去|最近|近)\\s*${NUMBER}\\s*个?(?:小时|分钟)|直近${NUMBER}(?:时间|時間|分)|최근 ${NUMBER}(?:시간|분)`,
    `\\b(?:past|last)\\s+(?:${NUMBER} )?(?:hours?|minutes?)\\b|\\b(?:half )?(?:an? |${NUMBER} )(?:hour|minute)s? ago\\b`,
    `(?:半|${NUMBER})\\s*[个個]?(?:小时|分钟|时间|時間|分|시간|분) ?(?:之|以)?[前전]`,
    String.raw`(?:上午|下午|早上|中午|晚上|午前|午後|오전|오후) ?\d{1,2} ?[点时時시](?:半|\d{1,2}分)?`,
    String.raw`\d{1,2}点(?:半|[钟整]|\d{1,2}分|(?=[的时]))|\d{1,2}(?:[时時](?![间間])|시(?!간))`,
    String.raw`\b(?:at )?\d{1,2}(?::\d\d)? ?(?:am|pm|o'clock)\b|(?<![\d:])\d{1,2}:\d\d(?![\d:])|\b(?:at )(?:noon|midnight)\b`,
    String.raw`[早尾夜]盘|\bnight session\b|[上下]午(?!好)|\b(?:this|in the) (?:morning|afternoon)\b`,
    String.raw`(?:最近|过去|過去|近) ?\d+ ?[根本]K?线?|\b(?:past|last) \d+ (?:bars|candles)\b`,
  ].join('|'),
  'i',
)
const HOLIDAYS =
  /圣诞节?|国庆节?|春节|春節|元旦|\b(?:christmas|easter|thanksgiving|new year's(?: day| eve)?)\b|クリスマス|크리스마스/i
/** "1月最后一天" and "3月2日以来" name no instrument. */
const EDGE_DAYS =
  /(?<=[月年周季])的?(?:最[后後]|第)一[个個]?(?:交易)?[天日]|(?<=[月年周季日天号底初末])(?:以来|至今|[开開]始)/
const ALL_WORDS = new RegExp(
  [EDGE_DAYS, TIMES, HOLIDAYS, LAST_DAYS, FEW_DAYS, ...RULES.map(({ words }) => words)]
    .map(({ source }) => source)
    .join('|'),
  'gi',
)

/** "Since Monday" and "3月2日以来" go on until now. */
const SINCE = /^since\b/i
const SINCE_BEFORE = /\bsince(?: the)?\s*$|自从?\s*$|\b(?:has|have) .{1,40}\bfrom\s*$/i
const SINCE_AFTER =
  /^\s*(?:以来|至今|到现在|到今天|到目前|开始|開始|起|以降|이후|(?:to|until|till) (?:now|today)\b|onwards?\b)/i

/** "After January 12" begins with the day behind it. */
const AFTER_BEFORE = /\bafter(?: the)?\s*$/i
const AFTER_AFTER = /^\s*(?:之后|以后)/

/** Stands between the two ends of a span. */
const UNTIL = /^\s*(?:to|until|till|through|[-–—~〜～至到]|から|부터)\s*(?:the )?$/i
const BETWEEN = /\bbetween(?: the)?\s*$/i
const AND = /^\s*and\s*(?:the )?$/i

/** "The end of January" and "去年年底" are about one day of the time between them. */
const END_BEFORE = /\b(?:end|last (?:trading )?day)(?: of)?(?: the)?\s*$/i
const END_AFTER = /^\s*的?(?:年?[底末]|最后一个?(?:交易)?[天日]|말)/
const START_BEFORE = /\b(?:start|beginning|first (?:trading )?day)(?: of)?(?: the)?\s*$/i
const START_AFTER = /^\s*的?(?:年?初|第一个?(?:交易)?[天日]|초)/

/** `RULES` with words that are found wherever they stand. */
const ALL_RULES = RULES.map((rule) => ({ ...rule, words: new RegExp(rule.words, 'gi') }))

/** A date that a question names, and its place there. */
interface NamedDate {
  start: number
  end: number
  rule: SpanRule
  match: RegExpExecArray
}

/** All of them, those of the first rules first. No two overlap. */
function findDates(question: string): NamedDate[] {
  const found: NamedDate[] = []
  for (const rule of ALL_RULES) {
    for (const match of question.matchAll(rule.words)) {
      const [start, end] = [match.index, match.index + match[0].length]
      if (end > start && found.every((other) => end <= other.start || start >= other.end)) {
        found.push({ start, end, rule, match })
      }
    }
  }
  return found
}

/** The date that a question is about, or the two ends of its span. */
function findAskedDates(question: string): [NamedDate, NamedDate?] | undefined {
  const dates = findDates(question)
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
  const joint = question.slice(end, other.start)
  const behindEdge = joint.replace(END_AFTER, '').replace(START_AFTER, '')
  return UNTIL.test(behindEdge) || (AND.test(behindEdge) && BETWEEN.test(question.slice(0, start)))
}

/** The words by which a question names days, as they were written. "These days" names none. */
export function dateWordsIn(question: string): string | undefined {
  const lastDays = LAST_DAYS.exec(question)?.[0]
  const [first, last = first] = findAskedDates(question) ?? []
  return lastDays ?? (first && question.slice(first.start, last!.end))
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

const NUMERAL = '(?:[二三四五六七八九]?十[一二三四五六七八九]?|[一二三四五六七八九])'
/** "三月三日", "二十天" and "五日均线", but not "月线", "哪一天", "周三日线" nor the soybeans "豆一日线". */
const WRITTEN_NUMERAL = new RegExp(
  `(?:[二三四五六七八九]十[一二三四五六七八九]?|十[一二三四五六七八九])(?=个?(?:交易)?[天日周月年])|${NUMERAL}(?=月(?![线K]))|(?<=月|[日号][到至])${NUMERAL}(?=[日号])|(?<![周期豆])${NUMERAL}(?=日均?线)`,
  'g',
)

/** The months, the days and the periods of averages in figures, as the rules read them. */
export function withFigures(question: string): string {
  return question.replaceAll(WRITTEN_NUMERAL, (numeral) => String(numberOf(numeral)))
}

/** "去年3月" and "Q3 this year" with the year in figures, as the rules read it. */
export function withYears(question: string, today: Day): string {
  const { year } = dateOfDay(today)
  return withFigures(question)
    .replaceAll(/(20\d\d年)年(?=[底末初])/g, '$1')
    .replaceAll(
      /(?:去年年?|昨年|작년) ?的?(?=第?[一二三四1-4]季|[上下]半年|\d{1,2} ?[月월]|[底末初])/g,
      `${year - 1}年`,
    )
    .replaceAll(/(?:今年|올해) ?的?(?=第?[一二三四1-4]季|[上下]半年|\d{1,2} ?[月월])/g, `${year}年`)
    .replaceAll(
      new RegExp(
        String.raw`\b(${MONTH}(?: \d{1,2}(?:st|nd|rd|th)?)?|Q[1-4]|(?:${QUARTER_NAMES.join('|')}) (?:quarter|half)),?(?: of)? (last|this) year\b`,
        'gi',
      ),
      (_, date, month, which) => `${date} ${/last/i.test(which) ? year - 1 : year}`,
    )
}

/** How many of the newest trading days a question asks about. */
export function lastDaysIn(question: string): number | undefined {
  if (FEW_DAYS.test(question)) return FEW
  const match = LAST_DAYS.exec(question)
  return match ? numberOf(match.slice(1).find(Boolean)) : undefined
}

export function asksLastNight(question: string): boolean {
  return LAST_NIGHT.test(question)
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
  if (!last) return readDate(question, first, today)
  // "November to February 2026": whichever has no year takes the one that makes the span shortest.
  const isOpen = ({ rule, match }: NamedDate) => rule.isOfAnyYear === true && !/20\d\d/.test(match[0])
  const follows = isOpen(last) && !isOpen(first)
  const end = readDate(question, last, follows ? readDate(question, first, today).from + DAYS_OF_YEAR : today)
  const begin = readDate(question, first, isOpen(first) ? end.to : today)
  return { from: Math.min(begin.from, end.from), to: Math.max(begin.to, end.to) }
}

function readDate(question: string, { start, end, rule, match }: NamedDate, today: Day): DaySpan {
  const [before, after] = [question.slice(0, start), question.slice(end)]
  const span = rule.read(today, match)
  const isEnd = END_BEFORE.test(before) || END_AFTER.test(after)
  const isStart = span.isStart ?? (START_BEFORE.test(before) || START_AFTER.test(after))
  const beforeEdge = before.replace(END_BEFORE, '').replace(START_BEFORE, '')
  const behindEdge = after.replace(END_AFTER, '').replace(START_AFTER, '')
  const isAfter = AFTER_BEFORE.test(beforeEdge) && !/^['’]s\b/.test(after)
  if (span.to < today && (isAfter || AFTER_AFTER.test(behindEdge))) {
    return { from: (isStart ? span.from : span.to) + 1, to: today }
  }
  const lasts = SINCE.test(match[0]) || SINCE_BEFORE.test(beforeEdge) || SINCE_AFTER.test(behindEdge)
  // "去年年底到现在" counts from the last close of the year.
  const from = isEnd ? span.to + (lasts ? 1 : 0) : span.from
  const to = isStart ? span.from : span.to
  return { from, to: lasts ? today : to, isStart }
}

/** With their month and day. */
const FIXED_HOLIDAYS: [RegExp, month: number, day: number][] = [
  [/元旦|\bnew year['’]?s?(?: day)?\b|正月|신정|새해/i, 1, 1],
  [/五一|劳动节|\b(?:labou?r|may) day\b/i, 5, 1],
  [/国庆|\bnational day\b/i, 10, 1],
  [/圣诞|\bchristmas\b|クリスマス|크리스마스|성탄/i, 12, 25],
]

const SPRING_FESTIVAL = /春[节節]|农历新年|\b(?:spring festival|(?:chinese|lunar) new year)\b|旧正月|설날|구정/i

/** The day to come that a question asks about, as in "Is it open on Monday?" */
export function dayAheadIn(question: string, today: Day): Day | undefined {
  if (/后天|day after tomorrow|明後日|모레/i.test(question)) return today + 2
  if (/明[天日]|tomorrow|내일/i.test(question)) return today + 1
  if (SPRING_FESTIVAL.test(question)) return SPRING_FESTIVALS.map(dayOfDateKey).find((day) => day >= today)
  const holiday = FIXED_HOLIDAYS.find(([words]) => words.test(question))
  if (holiday) {
    const { year } = dateOfDay(today)
    const thisYear = dayOfDate(year, holiday[1], holiday[2])
    return thisYear >= today ? thisYear : dayOfDate(year + 1, holiday[1], holiday[2])
  }
  const [, year, month, date] = /(?:(20\d\d)[-/.年])?(\d{1,2})[-/.月](\d{1,2})[日号]?/.exec(question) ?? []
  if (month && date) {
    const { year: thisYear } = dateOfDay(today)
    const day = dayOfDate(Number(year ?? thisYear), Number(month), Number(date))
    return year || day >= today ? day : dayOfDate(thisYear + 1, Number(month), Number(date))
  }
  const [, next, chinese] = /(下个?)?(?:周|週|星期)([一二三四五六日天])/.exec(question) ?? []
  if (next) return monday(today) + 7 + ((CHINESE_WEEKDAYS.indexOf(chinese!.replace('天', '日')) + 6) % 7)
  const name = new RegExp(WEEKDAYS.join('|')).exec(question.toLowerCase())?.[0]
  const isWeekend = /周末|週末|weekend|주말/i.test(question)
  if (isWeekend && weekdayOfDay(today) === 0) return today
  const weekday = chinese
    ? CHINESE_WEEKDAYS.indexOf(chinese.replace('天', '日'))
    : isWeekend
      ? WEEKDAYS.indexOf('saturday')
      : name && WEEKDAYS.indexOf(name)
  return typeof weekday === 'number' ? today + ((weekday - weekdayOfDay(today) + 7) % 7) : undefined
}

/** What stands between the two sides of a comparison, and the words for the earlier one. */
const SIDES = {
  day: ['yesterday|昨天|昨日|어제', 'today|今天|今日|오늘'],
  week: ['last week|上周|上个?星期|先週|지난주', 'this week|本周|这周|今週|이번 주'],
  month: ['last month|上个月|上月|先月|지난달', 'this month|这个月|本月|今月|이번 달'],
  year: ['last year|去年|昨年|작년', 'this year|今年|올해'],
} as const
const COMPARED = {
  day: comparedWith(...SIDES.day),
  week: comparedWith(...SIDES.week),
  month: comparedWith(...SIDES.month),
  year: comparedWith(...SIDES.year),
}
const ANY_SIDE = new RegExp(Object.values(SIDES).flat().join('|'), 'gi')
const COMPARING = /compare|对比|比较|比較|相比|비교/i

interface Compared {
  /** "Than yesterday", "和昨天" and the like. */
  phrase: RegExp
  sides: readonly RegExp[]
}

function comparedWith(earlier: string, now: string): Compared {
  const english = String.raw`(?:than|compared? (?:it )?(?:to|with)|versus|vs\.?|against)\s+(?:${earlier})`
  const chinese = `(?:和|跟|与|同|比|较|較)\\s*(?:${earlier})|是\\s*(?:${earlier})的?(?:几|多少)倍`
  return {
    phrase: new RegExp(`${english}|${chinese}|(?:${earlier})(?:と比べ|より|보다|와 비교)`, 'i'),
    sides: [new RegExp(earlier, 'i'), new RegExp(now, 'i')],
  }
}

/** Also of "compare today with yesterday". One pattern for its three words would take cubic time. */
function compares(question: string, { phrase, sides }: Compared): boolean {
  if (phrase.test(question)) return true
  const comparing = COMPARING.exec(question)
  const behind = comparing && question.slice(comparing.index + comparing[0].length)
  return behind !== null && sides.every((side) => side.test(behind))
}

export function comparesTimes(question: string): boolean {
  return Object.values(COMPARED).some((compared) => compares(question, compared))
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
  if (dateWordsIn(question.replaceAll(ANY_SIDE, ' ')) !== undefined) return undefined
  if (compares(question, COMPARED.day)) return { now: oneDay(today), before: oneDay(previousTradingDay(today)) }
  if (compares(question, COMPARED.week)) return spansFrom(monday(today), monday(today) - 7)
  if (compares(question, COMPARED.month)) return spansFrom(monthStart(today), monthStart(today, -1))
  if (!compares(question, COMPARED.year)) return undefined
  const { year } = dateOfDay(today)
  return spansFrom(dayOfDate(year, 1, 1), dayOfDate(year - 1, 1, 1))

  function spansFrom(start: Day, earlierStart: Day) {
    return { now: { from: start, to: today }, before: { from: earlierStart, to: start - 1 } }
  }
}

export function withoutDates(question: string): string {
  const [first, last] = findAskedDates(question) ?? []
  const joined = first && last ? question.slice(first.start, last.end) : ''
  return (joined ? question.replace(joined, ' ') : question).replaceAll(ALL_WORDS, ' ')
}

/** Also without the times that a comparison names, as in "more than yesterday". */
export function withoutTimes(question: string): string {
  return withoutDates(question).replaceAll(ANY_SIDE, ' ')
}

/** Of the year, the month and the day as they were written. */
function dayOf(parts: string[]): Day {
  const [year, month, day] = parts.map(Number)
  return existingDay(year!, month!, day!)
}

/** "3", "two", "十二" and "二十五". */
export function numberOf(text = '1'): number {
  const english = ENGLISH_NUMBERS.indexOf(text.toLowerCase())
  return english < 0 ? Number(toDigits(text)) : english + 1
}

/** By its English name or the short form of that. */
function monthNamed(name = ''): number {
  return MONTHS.findIndex((month) => month.startsWith(name.slice(0, 3).toLowerCase())) + 1
}

/** In the latest year that has reached it, unless a year is given. */
function dateIn(year: string | undefined, today: Day, month: number, day: number): Day {
  return year ? existingDay(Number(year), month, day) : latestDate(today, month, day)
}

function latestDate(today: Day, month: number, day: number): Day {
  const { year } = dateOfDay(today)
  const thisYear = existingDay(year, month, day)
  return thisYear <= today ? thisYear : existingDay(year - 1, month, day)
}

/** No number for a date such as February 30, which would count on into March. */
function existingDay(year: number, month: number, date: number): Day {
  const day = dayOfDate(year, month, date)
  return dateOfDay(day).day === date ? day : NaN
}

function monthsBefore(today: Day, months: number): DaySpan {
  const { year, month, day } = dateOfDay(today)
  return { from: dayOfDate(year, month - months, day) + 1, to: today }
}

function weekdayNamed(name: string): number {
  if (name.length > 1) return WEEKDAYS.indexOf(name.toLowerCase())
  const names = [CHINESE_WEEKDAYS, '日月火水木金土', '일월화수목금토']
  return Math.max(...names.map((days) => days.indexOf(name.replace('天', '日'))))
}

/** Today doesn't count: it would be called by that name. */
function latestWeekday(today: Day, weekday: number): DaySpan {
  return oneDay(today - ((weekdayOfDay(today) - weekday + 6) % 7) - 1)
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

function wholeMonth(from: Day): DaySpan {
  return { from, to: monthStart(from, 1) - 1 }
}

function quarterStart(day: Day, later = 0): Day {
  const { year, month } = dateOfDay(day)
  return dayOfDate(year, 3 * (Math.ceil(month / 3) + later) - 2, 1)
}

function monday(day: Day): Day {
  return day - ((weekdayOfDay(day) + 6) % 7)
}
