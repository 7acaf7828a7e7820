// Reads the bars that a question is about, and tells them.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { tellLevels } from '#local-services/operations/agent/wording/tellFacts.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { AskedDays } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { isAtRest, tellState } from './instrumentState.ts'
import { joinSentences } from './tellSummary.ts'

const UNREADABLE: Texts = {
  'zh-CN': '读取不到这些K线，所以没有可以说明的数字。',
  'zh-TW': '讀取不到這些K棒，所以沒有可以說明的數字。',
  en: 'These bars could not be read, so there are no figures to tell.',
  ja: 'このローソク足を読み取れないため、お伝えできる数字がありません。',
  ko: '이 봉을 읽을 수 없어 알려 드릴 수치가 없습니다.',
}

/** Of a holiday that fills a whole week. */
const CLOSED: Texts = {
  'zh-CN': '{from} 至 {to} 休市，没有交易。',
  'zh-TW': '{from} 至 {to} 休市，沒有交易。',
  en: 'The market was closed from {from} to {to}.',
  ja: '{from}から{to}までは休場でした。',
  ko: '{from}부터 {to}까지는 휴장이었습니다.',
}

/** Says why there are no bars, if that is known. */
export function tellMissingBars(answering: Answering, instrumentId: string | undefined, days?: AskedDays): void {
  const { reading } = answering
  const instrument = answering.instrument(instrumentId)
  if (instrument && days && wasClosed(instrument, days)) {
    return answering.say(CLOSED, { from: days.fromDate, to: days.toDate })
  }
  answering.write(tellState(instrument, reading) ?? UNREADABLE[reading.language])
}

function wasClosed({ schedule }: Instrument, { fromDate, toDate }: AskedDays): boolean {
  return schedule.previousTradingDay(dayOfDateKey(toDate) + 1) < dayOfDateKey(fromDate)
}

/** What is asked of an instrument's bars. Without days and timeframe, these are the chart's. */
export interface AskedBars {
  instrumentId: string | undefined
  days?: AskedDays | undefined
  interval?: BarInterval | undefined
  /** In place of days: the time since this moment. */
  sinceMs?: number | undefined
}

/** The bars that the question means. Days have daily bars, so that a timeframe beside them is left out. */
export function takeBars(answering: Answering, instrumentId: string | undefined): AskedBars {
  const instrument = answering.instrument(instrumentId)
  const days = instrument && answering.details.takeDays(instrument)
  return { instrumentId, days, interval: days ? undefined : answering.details.takeTimeframe() }
}

/**
 * Sums the bars up, and tells what the topic is about. With bars that the user has selected go their high, low and
 * averages, as a list that can be marked on the chart.
 */
export async function tellBars(
  answering: Answering,
  { instrumentId, days, interval, sinceMs }: AskedBars,
  sentences: ((summary: BarSummary, language: Language) => string)[],
): Promise<BarSummary | undefined> {
  const { language } = answering.reading
  const { fromDate, toDate } = days ?? {}
  const summary = await answering.use('calculate_summary', { instrumentId, fromDate, toDate, interval, sinceMs })
  if (!summary) {
    tellMissingBars(answering, instrumentId, days)
    return undefined
  }
  const { instrument } = summary
  const state = isAtRest(instrument, answering.reading) ? tellState(instrument, answering.reading) : undefined
  answering.write(joinSentences([...sentences.map((tell) => tell(summary, language)), state ?? ''], language))
  if (summary.target.rangeKind === 'selected') answering.addLevels(tellLevels(summary, language))
  return summary
}
