// How people write dates and spans of days, and what each way means.
import { toDigits } from '#local-services/operations/canvases/sentences/spokenWords.ts'
import { movingHolidaysOf, type MovingHolidays } from '#packages/core/markets/calendars/movingHolidays.ts'
import { dateOfDay, type Day, dayOfDate, weekdayOfDay } from '#packages/core/markets/zones/days.ts'
import { ABOVE, BELOW } from '#local-services/operations/agent/answerer/question/prices.ts'

export interface DaySpan {
  from: Day
  to: Day
  /**
   * "The start of January" means its first trading day. For any other day on which nothing was traded, the last trading day
   * before it tells the price.
   */
  isStart?: boolean
}

export interface SpanRule {
  words: RegExp
  /** `today` is the date where the instrument trades, and `match` the words that were found. */
  read: (today: Day, match: RegExpExecArray) => DaySpan
  /** Without a year it means the latest such day, month or quarter. */
  isOfCalendar?: true
  /** Its words may also be prices, and only a near year tells that they aren't: "2035.10", "from 2035 to 2040". */
  mayBePrices?: true
}

const ENGLISH_NUMBERS: Record<string, number> = {
  ...Object.fromEntries(
    'one two three four five six seven eight nine ten eleven twelve'.split(' ').map((word, index) => [word, index + 1]),
  ),
  fifteen: 15,
  twenty: 20,
  thirty: 30,
  fifty: 50,
  sixty: 60,
  ninety: 90,
  hundred: 100,
}
/** Of months, as in "석 달 동안". Elsewhere these characters are parts of words. */
const KOREAN_NUMBERS: Record<string, number> = { 한: 1, 두: 2, 세: 3, 석: 3, 네: 4, 넉: 4, 다섯: 5, 여섯: 6 }
export const NUMBER = `(?:\\d{1,3}|[二三四五六七八九]?十[一二三四五六七八九]?|[一二三四五六七八九两俩]|${Object.keys(ENGLISH_NUMBERS).join('|')}|(?:${Object.keys(KOREAN_NUMBERS).join('|')})(?= ?달))`
const COUNT = `(?<count>${NUMBER})`
/** "The last couple of weeks", "最近几个月", "ここ数年", "지난 몇 달": an answer tells from which day on it counts. */
const SOME: Record<string, number> = { couple: 2, few: 3, several: 3, 几: 3, 仨: 3, 数: 3, 몇: 3 }
/** They hold their unit: "사흘 동안" is "for three days". */
export const KOREAN_DAYS: Record<string, number> = { 이틀: 2, 사흘: 3, 나흘: 4, 닷새: 5, 열흘: 10 }
const NUMBER_WORDS = { ...ENGLISH_NUMBERS, ...KOREAN_NUMBERS, ...KOREAN_DAYS, ...SOME }
const COUNT_OR_SOME = `(?<count>${NUMBER}|${Object.keys(SOME).join('|')})`
/** "哪一天跌得最多" and "上一周涨了多少" count nothing, and "未来三个月" are still to come. */
export const NOT_WHICH = '(?<![哪第每上下]|前(?=一)|未来|接下来|今后)'
/** What stands behind a length of time that a question is about: "一年的走势". */
const LASTS = '(?=[涨跌振最内间]|以?来|(?:以来)?的?(?:走势|表现|行情|情况|变化|收益|回报)|怎么?样|咋样|如何)'

/** "一年半", but not "一年半年报" */
const AND_HALF = '(?: ?반| and a half|半(?!年))?'

const WEEK = '周|星期|礼拜'
/** Also as people shorten them: "2 wks", "3 mos", "5yr". */
const ENGLISH_UNIT = '(?<unit>week|wk|month|mo|mth|year|yr)s?'
/** What a length of time in front says more of: "1y return", "3개월 수익률". */
const MEASURED = '(?:return|change|performance|gain|loss|high|low|move)'
const MEASURED_KOREAN = '(?:수익률|등락률|상승률|하락률|최고가|최저가|고가|저가|주가|흐름|기준|얼마나|어땠|어때)'

/** "Wednesdays close" is about one day, and "on Wednesdays" about many. */
const OF_A_DAY = 'open|high|low|close|price|volume|move|rise|drop|range|session|plan|review'
const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday']
const WEEKDAY_SIGNS = ['日一二三四五六', '日月火水木金土', '일월화수목금토']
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
/** Also its short form. */
export const MONTH_NAME = `(?:${MONTHS.map((name) => `${name.slice(0, 3)}(?:${name.slice(3)})?`).join('|')}|sept)`
const ORDINALS = ['first', 'second', 'third', 'fourth']

const THIS_OR_THAT_YEAR = String.raw`(?<year>20\d\d|(?:last|this|next) year)\b`
/** Before a month or another part of it, and behind one. Also the short one of "25年3月". */
const OF_YEAR = String.raw`(?<year>(?<!\d)20\d\d|(?<![\d近去])[0-4]\d(?=[年년] ?(?:\d{1,2} ?[月월]|[上下]半年|第?[一二三四1-4]季))|去年|昨年|작년|今年|올해|明年|来年|내년)[年년]? ?[的の]?`
/** "去年年底", but not "今年初步" */
const EDGE = '(?:年?[底末初](?!步))?'
/** Also that of "3-Mar-2025". */
const YEAR_BEHIND = String.raw`(?:(?:,?(?: of)? |-)${THIS_OR_THAT_YEAR})?`
const MONTH = String.raw`(?<month>\d{1,2}|十[一二]?|[一二三四五六七八九])`
const DATE = String.raw`(?<day>\d{1,2}|[二三]?十[一二三四五六七八九]?|[一二三四五六七八九])`
const ENGLISH_DATE = String.raw`(?<day>\d{1,2})(?:st|nd|rd|th)?\b`
/** The same parts at the end of a span: "3月3日到5日", "March 3 and 5". */
const atEnd = (part: string) => part.replace('<day>', '<lastDay>').replace('<month>', '<lastMonth>')
/** "3月3日和", before other days of the same month. */
const LISTED_BEFORE = String.raw`(?:${OF_YEAR})?(?<!\d)${MONTH} ?[月월] ?(?:[\d一二三四五六七八九十]{1,3} ?[日号일]? ?(?:[、,，和与跟及と과와]|이?랑|하고) ?)+`

/** "2025.06" may also be a price, which the words beside it tell. */
export const AT_PRICE = String.raw`(?:${ABOVE.source}|${BELOW.source}|\b(?:at|near|around|hits?|reach(?:es)?|touch(?:es)?|breaks?|crosse?s?|line to|alert for|price)|[改移挪调设][到至成为在]|[画加标](?:一?[条根]?[^，\d]{0,2}线)?在|[破过价损盈])\s*(?:\d[\d.]*\s*(?:and|or|[和或、,])\s*)?`
export const IS_PRICE = String.raw`\s*(?:[元块点円원]|ドル|달러|usd|dollars|提醒|通知|叫我|到了|[处附]|支撑|压力|阻力|[那这]?[条根]|(?:[这那]里)?[画标]|に.{0,4}線|を[超上下割切]|에 ?(?:선|닿|도달)|[을를]? ?(?:넘|돌파|이상|이하|아래|위로|깨))`
/** "From 2024 to 2025", but not "move the line from 2010 to 2020". */
const BEFORE_YEARS = String.raw`(?:^\W*|(?<!\b(?:alerts?|lines?|levels?|prices?|stops?|targets?|it|that|one) )\b(?:from|between) )`
const TO_YEAR = '(?: (?:to|until|till|through|and) | ?[-–~] ?)'

/** "2025.06" */
const MONTH_BEHIND_POINT = inCalendar(
  String.raw`(?<![\d.,])(?<!${AT_PRICE})(?<year>20\d\d)\.(?<month>0?[1-9]|1[0-2])(?![\d/]|[.,]\d)(?!${IS_PRICE})`,
).map((rule) => ({ ...rule, mayBePrices: true as const }))

const DATES = inCalendar(
  ...['-', '/', String.raw`\.`].map(
    (point) => String.raw`(?<!\d)(?<year>20\d\d)${point}(?<month>\d{1,2})${point}(?<day>\d{1,2})(?!\d)`,
  ),
  String.raw`(?<!\d)(?<year>20\d\d)(?<month>[01]\d)(?<day>[0-3]\d)(?!\d)`,
  String.raw`(?<!\d)(?<year>20\d\d)[-/](?<month>0?[1-9]|1[0-2])(?![\d-/.])`,
  // "2.13涨停的股票", "1.12到2.10涨了多少"
  String.raw`(?<![\d.])(?<!${AT_PRICE})(?<month>1[0-2]|[1-9])\.(?<day>[0-3]?\d)(?:[到至~-](?<lastMonth>1[0-2]|[1-9])\.(?<lastDay>[0-3]?\d))?(?=的?(?:[涨跌](?:了|停|跌?幅)|走势|表现))`,
  String.raw`(?:${OF_YEAR.replace('<year>', '<firstYear>')})?(?<!\d)${MONTH} ?[月월] ?${DATE} ?[日号일]? ?(?:[-–~〜至到]|から|부터|에서) ?(?:${atEnd(MONTH)} ?[月월] ?)?${atEnd(DATE)} ?[日号일]`,
  String.raw`\b(?<month>${MONTH_NAME})\.? ${ENGLISH_DATE} ?(?:-|–|to|until|and) ?(?:(?<lastMonth>${MONTH_NAME})\.? )?${atEnd(ENGLISH_DATE)}${YEAR_BEHIND}`,
  String.raw`\b${ENGLISH_DATE} ?(?:-|–|to|until|and) ?(?:the )?${atEnd(ENGLISH_DATE)}(?! may [a-z])(?: of)? (?<month>${MONTH_NAME})\b${YEAR_BEHIND}`,
  String.raw`(?:${OF_YEAR})?(?<!\d)${MONTH} ?[月월] ?${DATE} ?[日号일]`,
  // "2月13涨了多少", but not "2月5日线" or "1月3只股票".
  String.raw`(?:${OF_YEAR})?(?<!\d)${MONTH}月(?<day>\d{1,2})(?![\d%％.:：/]| ?[日号天个只支家档条根次点元块手股张笔倍大年月周均线连万亿])`,
  String.raw`(?<=${LISTED_BEFORE})${DATE} ?[日号일](?!均?[线線])`,
  String.raw`${OF_YEAR}${MONTH}[月월]份?`,
  `${OF_YEAR}(?<upTo>前)(?<month>${NUMBER})个月`,
  String.raw`\b(?<month>${MONTH_NAME})\.? ${ENGLISH_DATE}${YEAR_BEHIND}`,
  String.raw`\b${ENGLISH_DATE}(?! may [a-z])(?:(?: of)? |-)(?<month>${MONTH_NAME})\b${YEAR_BEHIND}`,
  String.raw`\b(?<month>${MONTH_NAME}),?(?: of)? ${THIS_OR_THAT_YEAR}`,
  String.raw`(?<![\d/.-])(?<month>0?[1-9]|1[0-2])[/-](?<year>20\d\d)(?![\d/.-])`,
  String.raw`(?<![\d/.])(?<month>0?\d|1[0-2])\/(?<day>\d{1,2})(?:\/(?<year>20\d\d))?(?![\d/.])`,
  // The month stands first, unless it can't be one. "24/7" is no date.
  String.raw`(?<![\d/.])(?!24/7\b)(?<day>\d{1,2})\/(?<month>\d{1,2})(?:\/(?<year>20\d\d))?(?![\d/.])`,
  String.raw`(?:${OF_YEAR})?(?<half>[上下](?=半[年期])|[상하](?=반기))(?:半[年期]|반기)`,
  String.raw`\b(?<half>first|second|1st|2nd) half(?: of)?(?: the year)?${YEAR_BEHIND}`,
  String.raw`(?<year>20\d\d) ?H(?<half>[12])(?!\d)`,
  String.raw`\bH(?<half>[12]),? (?<year>20\d\d)\b`,
)

/** A day or a year, but neither the code behind "in November", 600519 or 0700.HK, nor the next month of "1月2月". */
const DAY_OR_YEAR = String.raw`\d(?!\d?[月월]|\d{4}|\d{3}\.HK)`

const TO_MONTH = '(?: (?:to|until|till|through) | ?[-–] ?)'

const PARTS_OF_YEARS = inCalendar(
  String.raw`(?<year>20\d\d) ?Q(?<quarter>[1-4])(?![线線足봉])`,
  String.raw`(?<!than |compared to |vs )\b(?:in |since )?(?:the )?(?:Q(?=\d)|(?=\w+ quarter))(?<quarter>[1-4]|${ORDINALS.join('|')})(?: quarter)?\b${YEAR_BEHIND}`,
  // "前三季度" are nine months.
  String.raw`(?:${OF_YEAR})?(?<upTo>前(?=.季))?第?(?<quarter>[一二三四1-4])(?:季(?!度?报)度?|(?=季度?报)|四半期| ?분기)(?![线線足봉])`,
  String.raw`(?<![\d一二三四五六七八九十])${MONTH}[月월]份?(?!\s*${DAY_OR_YEAR}|[线線K])`,
  // "May" and "march" alone may be other words.
  String.raw`\b(?:in|on|since|during|for|of|last) (?<month>${MONTH_NAME})\b(?! ${DAY_OR_YEAR})`,
  String.raw`\b(?<month>${MONTHS.filter((name) => !['march', 'may'].includes(name)).join('|')})\b(?! ${DAY_OR_YEAR})`,
  String.raw`\b(?<month>${MONTH_NAME})(?=${TO_MONTH}${MONTH_NAME}\b)`,
  String.raw`(?<=\b${MONTH_NAME}(?: 20\d\d)?${TO_MONTH})(?<month>${MONTH_NAME})\b`,
  // Nothing else can be meant where nothing else is said.
  String.raw`^\W*(?<month>${MONTH_NAME})\W*$`,
  String.raw`(?<=\bbetween )(?<month>${MONTH_NAME})(?= and ${MONTH_NAME}\b)`,
  String.raw`(?<=\bbetween ${MONTH_NAME}(?: 20\d\d)? and )(?<month>${MONTH_NAME})\b`,
)

const WEEKDAY_RULES: SpanRule[] = [
  String.raw`(?<!下个?|黑色)(?<isLast>上上?个?)?(?:${WEEK})(?<first>[一二三四五六日天])(?:[至到~～-](?:${WEEK})?(?<last>[一二三四五六日天]))?(?![均线K天]|(?<=一)共)`,
  '(?<!来週の?)(?<isLast>先々?週の?)?(?<first>[日月火水木金土])曜日?',
  '(?<!다음 ?주 ?)(?<isLast>(?:지지난|지난) ?주 ?)?(?<first>[일월화수목금토])요일',
  String.raw`\b(?:last |on |since |^)(?<first>mon|tues?|wed|thurs?|fri)\b`,
  String.raw`(?<!next |good |black |cyber |easter )\b(?:last |on )?(?<first>${WEEKDAYS.join('|')})(?:s(?= (?:${OF_A_DAY})\b))?\b(?: (?:to|through|until) (?<last>${WEEKDAYS.join('|')})\b)?(?<isEarlier> before last\b)?`,
].map((words) => ({ words: new RegExp(words, 'i'), read: readWeekdays }))

/** "The last three months" */
const LENGTHS: SpanRule[] = [
  String.raw`(?:过去|過去|最近|直?近|这|[こそ]の|ここ)\s*(?:[一两二三四](?=[二三四五]个))?${COUNT_OR_SOME}\s*[个ヶケかカヵ]?半?(?<unit>${WEEK}|週|月|年|季度?)${AND_HALF}間?`,
  `${NOT_WHICH}${COUNT}个?半?(?<unit>${WEEK}|(?<=[个俩]半?)(?:月|季度?))${LASTS}`,
  // "NVDA vs AVGO 三个月" and "一个月呢", but not "往前挪两个月"
  `(?<=^|\\s)${COUNT}个?半?(?<unit>${WEEK}|(?<=个半?)月|年)${AND_HALF}(?:呢|[？?\\s]*$)`,
  `(?<![\\d第毎年])${COUNT}[ヶケかカヵ]?(?<unit>週(?=間|で)|(?<=[ヶケかカヵ])月|年(?=半?(?:間|で(?!す))))${AND_HALF}(?!間?(?:[前後先足]|ごと|おき))間?(?:で(?!す))?`,
  // Not "25年涨幅", which is about 2025.
  String.raw`${NOT_WHICH}(?<![\d十])(?<count>\d|[一二两三四五六七八九十])(?<unit>年)${AND_HALF}${LASTS}`,
  String.raw`\b(?:past|last|over)\s+(?:an? )?${COUNT_OR_SOME}(?: of)?\s*${ENGLISH_UNIT}\b${AND_HALF}`,
  String.raw`(?:\bover|(?<=\b(?:did|has|have) .{1,60})\bin) (?:an?|the|${COUNT}) ${ENGLISH_UNIT}\b${AND_HALF}`,
  String.raw`(?<![\d.])${COUNT}[\s-]?(?:${ENGLISH_UNIT})[\s-](?=${MEASURED})`,
  String.raw`(?<![\d.])${COUNT}(?<unit>y)[\s-](?=${MEASURED})`,
  String.raw`(?:past|one|1)[\s-](?<unit>year)(?: and a half)?|past (?:week|wk|month)`,
  // "Over last year" is about the calendar's.
  String.raw`\b(?:over|in|within|during) the last (?<unit>week|wk|month|year)\b(?! of)`,
  `(?:최근|지난|(?<!\\S)요) (?:${COUNT_OR_SOME}|일) ?(?<unit>주|개월|달|년)일?${AND_HALF}`,
  `(?<!\\d)(?:${COUNT}|일) ?(?<unit>주|개월|달|년)일?${AND_HALF} ?(?:동안|간|새|만에|(?=${MEASURED_KOREAN}|(?<=개월)$))`,
].map((words) => ({
  words: new RegExp(words, 'i'),
  read: (today, match) => ({ from: lengthBefore(today, match) + 1, to: today }),
}))

/** "And the week before?", also where an earlier question goes on behind it. */
const ALONE = String.raw`(?=\W*(?:$|(?:how|what|which|where|did|is|was)\b))`

/** In Japanese, 前日 is the last trading day, and in Chinese the day before yesterday. */
const BEHIND_JAPANESE_DAY = '(?:[ぁ-ゖ]|[終高安始]値|出来高)'
export const PREVIOUS_SESSION = String.raw`前日(?=${BEHIND_JAPANESE_DAY})|[上前]一?个?交易日|\bprevious trading day\b|前営業日|직전 거래일`

/**
 * The years, quarters, months, weeks and days that people count from today, with the words for the one before the last, the
 * last and the running one.
 */
export const PERIODS: readonly { startOf: (today: Day, later?: number) => Day; words: [string, string, string] }[] = [
  {
    startOf: yearStart,
    words: [
      String.raw`(?<![目\d] ?)前年(?![线K比]|同期)|the year before last|一昨年|재작년`,
      `last year|去年${EDGE}|上一年|昨年|작년`,
      `this (?:year|yr)|${extremeOf('year')}|年内(?=最?[高低])|今年${EDGE}|올해`,
    ],
  },
  {
    startOf: quarterStart,
    words: [
      '上上个?季度?(?!线)|the quarter before last|지지난 분기',
      '(?:last|past) (?:quarter|qtr)|上一?个?季度?(?!线)|前四半期|지난 분기',
      'this (?:quarter|qtr)|本季度?|这个?季度|今四半期|이번 분기',
    ],
  },
  {
    startOf: monthStart,
    words: [
      `上上个?月|the month before(?: last|${ALONE})|先々月|지지난달`,
      'last month|(?<!站)上个?月(?!线)|(?:上|^前)一个月|先月|지난달',
      `this month|${extremeOf('month')}|这个月|本月|今月|이번 달`,
    ],
  },
  {
    startOf: weekStart,
    words: [
      `上上(?:周|个?(?:星期|礼拜))|the week before(?: last|${ALONE})|先々週|지지난주`,
      'last (?:week|wk)(?! of)|(?:上一?|^前一)(?:周|个?(?:星期|礼拜))|先週|지난주',
      `this (?:week|wk)|${extremeOf('week')}|本周|这周|这个?(?:星期|礼拜)|今週|이번 주`,
    ],
  },
  {
    startOf: dayStart,
    words: [
      String.raw`\bday before yesterday\b|前天(?!比(?!特币|亚迪))|前日(?!比|${BEHIND_JAPANESE_DAY})|一昨日|그저께|그제`,
      String.raw`\byesterdays?\b|昨[天日]|어제|${PREVIOUS_SESSION}`,
      String.raw`\btodays?\b|今[天日]|오늘`,
    ],
  },
]

/** "The high of the year", "the year's high". */
function extremeOf(period: string): string {
  return String.raw`(?<=\b(?:high|low)s? )(?:of|for) the ${period}\b|the ${period}['’]s (?=(?:high|low)s?\b)`
}

const HALF_MONTH = 15
/** Earlier than any bar. */
const FIRST_YEAR = 1990
/** Within them, every date of the calendar comes once. */
export const DAYS_AHEAD = 364

/** Mainland traders call the last session in New York so. */
export const LAST_NIGHT = /昨晚|昨夜|\blast night\b|昨日の夜|어젯밤/i

/** With their date in a year, which is no number for a year whose holidays aren't known. */
const HOLIDAY_DATES: [RegExp, dateOf: (year: number) => Day][] = [
  [
    /春[节節]|农历新年|\b(?:spring festival|(?:chinese|lunar) new year)\b|旧正月|설날|구정|(?<![가-힣])설(?= (?:이후|연휴|전))/i,
    moving(({ chineseNewYear }) => chineseNewYear),
  ],
  [/清明/, moving(({ qingming }) => qingming)],
  [/端午|\bdragon boat\b/i, moving(({ dragonBoat }) => dragonBoat)],
  [/中秋|\bmid-autumn\b|추석/i, moving(({ midAutumn }) => midAutumn)],
  [/耶稣受难日|\bgood friday\b/i, moving(({ easter }) => easter - 2)],
  [/\beaster monday\b/i, moving(({ easter }) => easter + 1)],
  [/复活节|\beaster\b/i, moving(({ easter }) => easter)],
  [/感恩节|\bthanksgiving\b|感謝祭|추수감사절/i, moving(({ thanksgiving }) => thanksgiving)],
  [/元旦|\bnew year['’]?s?(?: day)?\b|正月|신정|새해/i, fixed(1, 1)],
  // "周五一开盘" is about a Friday.
  [/(?<!周|星期|礼拜)五一|劳动节|\b(?:labou?r|may) day\b/i, fixed(5, 1)],
  [/国庆|\bnational day\b/i, fixed(10, 1)],
  [/独立日|\bindependence day\b/i, fixed(7, 4)],
  [/圣诞|\bchristmas\b|クリスマス|크리스마스|성탄/i, fixed(12, 25)],
]

function moving(pick: (holidays: MovingHolidays) => Day): (year: number) => Day {
  return (year) => {
    const holidays = movingHolidaysOf(year)
    return holidays ? pick(holidays) : NaN
  }
}

function fixed(month: number, day: number): (year: number) => Day {
  return (year) => dayOfDate(year, month, day)
}

export const HOLIDAYS = new RegExp(
  [
    ...HOLIDAY_DATES.map(([{ source }]) => `(?:${source})节?`),
    String.raw`节[前后]|[周週]末|\bweekends?\b|주말|双十一|双11|黑色星期[一二三四五]|\b(?:black friday|cyber monday)\b`,
  ].join('|'),
  'i',
)

/** "春节以来", "since Christmas" */
const SINCE_HOLIDAYS = HOLIDAY_DATES.map(([{ source }, dateOf]): SpanRule => {
  const behind = '节?(?:以来|[之以]?后|到现在|至今|以降| ?이후)'
  return {
    words: new RegExp(String.raw`\b(?:since|after) (?:the )?(?:${source})|(?:${source})${behind}`, 'i'),
    read(today) {
      const { year } = dateOfDay(today)
      const thisYear = dateOf(year)
      return { from: thisYear > today ? dateOf(year - 1) : thisYear, to: today }
    },
  }
})

/** From special words to general ones: "last year" is not the year so far. */
export const RULES: readonly SpanRule[] = (
  [
    {
      words:
        /历史上?(?=(?:[涨跌]幅|[涨跌]得|成交.)?最[高低多大]|新[高低]|[高低][点位])|上市(?:以来|至今|到现在)|自从?上市|since (?:the |its )?(?:ipo|listing)\b|上場(?:以来|来)|상장 ?이후|all[- ]time(?!f)|\bat[hl]\b|史上(?=最)|역대|사상(?= ?최)/i,
      read: (today) => ({ from: dayOfDate(FIRST_YEAR, 1, 1), to: today }),
    },
    ...SINCE_HOLIDAYS,
    ...MONTH_BEHIND_POINT,
    ...DATES,
    {
      words:
        /(?:(?<!上)上个?月的?|先月の ?|지난달 ?)(?<day>\d{1,2}) ?[号日일]|(?<english>\d{1,2})(?:st|nd|rd|th) of last month\b/i,
      read(today, { groups: { day, english } = {} }) {
        const { year, month } = dateOfDay(today)
        return oneDay(dateOfMonth(year, month - 1, Number(day ?? english)))
      },
    },
    {
      // "3日到5日涨幅" counts no days, as "5日涨幅" does.
      words:
        /(?:(?<isThis>(?:本|今|这个?)月[的の]?)|(?<![\d月]))(?<day>\d{1,2}) ?[日号] ?(?:[到至~～–-]|から) ?(?<last>\d{1,2}) ?[日号](?!均?[线線])/,
      read(today, { groups: { isThis, day, last } = {} }) {
        const { year, month, day: date } = dateOfDay(today)
        const first = !isThis && Number(day) > date ? month - 1 : month
        const end = Number(last) < Number(day) ? first + 1 : first
        return { from: dateOfMonth(year, first, Number(day)), to: dayOfDate(year, end, Number(last)) }
      },
    },
    {
      words: /(?:本|今|这个?)月[的の]?(?<day>\d{1,2}) ?[日号](?!均?[线線])/,
      read(today, { groups: { day } = {} }) {
        const { year, month } = dateOfDay(today)
        return oneDay(dateOfMonth(year, month, Number(day)))
      },
    },
    {
      words: /(?<![\d月])(?<chinese>\d{1,2}) ?号(?!线)|\bon the (?<english>\d{1,2})(?:st|nd|rd|th)\b/i,
      read(today, { groups: { chinese, english } = {} }) {
        const { year, month } = dateOfDay(today)
        // Not every month has a 31st.
        const days = [0, 1, 2].map((back) => dateOfMonth(year, month - back, Number(chinese ?? english)))
        return oneDay(days.find((day) => day <= today) ?? NaN)
      },
    },
    ...[
      String.raw`${COUNT}\s*[个ヶケかカヵ]?半?(?<unit>天|日|${WEEK}|週|月|年)${AND_HALF}間?[之以]?前`,
      `${COUNT} ?(?<unit>일|주|개월|달|년)${AND_HALF} ?전`,
      String.raw`\b(?:an? |${COUNT} ?)(?<unit>day|week|wk|month|mo|year|yr)s? ago\b`,
    ].map((words): SpanRule => {
      return {
        words: new RegExp(words, 'i'),
        read: (today, match) => oneDay(lengthBefore(today, match)),
      }
    }),
    {
      words: /52[\s-]?(?:weeks?|wks?|周|週間?|주)|一整年|\bwhole year\b/i,
      read: (today) => ({ from: dayBefore(today, 1, 'year') + 1, to: today }),
    },
    {
      words:
        /(?<![比较与和跟])去年(?:同期|的?今[天日])|\b(?:this|same) (?:time|day) last year\b|(?:去年|昨年)の今頃|작년 이맘때/i,
      read: (today) => oneDay(dayBefore(today, 1, 'year')),
    },
    ...LENGTHS,
    { words: /半年[之以]?前|half a year ago/i, read: (today) => oneDay(dayBefore(today, 6, 'month')) },
    { words: /半个?月[之以]?前/i, read: (today) => oneDay(today - HALF_MONTH) },
    {
      words: /(?<![上下])半个?月|half a month|\bfortnight\b|보름/i,
      read: (today) => ({ from: today - HALF_MONTH + 1, to: today }),
    },
    // Not "半年报", which is a report.
    {
      words: /(?:过去|最?近|这|この)?半年(?![线报])|half a year|반년/i,
      read: (today) => ({ from: dayBefore(today, 6, 'month') + 1, to: today }),
    },
    ...WEEKDAY_RULES,
    {
      words:
        /since (?:the (?:start|beginning) of the year|new year)|year to date|\bytd\b|since january|(?:今年年?初?|开年)以来|年初至今|(?<![\d年])从?年初(?:到现在|以来|开始)|年初来|[比较]年初[高低涨跌]/i,
      read: (today) => ({ from: yearStart(today), to: today }),
    },
    ...PARTS_OF_YEARS,
    ...[
      String.raw`(?<=${BEFORE_YEARS})(?<year>20\d\d)(?=${TO_YEAR}(?<lastYear>20\d\d)\b)`,
      String.raw`(?<=${BEFORE_YEARS}20\d\d${TO_YEAR})(?<year>20\d\d)\b(?![.,]\d)`,
    ].map((words) => ({ words: new RegExp(words, 'i'), read: readYear, mayBePrices: true as const })),
    {
      words: new RegExp(
        [
          String.raw`(?<!\balerts? )\b(?:in|on|of|during|for|since) 20\d\d\b(?!-|[.,]\d)`,
          String.raw`(?<=\b(?:performance|returns?|drawdown) )20\d\d\b`,
          // The report of 2023, and no time of a year.
          String.raw`(?<!\d)(?:20)?[2-4]\d(?=年度?报)`,
          // "25年涨幅", but neither "25年来" nor "近25年".
          String.raw`(?<![\d近去过])[2-4]\d年(?=[涨跌振最全底末初]|以来|[年中]报|半年报|的?(?:走势|表现|行情|业绩|营[收业]|净利)|[到至~-][2-4]\d年)`,
          String.raw`(?<=(?<!\d)[2-4]\d年[到至~-])[2-4]\d年`,
          String.raw`20\d\d ?(?:[年년]${EDGE}|(?=(?:[和与跟、到至~-]|(?:and|or|vs\.?) )?(?: ?20\d\d ?(?:年|${MEASURED}))|${MEASURED}\b))`,
        ].join('|'),
        'i',
      ),
      read: readYear,
    },
    { words: /\byear[- ]end\b|(?<![\d年去今前明])年[底末]|연말/i, read: (today) => oneDay(yearStart(today) - 1) },
    {
      words: /(?:start|beginning) of the year|(?<![\d年去今前明])年初|연초/i,
      read: (today) => ({ ...oneDay(yearStart(today)), isStart: true }),
    },
    {
      words: /(?:start|beginning) of the month|(?<![上个本\d])月初|월초/i,
      read: (today) => ({ ...oneDay(monthStart(today)), isStart: true }),
    },
    { words: LAST_NIGHT, read: (today) => oneDay(today - 1) },
    { words: /大前[天日]/, read: (today) => oneDay(today - 3) },
    ...PERIODS.flatMap(({ startOf, words: [beforeLast, last, running] }): SpanRule[] => [
      {
        words: new RegExp(beforeLast, 'i'),
        read: (today) => ({ from: startOf(today, -2), to: startOf(today, -1) - 1 }),
      },
      {
        // "More than last year" is about now.
        words: new RegExp(
          startOf === dayStart ? last : `(?<!than |from |vs |比)(?:${last})(?!同期|比(?!特币|亚迪)| ?대비)`,
          'i',
        ),
        read: (today) => ({ from: startOf(today, -1), to: startOf(today) - 1 }),
      },
      { words: new RegExp(running, 'i'), read: (today) => ({ from: startOf(today), to: today }) },
    ]),
    // Nothing is known of it yet, which the answer has to say.
    {
      words: new RegExp(String.raw`\bnext year\b|明年${EDGE}|来年|내년`, 'i'),
      read: (today) => ({ from: yearStart(today, 1), to: yearStart(today, 2) - 1 }),
    },
    {
      words:
        /\bthe day['’]s (?=high|low)|(?<=\b(?:high|low) )of (?:the )?day\b|当[天日](?=最[高低])|since the open\b|into the close\b|开盘(?:到现在|以来|至今)/i,
      read: oneDay,
    },
  ] satisfies SpanRule[]
).map(anywhere)

/** What is still to come, which no price tells of yet. A date without a year is the next one, and so is a weekday. */
export const AHEAD = (
  [
    { words: /后天|day after tomorrow|明後日|모레/i, read: (today) => oneDay(today + 2) },
    { words: /明[天日]|tomorrow|내일/i, read: (today) => oneDay(today + 1) },
    ...HOLIDAY_DATES.map(([{ source }, dateOf]) => ({
      words: new RegExp(`(?:${OF_YEAR.replace('<year>', '<firstYear>')})?(?:${source})${YEAR_BEHIND}`, 'i'),
      read(today: Day, { groups = {} }: RegExpExecArray) {
        const named = groups['firstYear'] ?? groups['year']
        if (named) return oneDay(dateOf(yearNamed(named, today)))
        const { year } = dateOfDay(today)
        const thisYear = dateOf(year)
        return oneDay(thisYear < today ? dateOf(year + 1) : thisYear)
      },
    })),
    ...DATES.map((rule) => later(rule, DAYS_AHEAD)),
    // The running month is still meant by its name.
    ...PARTS_OF_YEARS.map((rule) => ({
      words: rule.words,
      read(today: Day, match: RegExpExecArray) {
        const span = rule.read(today, match)
        return span.to < today ? later(rule, DAYS_AHEAD).read(today, match) : span
      },
    })),
    ...[
      `下个?(?:${WEEK})(?<first>[一二三四五六日天])`,
      '来週の?(?<first>[日月火水木金土])曜',
      '다음 ?주 ?(?<first>[일월화수목금토])요일',
      String.raw`\bnext (?<first>${WEEKDAYS.join('|')})\b`,
    ].map((words) => ({
      words: new RegExp(words, 'i'),
      read: (today: Day, match: RegExpExecArray) => readWeekdays(weekStart(today, 2), match),
    })),
    ...WEEKDAY_RULES.map((rule) => later(rule, 7)),
    later({ words: new RegExp(String.raw`\bon (?<first>${WEEKDAYS.join('|')})s\b`, 'i'), read: readWeekdays }, 7),
    { words: /周末|週末|weekend|주말/i, read: (today) => oneDay(Math.max(today, weekStart(today) + 5)) },
    {
      words: new RegExp(String.raw`下个?(?:${WEEK})|来週|다음 ?주|\bnext week\b`, 'i'),
      read: (today) => ({ from: weekStart(today, 1), to: weekStart(today, 2) - 1 }),
    },
    {
      words: /(?:下个?月|来月の?|다음 ?달 ?)(?:(?<day>\d{1,2}) ?[号日일])?|\bnext month\b/i,
      read(today, { groups: { day } = {} }) {
        const { year, month } = dateOfDay(today)
        if (day) return oneDay(dateOfMonth(year, month + 1, Number(day)))
        return { from: monthStart(today, 1), to: monthStart(today, 2) - 1 }
      },
    },
  ] satisfies SpanRule[]
).map(anywhere)

/** "3", "two", "十二" and "二十五". */
export function numberOf(text = '1'): number {
  return NUMBER_WORDS[text.toLowerCase()] ?? Number(toDigits(text))
}

function anywhere<Rule extends SpanRule>(rule: Rule): Rule {
  return { ...rule, words: new RegExp(rule.words, 'gi') }
}

/** What it names, as somebody would mean it who asks so many days later. "Next year" is still counted from today. */
function later({ words, read }: SpanRule, days: number): SpanRule {
  return {
    words,
    read(today, match) {
      const { year, firstYear } = match.groups ?? {}
      return read((year ?? firstYear) ? today : today + days, match)
    },
  }
}

function inCalendar(...patterns: string[]): SpanRule[] {
  return patterns.map((words) => ({ words: new RegExp(words, 'i'), read: readCalendar, isOfCalendar: true }))
}

function readYear(_: Day, [written]: RegExpExecArray): DaySpan {
  const year = 2000 + Number(/\d\d(?!\d)/.exec(written)![0])
  return { from: dayOfDate(year, 1, 1), to: dayOfDate(year, 12, 31) }
}

/** From the parts of a date, which are the groups of its pattern. */
function readCalendar(today: Day, { groups = {} }: RegExpExecArray): DaySpan {
  const { firstYear, year, day, lastDay, half, quarter } = groups
  const month = monthNamed(groups['month'])
  if (lastDay) {
    const lastMonth = groups['lastMonth'] ? monthNamed(groups['lastMonth']) : month
    if (firstYear) {
      const from = dateIn(firstYear, today, month, numberOf(day))
      return { from, to: latestDate(from + DAYS_AHEAD, lastMonth, numberOf(lastDay)) }
    }
    const to = dateIn(year, today, lastMonth, numberOf(lastDay))
    return { from: latestDate(to, month, numberOf(day)), to }
  }
  if (day) return oneDay(dateIn(year, today, month, numberOf(day)))
  const [part, months] = half ? [half, 6] : quarter ? [quarter, 3] : [undefined, 1]
  const from = dateIn(year, today, part ? (placeOf(part) - 1) * months + 1 : month, 1)
  return { from: groups['upTo'] ? yearStart(from) : from, to: monthStart(from, months) - 1 }
}

/** Of a half or a quarter in its year: "second", "2nd", "2", "二", "下". */
function placeOf(part: string): number {
  const ordinal = ORDINALS.indexOf(part.toLowerCase()) + 1
  return ordinal || ('上상'.includes(part) ? 1 : '下하'.includes(part) ? 2 : parseInt(part) || numberOf(part))
}

function monthNamed(name = ''): number {
  const english = MONTHS.findIndex((month) => month.startsWith(name.slice(0, 3).toLowerCase()))
  const month = /^[a-z]/i.test(name) ? english + 1 : numberOf(name)
  return month <= 12 ? month : NaN
}

/** In the latest year that has reached it, unless a year is given. */
function dateIn(year: string | undefined, today: Day, month: number, date: number): Day {
  if (!year) return latestDate(today, month, date)
  return dateOfMonth(yearNamed(year, today), month, date)
}

/** "2025", "25", "last year", "明年". */
function yearNamed(written: string, today: Day): number {
  const year = Number(written)
  if (!Number.isNaN(year)) return year < 100 ? 2000 + year : year
  const later = /last|[去昨작]/i.test(written) ? -1 : /next|[明来내]/i.test(written) ? 1 : 0
  return dateOfDay(today).year + later
}

function latestDate(today: Day, month: number, date: number): Day {
  const { year } = dateOfDay(today)
  const thisYear = dateOfMonth(year, month, date)
  return thisYear <= today ? thisYear : dateOfMonth(year - 1, month, date)
}

/** No number for a date such as February 30, which would count on into March. */
function dateOfMonth(year: number, month: number, date: number): Day {
  const day = dayOfDate(year, month, date)
  return dateOfDay(day).day === date ? day : NaN
}

/** Before the day by the "一个半月" or "two years" that were found. */
function lengthBefore(day: Day, { 0: written, groups: { count, unit = written } = {} }: RegExpExecArray): Day {
  const from = dayBefore(day, numberOf(count), unit)
  if (!/[半반]|half/.test(written)) return from
  return /[年년]|year/i.test(unit) ? dayBefore(from, 6, 'month') : from - HALF_MONTH
}

/** So many of a unit such as "周" or "months" before the day. */
function dayBefore(today: Day, count: number, unit = ''): Day {
  if (/[天日일]|day/i.test(unit)) return today - count
  if (/[周週주]|星期|礼拜|week|wk/i.test(unit)) return today - 7 * count
  const { year, month, day } = dateOfDay(today)
  const months = /[年년]|year|^y/i.test(unit) ? 12 : unit.includes('季') ? 3 : 1
  return dayOfDate(year, month - count * months, day)
}

/** A weekday alone is the latest one before today, which would be called by that name. */
function readWeekdays(today: Day, { groups: { isLast, first = '', last, isEarlier } = {} }: RegExpExecArray): DaySpan {
  const [begin, end] = [first, last ?? first].map(weekdayNamed) as [number, number]
  const weeksBack = /上上|々|지지/.test(isLast ?? '') ? 2 : 1
  const latest = latestWeekday(last ? today : today - 1, begin) - (isEarlier ? 7 : 0)
  const from = isLast ? weekStart(today, -weeksBack) + ((begin + 6) % 7) : latest
  return { from, to: from + ((end - begin + 7) % 7) }
}

function weekdayNamed(name: string): number {
  if (name.length > 1) return WEEKDAYS.findIndex((weekday) => weekday.startsWith(name.toLowerCase()))
  return Math.max(...WEEKDAY_SIGNS.map((signs) => signs.indexOf(name.replace('天', '日'))))
}

function latestWeekday(today: Day, weekday: number): Day {
  return today - ((weekdayOfDay(today) - weekday + 7) % 7)
}

export function oneDay(day: Day): DaySpan {
  return { from: day, to: day }
}

function yearStart(day: Day, later = 0): Day {
  return dayOfDate(dateOfDay(day).year + later, 1, 1)
}

function quarterStart(day: Day, later = 0): Day {
  const { year, month } = dateOfDay(day)
  return dayOfDate(year, 3 * (Math.ceil(month / 3) + later) - 2, 1)
}

function monthStart(day: Day, later = 0): Day {
  const { year, month } = dateOfDay(day)
  return dayOfDate(year, month + later, 1)
}

/** Its Monday. */
export function weekStart(day: Day, later = 0): Day {
  return latestWeekday(day, 1) + 7 * later
}

export function dayStart(day: Day, later = 0): Day {
  return day + later
}
