// What a request can set of an indicator besides its numbers: single lines, the price that it reads, and where it shows.
import { takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { styledLineCount } from '#packages/core/agent/actions/indicatorSettings.ts'
import { getIndicatorMeta, INDICATOR_OUTPUT_LINE_NAMES } from '#packages/core/indicators/indicatorMeta.ts'
import type { PriceSourceName } from '#packages/core/indicators/priceSources.ts'

const LINES: readonly { words: RegExp; names: readonly string[] }[] = [
  { words: /\bDIF\b|快[线線]|\bmacd line\b/i, names: ['DIF'] },
  { words: /\bDEA\b|慢[线線]|信号[线線]|\bsignal(?: line)?\b|シグナル|시그널/i, names: ['DEA', '信号线'] },
  { words: /柱|\bhistogram\b|ヒストグラム|히스토그램/i, names: ['柱状'] },
  { words: /中[轨線线]|\bmid(?:dle)? (?:band|line)\b|真ん中|중심선/i, names: ['中轨', '中线'] },
  { words: /上下?轨|\bupper (?:band|line)\b/i, names: ['上轨'] },
  { words: /上?下轨|\blower (?:band|line)\b/i, names: ['下轨'] },
  // "K线" are the candles.
  { words: /\bK line\b/i, names: ['K'] },
  { words: /(?<![a-z])D[线線]|\bD line\b/i, names: ['D'] },
  { words: /(?<![a-z])J(?![a-z])/i, names: ['J'] },
]

/** The places of the lines that a text calls by their names: "the signal line of the MACD", "BOLL的中轨". */
export function linesCalledIn(text: string, type: string): number[] {
  const named = LINES.filter(({ words }) => words.test(text)).flatMap(({ names }) => names)
  const known = INDICATOR_OUTPUT_LINE_NAMES.get(type) ?? []
  return known.flatMap((name, line) => (named.includes(name) && line < styledLineCount(type) ? line : []))
}

const READS = /[算源]|\bsource\b|\bcalculat\w*|\bcompute\w*|计算|計算|계산|기준/i
const SOURCES: readonly { source: PriceSourceName; words: RegExp }[] = [
  { source: 'ohlc4', words: /\bohlc4\b/i },
  { source: 'hlc3', words: /\bhlc3\b/i },
  { source: 'hl2', words: /\bhl2\b/i },
  { source: 'high', words: /最高价|\bhighs?\b|高値|고가/i },
  { source: 'low', words: /最低价|\blows?\b|安値|저가/i },
  { source: 'open', words: /[开開][盘盤]价|\bopens?\b|始値|시가/i },
  { source: 'close', words: /收[盘盤]价|\bcloses?\b|終値|종가/i },
]
const ONLY = /只[在出显]|\bonly\b|だけ|에서만/i
const SEEN = /显示|出现|出現|\b(?:show\w*|display\w*|visible)\b|表示|보이|표시/i
const DEFAULTS = /默[认認]|预[设設]|\bdefaults?\b(?! colou?rs?)|初期値|기본값/i
const COLORS = /颜色|配色|\bcolou?rs?\b|色/i

/** "Calculate the average from the highs", "均线只在日线上显示", "恢复MACD默认参数". Undefined when a text asks for none of it. */
export function detailsIn(
  text: string,
  type: string,
): { source?: string; visibleTimeframes?: string[]; params?: Record<string, unknown> } | undefined {
  const meta = getIndicatorMeta(type)
  const source = READS.test(text) ? SOURCES.find(({ words }) => words.test(text))?.source : undefined
  if (source) return meta?.supportsSource === false ? undefined : { source }
  if (ONLY.test(text) && SEEN.test(text)) {
    const visibleTimeframes = timeframesIn(text)
    if (visibleTimeframes.length > 0) return { visibleTimeframes }
  }
  return meta && DEFAULTS.test(text) && !COLORS.test(text) ? { params: { ...meta.defaultParams } } : undefined
}

function timeframesIn(text: string): string[] {
  const { timeframe, rest } = takeTimeframe(text)
  return timeframe ? [timeframe, ...timeframesIn(rest)] : []
}
