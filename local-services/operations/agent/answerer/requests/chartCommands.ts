// What the answerer without a model can do to the charts. It understands plain requests, and each needs a verb: "How is
// the weekly chart?" changes nothing.
import type { Texts } from '#local-services/operations/api/languages.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import type { CHART_GRIDS } from '#packages/core/agent/actions/ChartOp.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { ADD, GO, MARK, OPEN, REMOVE, SET } from './chartVerbs.ts'
import { changeDisplay } from './displayCommands.ts'
import { drawOnChart, removeDrawings } from './drawingRequests.ts'
import { withIndicatorCodes } from '#local-services/operations/agent/answerer/indicatorNames.ts'
import { indicatorChanges } from './indicatorRequests.ts'
import { ASKS_CROSS } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import { namesInQuestion, UNCLEAR } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { findTimeframe, takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { findTopic } from '#local-services/operations/agent/answerer/topics.ts'
import { anyWordOf, ASKS_NOTHING, findKey, holdsAny, toWords } from '#local-services/operations/agent/answerer/words.ts'

const ALL_INDICATORS = anyWordOf({
  'zh-CN': '所有指标|全部指标|所有的指标|指标都|指标全|清空图表',
  'zh-TW': '所有指標|全部指標|所有的指標|指標都|指標全',
  en: 'all indicators|all the indicators|all my indicators|every indicator|clear the chart|clean the chart|remove everything',
  ja: 'すべてのインジケーター|全部のインジケーター',
  ko: '모든 지표|지표 전부',
})

type Grid = (typeof CHART_GRIDS)[number]
const GRIDS: Partial<Record<Grid, Texts>> = {
  '1x1': {
    'zh-CN': '一张图|单图|1张图|一个图表',
    'zh-TW': '一張圖|單圖|1張圖|一個圖表',
    en: 'one chart|single chart|1 chart|a single chart',
    ja: 'チャートを1つ|1つのチャート|1画面',
    ko: '차트 하나|차트 1개',
  },
  '1x2': {
    'zh-CN': '两张图|两个图表|2张图|双图|两个图|2个图',
    'zh-TW': '兩張圖|兩個圖表|2張圖|雙圖|兩個圖',
    en: 'two charts|2 charts',
    ja: 'チャートを2つ|2つのチャート|2画面',
    ko: '차트 두 개|차트 2개',
  },
  '1x3': {
    'zh-CN': '三张图|三个图表|3张图|三个图|3个图',
    'zh-TW': '三張圖|三個圖表|3張圖',
    en: 'three charts|3 charts',
    ja: 'チャートを3つ|3つのチャート',
    ko: '차트 세 개|차트 3개',
  },
  '2x2': {
    'zh-CN': '四张图|四个图表|4张图|四个图|4个图',
    'zh-TW': '四張圖|四個圖表|4張圖',
    en: 'four charts|4 charts',
    ja: 'チャートを4つ|4つのチャート',
    ko: '차트 네 개|차트 4개',
  },
  '2x3': {
    'zh-CN': '六张图|六个图表|6张图|六个图|6个图',
    'zh-TW': '六張圖|六個圖表|6張圖',
    en: 'six charts|6 charts',
    ja: 'チャートを6つ|6つのチャート',
    ko: '차트 여섯 개|차트 6개',
  },
  '3x3': {
    'zh-CN': '九张图|九个图表|9张图|九个图|9个图',
    'zh-TW': '九張圖|九個圖表|9張圖',
    en: 'nine charts|9 charts',
    ja: 'チャートを9つ|9つのチャート',
    ko: '차트 아홉 개|차트 9개',
  },
}
const GRID_WORDS = toWords(GRIDS)

const ANALYSES: Record<AdvancedIndicatorType, string> = {
  CHANLUN: '缠论|纏論|chanlun',
  SMC: '聪明钱|聰明錢|smart money|smc|스마트 머니|スマートマネー',
  DOW_THEORY: '道氏|dow theory|ダウ理論|다우 이론',
  PATTERNS: '形态识别|型態辨識|patterns|パターン|패턴',
  RESONANCE: '共振|resonance|signal agreement|シグナル一致|신호 일치',
  DIVERGENCE_PANEL: '背离|背離|divergence|divergences|ダイバージェンス|다이버전스',
  VOLUME_PROFILE: '成交量分布|分價量圖|volume profile|価格帯別出来高|매물대',
  WYCKOFF: '威科夫|wyckoff|ワイコフ|와이코프',
  MAIN_FORCE: '主力行为|主力行為|main force|大口|주력',
}
const ANALYSIS_WORDS = toWords(ANALYSES)

/**
 * Carries out what the text asks for, if it asks for a change of a chart. Several changes of one chart go into one action,
 * as in "Add MACD and go to hourly bars". Returns false when the text is to be answered instead.
 */
export async function changeCharts(answering: Answering, question: string): Promise<boolean> {
  const { request } = answering.reading
  const { context, chartDisplay } = request
  if (!context || !chartDisplay || holdsAny(question, ASKS_NOTHING)) return false
  const quote = question.trim()
  const named = instrumentsIn(answering, question)
  const unlisted = named.length === 0 && unlistedOwnerIn(answering, question)
  if (unlisted) {
    await answering.use('find_instruments', { names: [unlisted] })
    answering.write(UNCLEAR[answering.reading.language])
    return true
  }
  const [removes, adds, sets] = [holdsAny(question, REMOVE), holdsAny(question, ADD), holdsAny(question, SET)]
  if (removes && holdsAny(question, ALL_INDICATORS)) {
    await answering.use('set_chart_indicator', { quote, op: 'clear' })
    return true
  }
  if (removes && (await removeDrawings(answering, quote))) return true

  // What is asked of another instrument is not for this chart.
  const isAboutChart = named.every((id) => id === context.instrumentId)
  const drawn = isAboutChart ? await drawOnChart(answering, question) : undefined
  if (drawn === 'unknown') return true
  let isDone = drawn === 'drawn'
  const act = async (run: Promise<unknown>) => {
    await run
    isDone = true
  }
  // "Draw a 20-day average" opens an indicator, while "Mark the golden cross" asks for something on it.
  const draws = !drawn && holdsAny(question, MARK) && !ASKS_CROSS.test(question)
  const op = !isAboutChart ? undefined : removes ? 'close' : adds || sets || draws ? 'open' : undefined
  const changes = op ? indicatorChanges(question, op, request.indicators) : []
  const analysis = op && changes.length === 0 ? findKey(question, ANALYSIS_WORDS) : undefined
  for (const change of changes) await act(answering.use('set_chart_indicator', { quote, ...change }))
  if (analysis) await act(answering.use('set_research_tool', { quote, op, tool: analysis }))
  const goes = holdsAny(question, GO)
  if (isAboutChart && (isDone || goes || adds)) {
    const { timeframe } = findTimeframe(question) ?? {}
    const grid = findKey(question, GRID_WORDS)
    if (timeframe) await act(answering.use('set_chart_view', { quote, op: 'set_timeframe', timeframe }))
    if (grid) await act(answering.use('set_workspace', { quote, change: { what: 'grid', grid } }))
  }
  if (isDone) return true
  const asks = { show: adds || goes || sets, hide: removes, open: holdsAny(question, OPEN) }
  if (isAboutChart && (await changeDisplay(answering, question, asks))) return true
  return goes && openInstrument(answering, quote)
}

/** Also "AAPL's weekly chart", in its timeframe. */
async function openInstrument(answering: Answering, question: string): Promise<boolean> {
  const { timeframe, rest: asked } = takeTimeframe(question)
  // "Show the volume of AAPL" asks about it.
  if (findTopic(asked)) return false
  const { request, markets, language } = answering.reading
  const { mentions = [] } = request
  const mention = mentions.find(({ kind }) => kind === 'instrument')
  const text = question
    .replace(mention ? `@${mention.name}` : '', ' ')
    .replaceAll(GO, ' ')
    .replace(/^\s*[把将將]/, ' ')
  const { names, rest } = namesInQuestion(text, markets.catalogue)
  const isOpening = holdsAny(question, OPEN)
  const isName = names.length === 1 && rest === ''
  if (mention ? names.length > 0 || rest !== '' : !isName && !(isOpening && rest.length > 1)) return false
  const unclearBefore = answering.clarifications.length
  const found = mention ? undefined : await answering.use('find_instruments', { names: isName ? names : [rest] })
  const instrumentId = mention?.id ?? found?.[0]?.instrumentId
  if (instrumentId) {
    await answering.use('switch_chart_symbol', { quote: question, instrumentId })
    const isOther = timeframe !== undefined && timeframe !== request.context?.interval
    if (isOther) await answering.use('set_chart_view', { quote: question, op: 'set_timeframe', timeframe })
  } else if (answering.clarifications.length > unclearBefore) answering.write(UNCLEAR[language])
  return true
}

/** "前复权的周线", "更大级别的周线": these stand before a timeframe and name nobody. */
const DESCRIBES_CHART = /复权|復權|還原|级别|級別|[该該个個此本]股|更|完整|普通|一眼|[标標]准|標準|默认|預設|正常/

/**
 * "Open Tesla's weekly chart", "打开茅台的周线": whose chart is asked for stands between the verb and the timeframe. One that is
 * listed nowhere is asked back about, since the chart shows another instrument.
 */
function unlistedOwnerIn({ reading }: Answering, question: string): string | undefined {
  const { word } = findTimeframe(question) ?? {}
  const [, ...behindVerbs] = word ? question.slice(0, question.toLowerCase().indexOf(word)).split(GO) : []
  const owner = behindVerbs.at(-1)?.replace(/(?:的|['’]s)?\s*$/, '') ?? ''
  if (!/\p{L}{2}/u.test(owner) || DESCRIBES_CHART.test(owner)) return undefined
  const written = owner.trim()
  const isSmall = mayBeName(written)
  const name = isSmall ? written.charAt(0).toUpperCase() + written.slice(1) : owner
  // It is a name if it would be one in a question.
  const asked = /[a-z]/i.test(owner) ? `How is ${name} doing?` : `${owner}怎么样`
  const [found] = namesInQuestion(asked, reading.markets.catalogue).names
  return found && isSmall ? written : found
}

/** What else stands there alone in small letters: "open bigger 1h", "switch to intraday 5m". */
const NO_OWNER =
  /^(?:bigger|larger|longer|shorter|smaller|higher|lower|wider|finer|full|whole|normal|regular|standard|default|plain|usual|same|other|another|next|previous|first|second|third|left|main|adjusted|unadjusted|line|area|baseline|hollow|candles?|candlesticks?|heikin|renko|log|logarithmic|linear|clean|simple|big|small|large|long|short|high|low|intraday|live|current|real|time|timeframe|interval|period|view|scale|window|layout|both|all|each|every|them|these|those|everything|again|back|only|instead|also|maybe|our|your|his|her|their|one|two|three|four|six|nine|replay|grid|magnet)$/

/** "Open tesla 1h": a single word in small letters is a name, too, unless it is known to be something else. */
function mayBeName(word: string): boolean {
  const isIndicator = INDICATOR_META_MAP.has(withIndicatorCodes(word).toUpperCase())
  return /^[a-z]{3,}$/.test(word) && !NO_OWNER.test(word) && !isIndicator && !findKey(word, ANALYSIS_WORDS)
}

/** The ids of the instruments that the question names. A verb is no name. */
function instrumentsIn({ reading }: Answering, question: string): string[] {
  const { request, markets } = reading
  const mentioned = (request.mentions ?? []).filter(({ kind }) => kind === 'instrument').map(({ id }) => id)
  if (mentioned.length > 0) return mentioned
  const text = [ADD, REMOVE, GO, MARK].reduce((rest, verbs) => rest.replaceAll(verbs, ' '), question)
  const { names } = namesInQuestion(text, markets.catalogue)
  return names.flatMap((name) => {
    const ids = matchName(markets.catalogue, name).map(({ instrumentId }) => instrumentId)
    return ids.find((id) => id === request.context?.instrumentId) ?? ids[0] ?? []
  })
}
