import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { fillText, joinList, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { dateKeyOfDay, dateOfDay, dayOfDate, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isBarInterval, type BarInterval } from '#packages/core/wire/bars.ts'
import type { DaySpan } from '#local-services/operations/agent/answerer/question/dates/dateRules.ts'
import {
  asksLastNight,
  asksPreviousSession,
  datesInQuestion,
  dateWordsIn,
  lastDaysIn,
  spanNamed,
  spansCompared,
  timesIn,
  withoutDates,
} from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { extremeBarIn } from '#local-services/operations/agent/answerer/instrument/extremeBarInQuestion.ts'
import {
  indicatorsIn,
  type AskedIndicator,
} from '#local-services/operations/agent/answerer/question/names/indicatorsInQuestion.ts'
import { findTimeframe } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'

/** A whole market has no last day. */
type Traded = Pick<Instrument, 'schedule'> & Partial<Pick<Instrument, 'lastDay'>>

/** Trading days, for the tools. */
export interface AskedDays {
  fromDate: string
  toDate: string
  /** They lie in the past, so that the present says nothing of them. */
  areOver: boolean
}

/** By 5:00 in Beijing, the markets that trade at night have closed. */
const DAWN_MINUTE = 5 * 60

const INTERIM_REPORT =
  /(?:中|半年|半年度)报(?!价)|年中(?=业绩|業績)|\b(?:interim|half[- ]year(?:ly)?|semi-?annual)\b|中間決算|半期報告|반기 ?(?:보고서|실적)/i
const ANNUAL_REPORT =
  /(?<![今去明每])年度?报(?!价)|\b(?:annual|full[- ]year)\b|通期|本決算|年次報告|연간 ?(?:보고서|실적)|사업보고서/i
const QUARTER = /quarter|季|四半期|분기/i
/** Elsewhere it would be the timeframe of an hour. */
const SHORT_HALF = /\bH([12])\b(?! ?20\d\d)/i
const BARE_YEAR = /(?<![\d.])20\d\d(?![\d.%])/

const LEFT_OUT: Texts = {
  'zh-CN': '没有考虑：{list}。',
  'zh-TW': '沒有考慮：{list}。',
  en: 'Not taken into account: {list}.',
  ja: '考慮していないもの：{list}。',
  ko: '반영하지 않음: {list}.',
}

/** By whose clock an answer tells the times of an instrument. Readers of the mainland edition go by Beijing's. */
export function readersZoneOf({ schedule }: Pick<Instrument, 'schedule'>): string {
  return EDITION === 'cn' ? BEIJING_TIME_ZONE : schedule.profile.timezone
}

export function tellLeftOut(list: readonly string[], language: Language): string {
  return fillText(LEFT_OUT[language], { list: joinList(list, language) })
}

/** What a choice of a menu says by itself. */
export interface MenuDetails {
  days: DaySpan | undefined
  /** The bars of a chart that the question is about. */
  barRange?: { fromMs: number; toMs: number; interval: string } | undefined
  /** The moment of what is asked about, from which on the question wants to know. */
  sinceMs?: number | undefined
  indicatorId: string | undefined
}

type Detail = 'days' | 'otherDays' | 'time' | 'holiday' | 'timeframe' | 'otherTimeframe' | 'extreme'

/**
 * What a question says beside its topic: the days, the timeframe, and the parameters of indicators. It is read once, and a
 * topic takes from here what it can tell about. Whatever no topic has taken is named below the answer, since nothing else
 * would show that the figures are those of today, or of another timeframe.
 */
export class QuestionDetails {
  /** The indicators that are asked about, but for plain averages. */
  readonly indicators: readonly AskedIndicator[]
  /** What no topic has taken yet, as it was written. */
  private readonly left = new Map<Detail | AskedIndicator, readonly string[]>()
  protected readonly withoutRoom: string[] = []
  /** The part of the question that names the days. */
  private readonly dateText: string
  private readonly timeframe: string | undefined = undefined
  private readonly menu: MenuDetails | undefined
  private lacksToday = false

  /**
   * `text` is a part of the `question`. What it doesn't say itself it takes from there, as in "On the hourly chart, how is
   * the trend, and where is the support?" The dates and numbers in the text of a `menu` only describe an object.
   */
  constructor(
    text: string,
    private readonly markets: MarketMoment,
    { question = text, menu }: { question?: string; menu?: MenuDetails | undefined } = {},
  ) {
    this.menu = menu
    const indicators = indicatorsIn(withoutDates(text))
    if (menu) {
      const { indicatorId: id, days } = menu
      this.indicators = id ? [indicators.find((indicator) => indicator.id === id) ?? { id }] : indicators
      this.dateText = ''
      if (days) this.left.set('days', [[...new Set([days.from, days.to])].map(dateKeyOfDay).join(' – ')])
      return
    }
    this.indicators = indicators
    for (const indicator of indicators) {
      if (indicator.written) this.left.set(indicator, [`${indicator.id}(${indicator.written})`])
    }
    const named = findTimeframe(withoutDates(text))
    this.timeframe = (named ?? findTimeframe(withoutDates(question)))?.timeframe
    // What is published comes out on days, so that "daily" asks for nothing else.
    const otherTimeframe = named && findTimeframe(withoutDates(text).toLowerCase().replaceAll(named.word, ' '))
    if (named && named.timeframe !== '1d') this.left.set('timeframe', [named.word])
    if (otherTimeframe && otherTimeframe.timeframe !== named.timeframe) {
      this.left.set('otherTimeframe', [otherTimeframe.word])
    }
    const extreme = extremeBarIn(text)
    if (extreme) this.left.set('extreme', [extreme.written])
    const { time, holiday } = timesIn(text)
    if (time !== undefined) this.left.set('time', [time])
    const [dates, ...otherDates] = dateWordsIn(text)
    if (holiday !== undefined && !dates?.includes(holiday)) this.left.set('holiday', [holiday])
    this.dateText = dates === undefined ? question : text
    if (dates === undefined) return
    this.left.set('days', [dates])
    this.left.set('otherDays', otherDates)
  }

  /**
   * The days on which an instrument was traded. Before a day's first trade, and on a holiday, the last day tells the price.
   * Of one that trades no more, "today" is its last day.
   */
  daysOf({ schedule, lastDay = Infinity }: Traded): AskedDays | undefined {
    const { endMs } = this.markets
    const opened = Math.min(schedule.lastOpenedDay(endMs), lastDay)
    const lastDays = lastDaysIn(this.dateText)
    if (lastDays) {
      let from = opened
      for (let left = lastDays; left > 1; left--) from = schedule.previousTradingDay(from)
      return { fromDate: dateKeyOfDay(from), toDate: dateKeyOfDay(opened), areOver: false }
    }
    // On a mainland morning, New York's day before is "yesterday" there.
    // While New York trades, Beijing's date moves on. The session that is under way is still not the previous one.
    const isUnderWay = schedule.restingSince(endMs) === undefined
    const today =
      isUnderWay && asksPreviousSession(this.dateText)
        ? opened
        : Math.min(zonedDay(endMs, readersZoneOf({ schedule })), lastDay)
    // An evening session belongs to the next trading day.
    const tradingDay = Math.max(today, Math.min(schedule.tradingDayOf(endMs), lastDay))
    if (asksLastNight(this.dateText)) {
      const dawnMs = instantOnDay(zonedDay(endMs, BEIJING_TIME_ZONE), DAWN_MINUTE, BEIJING_TIME_ZONE)
      const day = schedule.lastOpenedDay(dawnMs)
      return { fromDate: dateKeyOfDay(day), toDate: dateKeyOfDay(day), areOver: day < today }
    }
    const [span, atNight] = [this.spanOn(today), this.spanOn(tradingDay)]
    if (!span || !atNight) return undefined
    if (span.from < span.to) {
      // A week or a month leaves out the night that belongs to the next one.
      const last = span.to === today && atNight.from <= today ? atNight.to : span.to
      const from = Math.min(span.from, opened)
      return { fromDate: dateKeyOfDay(from), toDate: dateKeyOfDay(last), areOver: last < tradingDay }
    }
    const { from, to, isStart } = atNight
    const traded = isStart ? schedule.nextTradingDay(from - 1) : schedule.previousTradingDay(to + 1)
    const day = dateKeyOfDay(to === tradingDay ? opened : Math.min(traded, opened))
    return { fromDate: day, toDate: day, areOver: to < tradingDay }
  }

  takeDays(instrument: Traded): AskedDays | undefined {
    const days = this.daysOf(instrument)
    // The night of a mainland future is a part of its day, and bars of days don't tell it apart.
    const isPartOfDay = days && asksLastNight(this.dateText) && startsInEvening(instrument.schedule, days.toDate)
    if (days && !isPartOfDay && !this.hasJustBegun(days)) this.take('days')
    return days
  }

  /** On New Year's Day, "this year" has no trading yet, and the last day's is told. */
  private hasJustBegun({ fromDate }: AskedDays): boolean {
    const { day } = this.markets.catalogue
    return this.isPeriodUntil(day) && fromDate < dateKeyOfDay(this.spanOn(day)!.from)
  }

  /** "This year" goes on tomorrow, and "today" doesn't. */
  private isPeriodUntil(day: Day): boolean {
    const [span, next] = [this.spanOn(day), this.spanOn(day + 1)]
    return span?.to === day && next?.from === span.from && next.to > day
  }

  /** In place of its days, for a topic that can tell about a part of a day. */
  takeBarRange(): MenuDetails['barRange'] {
    if (this.menu?.barRange) this.take('days')
    return this.menu?.barRange
  }

  takeMoment(): number | undefined {
    if (this.menu?.sinceMs !== undefined) this.take('days')
    return this.menu?.sinceMs
  }

  get asksDates(): boolean {
    return lastDaysIn(this.dateText) !== undefined || this.spanOn(this.markets.catalogue.day) !== undefined
  }

  /** Dates of the calendar, for what also comes out on days without trading. */
  takeDates(): { fromDate: string; toDate: string } | undefined {
    const today = this.markets.catalogue.day
    const count = lastDaysIn(this.dateText)
    const span = count ? { from: today - count + 1, to: today } : this.spanOn(today)
    if (!span) return undefined
    this.take('days')
    return { fromDate: dateKeyOfDay(span.from), toDate: dateKeyOfDay(Math.min(span.to, today)) }
  }

  /** How many of the newest days are asked about, as in "近5日换手率". */
  takeLastDays(): number | undefined {
    const days = lastDaysIn(this.dateText)
    if (days) this.take('days')
    return days
  }

  /** Whether the question asks about today, and nothing else. */
  get asksToday(): boolean {
    const { day } = this.markets.catalogue
    const span = this.spanOn(day)
    return span?.from === day && span.to === day
  }

  /** The date of a single day that is over, for an answer that can tell one day alone. */
  takePastDay(instrument: Traded): string | undefined {
    const days = this.daysOf(instrument)
    if (!days?.areOver || days.fromDate !== days.toDate) return undefined
    this.take('days')
    return days.toDate
  }

  /** The two times of "more than yesterday?". */
  takeComparedDays(today: Day, previousTradingDay: (day: Day) => Day): ReturnType<typeof spansCompared> {
    const spans = spansCompared(this.dateText, today, previousTradingDay)
    if (spans) this.take('days', 'otherDays')
    return spans
  }

  /** The period that the question is about, as accounts name it: "2025", "2025H1", "2025Q3", or the last "annual" report. */
  get accountingPeriod(): string | undefined {
    const text = this.dateText.replace(SHORT_HALF, (_, half) => (half === '1' ? 'first half' : 'second half'))
    const report = INTERIM_REPORT.test(text) ? 'interim' : ANNUAL_REPORT.test(text) ? 'annual' : undefined
    const { day: today } = this.markets.catalogue
    const span = this.menu ? this.menu.days : spanNamed(text, today)
    if (!span) {
      const year = BARE_YEAR.exec(text)?.[0]
      return year && report === 'interim' ? `${year}H1` : (year ?? report)
    }
    const { year, month, day } = dateOfDay(span.from)
    const lasts = (months: number) => span.to === dayOfDate(year, month + months, 0)
    if (day !== 1 || span.from === span.to) return report
    // "This year" and "this quarter" have no end yet.
    const isRunning = span.to === today
    const isQuarter = lasts(3) || (isRunning && QUARTER.test(this.dateText))
    if (month % 3 === 1 && isQuarter) return `${year}Q${Math.ceil(month / 3)}`
    if (month % 6 === 1 && lasts(6)) return `${year}H${Math.ceil(month / 6)}`
    if (month !== 1 || !(lasts(12) || isRunning)) return report
    return report === 'interim' ? `${year}H1` : String(year)
  }

  takeTimeframe(): BarInterval | undefined {
    if (!isBarInterval(this.timeframe)) return undefined
    this.take('timeframe')
    return this.timeframe
  }

  /** For a topic whose answer holds them anyhow. */
  take(...details: (Detail | AskedIndicator)[]): void {
    for (const detail of details) this.left.delete(detail)
  }

  /** For something that the answer has no room for, or that was understood but can't be done, by its name. */
  leaveOut(name: string): void {
    if (name.trim()) this.withoutRoom.push(name.trim())
  }

  /** An answer that always tells the newest day has told what was asked when that is the day. */
  acceptDay(day: Day): void {
    const span = this.spanOn(this.markets.catalogue.day)
    if (span?.from === day && span.to === day) this.take('days')
  }

  /** Today may have no trading, so "this year" isn't told by it on New Year's Day. */
  private acceptToday(): void {
    const { day } = this.markets.catalogue
    if (!this.isPeriodUntil(day)) this.acceptDay(day)
  }

  /** For an answer from figures that come out after the day: unless it names an earlier day, "today" is left out. */
  missToday(newest: Day): void {
    this.lacksToday = newest < this.markets.catalogue.day
  }

  /** The days and times among that. */
  protected get timesLeft(): string[] {
    this.acceptToday()
    return (['days', 'otherDays', 'time', 'holiday'] as const).flatMap((detail) => this.left.get(detail) ?? [])
  }

  /** What the answer has not told about. That it tells of today needs no words. */
  get leftOut(): string[] {
    if (!this.lacksToday) this.acceptToday()
    return [...[...this.left.values()].flat(), ...this.withoutRoom]
  }

  private spanOn(today: Day): DaySpan | undefined {
    return this.menu ? this.menu.days : datesInQuestion(this.dateText, today)
  }
}

function startsInEvening(schedule: Traded['schedule'], date: string): boolean {
  const { timezone } = schedule.profile
  const day = dayOfDateKey(date)
  const [opening] = schedule.windowsOf(day)
  return timezone === BEIJING_TIME_ZONE && opening !== undefined && zonedDay(opening.startMs, timezone) < day
}
