// Requests for more or fewer charts, and for what each of them is to show.
import { gridOf, MAIN_CHART_ID, requestWithGrid } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { takeTimeframe, timeframesIn } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { numberOf } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import { chartCountOf, CHART_GRIDS } from '#packages/core/agent/actions/ChartOp.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { showTimeframe } from './displayRequests.ts'
import { chartsInRequest, PLACES } from './chartsInRequest.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { listedInstrumentsIn } from './instrumentsInRequest.ts'
import { partsBeside } from './looks.ts'
import { takesAway } from './verbs.ts'

type Grid = (typeof CHART_GRIDS)[number]
/** How many charts there are to be: "three panes", "四宫格", "チャートを2つ", "차트 네 개". */
const COUNTS = Object.entries({
  // "Four charts in one window" says nothing of their number.
  '1x1': '[1单]|一(?!屏|个?画面|个?[窗视]口?窗?[里中内])|(?:one|single)(?! window)|한|하나',
  '1x2': '[2两二双]|two|둘|두',
  '1x3': '[3三]|three|셋|세',
  '2x2': '[4四]|four|넷|네',
  '2x3': '[6六]|six|여섯',
  '3x3': '[9九]|nine|아홉',
}).map(([grid, count]) => {
  const words = [
    String.raw`(?<![\d.第*×x])(?:${count})(?:[个张]?(?:图|屏|分屏|宫格|格|窗口|视窗|分割|画面)(?!线)|[ -](?:charts?|panes?|per screen)\b|枚|つの?(?:チャート|(?=並べ))| ?(?:분할|화면|개로))`,
    String.raw`(?:分成?|分为|左右|上下|\b(?:in|into|grid of) |チャートを?|차트 |화면 )(?:${count})(?!\d| ?(?:[hmdw]\b|hours?|min|days?|weeks?)|[分小]|시간|분)`,
  ]
  return [grid, RegExp(words.join('|'), 'gi')] as const
})
const GRIDS = [
  ...Object.entries({
    '2x1':
      /上下(?:分屏|并排|[两2][张个屏]图?|に2つ|に並べ|に分割)|\bone on top,? (?:and )?one below\b|\b(?:below each|one above the) other\b|\bstack(?:ed)?(?: them| the charts)? vertically\b|위아래로/gi,
    '1x1': /取消分[屏割]|合并成一个|只留一张|\bunsplit\b|分割(?:やめ|を解除)|チャート一つだけ|분할 해제|하나로 합/gi,
    '2x2': /田字格|\bquad\b/gi,
  }),
  ...COUNTS,
  // "Three side by side" are more than two.
  [
    '1x2',
    /分屏|并排|分割画面|画面を?分け|並べて|나란히|\b(?:side by side|in half|split (?:the )?screen)\b|左右に|화면 분할|좌우로/gi,
  ] as const,
]

/** "2行3列", "2*3", "2 by 2". In Taiwan, a 列 is a row. */
const SIZE = /([一二两三1-3])\s*(?:[*×x]|by|行|列(?=.栏))\s*([一二两三1-3])/i
/** Nothing here enlarges a chart, links charts, lets them change places or moves them to a window. */
const BEYOND =
  /\bswap\b|[互对][换调]|交[换換]|入れ替え|자리.*바꿔|放大|放到最大|最大化|全屏|全萤幕|铺满|[联连連][动動]|联动|同步|一起[变切]|跟着|绑|弹|独立|单独|各[占放]|存[成一]|[保储]存|\b(?:maximi[sz]e|full ?screen|blow up|link|unlink|sync\w*|detach|pop|own window|save)\b|全画面|连动|連動|同期|최대화|전체 ?화면|연동|동기화/i

/** "再加一个图表": one more than there are. */
const ONE_MORE =
  /(?:再|多|新增?|添加|增加)[来加开弄]?一?[个张](?!股)|^[\s，]*[加开]一?[个张]图|\b(?:another|one more|an extra|an additional|a new|add an?) (?:chart|pane|window)\b|もう(?:一つ|1つ|ひとつ)|하나 더|차트 추가/i

/** "Open BTC next to this one" leaves this one as it is. */
const BESIDE =
  /\b(?:next to|beside|alongside|below|under(?:neath)?|above) (?:this|the current|my)(?: (?:one|chart|pane|window))?\W*$|旁边|(?:隣|横)に|옆에/i
const NTH_CHART = /\ba (?:second|third|fourth) (?:chart|pane|window)\b/i
const BELOW_THIS = /\b(?:below|under(?:neath)?|above)\b/i

/** Also "four charts with BTC, ETH and AAPL" and "a second chart with AAPL on 15m". */
export const setLayout: RequestHandler = async (answering, request) => {
  const { text } = request
  const { reading } = answering
  if (BEYOND.test(text)) return false
  const left = chartsLeftIn(request, reading.request)
  if (left) {
    await showContents(answering, request, left.contents)
    return answering.use('set_workspace', { change: { what: 'grid', grid: left.grid } })
  }
  const instrumentIds = [...new Set(listedInstrumentsIn(answering, text))]
  const timeframes = timeframesIn(withoutGrid(text))
  // "Daily and weekly side by side": the instrument in each of them. Charts of others keep what they show.
  const isSpread = timeframes.length > 1 && instrumentIds.length < 2
  const { context, layout } = reading.request
  const isOther = isSpread && instrumentIds.length + contentsByPlace(answering, text).length === 0
  if (isOther && layout?.panes.some(({ instrumentId }) => instrumentId !== context?.instrumentId)) return false
  const grid = gridIn(text, reading.request, isSpread ? timeframes.length : instrumentIds.length)
  if (grid && grid !== gridOf(reading.request)) await answering.use('set_workspace', { change: { what: 'grid', grid } })
  if (instrumentIds.length + timeframes.length === 0) return grid !== undefined
  const named = chartsInRequest(text, reading.request)?.chartIds ?? []
  const placed = contentsByPlace(answering, text)
  // Each of the places may be one of the charts by now.
  const arePlaced = placed.length > 0 && placed.every(({ chartId }) => chartId)
  if (!grid && named.length === 0 && !isSpread && !BESIDE.test(text) && !arePlaced) return false
  const contents = arePlaced ? placed : contentsOf(answering, { text, named, instrumentIds, timeframes })
  await showContents(answering, request, contents)
}

/** Without the words for how many charts there are to be. */
export function withoutGrid(text: string): string {
  return GRIDS.reduce((rest, [, words]) => rest.replaceAll(words, ' '), text)
}

interface Content {
  /** Without it, the chart that the user looks at is meant. */
  chartId: string | undefined
  instrumentId?: string | undefined
  timeframe?: string | undefined
}

async function showContents(answering: Answering, request: ClauseRequest, contents: readonly Content[]): Promise<void> {
  const { context, layout } = answering.reading.request
  // Others may follow the main chart's timeframe. One that is to keep the present timeframe has its turn afterwards.
  const { interval } = layout?.panes.find((pane) => pane.chartId === MAIN_CHART_ID) ?? context ?? {}
  const placeOf = ({ chartId = context?.chartId, timeframe }: Content) => {
    return chartId === MAIN_CHART_ID ? 1 : timeframe === interval ? 2 : 0
  }
  for (const { chartId, instrumentId, timeframe } of contents.toSorted((a, b) => placeOf(a) - placeOf(b))) {
    answering.turnTo(chartId)
    if (instrumentId && instrumentId !== answering.reading.request.context?.instrumentId) {
      await answering.use('switch_chart_symbol', { instrumentId })
    } else await fillNewChart(answering, request)
    await showTimeframe(answering, timeframe)
  }
  answering.turnTo()
}

/** "左はAAPL右はビットコイン": what each place is to show. Empty unless a text says it of several. */
export function contentsByPlace(answering: Answering, text: string): Content[] {
  const places = PLACES.map(([words]) => words.exec(text)).filter((found) => found !== null)
  const parts = partsBeside(text, places, (before) => listedInstrumentsIn(answering, before).length > 0)
  const contents = parts.map((part) => {
    const [chartId] = chartsInRequest(part, answering.reading.request)?.chartIds ?? []
    const [instrumentId] = listedInstrumentsIn(answering, part)
    return { chartId, instrumentId, timeframe: takeTimeframe(part).timeframe }
  })
  const areAll = contents.every(({ instrumentId, timeframe }) => instrumentId ?? timeframe)
  return areAll && contents.length > 1 ? contents : []
}

/** What the charts are to show. */
function contentsOf(
  answering: Answering,
  asked: { text: string; named: readonly string[]; instrumentIds: readonly string[]; timeframes: readonly string[] },
): Content[] {
  const { text, named, instrumentIds, timeframes } = asked
  const { context, layout } = answering.reading.request
  const panes = layout?.panes ?? []
  const [instrumentId] = instrumentIds
  const timeframe = timeframes.length === 1 ? timeframes[0] : undefined
  if (named.length > 0 && instrumentIds.length <= 1)
    return named.map((chartId) => ({ chartId, instrumentId, timeframe }))
  if (timeframes.length > 1 && instrumentIds.length < 2)
    return panes.map(({ chartId }, index) => ({ chartId, instrumentId, timeframe: timeframes[index] }))
  // New charts come first, and the user's own last.
  const rankOf = (pane: (typeof panes)[number]) => {
    return pane.instrumentId === '' ? 0 : pane.chartId === context?.chartId ? 2 : 1
  }
  const ranked = panes.toSorted((a, b) => rankOf(a) - rankOf(b))
  const isForAdded = [ONE_MORE, NTH_CHART, BESIDE].some((words) => words.test(text))
  if (!instrumentId) return [{ chartId: isForAdded ? ranked[0]?.chartId : undefined, timeframe }]
  // Those that no chart shows yet get one each, in their order.
  const missing = instrumentIds.filter((id) => !panes.some((pane) => pane.instrumentId === id))
  const others = ranked.filter((pane) => !instrumentIds.includes(pane.instrumentId))
  const free = new Set(others.slice(0, missing.length))
  // "BTC 1h, ETH 4h": the timeframe that stands beside an instrument.
  const parts = text.split(/[,，、:：]|\band\b|和/i)
  return panes.flatMap((pane) => {
    if (!free.has(pane) && others.includes(pane)) return []
    const shown = free.has(pane) ? missing.shift() : pane.instrumentId
    const own = parts.find((part) => listedInstrumentsIn(answering, part).join() === shown) ?? ''
    return { chartId: pane.chartId, instrumentId: shown, timeframe: timeframe ?? takeTimeframe(own).timeframe }
  })
}

/**
 * Only the page knows what a chart will show that this answer adds. "Two charts, the right one weekly" names no instrument
 * for it, and means the one that the user looks at.
 */
export async function fillNewChart(answering: Answering, { text }: ClauseRequest): Promise<void> {
  const { chartId, instrumentId } = answering.reading.request.context ?? {}
  if (instrumentId !== '' || listedInstrumentsIn(answering, text).length > 0) return
  answering.turnTo()
  const own = answering.instrument()!
  answering.turnTo(chartId)
  await answering.use('switch_chart_symbol', { instrumentId: own.instrumentId })
}

/** Large enough for the instruments that are named: "BTC, ETH and AAPL side by side". */
function gridIn(text: string, request: TurnRequest, instrumentCount: number): Grid | undefined {
  const named = namedGridIn(text, request)
  const isLarge = (grid: Grid) => chartCountOf(grid) >= instrumentCount
  return isLarge(named ?? gridOf(request)) ? named : CHART_GRIDS.find(isLarge)
}

function namedGridIn(text: string, request: TurnRequest): Grid | undefined {
  const larger = CHART_GRIDS.filter((grid) => chartCountOf(grid) > chartCountOf(gridOf(request)))
  if (ONE_MORE.test(text)) return larger[0]
  if (BESIDE.test(text)) return request.layout ? undefined : BELOW_THIS.test(text) ? '2x1' : '1x2'
  const size = SIZE.exec(text)?.slice(1).map(numberOf).join('x')
  const sized = CHART_GRIDS.find((grid) => grid === size)
  const named = sized ?? (GRIDS.find(([, words]) => holdsAny(text, words))?.[0] as Grid | undefined)
  if (named || chartsInRequest(text, request)?.chartIds.length !== 0) return named
  // "Add a third chart" beside two.
  return larger.find((grid) => chartsInRequest(text, requestWithGrid(request, grid))?.chartIds.length === 1)
}

/** The smallest one that has each of the places which the clauses name. Undefined when the present one does. */
export function gridFor(clauses: readonly { text: string }[], request: TurnRequest): Grid | undefined {
  const hasAll = (workspace: TurnRequest) => {
    return clauses.every(({ text }) => (chartsInRequest(text, workspace)?.chartIds.length ?? 1) > 0)
  }
  return hasAll(request) ? undefined : CHART_GRIDS.find((grid) => hasAll(requestWithGrid(request, grid)))
}

/** "Close the left chart": the page drops the last one, so the others move up. */
function chartsLeftIn({ text, change }: ClauseRequest, request: TurnRequest) {
  const { rows = 1, panes = [] } = request.layout ?? {}
  const { chartIds: [named, ...others] = [] } = chartsInRequest(text, request) ?? {}
  // "Close just the left chart" names the one that goes.
  const isAlone = ONLY.test(text) && !takesAway(text)
  const isClosed = isAlone || change === 'remove' || change === 'hide'
  if (named === undefined || others.length > 0 || !isClosed) return undefined
  const left = panes.filter(({ chartId }) => (chartId === named) === isAlone)
  const grid = CHART_GRIDS.find((one) => one === `1x${left.length}`)
  const contents = left.map(({ instrumentId, interval }, index) => {
    return { chartId: panes[index]!.chartId, instrumentId, timeframe: interval }
  })
  return grid && (rows === 1 || left.length === 1) ? { grid, contents } : undefined
}
const ONLY = /只[留保看要剩]|\b(?:only|just)\b|だけ|만(?= )/i
