/*
 * Answers questions about a company's published results with a sentence on revenue, its growth,
 * net income and earnings per share. The answer reads the financials for the period that the
 * question names, reads them again without a period if that gives nothing, and fills the sentence
 * from the first quarter it gets. A lead-in goes before that sentence when the figures aren't
 * quite what was asked for. Period codes are turned into words of the reader's language just
 * before they are filled in.
 */
import { changeText, ledgerText, moneyText, nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { toCompanies, withHistory } from '#local-services/operations/agent/answerer/suits.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

const RESULTS: Texts = {
  'zh-CN': '{name}{period}营业收入 {revenue}，同比 {growth}；净利润 {income}，每股收益 {eps}；{date}公布 {ref}。',
  'zh-TW': '{name}{period}營業收入 {revenue}，年增率 {growth}；淨利 {income}，每股盈餘 {eps}；{date}公布 {ref}。',
  en: 'In {period}, {name} had a revenue of {revenue}, {growth} from a year earlier. Net income was {income}, or {eps} per share. It was reported on {date} {ref}.',
  ja: '{name}の{period}は売上高{revenue}（前年比{growth}）、純利益{income}、1株利益{eps}でした。発表日は{date}です {ref}。',
  ko: '{name} 종목의 {period} 매출액은 {revenue}(전년 대비 {growth}), 순이익은 {income}, 주당순이익은 {eps}입니다. 발표일은 {date}입니다 {ref}.',
}

const NOT_OUT: Texts = {
  'zh-CN': '{period}的业绩这里没有。最近公布的是：',
  'zh-TW': '{period}的業績這裡沒有。最近公布的是：',
  en: 'There are no results for {period} here. The latest ones:',
  ja: '{period}の業績はここにはありません。最新の発表：',
  ko: '{period} 실적은 여기에 없습니다. 최근 발표:',
}

const NEXT_UNKNOWN: Texts = {
  'zh-CN': '下一次财报的日期这里还没有。上一次：',
  'zh-TW': '下一次財報的日期這裡還沒有。上一次：',
  en: "The date of the next report isn't known here. The last one:",
  ja: '次の決算発表日はここでは分かりません。前回：',
  ko: '다음 실적 발표일은 여기서 알 수 없습니다. 지난 발표:',
}
const ASKS_NEXT = /什么时候|何[时時]|哪天|下次|下一次|\b(?:when|next)\b|いつ|次の|언제|다음/i

/** Those that this topic tells. */
export const ACCOUNTS_FIGURES =
  /营收|营业收入|净利|利润|每股(?:收益|盈余)|赚|\b(?:revenues?|sales|income|profits?|earnings|eps)\b|売上|利益|稼|매출|이익|벌었/i

/**
 * Keyed by what follows the four digits of the year, or by the whole code for the two that carry
 * no year. A quarter has no entry on purpose, because periodText gives back an unlisted code as it
 * is.
 */
const PERIODS: Record<string, Texts> = {
  Y: { 'zh-CN': '{year}年', 'zh-TW': '{year}年', en: '{year}', ja: '{year}年', ko: '{year}년' },
  H1: {
    'zh-CN': '{year}年上半年',
    'zh-TW': '{year}年上半年',
    en: 'the first half of {year}',
    ja: '{year}年上半期',
    ko: '{year}년 상반기',
  },
  H2: {
    'zh-CN': '{year}年下半年',
    'zh-TW': '{year}年下半年',
    en: 'the second half of {year}',
    ja: '{year}年下半期',
    ko: '{year}년 하반기',
  },
  interim: { 'zh-CN': '中报', 'zh-TW': '半年報', en: 'a half year', ja: '半期', ko: '반기' },
  annual: { 'zh-CN': '年报', 'zh-TW': '年報', en: 'a whole year', ja: '通期', ko: '연간' },
}

/** The one that is told when no other is asked for. */
const LATEST_QUARTER = /近的?一个?季/

export const accountsTopic: Topic = {
  suits: (instrument, asker) => toCompanies(instrument) && withHistory(instrument, asker),
  example: {
    'zh-CN': '最近的财报怎么样？',
    'zh-TW': '最近的財報如何？',
    en: 'What were the latest results?',
    ja: '最新の決算は？',
    ko: '최근 실적은 어떤가요?',
  },
  async answer(answering, instrumentId) {
    const { details, reading } = answering
    const { language } = reading
    const period = details.accountingPeriod
    // Each row is a quarter, unless another period is asked for.
    if (!period || period.includes('Q')) details.take('timeframe')
    // `asked` is falsy both when no period was named and when the read for that period gave
    // nothing. The check for NOT_OUT below therefore needs `period` as well to tell the two apart.
    const asked = period && (await answering.use('read_company_financials', { instrumentId, period }))
    const found = asked || (await answering.use('read_company_financials', { instrumentId }))
    if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
    const { instrument, quarters, evidenceId } = found
    if (period || LATEST_QUARTER.test(answering.question)) details.take('days')
    // Relies on a successful read holding at least one quarter; an empty list would throw here.
    const { period: told, revenue, revenueGrowth, netIncome, earningsPerShare, announcedDate } = quarters[0]!
    // Both lead-ins end in a line break, so the results start on a line of their own. A missing
    // period wins over a question about the next report, and at most one of the two is written.
    if (period && !asked) answering.write(`${fillText(NOT_OUT[language], { period: periodText(period, language) })}\n`)
    else if (ASKS_NEXT.test(answering.question)) answering.write(`${NEXT_UNKNOWN[language]}\n`)
    const { currency } = instrument
    const amount = (value: number) => moneyText(value, currency, language)
    // Growth may be null, and is then shown as "--" instead of a percentage. Earnings per share in
    // CNY go through ledgerText, while the other amounts go through moneyText with the currency.
    answering.say(RESULTS, {
      name: nameIn(instrument, language),
      period: periodText(told, language),
      revenue: amount(revenue),
      growth: revenueGrowth === null ? '--' : changeText(revenueGrowth),
      income: amount(netIncome),
      eps: currency === 'CNY' ? ledgerText(earningsPerShare, language) : amount(earningsPerShare),
      date: announcedDate,
      ref: `[${evidenceId}]`,
    })
    answering.writeBlocks()
  },
}

/** A quarter stands as accounts name it, such as 2025Q3. */
function periodText(period: string, language: Language): string {
  // "2025" leaves an empty rest and becomes "Y", "2025H1" gives "H1", and "2025Q3" finds nothing
  // and is returned unchanged. "interim" is cut to "rim", which isn't listed, so the second lookup
  // takes the whole word.
  const texts = PERIODS[period.slice(4) || 'Y'] ?? PERIODS[period]
  return texts ? fillText(texts[language], { year: period.slice(0, 4) }) : period
}
