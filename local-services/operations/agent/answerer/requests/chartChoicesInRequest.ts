// What a request wants a chart to be: its type, as in "a line chart", "砖形图", "enough renko, back to candles", and the chart's own
// analyses or parts of them, as in "缠论", "the Wyckoff phases", "把中枢关掉".
import { takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { anyWord } from '#local-services/operations/agent/answerer/words.ts'
import type { ChartSettings, ChartType } from '#packages/core/chart/ChartSettings.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import { choicesIn } from './verbs.ts'

/** Words that mean a type of chart in any request. */
const TYPES: Partial<Record<ChartType, string>> = {
  hollow:
    '空心蜡烛|空心K线|空心K棒|空心k|空心|hollow candles|hollow candle|hollow candlesticks|hollow|unfilled candles|中空足|中抜きのローソク足|할로우 캔들|속 빈 캔들',
  heikinashi:
    '平均K线|平均K棒|平均K|HA蜡烛|heikin ashi|heikin-ashi|heikin|ha bars|ha candles|平均足|하이킨아시|하이킨 아시|평균봉',
  renko: '砖形图|砖型图|砖块图|砖图|砖块|renko|renko bricks|練行足|렌코 차트|렌코',
  hlc_area: 'HLC面积图|最高最低收盘三条线的面积图|hlc area|HLCエリア',
  area: '面积图|山形图|area chart|mountain chart|エリアチャート|영역 차트',
  ohlc: '美国线|竹节线|棒线图|ohlc bars|ohlc|bar chart|バーチャート|바 차트',
  markers:
    '带标记的折线图|带圆点的线图|收盘线加圆点|line with markers|line with dots|dots on the line|マーカー付きライン',
  step: '阶梯线|阶梯图|step line|stair-step line|ステップライン|계단식 선',
  baseline: '基准线图|基准线|基线图|基準線|baseline chart|baseline|ベースラインチャート|ベースライン|베이스라인',
  column: '柱状图|column chart|コラムチャート|막대 차트',
  high_low: '高低图|high low bars|high-low bars|高安バー',
  range: '区间图|等幅K线图|等幅K线|等幅K棒|range bars|range bar|レンジバー|레인지바|레인지 바',
  line_break: '新价线|新三价线图|三线反转图|line break|three line break|新値三本足|新値足|삼선전환도',
  kagi: '卡吉图|kagi|kagi chart|カギ足|카기 차트|카기',
  point_figure: '点数图|OX图|圈叉图|p&f|p&f chart|point and figure|point & figure|ポイント&フィギュア|포인트앤피겨',
  volume_candle: '成交量蜡烛图|量价蜡烛图|等量K线|volume candles|equivolume|出来高ローソク足|거래량 캔들',
  line: '折线图|收盘线|线形图|line chart|ラインチャート|라인 차트',
  candle: '蜡烛图|普通K线|实心K线|candles|candlesticks|candlestick chart|ローソク足チャート|캔들 차트',
}
/** These mean a type only when the type is what is asked for. */
const SHORT_WORDS: Partial<Record<ChartType, string>> = {
  line: '折线|(?<![日周月季年时分])线图|收盘价连线|收盘价线|收盘价的线|一条线|一根线|用线|成线|line|line graph|折れ線|ライン|線に|線で|라인차트|라인|선 그래프|선으로',
  // "对着看面积" is about that of the MACD.
  area: '(?<!看)面积|(?<!看)面[积積]|area|mountain|エリア|영역',
  ohlc: 'bars|bar|bar图|바로',
  column: 'columns|柱子',
  step: '台阶|阶梯|step|계단',
  candle:
    'K线图|K线|K棒|蜡烛|candle|candlestick|normal candles|regular candles|正常的|普通的|一般的|默认的|ローソク足|普通の足|캔들차트|캔들|봉차트',
}
const TELLING = rowsOf(TYPES)
export const CHART_TYPES = RegExp(TELLING.map(({ words }) => words.source).join('|'), 'gi')
const ALL_WORDS = [...TELLING, ...rowsOf(SHORT_WORDS)]

const PERCENT = /[%％]|percent/i
/** What the number beside a type sets: the first row whose words stand in the text, or that needs none. */
const SETTINGS: readonly { type: ChartType; words?: RegExp; set: (value: number) => Partial<ChartSettings> }[] = [
  { type: 'renko', words: /atr/i, set: (value) => ({ renkoBrickSizeMode: 'atr', renkoAtrPeriod: value }) },
  { type: 'renko', words: PERCENT, set: (value) => ({ renkoBrickSizeMode: 'percent', renkoPercentBrickSize: value }) },
  { type: 'renko', set: (value) => ({ renkoBrickSizeMode: 'fixed', renkoFixedBrickSize: value }) },
  { type: 'range', words: /atr/i, set: (value) => ({ rangeBarSizeMode: 'atr', rangeAtrPeriod: value }) },
  { type: 'range', set: (value) => ({ rangeBarSizeMode: 'fixed', rangeBarSize: value }) },
  { type: 'kagi', words: PERCENT, set: (value) => ({ kagiReversalMode: 'percent', kagiReversalPercent: value }) },
  { type: 'kagi', set: (value) => ({ kagiReversalMode: 'absolute', kagiReversalAbsolute: value }) },
  { type: 'point_figure', words: /反转|reversal|反転|전환/i, set: (value) => ({ pnfReversalBoxes: value }) },
  { type: 'point_figure', set: (value) => ({ pnfAutoBoxSize: false, pnfBoxSize: value }) },
  { type: 'line_break', set: (value) => ({ lineBreakCount: value }) },
  { type: 'baseline', set: (value) => ({ baselinePriceMode: 'custom', baselineCustomPrice: value }) },
]
const NUMBER = /(?<![\d.])\d+(?:\.\d+)?(?![\d.])/g

/**
 * The type that the chart is to have. Of one that is only to go, the candles take the place. `isAsked` tells that the request
 * is about the type, so that "a line" and "bars" mean one as well.
 */
export function chartTypeIn(text: string, { isAsked }: { isAsked: boolean }): ChartType | undefined {
  const { wanted, unwanted } = choicesIn(text, isAsked ? ALL_WORDS : TELLING)
  // "Make the candles hollow"
  const meant = wanted.find((type) => type !== 'candle') ?? wanted[0]
  return meant ?? (unwanted.some((type) => type !== 'candle') ? 'candle' : undefined)
}

/** Such as the size of the bricks: "renko with bricks of 10". */
export function typeSettingsIn(text: string, type: ChartType): Partial<ChartSettings> | undefined {
  const value = takeTimeframe(text).rest.match(NUMBER)?.at(-1)
  const row = SETTINGS.find((one) => one.type === type && (one.words?.test(text) ?? true))
  return value === undefined ? undefined : row?.set(Number(value))
}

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
