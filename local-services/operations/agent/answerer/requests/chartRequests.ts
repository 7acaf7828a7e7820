// Requests for another instrument or timeframe on a chart, and for the chart's own analyses.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { isMarketIndex, marketIndexIn } from '#local-services/operations/agent/answerer/namedMarkets.ts'
import { holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import { namesInQuestion, UNCLEAR } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { takeTimeframe, timeframesIn } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { NEXT_LISTED } from '#local-services/operations/agent/answerer/doneElsewhere.ts'
import { indicatorsNamedIn } from './indicatorsInRequest.ts'
import { GO, hasChartVerb, REPLACES, turnsOff } from './verbs.ts'
import { analysesIn, NO_SETTING, partsOfAnalysisIn } from './analysesInRequest.ts'
import { SHOWN_CHART } from './chartsInRequest.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { findNamed, listedInstrumentsIn, namesNothing, namesUnlisted } from './instrumentsInRequest.ts'

/** "SOL/BTC" is neither of the two. */
const PAIR = /(?<![a-z\d])[a-z]{2,6}\/[a-z]{2,6}(?![a-z\d])/i
const FUTURES = /期[货貨指]|先物|\bfutures\b|선물/i
const SPOKEN_OF = /\b(?:it|that)\b|[它牠]|[过過]去|それ|그거|그걸/i

const CHART = /\bchart\b|图表?|チャート|차트/i

/** The timeframes that people go through, in their order. */
const STEPS = ['1m', '5m', '15m', '30m', '1h', '4h', '1d', '1w', '1mo', '1q', '1y']

/** Also "AAPL's weekly chart", in its timeframe. */
export const openChart: RequestHandler = async (answering, request) => {
  const { text } = request
  const { reading } = answering
  if (NEXT_LISTED.words.test(text)) return answering.say(NEXT_LISTED.told)
  const { timeframe, rest: asked } = takeTimeframe(text)
  // "关掉AAPL的图"
  if (turnsOff(text) && !holdsAny(text, GO)) return false
  const { names, rest } = namesInQuestion(asked.replaceAll(GO, ' '), reading.markets.catalogue)
  // "AAPL换成ETH": the chart that shows the first one is to show the second.
  const [replaced, ...others] = REPLACES.test(text) && names.length === 2 ? listedInstrumentsIn(answering, text) : []
  const pane = reading.request.layout?.panes.find(({ instrumentId }) => instrumentId === replaced)
  if (pane && others.length === 1) answering.turnTo(pane.chartId)
  const [pair] = PAIR.exec(text) ?? []
  const own = pair ? [pair] : names.length > 0 ? [names[others.length === 1 ? 1 : 0]!] : rest.length > 1 ? [rest] : []
  // "What's BTC at? Put it on the chart."
  const isSpokenOf = SPOKEN_OF.test(text) || namesNothing(text.replace(CHART, ' '), GO)
  const spokenOf = isSpokenOf ? namesInQuestion(request.before, reading.markets.catalogue).names : []
  const meant = spokenOf.length === 1 ? spokenOf : own
  const [indexId] = meant.every(isMarketIndex) ? marketIndexIn(reading, text) : []
  if (meant.length === 0 && !indexId) return timeframe ? setTimeframe(answering, request) : false
  const [instrumentId] = indexId ? [indexId] : await findNamed(answering, meant)
  if (!instrumentId) return
  // "沪深300股指期货" is not the index.
  if (FUTURES.test(text) && !answering.instrument(instrumentId)?.futures) return answering.say(UNCLEAR)
  if (instrumentId !== reading.request.context?.instrumentId || !timeframe)
    await answering.use('switch_chart_symbol', { instrumentId })
  if (timeframe) await showTimeframe(answering, timeframe)
}

/** What a bar is to span: "one candle per day", "以周为单位显示", "change day to week". The last one counts. */
const SPANS = [
  { timeframe: '1w', words: /(?:일주일|주 ?(?:단위|짜리)|[周週](?!期|的)|week)(?!.*(?:[天日月]|day|month|hour))/i },
  { timeframe: '1mo', words: /(?:달|월|月(?!的)|month)(?!.*(?:[天日周]|day|week))/i },
  { timeframe: '1d', words: /하루|일 ?(?:단위|짜리)|[天日](?!的)|\bday\b/i },
]

/** "The next higher timeframe", "级别降一级". */
const LONGER =
  /\b(?:higher|bigger|larger|longer|next(?!.*\b(?:lower|smaller|shorter|down)\b)|up)\b|[大高升]|[长長](?!江|城|安|期)|下一个周期|上(?:[のげ]|一级)|긴|길게|큰|크게|높|올려|다음/i
const SHORTER =
  /\b(?:lower|smaller|shorter|previous|down)\b|小(?!时)|[低降]|短(?!期|[线線])|缩|上一个周期|下(?:[のげ]|一级)|짧|작은|작게|낮|내려/i

export const setTimeframe: RequestHandler = async (answering, request) => {
  const { text } = request
  const { context } = answering.reading.request
  const named = timeframesIn(text.replace(INSTEAD_OF, ' '))
  // "分别看日线周线月线" would need as many charts.
  if (new Set(named).size > 2) return false
  // "RSI太钝了，周期调小" is about that period.
  const isOfPeriod = indicatorsNamedIn(request.before, answering.reading.request.indicators).length > 0
  const step = isOfPeriod && !hasChartVerb(request.before) ? undefined : neighbourIn(text, context?.interval)
  const timeframe =
    // "From the daily to the weekly chart", "日线换成周线": the last one is where to go.
    named.at(-1) ?? SPANS.find(({ words }) => words.test(text))?.timeframe ?? step
  if (!timeframe) return false
  const meant = [...listedInstrumentsIn(answering, text), ...marketIndexIn(answering.reading, text)]
  const isOther = meant.some((id) => id !== context?.instrumentId)
  if (isOther || namesUnlisted(answering, text)) return openChart(answering, request)
  await answering.use('set_chart_view', { op: 'set_timeframe', timeframe })
}

/** "Daily instead of weekly" and "月线，不是周线" name the present one last. */
const INSTEAD_OF = /(?<=\w\W+)\b(?:instead of|rather than|not)\b.*|(?<=.)(?:不是|不要|而非).*/i

function neighbourIn(text: string, interval = ''): string | undefined {
  const [isLonger, isShorter] = [LONGER.test(text), SHORTER.test(text)]
  const index = STEPS.indexOf(interval)
  return isLonger === isShorter || index < 0 ? undefined : STEPS[index + (isLonger ? 1 : -1)]
}

/** The timeframe beside what else a chart is to show: "hollow candles on the hourly". */
export async function showNamedTimeframe(answering: Answering, { text }: ClauseRequest): Promise<void> {
  const { timeframe } = takeTimeframe(text)
  if (timeframe && !SHOWN_CHART.test(text)) await showTimeframe(answering, timeframe)
}

/** The chart of another instrument may be in this timeframe already, which is then no refusal. */
export async function showTimeframe(answering: Answering, timeframe: string): Promise<void> {
  if (timeframe === answering.reading.request.context?.interval) return
  await answering.use('set_chart_view', { op: 'set_timeframe', timeframe })
}

export const showAnalysis: RequestHandler = async (answering, request) => {
  const { text, change } = request
  const { wanted, unwanted } = analysesIn(text)
  const isClosed = wanted.length === 0 || (unwanted.length === 0 && change === 'hide')
  const closed = isClosed ? [...unwanted, ...wanted] : unwanted
  for (const tool of closed) {
    const parts = partsOfAnalysisIn(text, tool)
    if (parts.includes(NO_SETTING)) return false
    // "Hide the centers of ChanLun" leaves the rest of it.
    const params = Object.fromEntries(parts.map((part) => [part, false]))
    const change = parts.length > 0 ? { op: 'configure' as const, params } : { op: 'close' as const }
    await answering.use('set_research_tool', { tool, ...change })
  }
  if (isClosed) return closed.length > 0
  for (const tool of wanted) await answering.use('set_research_tool', { op: 'open', tool })
  await showNamedTimeframe(answering, request)
  return true
}
