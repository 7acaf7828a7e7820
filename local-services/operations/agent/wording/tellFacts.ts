/*
 * Puts one bar summary into words in the asked language, as text figures and as price levels for a
 * chart. Both forms come from the same summary and carry its evidence id, so a figure and a line
 * can be traced to the same data. Prices pass through `priceText` in both, which keeps a drawn
 * level equal to its written figure. Nothing is stored between calls.
 */
import type { BarSummary } from '#local-services/operations/agent/tools/calculateSummary.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { LATEST_CLOSE_LABELS } from '#packages/core/agent/latestClose.ts'
import type { AnswerFact, KeyLevel } from '#packages/core/agent/Turn.ts'
import { changeText, moneyText, priceText, volumeText } from './figures.ts'
import { term } from './terms.ts'

const LABELS = {
  close: LATEST_CLOSE_LABELS,
  change: { 'zh-CN': '涨跌幅', 'zh-TW': '漲跌幅', en: 'Change %', ja: '騰落率', ko: '등락률' },
  high: { 'zh-CN': '区间最高', 'zh-TW': '區間最高', en: 'Range high', ja: '期間の高値', ko: '구간 고가' },
  low: { 'zh-CN': '区间最低', 'zh-TW': '區間最低', en: 'Range low', ja: '期間の安値', ko: '구간 저가' },
  volume: { 'zh-CN': '成交量', 'zh-TW': '成交量', en: 'Volume', ja: '出来高', ko: '거래량' },
  average: {
    'zh-CN': '{period}周期均线',
    'zh-TW': '{period}週期均線',
    en: '{period}-bar average',
    ja: '{period}本移動平均線',
    ko: '{period}봉 이동평균선',
  },
} satisfies Record<string, Texts>

/** The figures of a summary, each with its name and its source. */
export function tellFacts(summary: BarSummary, language: Language): AnswerFact[] {
  const { instrument, close, changePercent, high, low, volume, turnover, averages, evidence } = summary
  const price = (value: number) => priceText(instrument, value)
  // Six fixed rows come first, then one row for each average in the summary's order, so an empty
  // `averages` leaves just the six. The turnover label comes from the shared terms, as LABELS has
  // none.
  const facts: [label: string, value: string][] = [
    [LABELS.close[language], price(close)],
    [LABELS.change[language], changeText(changePercent)],
    [LABELS.high[language], price(high)],
    [LABELS.low[language], price(low)],
    [LABELS.volume[language], volumeText(instrument, volume, language)],
    [term('turnover', language), moneyText(turnover, instrument.currency, language)],
    ...averages.map(({ period, price: average }): [string, string] => [averageName(period, language), price(average)]),
  ]
  return facts.map(([label, value]) => ({ label, value, evidenceId: evidence.id }))
}

/** Prices that the chart shows by themselves. Each is named as what it is: whether one will hold, nobody knows. */
export function tellLevels({ instrument, high, low, averages, evidence }: BarSummary, language: Language): KeyLevel[] {
  // The order is high, averages, low, and is not sorted by price.
  const levels: [label: string, price: number][] = [
    [LABELS.high[language], high],
    ...averages.map(({ period, price }): [string, number] => [averageName(period, language), price]),
    [LABELS.low[language], low],
  ]
  // `Number` reads the text back, so `priceText` must give plain digits: a thousands separator or
  // a currency sign would make the level NaN. If 12.3456 is written as 12.35, the level is 12.35
  // too.
  return levels.map(([label, price]) => ({
    // An average lies between two ticks. Its level is drawn where its text says.
    price: Number(priceText(instrument, price)),
    label,
    kind: 'other',
    evidenceIds: [evidence.id],
    sourceType: 'measurement',
  }))
}

/**
 * Gives two levels, the high and then the low. The averages are emptied in a copy, so the caller's
 * summary keeps its own.
 */
export function tellExtremeLevels(summary: BarSummary, language: Language): KeyLevel[] {
  return tellLevels({ ...summary, averages: [] }, language)
}

/**
 * Facts and levels both name an average through here, so the two agree. A period of 20 reads
 * "20-bar average" in English.
 */
function averageName(period: number, language: Language): string {
  return fillText(LABELS.average[language], { period })
}
