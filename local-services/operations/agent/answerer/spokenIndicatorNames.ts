// How traders call indicators when they speak of those on a chart: "the clouds", "60日線", "季線". In any other question, such
// words may mean anything.
import { PERIOD } from '#local-services/operations/agent/answerer/indicatorNames.ts'
import { indicatorsIn } from '#local-services/operations/agent/answerer/indicatorsInQuestion.ts'
import { reword, toDigits, type Rewording } from '#local-services/operations/canvases/sentences/spokenWords.ts'

const NAMES: readonly Rewording[] = [
  [PERIOD, toDigits],
  // "加2条均线", "もう1本", "add 2 averages": how many there are to be is no period.
  [
    /(?<![\d.,]\s?|\d\D{0,8}\band )[1-9](?=\s?(?:[条根本개줄]|(?:more |new |moving )*averages\b))/gi,
    (count) => '一两三四'[Number(count) - 1] ?? '几',
  ],
  [/一目(?:均衡[表图]?)?|云[图带]|\b(?:ichimoku )?clouds?\b|雲(?=[がをはの])|구름대?/gi, ' ICHIMOKU '],
  [/抛物线(?:指标)?|\bparabolic(?: sar| dots)?\b|パラボリック(?:の点)?|파라볼릭/gi, ' SAR '],
  [/威廉(?:指标)?|\bwilliams(?: ?%?R\b)?/gi, ' WILLR '],
  [/ストキャス(?:ティクス)?|스토캐(?:스틱)?/g, ' KDJ '],
  [/(?:神奇)?九转(?:的?数字)?/g, ' NINE_TURN '],
  [/唐奇安(?:通道)?/g, ' DONCHIAN '],
  [/肯特纳(?:通道)?/g, ' KELTNER '],
  [/(?:可见范围的?)?成交量分布|\b(?:visible range )?volume profile\b/gi, ' VPVR '],
  [/\bbol{1,2}inge?rs?(?: bands?)?\b|布灵带/gi, ' BOLL '],
  [/\bmcad\b/gi, ' MACD '],
  // "MACDと60日線"
  [/(?<=\d\s*[日天])[线線](?!图|チャート)/g, '均线'],
  [/(?<=\d)일선/g, '일 이평선'],
  // SMA has one period, and MA several of the same average: "add SMA 20, 50 and 200".
  [/\bsmas?(?=\W*\d+\D+\d)|(?<=\d\D{1,6}\d+\W*(?:days? )?)smas?\b/gi, ' MA '],
]
/** How traders call averages, which are no bars where it is about indicators. */
const AVERAGES: readonly Rewording[] = [
  [/半年线/g, '120日均线'],
  [/(?<![\d半今去每])年线(?!图)/g, '250日均线'],
  [/季线(?!图)/g, '60日均线'],
  [/(?<!\d)月线(?!图)/g, '20日均线'],
]
const COUNTED_AVERAGES: readonly Rewording[] = [
  // "Show me the 200 day", "加一条250日的"
  [
    /\b(\d{1,3})[- ]?day(?: lines?)?(?=$|[.,!]| (?:on|off|but|should|too|only|as|to|in|line|please|red|green|blue|yellow|orange|purple|pink|gr[ae]y|white)\b)/gi,
    '$1-day average',
  ],
  [/(\d)[日天]的(?=[\s，。]*$)/g, '$1日均线'],
]

/** What an alert calls an indicator: "站上季線", "KD死亡交叉". */
export function withNamesOfAlerts(text: string): string {
  return reword(text, [...AVERAGES, [/(?<![a-z])KD(?![a-z])/gi, 'KDJ']])
}

/** Puts the names of the catalogue in the place of others, for requests about indicators alone. */
export function withIndicatorNames(text: string): string {
  const named = reword(text, NAMES)
  // "The 14-day RSI" has no average.
  return indicatorsIn(named).length > 0 ? named : reword(named, [...AVERAGES, ...COUNTED_AVERAGES])
}
