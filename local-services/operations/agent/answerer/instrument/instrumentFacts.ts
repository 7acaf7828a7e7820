// Questions about an instrument itself: its price limits, its trading hours, and what kind of company it is.
import { symbolInfo } from '#local-services/data/reference/companies/research.ts'
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { INDICES } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import { adjustmentOfPrices } from '#local-services/operations/agent/tools/readQuotes.ts'
import { changeText, listText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { traditionalName } from '#packages/core/instruments/traditionalName.ts'
import { dateKeyOfDay, isWeekend, type Day } from '#packages/core/markets/zones/days.ts'
import type { SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { formatMagnitude } from '#packages/core/numbers/magnitudes.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { adjustPrice } from '#packages/core/wire/staticBars.ts'
import { DAYS_AHEAD, type DaySpan } from '#local-services/operations/agent/answerer/question/dates/dateRules.ts'
import {
  datesInQuestion,
  daysAheadIn,
  timesIn,
} from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { isAtRest } from './instrumentState.ts'
import { quoteOf, tellUnreadable } from './instrumentTopics.ts'
import { marketNamedIn } from '#local-services/operations/agent/answerer/question/names/namedMarkets.ts'
import { toCompanies, toMainland } from '#local-services/operations/agent/answerer/suits.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

const LIMITS = {
  some: {
    'zh-CN': '{name}当日涨停价 {up}（距现价 {toUp}），跌停价 {down}（{toDown}）{ref}。',
    'zh-TW': '{name}當日漲停價 {up}（距現價 {toUp}），跌停價 {down}（{toDown}）{ref}。',
    en: 'The price limits of {name} for the day are {up} ({toUp} from the present price) and {down} ({toDown}) {ref}.',
    ja: '{name}の当日の制限値幅は、上限{up}（現在値から{toUp}）、下限{down}（{toDown}）です{ref}。',
    ko: '{name} 종목의 당일 상한가는 {up}(현재가 대비 {toUp}), 하한가는 {down}({toDown})입니다{ref}.',
  },
  none: {
    'zh-CN': '{name}没有涨跌幅限制。',
    'zh-TW': '{name}沒有漲跌幅限制。',
    en: '{name} has no price limits.',
    ja: '{name}に値幅制限はありません。',
    ko: '{name} 종목에는 가격제한폭이 없습니다.',
  },
} satisfies Record<string, Texts>

/** "最近一次涨停是什么时候", "When did it last hit limit up?" */
export const ONCE =
  /(?:最近|上)一?次|哪一?[天次]|什么时候|何时|几次|\b(?:when\b.*?\b)?last(?: time)?\b|\bwhen\b|いつ|最後に|前回|何回|언제|마지막|몇 번/i

export const priceLimitTopic: Topic = {
  suits: toMainland,
  example: {
    'zh-CN': '今天的涨停价是多少？',
    'zh-TW': '今天的漲停價是多少？',
    en: "What are today's limit prices?",
    ja: '今日の制限値幅は？',
    ko: '오늘 가격제한폭은 얼마인가요?',
  },
  async answer(answering, instrumentId) {
    const { language, markets } = answering.reading
    const quoted = await quoteOf(answering, instrumentId)
    if (!quoted) return tellUnreadable(answering, answering.instrument(instrumentId))
    const { instrument, quote, evidenceId } = quoted
    if (isAtRest(instrument, answering.reading)) return tellUnreadable(answering, instrument)
    const name = nameIn(instrument, language)
    // Before the open, the quote is still that of the last day, and the limits that count are those of the next hours.
    const { schedule } = instrument
    const [opening] = schedule.windowsOf(schedule.tradingDayOf(markets.endMs))
    // Takes the later of now and the first opening. At 08:50, with a first window from 09:30, the
    // limits are those of 09:30; at 10:00 they are those of 10:00. A day without windows falls
    // back to now.
    const limits = markets.read((market, nowMs) => market.limits(instrument, Math.max(nowMs, opening?.startMs ?? 0)))
    if (!limits) return answering.say(LIMITS.none, { name })
    // The limits are brought to the scale in which the quote's prices are told. Without this, the
    // distance would compare prices of two scales.
    const scale = markets.scaleTo(instrument, adjustmentOfPrices(instrument, answering.reading))
    const [up, down] = [adjustPrice(limits.up, scale), adjustPrice(limits.down, scale)]
    // With a last price of 10, a limit of 11 gives (11 / 10 - 1) * 100 = 10, and one of 9 gives
    // -10.
    const distance = (price: number) => changeText((price / quote.last - 1) * 100)
    // Only the limits of the day are known.
    const [once] = ONCE.exec(answering.question) ?? []
    // A question about when a limit was last hit is still answered with the limits of the day, and
    // its words are noted as left out.
    if (once !== undefined) answering.details.leaveOut(answering.asWritten(once))
    answering.say(LIMITS.some, {
      name,
      up: priceText(instrument, up),
      down: priceText(instrument, down),
      toUp: distance(up),
      toDown: distance(down),
      ref: `[${evidenceId}]`,
    })
    answering.writeBlocks()
  },
}

/**
 * open and closed speak of the present, the other four of a day that the question asks about.
 * {closed} occurs in closedOn and wasClosedOn, where {date} is the trading day that follows.
 */
const HOURS = {
  open: {
    'zh-CN': '{name}现在正在交易。{date} 的交易时间：{list}（{zone}）。',
    'zh-TW': '{name}目前正在交易。{date} 的交易時間：{list}（{zone}）。',
    en: '{name} is trading now. Its hours on {date}: {list} ({zone}).',
    ja: '{name}は現在取引中です。{date}の取引時間：{list}（{zone}）。',
    ko: '{name} 종목은 지금 거래 중입니다. {date} 거래 시간: {list}({zone}).',
  },
  closed: {
    'zh-CN': '{name}现在不在交易时间。下一个交易时段在 {date}：{list}（{zone}）。',
    'zh-TW': '{name}目前不在交易時間。下一個交易時段在 {date}：{list}（{zone}）。',
    en: "{name} isn't trading now. Its next hours, on {date}: {list} ({zone}).",
    ja: '{name}は現在取引時間外です。次の取引時間は{date}：{list}（{zone}）。',
    ko: '{name} 종목은 지금 거래 시간이 아닙니다. 다음 거래 시간은 {date}: {list}({zone}).',
  },
  openOn: {
    'zh-CN': '{name}在 {date} 开市，交易时间：{list}（{zone}）。',
    'zh-TW': '{name}在 {date} 開市，交易時間：{list}（{zone}）。',
    en: '{name} trades on {date}: {list} ({zone}).',
    ja: '{name}は{date}に取引があります。取引時間：{list}（{zone}）。',
    ko: '{name} 종목은 {date}에 거래합니다. 거래 시간: {list}({zone}).',
  },
  wasOpenOn: {
    'zh-CN': '{name}在 {date} 开市了，交易时间：{list}（{zone}）。',
    'zh-TW': '{name}在 {date} 有開市，交易時間：{list}（{zone}）。',
    en: '{name} traded on {date}: {list} ({zone}).',
    ja: '{name}は{date}に取引がありました。取引時間：{list}（{zone}）。',
    ko: '{name} 종목은 {date}에 거래했습니다. 거래 시간: {list}({zone}).',
  },
  closedOn: {
    'zh-CN': '{name}在 {closed} 休市，下一个交易日是 {date}：{list}（{zone}）。',
    'zh-TW': '{name}在 {closed} 休市，下一個交易日是 {date}：{list}（{zone}）。',
    en: "{name} doesn't trade on {closed}. Its next trading day is {date}: {list} ({zone}).",
    ja: '{name}は{closed}が休場日です。次の取引日は{date}：{list}（{zone}）。',
    ko: '{name} 종목은 {closed}에 휴장합니다. 다음 거래일은 {date}: {list}({zone}).',
  },
  wasClosedOn: {
    'zh-CN': '{name}在 {closed} 休市，之后的交易日是 {date}：{list}（{zone}）。',
    'zh-TW': '{name}在 {closed} 休市，之後的交易日是 {date}：{list}（{zone}）。',
    en: '{name} was closed on {closed}. The trading day after it is {date}: {list} ({zone}).',
    ja: '{name}は{closed}が休場日でした。その次の取引日は{date}：{list}（{zone}）。',
    ko: '{name} 종목은 {closed}에 휴장했습니다. 그다음 거래일은 {date}: {list}({zone}).',
  },
} satisfies Record<string, Texts>

const PAUSE: Texts = {
  'zh-CN': '每天 {pause} 休市。',
  'zh-TW': '每天 {pause} 休市。',
  en: 'It pauses each day: {pause}.',
  ja: '毎日{pause}は休止します。',
  ko: '매일 {pause}에는 쉽니다.',
}

const NEXT_DAY = /下一?个交易日|next trading day|次の取引日|次の営業日|다음 거래일/i

/** Then all days are told on which the market stays closed. The last trading day is the one before them. */
const ASKS_HOW_LONG =
  /几[天号]|多久|多长|放假|最后一?个?交易日|\bhow (?:long|many days)\b|\bholidays\b|\blast trading day before\b|何日|どのくらい|いつまで|며칠|얼마나|언제까지/i

/**
 * "closed next" counts only when no word follows: "When is it closed next?" matches, while "Is it
 * closed next week?" doesn't, as that names days of its own.
 */
const NEXT_HOLIDAY =
  /下一?[个次](?:休市|放假|假期|长假|节假日|休息日)|(?:什么时候|哪天|何时)放假|\bnext (?:\w+ )?(?:holidays?|closure|closed day)\b|\bclosed next\b(?! \w)|次の(?:休場|休日|祝日|休み)|다음 ?(?:휴장|휴일|공휴일)/i

/** "上周日开盘了吗", "did it trade on Monday" */
const IS_OVER = /了[吗么没]|上[个周]|\b(?:did|was|were|has|last)\b|した|てた|지난|[었했렸]/i

const MARKET_NAMES = ['港股', '香港', '美股', '美国', 'A股', 'Hong Kong', '上交所', '深交所', '港交所', '纽交所']

/** Places whose exchanges and clocks aren't known here. */
const OTHER_EXCHANGES =
  /\b(?:Tokyo|Osaka|Seoul|Taipei|Singapore|Sydney|London|Paris|Frankfurt|Zurich|Toronto)\b|[东東]京|首尔|台北|新加坡|悉尼|伦敦|法兰克福|ロンドン|ソウル|도쿄|서울|런던/i

export const hoursTopic: Topic = {
  titles: async () => MARKET_NAMES,
  example: {
    'zh-CN': '几点收盘？',
    'zh-TW': '幾點收盤？',
    en: 'What are its trading hours?',
    ja: '取引時間は？',
    ko: '거래 시간은 언제인가요?',
  },
  // Settles on one day: the one that the question asks about, else one whose hours run now or are
  // still to come, else the next trading day. The state then chooses the sentence, and the
  // sessions of that day give its list of hours.
  async answer(answering, instrumentId) {
    const { markets, language } = answering.reading
    // A market that the question names in place of an instrument stands for its index.
    const market = marketNamedIn(answering.question)
    const instrument =
      instrumentId === undefined && market !== undefined
        ? markets.catalogue.findBySymbol(INDICES[market])
        : answering.instrument(instrumentId)
    if (!instrument) return tellUnreadable(answering)
    const [elsewhere] = OTHER_EXCHANGES.exec(answering.question) ?? []
    // The other city is noted as left out, and the answer goes on with the instrument's own hours.
    if (elsewhere !== undefined) answering.details.leaveOut(answering.asWritten(elsewhere))
    const { schedule } = instrument
    const { timezone } = schedule.profile
    const nowMs = markets.endMs
    const isOpen = schedule.restingSince(nowMs) === undefined && isWithin(instrument, nowMs)
    const opened = schedule.lastOpenedDay(nowMs)
    // The calendar day in the instrument's own time zone. The days below are compared with it.
    const today = zonedDay(nowMs, timezone)
    // A night that goes on after midnight has the hours of the evening on which it began.
    const running = [today - 1, today, opened].find((day) =>
      sessionsOn(instrument, day).some(({ startMs, endMs }) => startMs <= nowMs && nowMs < endMs),
    )
    // Unless the next trading day is asked for, this is undefined once the hours of both days have
    // ended, and the choice of day below then moves on.
    const next = NEXT_DAY.test(answering.question)
      ? schedule.nextTradingDay(opened)
      : (running ?? [today, opened].find((day) => sessionsOn(instrument, day).some(({ endMs }) => endMs > nowMs)))
    const span = datesInQuestion(answering.question, today)
    // Set for one single day other than today. A longer span names no one day to answer for.
    const past = span && span.from === span.to && span.from !== today ? span.from : undefined
    // Until trade begins again, a holiday's name means the present one, and not that of the next year.
    const isResting = timesIn(answering.question).holiday !== undefined && !schedule.isTradingDay(today)
    // With the last trading day on Monday and today a Wednesday within the holiday, counting
    // starts on Tuesday, the first closed day, so that the holiday's name finds the present one.
    const daysAhead = daysAheadIn(answering.question, isResting ? schedule.previousTradingDay(today) + 1 : today)
    const asksForNext = daysAhead === undefined && NEXT_HOLIDAY.test(answering.question)
    const ahead = asksForNext ? nextHoliday(instrument, today) : daysAhead && dayThatTells(instrument, daysAhead, today)
    // Where both readings found a day, the tense decides: "did it trade on Monday" prefers the
    // past one, other questions the one ahead.
    const asked = IS_OVER.test(answering.question) ? (past ?? ahead) : (ahead ?? past)
    answering.details.take('time')
    if (asked !== undefined) answering.details.take('days', 'holiday')
    else if (span?.to === today) answering.details.take('days')
    const isClosedThen = asked !== undefined && !schedule.isTradingDay(asked)
    // After a closed day this is the next trading day, which the answer names beside it. An open
    // day is told itself, and without an asked day the hours found above come first.
    const day = isClosedThen ? schedule.nextTradingDay(asked) : (asked ?? next ?? schedule.nextTradingDay(opened))
    const isPresent = isResting && asked !== undefined && asked <= today
    // The closure is told from end to end if it is a holiday going on now, or if the question
    // wants the next holiday or its length. Otherwise the asked day alone is named.
    const lasts = isClosedThen && (isPresent || asksForNext || ASKS_HOW_LONG.test(answering.question))
    // Runs from the day after the last trading day to the day before the next one, weekends
    // included. A closed Thursday and Friday between trading on Wednesday and on Monday give
    // Thursday to Sunday.
    const closed = lasts ? [schedule.previousTradingDay(asked) + 1, day - 1] : [asked ?? day]
    // Judged by the end of the closure, so that a holiday still going on isn't told in the past
    // tense.
    const isPast = asked !== undefined && closed.at(-1)! < today
    const onDay = isClosedThen ? (isPast ? 'wasClosedOn' : 'closedOn') : isPast ? 'wasOpenOn' : 'openOn'
    const state = asked !== undefined ? onDay : isOpen ? 'open' : 'closed'
    const time = new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit', timeZone: timezone })
    const clock = (ms: number) => time.format(ms)
    // For a closed market, hours that have ended are dropped: at noon 09:30–11:30 goes and
    // 13:00–15:00 stays. The other states tell the full day.
    const sessions = sessionsOn(instrument, day).filter(({ endMs }) => state !== 'closed' || endMs > nowMs)
    const evening = schedule.windowsOf(schedule.previousTradingDay(day)).at(-1)
    // A single session that starts at the very moment when the last window of the previous trading
    // day ended is one stretch with it, and is told from the start of that window.
    const isGoingOn = sessions.length === 1 && evening?.endMs === sessions[0]!.startMs
    const { windows, pause } = joinHours(
      sessions.map(({ startMs, endMs }) => ({
        start: clock(isGoingOn ? evening.startMs : startMs),
        end: clock(endMs),
      })),
    )
    // A closure of one day has the same first and last day, and the Set turns them into one date
    // instead of a range.
    answering.say(HOURS[state], {
      name: nameIn(instrument, language),
      date: dateKeyOfDay(day),
      closed: [...new Set(closed)].map(dateKeyOfDay).join(' – '),
      list: listText(windows.map(writeHours), language),
      zone: timezone,
    })
    if (pause) answering.write(`\n${fillText(PAUSE[language], { pause: writeHours(pause) })}`)
  },
}

/** Of a week or a month, its first holiday tells more than its first day. */
function dayThatTells({ schedule }: Instrument, { from, to }: DaySpan, today: Day): Day {
  const weekdays = Array.from({ length: to - from + 1 }, (_, index) => from + index).filter((day) => !isWeekend(day))
  // A week with a closed Wednesday gives Wednesday. Without a closed weekday, and asked on
  // Thursday, it gives Thursday. A lone Saturday leaves no weekdays, so the Saturday itself is
  // returned and the answer can say whether there is trade on it.
  return weekdays.find((day) => !schedule.isTradingDay(day)) ?? weekdays.find((day) => day >= today) ?? from
}

/** Undefined where none is known within a year, as of coins. A holiday that goes on today is no next one. */
function nextHoliday({ schedule }: Instrument, today: Day): Day | undefined {
  // Starting from the next trading day skips a closure that goes on today.
  const from = schedule.isTradingDay(today) ? today : schedule.nextTradingDay(today)
  const days = Array.from({ length: DAYS_AHEAD }, (_, index) => from + index)
  return days.find((day) => !isWeekend(day) && !schedule.isTradingDay(day))
}

/** In Beijing those that begin on the date, since a night there belongs to the next trading day. */
function sessionsOn({ schedule }: Instrument, day: Day): SessionWindow[] {
  const own = schedule.windowsOf(day)
  if (schedule.profile.timezone !== BEIJING_TIME_ZONE) return [...own]
  const evening = schedule.windowsOf(schedule.nextTradingDay(day))
  // A window that opens on Monday evening belongs to Tuesday's trading day, so it comes from the
  // second list and is kept because it starts on Monday. The evening that opened Monday's own
  // trading day began on an earlier date and is dropped.
  return [...own, ...evening].filter(({ startMs }) => zonedDay(startMs, BEIJING_TIME_ZONE) === day)
}

/**
 * Clock texts, not moments, so that windows of different dates can be compared: joinHours matches
 * an end of "08:00" with a start of "08:00" whatever their days.
 */
interface Hours {
  start: string
  end: string
}

/**
 * The hours of metals begin in the middle of their day, so that its last part goes on where the first one began. A Friday
 * has no last part, and goes on from the evening before.
 */
function joinHours(windows: Hours[]): { windows: Hours[]; pause?: Hours } {
  const [first, last] = [windows[0], windows.at(-1)]
  // A lunch break stays as it is: 09:30–11:30 and 13:00–15:00 aren't joined, since 15:00 isn't
  // 09:30.
  if (!first || !last || windows.length !== 2 || last.end !== first.start) return { windows }
  // Windows of 08:00–17:00 and 18:00–08:00 become one of 18:00–17:00, with a pause of 17:00–18:00.
  return { windows: [{ start: last.start, end: first.end }], pause: { start: first.end, end: last.start } }
}

function writeHours({ start, end }: Hours): string {
  // Midnight is written as 24:00 only where hours end; a start at midnight stays 00:00.
  return `${start}–${end.replace('00:00', '24:00')}`
}

function isWithin({ schedule }: Instrument, nowMs: number): boolean {
  // The end is exclusive, so at 15:00 sharp a window until 15:00 is over. The day comes from
  // lastOpenedDay rather than the calendar, as a window may run past midnight.
  return schedule
    .windowsOf(schedule.lastOpenedDay(nowMs))
    .some(({ startMs, endMs }) => startMs <= nowMs && nowMs < endMs)
}

const PROFILE: Texts = {
  'zh-CN': '{name}（{symbol}）属于{industry}行业，相关概念：{concepts}。',
  'zh-TW': '{name}（{symbol}）屬於{industry}產業，相關概念：{concepts}。',
  en: '{name} ({symbol}) belongs to the industry {industry}. Its concepts: {concepts}.',
  ja: '{name}（{symbol}）の業種は{industry}、関連テーマは{concepts}です。',
  ko: '{name}({symbol}) 종목의 업종은 {industry}, 관련 테마는 {concepts}입니다.',
}
const COMPANY: Texts = {
  'zh-CN': '公司成立于 {founded} 年，{listed} 上市，总股本 {shares}股，员工 {employees} 人，CEO 是 {ceo}。',
  'zh-TW': '公司成立於 {founded} 年，{listed} 上市，總股本 {shares}股，員工 {employees} 人，執行長是 {ceo}。',
  en: 'Founded in {founded} and listed on {listed}, it has {shares} shares and {employees} employees. Its CEO is {ceo}.',
  ja: '設立は{founded}年、上場日は{listed}、発行済株式は{shares}株、従業員は{employees}人、CEOは{ceo}です。',
  ko: '설립 {founded}년, 상장일 {listed}, 발행주식 {shares}주, 직원 {employees}명, CEO {ceo}입니다.',
}

export const profileTopic: Topic = {
  suits: toCompanies,
  example: {
    'zh-CN': '这家公司是做什么的？',
    'zh-TW': '這家公司是做什麼的？',
    en: 'What does the company do?',
    ja: 'これは何の会社ですか？',
    ko: '어떤 회사인가요?',
  },
  async answer(answering, instrumentId) {
    const { markets, language } = answering.reading
    const instrument = answering.instrument(instrumentId)
    // This check is also what lets tellProfile take the industry for granted.
    if (!instrument?.industry) return tellUnreadable(answering, instrument)
    answering.write(tellProfile(instrument, language))
    // Traditional Chinese is asked for as zh-CN, and tellCompany then turns the name of the CEO
    // into traditional characters.
    const query = { symbol: instrument.displaySymbol, lang: language === 'zh-TW' ? 'zh-CN' : language }
    const [company] = markets.read((market, nowMs) => [...symbolInfo({ market, nowMs, query }).rows])
    if (company?.['ceo']) answering.write(`\n${tellCompany(instrument, company, language)}`)
  },
}

function tellCompany({ listedDay }: Instrument, company: ReferenceRow, language: Language): string {
  return fillText(COMPANY[language], {
    founded: String(company['founded']),
    listed: dateKeyOfDay(listedDay),
    shares: formatMagnitude(Number(company['total_shares']), language),
    employees: String(company['total_employees']),
    ceo: language === 'zh-TW' ? traditionalName(String(company['ceo'])) : String(company['ceo']),
  })
}

function tellProfile(instrument: Instrument, language: Language): string {
  const boards = boardsOf('CN')
  // Industries and concepts are looked up by their Chinese names. One that matches a board is told
  // in the language of the answer, and another stays as it is.
  const nameOf = (zh: string) => {
    const board = boards.find(({ names }) => names.zh === zh)
    return board ? nameIn(board, language) : zh
  }
  const concepts = (instrument.concepts ?? []).map(nameOf)
  return fillText(PROFILE[language], {
    name: nameIn(instrument, language),
    symbol: instrument.displaySymbol,
    industry: nameOf(instrument.industry!),
    concepts: concepts.length > 0 ? listText(concepts, language) : '--',
  })
}
