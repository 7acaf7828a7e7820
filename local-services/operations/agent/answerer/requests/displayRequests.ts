// Requests for what a chart shows: its instrument, timeframe, type, days and analyses. Also for the panels beside it.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { datesInQuestion, minutesIn } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { NEXT_LISTED } from '#local-services/operations/agent/answerer/doneElsewhere.ts'
import { isMarketIndex, marketIndexIn } from '#local-services/operations/agent/answerer/namedMarkets.ts'
import { namesInQuestion, UNCLEAR } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { readersZoneOf } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { takeTimeframe, timeframesIn } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { anyWord, holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import type { WorkspaceChange } from '#local-services/operations/agent/tools/actions/workspaceTools.ts'
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import type { DISPLAY_SWITCHES } from '#packages/core/agent/workspaceState.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { isOnChart, type ClauseRequest, type RequestHandler } from './ClauseRequest.ts'
import { indicatorsNamedIn } from './indicatorsInRequest.ts'
import { findNamed, LENGTH_OF_TIME, listedInstrumentsIn, namesNothing, namesUnlisted } from './instrumentsInRequest.ts'
import { changeSettings, NEW_CHARTS } from './settingsRequests.ts'
import { ALERTS } from './manageAlerts.ts'
import { choicesIn, GO, hasChartVerb, REPLACES, turnsOff } from './verbs.ts'
import { analysesIn, NO_SETTING, PARTS, rowsOf, chartTypeIn, typeSettingsIn } from './chartChoicesInRequest.ts'

/** "SOL/BTC" is neither of the two. */
const PAIR = /(?<![a-z\d])[a-z]{2,6}\/[a-z]{2,6}(?![a-z\d])/i
const FUTURES = /期[货指]|先物|\bfutures\b|선물/i
const SPOKEN_OF = /\b(?:it|that)\b|[它牠]|过去|それ|그거|그걸/i

/** The timeframes that people go through, in their order. */
const STEPS = ['1m', '5m', '15m', '30m', '1h', '4h', '1d', '1w', '1mo', '1q', '1y']

/** Also "AAPL's weekly chart", in its timeframe. */
export const openChart: RequestHandler = async (answering, request) => {
  const { text } = request
  const { reading } = answering
  if (NEXT_LISTED.words.test(text)) return answering.say(NEXT_LISTED.told)
  const { timeframe, rest: asked } = takeTimeframe(text)
  // "关掉AAPL的图"
  if (turnsOff(text)) return false
  const { names, rest } = namesInQuestion(asked.replaceAll(GO, ' '), reading.markets.catalogue)
  // "AAPL换成ETH": the chart that shows the first one is to show the second.
  const [replaced, ...others] = REPLACES.test(text) ? listedInstrumentsIn(answering, text) : []
  const pane = reading.request.layout?.panes.find(({ instrumentId }) => instrumentId === replaced)
  if (pane && others.length === 1) answering.turnTo(pane.chartId)
  const [pair] = PAIR.exec(text) ?? []
  const own = pair ? [pair] : names.length > 0 ? [names[others.length === 1 ? 1 : 0]!] : rest.length > 1 ? [rest] : []
  // "What's BTC at? Put it on the chart."
  const isSpokenOf = SPOKEN_OF.test(text) || namesNothing(text, GO)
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
  await showTimeframe(answering, timeframe)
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
  /\b(?:lower|smaller|shorter|previous|down)\b|小(?!时)|[低降]|短(?!期|线)|缩|上一个周期|下(?:[のげ]|一级)|짧|작은|작게|낮|내려/i

export const setTimeframe: RequestHandler = async (answering, request) => {
  const { text } = request
  const { context } = answering.reading.request
  const named = timeframesIn(text.replace(INSTEAD_OF, ' '))
  // "分别看日线周线月线" would need as many charts.
  if (new Set(named).size > 2) return false
  // "RSI太钝了，周期调小" is about that period.
  const isOfPeriod = indicatorsNamedIn(request.before, answering.reading.request.indicators).length > 0
  const step = isOfPeriod && !hasChartVerb(request.before) ? undefined : neighbourIn(text, context?.interval)
  // "From the daily to the weekly chart", "日线换成周线": the last one is where to go.
  // "Zoom out to 6 months" is about the days in view.
  const span = holdsAny(text, CLOSER, FARTHER) ? undefined : SPANS.find(({ words }) => words.test(text))
  const timeframe = named.at(-1) ?? span?.timeframe ?? step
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

/** Beside what else a chart is to show: "hollow candles on the hourly". It may be so already, which is then no refusal. */
export async function showTimeframe(answering: Answering, timeframe: string | undefined): Promise<void> {
  if (timeframe && timeframe !== answering.reading.request.context?.interval)
    await answering.use('set_chart_view', { op: 'set_timeframe', timeframe })
}

export const showAnalysis: RequestHandler = async (answering, request) => {
  const { text, change } = request
  const { wanted, unwanted } = analysesIn(text)
  const isClosed = wanted.length === 0 || (unwanted.length === 0 && change === 'hide')
  const closed = isClosed ? [...unwanted, ...wanted] : unwanted
  for (const tool of closed) {
    const parts = (PARTS[tool] ?? []).flatMap(({ choice, words }) => (holdsAny(text, words) ? choice : []))
    if (parts.includes(NO_SETTING)) return false
    // "Hide the centers of ChanLun" leaves the rest of it.
    const params = Object.fromEntries(parts.map((part) => [part, false]))
    const change = parts.length > 0 ? { op: 'configure' as const, params } : { op: 'close' as const }
    await answering.use('set_research_tool', { tool, ...change })
  }
  // "Gap marks" sound like an analysis.
  if (isClosed) return closed.length > 0 || changeView(answering, request)
  for (const tool of wanted) await answering.use('set_research_tool', { op: 'open', tool })
  await showTimeframe(answering, takeTimeframe(text).timeframe)
}

interface Row {
  words: RegExp
  /** What makes it visible, and what hides it. */
  change: (isSeen: boolean) => WorkspaceChange
}

/** The average over the volume bars, which is no indicator. */
export const VOLUME_AVERAGE = anyWord(
  '成交量均线|量均线|均量线|平均成交量|volume average|volume moving average|average volume|average of the volume|volume ma|出来高の移動平均|平均出来高|거래량 이동평균|거래량 평균선|평균 거래량',
)
const VIEWS: readonly Row[] = [
  ...rowsOf({
    log: '对数|log|log scale|logarithmic|logarithmic scale|対数|로그',
    percent: '百分比|percent|percentage|パーセント|퍼센트',
    linear: '普通坐标|普通座标|线性坐标|线性座标|linear scale|normal scale|通常の目盛|일반 축',
  }).map(({ choice: scale, words }): Row => {
    return { words, change: (isSeen) => ({ what: 'scale', scale: isSeen ? scale : 'linear' }) }
  }),
  {
    words: anyWord('成交量|volume|volume bars|volume pane|出来高|거래량'),
    change: (shown) => ({ what: 'volume', shown }),
  },
  ...Object.entries({
    volumeMaEnabled: VOLUME_AVERAGE,
    showGrid: anyWord('网格线|网格|格线|那些格子|grid lines|gridlines|grid|グリッド|그리드|격자'),
    showCrosshairInfoPanel:
      /(?:(?:十字[光游]?[标线線]|光标|游标|鼠标|滑鼠)[^，。]{0,6})?(?:信息框|信息面板|数据框|数据面板|资讯框|资讯面板)|\b(?:box with the )?ohlc values\b(?: by the (?:cursor|crosshair))?|\b(?:crosshair )?info (?:box|panel)\b|情報パネル|정보 ?(?:창|패널)/gi,
    showCrosshair: anyWord('十字线|十字線|十字光标|十字游标|crosshair|crosshairs|十字カーソル|십자선'),
    showLabels: anyWord('价格标签|price label|price labels|価格ラベル|가격 라벨'),
    showChartWatermark: anyWord('水印|浮水印|watermark|透かし|ウォーターマーク|워터마크'),
    showGapMarks: anyWord('缺口|price gaps|(?<!weekend )gaps|gap marks|窓|갭'),
    showHighLowMarks:
      /最高(?:价)?[和与跟、]?最低价?|高低点标记|\b(?:the )?high(?:est)?(?: price)?(?: and |[/ ])low(?:est)?\b(?= (?:labels?|marks?|prices?)\b)|高値[・と]?安値|최고가[ ·와]*최저가/gi,
    invertScale:
      /倒过来|颠倒|(?:[轴标][^，。]{0,2})(?:反转|翻[转回])|反转(?=[^，。]{0,4}[轴标])|轴反过来|\bupside down\b|\b(?:un-?)?invert(?:ed)?\b|\bflip the (?:chart|scale|axis)\b|上下反転|위아래로 뒤집|뒤집어/gi,
  } satisfies Partial<Record<(typeof DISPLAY_SWITCHES)[number], RegExp>>).map(([name, words]) => ({
    words,
    change: (isSeen: boolean) => ({ what: 'switches' as const, switches: { [name]: isSeen } }),
  })),
  {
    words: anyWord('龙虎榜|龍虎榜|dragon-tiger marks|dragon tiger marks'),
    change: (showDragonMarks) => ({ what: 'settings', settings: { showDragonMarks } }),
  },
]
/** What none of the rows does: "sync the crosshairs", "价格标签放左边", "网格每20根画一条". */
const BEYOND_VIEWS =
  /同步|[联连連][动動]|\b(?:un)?(?:sync|link)|같이|放[在到]?[左右]|每\s*\d+\s*根|网格.*自[动動]|\b(?:every \d+|taller|shorter)\b|太高|压低/i
/** An inverted scale that is to be as before. */
const UPRIGHT = /翻转?回|正过?[回来]|\bun-?invert|\bright way up\b|元に戻|원래대로/i
const PANELS = rowsOf({
  orderflow:
    '订单流|盘口|五档|买卖盘|逐笔|成交明细|order flow|order book|market depth|depth panel|time and sales|time & sales|オーダーフロー|板(?=[をのは出])|歩み値|오더플로우|호가|체결창',
  dragon: '龙虎榜|龍虎榜|dragon-tiger list|dragon tiger list|용호방',
  auction: '涨幅榜|跌幅榜|排行榜|涨幅排行|涨跌幅排行|成交额排行|top gainers list|rankings|ランキング|순위',
  alerts: '预警|警示|提醒列表|提醒面板|警报|alerts|アラート|알림',
  news: '资讯|新闻|快讯|news|headlines|ニュース|뉴스',
  watchlist: '自选股|自选|watchlist|watch list|ウォッチリスト|관심종목|관심목록',
  review: '复盘|覆盘|review|daily review|振り返り|복기',
  education: '课程|教学|学习中心|lessons|learning center|learning centre|レッスン|学習センター|강의|학습 센터',
  script_editor: '脚本编辑器|脚本工作室|script editor|script studio|スクリプトスタジオ|스크립트 스튜디오',
})

/** "No grid" wants it to go as well. */
const GOES = new Set<ClauseRequest['change']>(['hide', 'remove'])
/** Between two bars, on days without trading. */
const LONGEST_PAUSE_MS = 10 * DAY_MS
const MIN_BARS_IN_VIEW = 4
/** "The last 50 candles" */
const LAST_BARS =
  /(?:最近|最后|近|只[留看])的?\s*(\d{1,3})\s*[根个]|\b(?:last|latest|past|newest) (\d{1,3}) (?:bars|candles|candlesticks)\b|(?:直近|最後)の?(\d{1,3})本|(?:최근|마지막) ?(\d{1,3})개/i

const CLOSER = anyWord('(?<!量[^，。]{0,4})放大|拉近|zoom in|closer|拡大|ズームイン|확대')
const FARTHER = anyWord('缩小|縮小|拉远|zoom out|ズームアウト|축소')
const NEWEST = anyWord(
  '回到最新|最新K线|最新的K|回到现在|最新那根|最右边|latest bar|latest bars|latest candle|newest bar|back to now|最新の足|최신 봉|최근 봉',
)

export const setChartType: RequestHandler = async (answering, request) => {
  const { text } = request
  if (NEW_CHARTS.test(text)) return changeSettings(answering, request)
  // "Turn the MACD's columns into a line" is about no price.
  const isAsked = indicatorsNamedIn(text, answering.reading.request.indicators).length === 0
  const chartType = chartTypeIn(text, { isAsked })
  // "로그 차트로 바꿔 줘"
  if (!chartType) return viewsIn(text).some(isScale) ? changeView(answering, request) : false
  // "Show ETH in hollow candles" beside charts of others.
  const [instrumentId] = listedInstrumentsIn(answering, text)
  if (namesUnlisted(answering, text)) return answering.say(UNCLEAR)
  if (instrumentId && !isOnChart(answering, instrumentId)) await answering.use('switch_chart_symbol', { instrumentId })
  await showTimeframe(answering, takeTimeframe(text).timeframe)
  await answering.use('set_workspace', { change: { what: 'chart_type', chartType } })
  // "A line chart with a percent scale" asks for both.
  for (const { change } of viewsIn(text).filter(isScale)) await answering.use('set_workspace', { change: change(true) })
  const settings = typeSettingsIn(text, chartType)
  if (settings) await answering.use('set_workspace', { change: { what: 'settings', settings } })
}

/** The scale, what is drawn beside the bars, and the days that are in view. */
export const changeView: RequestHandler = async (answering, request) => {
  const { text } = request
  const rows = viewsIn(text)
  const count = Number(LAST_BARS.exec(text)?.slice(1).find(Boolean) ?? 0)
  // "看最近三个月" names nothing else that could be changed.
  const isOfDays = rows.every(isScale) && !namesUnlisted(answering, text)
  const ofDays = isOfDays ? await viewOfDays(answering, text) : undefined
  // "Go to March 2 and zoom in"
  const around = ofDays?.op === 'scroll_to' ? zoomedSpan(answering, text, Date.parse(ofDays.from)) : undefined
  const view = around ?? ofDays ?? (count > 0 ? await lastBars(answering, count) : zoomedSpan(answering, text))
  if (view) {
    request.details.take('days', 'otherDays', 'time')
    await answering.use('set_chart_view', view)
    // "The last 3 months on a log scale" asks for both.
    if (!rows.some(isScale)) return
  }
  if (rows.length === 0 || BEYOND_VIEWS.test(answering.quote)) return false
  // "Hollow candles on a log scale" asks for both. The candles alone may only be what is spoken of.
  const besides = rows.reduce((rest, { words }) => rest.replaceAll(words, ' '), text)
  const chartType = chartTypeIn(besides, { isAsked: false })
  if (chartType && chartType !== 'candle')
    await answering.use('set_workspace', { change: { what: 'chart_type', chartType } })
  if (rows.some(isScale)) await showTimeframe(answering, takeTimeframe(text).timeframe)
  const hides = GOES.has(request.change) || UPRIGHT.test(text)
  const period = holdsAny(text, VOLUME_AVERAGE) ? Number(/\d+/.exec(text)?.[0] ?? 0) : 0
  const changes: WorkspaceChange[] = period
    ? [{ what: 'settings', settings: { volumeMaPeriod: period } }]
    : rows.map(({ change }) => change(!hides))
  // "The grid annoys me" doesn't ask for what is there already.
  const { switches = {} } = answering.reading.request.chartDisplay ?? {}
  const areShown = changes.every((change) => {
    return change.what === 'switches' && Object.keys(change.switches).every((name) => switches[name])
  })
  if (areShown && request.change === undefined && !hides && !hasChartVerb(text)) return false
  for (const change of changes) await answering.use('set_workspace', { change })
}

/** The days beside what else a chart is to show, "weekly for the last two years", unless nobody knows what. */
export async function showNamedDays(answering: Answering, { text, details }: ClauseRequest): Promise<void> {
  const view = await viewOfDays(answering, text)
  if (view?.op !== 'zoom_range' || answering.clarifications.length > 0) return
  details.take('days')
  await answering.use('set_chart_view', view)
}

export const openPanel: RequestHandler = async (answering, { text, change }) => {
  const row = PANELS.find(({ words }) => holdsAny(text, words))
  // "Alerts off" is about the alerts themselves.
  if (!row || (GOES.has(change) && holdsAny(text, ALERTS))) return false
  if (GOES.has(change)) return answering.say(REFUSALS.panelsStay)
  // The page carries out nothing of this kind for a question about no chart.
  const request = answering.asWritten(answering.quote)
  if (!answering.reading.request.context) return answering.say(REFUSALS.noChart, { request })
  await answering.use('set_workspace', { change: { what: 'panel', panel: row.choice } })
}

const isScale = ({ change }: Row) => change(true).what === 'scale'

export const SCALES = VIEWS.filter(isScale).map(({ words }) => words)
export const SWITCHES = VIEWS.filter((row) => !isScale(row)).map(({ words }) => words)

/** What all charts share: each has its own days in view. "From percent to log" asks for the second scale alone. */
export function viewsIn(text: string): Row[] {
  const rows = VIEWS.map((choice) => ({ choice, words: choice.words }))
  const { wanted, unwanted } = choicesIn(text, rows)
  const scale = wanted.findLast(isScale) ?? unwanted.find(isScale)
  return [...wanted, ...unwanted].filter((row) => !isScale(row) || row === scale)
}

/** The days that the request names, on the chart's instrument, or the time of one day, such as "yesterday 14:45". */
export function spanIn(answering: Answering, question: string) {
  const instrument = answering.instrument()
  if (!instrument) return undefined
  const { catalogue, endMs } = answering.reading.markets
  const zone = readersZoneOf(instrument)
  const today = zonedDay(endMs, zone)
  const { from, to } = datesInQuestion(question, today) ?? { from: today, to: today }
  const [start, end = 0] = from === to ? minutesIn(question).map((minute) => instantOnDay(from, minute, zone)) : []
  if (start !== undefined) return spanOf(start, Math.max(end, start + 1))
  const days = datesInQuestion(question, catalogue.day)
  // The end of the last day, since its bars lie within it.
  const timeOf = (day: number) => instrument.schedule.dailyBarTime(day)
  return days && spanOf(timeOf(days.from), timeOf(days.to + 1))
}

/** Those of the chart that the question is about, with some that came before. */
export async function chartBars(answering: Answering, range: { fromMs: number; toMs: number }, lead = 1) {
  const { markets, request, turns } = answering.reading
  const { interval, adjustment } = request.context!
  const instrument = answering.instrument()
  const read = instrument && (await markets.barsBetween(instrument, interval, range, { adjustment, lead, turns }))
  return read ?? { leading: [], bars: [] }
}

/** "Last Friday" is a single bar on a daily chart and would fill the whole view, so the chart scrolls there instead. */
async function viewOfDays(answering: Answering, text: string) {
  const span = spanIn(answering, text) ?? spanIn(answering, text.replace(LENGTH_OF_TIME, 'last $& 最近$& 최근 $&'))
  if (!span) return undefined
  const { bars } = await chartBars(answering, { fromMs: Date.parse(span.from), toMs: Date.parse(span.to) - 1 })
  return bars.length < MIN_BARS_IN_VIEW ? { op: 'scroll_to' as const, from: span.from } : span
}

/** As many as are asked for, up to now. */
export async function lastBars(answering: Answering, count: number) {
  const { endMs } = answering.reading.markets
  const { leading, bars } = await chartBars(answering, { fromMs: endMs - LONGEST_PAUSE_MS, toMs: endMs }, count)
  const first = [...leading, ...bars].at(-count)
  return first && spanOf(first.startMs, endMs)
}

function spanOf(fromMs: number, toMs: number) {
  return { op: 'zoom_range' as const, from: new Date(fromMs).toISOString(), to: new Date(toMs).toISOString() }
}

/** "Zoom out" keeps the right edge, and "back to now" the span. */
function zoomedSpan({ reading }: Answering, text: string, aroundMs?: number) {
  const { visibleFromMs, visibleToMs } = reading.request.context!
  const factor = holdsAny(text, CLOSER) ? 0.5 : holdsAny(text, FARTHER) ? 2 : undefined
  const isToNewest = holdsAny(text, NEWEST)
  if (factor === undefined && !isToNewest) return undefined
  const lengthMs = (visibleToMs - visibleFromMs) * (factor ?? 1)
  const { endMs } = reading.markets
  const toMs = isToNewest ? endMs : aroundMs === undefined ? visibleToMs : Math.min(endMs, aroundMs + lengthMs / 2)
  return spanOf(toMs - lengthMs, toMs)
}
