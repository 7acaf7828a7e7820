// "How volatile is it?" and "What was the largest drawdown?", told beside the index of its market.
import { INDICES, marketOfChart } from '#local-services/operations/agent/tools/market/readMarketOverview.ts'
import { nameIn, percentText } from '#local-services/operations/agent/wording/figures.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'

/**
 * In Chinese, 波动 counts only as 波动率 or together with 大, and 回撤 only beside words such as 最大 or 多少.
 * Without the global flag, repeated tests keep no position.
 */
const ASKED =
  /波动率|波动(?:性|幅度)?(?:很|比较|这么|那么)?大|(?:最大|[和与])回撤|回撤(?:[了是]?多少|有?多大|幅度)|\b(?:volatile|volatility|drawdown)\b|ボラティリティ|ドローダウン|변동성|낙폭/i
/** A strategy has a drawdown of its own, and indicators measure volatility in another way. */
const OF_STRATEGY = /回测|策略|strateg|backtest|バックテスト|ストラテジー|백테스트|전략|\batr\b|\bhv\b/i

/**
 * The days are the labels of the comparison's line, and both percentages belong to the asked
 * instrument, not to the index.
 */
const TOLD: Texts = {
  'zh-CN': '最近 {days} 个交易日，{name}的年化波动率为 {volatility}，最大回撤 {drawdown} {ref}。',
  'zh-TW': '最近 {days} 個交易日，{name}的年化波動率為 {volatility}，最大回撤 {drawdown} {ref}。',
  en: 'Over the last {days} trading days, {name} had a volatility of {volatility} a year and a max drawdown of {drawdown} {ref}.',
  ja: '直近{days}取引日の{name}の年率ボラティリティは{volatility}、最大ドローダウンは{drawdown}です {ref}。',
  ko: '최근 거래일 {days}일 동안 {name} 종목의 연 변동성은 {volatility}, 최대 낙폭은 {drawdown}입니다 {ref}.',
}

/**
 * A strategy word anywhere in the question overrules a match, so "max drawdown of my backtest" is
 * not answered here.
 */
export function asksOfRisk(question: string): boolean {
  return ASKED.test(question) && !OF_STRATEGY.test(question)
}

/** Returns false for another question, and where there is nothing to tell. */
export async function tellRisk(answering: Answering, instrumentId: string | undefined): Promise<boolean> {
  // Nothing is written before the figures are known, so a result of false leaves the answer as it
  // was.
  const { question, reading } = answering
  if (!asksOfRisk(question)) return false
  const { markets, language } = reading
  const instrument = answering.instrument(instrumentId)
  const others = [INDICES[marketOfChart(reading)], ...Object.values(INDICES)]
  // The index of the chart's market comes first. If the question is about that very index, the
  // comparison with the instrument passes over it, including its second appearance in the list,
  // and another index is taken.
  const index = others.map((symbol) => markets.catalogue.findBySymbol(symbol)).find((one) => one !== instrument)
  if (!instrument || !index) return false
  // The asked instrument must stay first: its figures are read below from the first entry of the
  // result.
  const instrumentIds = [instrument.instrumentId, index.instrumentId]
  const found = await answering.use('compare_instruments', { instrumentIds })
  const [own] = found?.compared ?? []
  // The loose comparison also catches a result without entries, where own is undefined. A
  // volatility or drawdown of 0 is a figure and is told.
  if (!found || own?.volatilityPct == null || own.drawdownPct === null) return false
  answering.say(TOLD, {
    days: found.line.labels.length,
    name: nameIn(instrument, language),
    volatility: percentText(own.volatilityPct),
    drawdown: percentText(own.drawdownPct),
    ref: `[${found.evidenceId}]`,
  })
  answering.writeBlocks()
  return true
}
