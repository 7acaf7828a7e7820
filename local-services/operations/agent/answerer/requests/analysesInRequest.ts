// Which of the chart's own analyses a request names, or a part of one: "缠论", "the Wyckoff phases", "把中枢关掉".
import { anyWord } from '#local-services/operations/agent/answerer/words.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import { choicesIn } from './verbs.ts'

const ANALYSES = rowsOf<AdvancedIndicatorType>({
  CHANLUN:
    '缠论|纏論|缠中说禅|禅论|chanlun|chan lun|chan theory|チャン理論|찬론|笔|线段|中枢|分型|背驰|买卖点|[一二三][买卖]',
  SMC: '聪明钱|smart money|smc|スマートマネー|스마트 머니',
  DOW_THEORY: '道氏|dow theory|dow trend|ダウ理論|다우 이론|다우이론|higher highs|higher lows|swing highs|swing labels',
  PATTERNS:
    '形态|型态|pattern|patterns|doji|dojis|engulfing|hammers|head and shoulders|double bottoms|double tops|triangles|flags|cup and handle|吞没|十字星|锤子线|晨星|头肩顶|头肩底|双底|双顶|W底|旗形|三角形|パターン|包み足|三尊|ダブルボトム|패턴|도지|헤드앤숄더|쌍바닥',
  RESONANCE: '共振|resonance|signal agreement|シグナル一致|신호 일치',
  DIVERGENCE_PANEL: '背离|divergence|divergences|ダイバージェンス|다이버전스',
  VOLUME_PROFILE: '成交量分布|分价量图|volume profile|価格帯別出来高|매물대',
  WYCKOFF: '威科夫|威可夫|wyckoff|ワイコフ|와이코프|吸筹|派发阶段|accumulation|upthrust',
  MAIN_FORCE: '主力行为|main force|大口|주력',
})
/** None of the patterns has a setting of its own. */
export const NO_SETTING = ''
/** By the names of their settings. Of a part that is to be seen, the whole analysis is opened. */
export const PARTS: Partial<Record<AdvancedIndicatorType, ReturnType<typeof rowsOf<string>>>> = {
  CHANLUN: rowsOf({
    showBis: '笔|strokes|ストローク',
    showXianDuans: '线段|segments',
    showZhongShus: '中枢|pivot zones|centers',
    showBuySellPoints: '买卖点|[一二三][买卖]|buy points|buy point|buy and sell points',
    showDivergences: '背驰',
    showFenxings: '分型|fractals',
  }),
  PATTERNS: rowsOf({
    showCandles: 'K线形态|K线型态|K棒型态|candlestick patterns|candle patterns|ローソク足パターン|캔들 패턴',
    [NO_SETTING]:
      'doji|dojis|engulfing|hammers|head and shoulders|double bottoms|double tops|triangles|flags|吞没|十字星|锤子线|头肩|双底|双顶|W底|旗形|三角形|三尊',
  }),
  DOW_THEORY: rowsOf({ showSwingLabels: 'swing labels', showTrendLines: '趋势线|trend lines|trendlines' }),
}

/** Those that are wanted, and those that another one replaces. */
export function analysesIn(text: string): { wanted: AdvancedIndicatorType[]; unwanted: AdvancedIndicatorType[] } {
  return choicesIn(text, ANALYSES)
}

/** Whether a text is nothing but the name of one, which is then told about. */
export function isAnalysisAlone(text: string): boolean {
  const rest = withoutAnalyses(text)
  return rest !== text && !/[\p{L}\d]/u.test(rest.replace(/理[论論]|\btheory\b/i, ' '))
}

/** "Dow theory" names no index. */
export function withoutAnalyses(text: string): string {
  return ANALYSES.reduce((rest, { words }) => rest.replaceAll(words, ' '), text)
}

/** For `choicesIn`: what each choice is called. */
export function rowsOf<Choice extends string>(rows: Partial<Record<Choice, string>>) {
  return Object.entries(rows).map(([choice, words]) => ({ choice: choice as Choice, words: anyWord(words as string) }))
}
