// "The chart on the right", "the other chart", "both charts": which of the workspace's charts a request is about.
import { findTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import type { AgentLayout } from '#packages/core/agent/workspaceState.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'

const CHART = String.raw`(?:图表|图表|图|窗口|视窗|K[线線]|那[个個张張边只支档]|这[个個張张边])`
const ENGLISH_CHART = String.raw`(?:[- ]hand)?(?: side)?(?: (?:chart|pane|window|one|screen))`
/** "Draw a line at the top" and "Pin BTC at the top" are about no chart there. */
const OF_CHARTS = String.raw`(?<!\b(?:draw|lines?|mark|pin|keep|alert|notify|ping|tell|remind|warn)\b.*)`

type Pane = AgentLayout['panes'][number]
type Place = { row: number; column: number; index: number }

const [UPPER, LOWER] = [
  ['上', 'top', 'upper', '위'],
  ['下', 'bottom', 'lower', '아래'],
].map(([asian, english, other, korean]) => {
  const chinese = String.raw`${asian}[面边方](?:的?${CHART}|(?=[放換换开開\d]|[日周週月季][线線kK]))`
  const inEnglish = String.raw`\b(?:${english}|${other})${ENGLISH_CHART}|\b(?:on|at) (?:the )?${english}\b(?! of)${OF_CHARTS}`
  return RegExp(`${chinese}|${inEnglish}|${asian}のチャート|${korean}(?:쪽)? ?차트`, 'i')
}) as [RegExp, RegExp]
const [LEFT, RIGHT] = [
  ['左', 'left', '왼쪽'],
  ['右', 'right', '오른쪽'],
].map(([asian, english, korean]) => {
  // "左苹果右比特币", "AAPL left, bitcoin right"
  const isShort = asian === '左' ? '左(?=[^边侧側，。]{2,12}右[^边])' : '(?<=左[^边侧側，。]{2,12})右(?=[^边])'
  const isBehind = String.raw`(?<=(?:^|, ?)(?!(?:what\w*|nothing|time|all|scroll|go|move|shift|pan|turn)\b)[\w.]+ )${english}(?=\W*$|,)`
  const chinese = `${isShort}|${isBehind}|${asian}[边侧側]?(?:的)?${CHART}|(?<!最)${asian}[边侧側](?!的?(?:工具|面板|价格|坐[标標]|[栏欄轴軸菜]))[的那]?`
  const inEnglish = String.raw`\b${english}${ENGLISH_CHART}|\b(?:on|at) the ${english}\b(?! (?:axis|scale|edge))|^\W*(?:the )?${english}(?=:| (?:to|daily|weekly|monthly|hourly|\d)\b| \d)`
  const others = `${asian}(?:侧|側)?[のにをは](?:チャート)?|${korean}(?: ?차트)?(?:에(?!서))?`
  return RegExp(`${chinese}|${inEnglish}|${others}`, 'i')
}) as [RegExp, RegExp]

/** What follows tells which of the charts are meant, by their places in the grid. */
export const PLACES: [RegExp, (place: Place, layout: AgentLayout) => boolean][] = [
  [LEFT, ({ column }, { cols }) => cols > 1 && column === 0],
  [RIGHT, ({ column }, { cols }) => cols > 1 && column === cols - 1],
  [UPPER, ({ row }, { rows }) => rows > 1 && row === 0],
  [LOWER, ({ row }, { rows }) => rows > 1 && row === rows - 1],
  ...[
    '一|first|1st|1つ目の|첫 ?번째',
    '二|second|2nd|2つ目の|두 ?번째',
    '三|third|3rd|3つ目の|세 ?번째',
    '四|fourth|4th|4つ目の|네 ?번째',
  ].map((words, number): [RegExp, (place: Place) => boolean] => {
    const [chinese = '', first = '', short = '', japanese = '', korean = ''] = words.split('|')
    const pattern = String.raw`第[${chinese}${number + 1}][个個张張]?${CHART}|\b(?:${first}|${short})${ENGLISH_CHART}|\bchart ${number + 1}\b|图表?${number + 1}(?!\d)|${japanese}チャート|${korean} ?차트`
    return [RegExp(pattern, 'i'), ({ index }) => index === number]
  }),
]
const OTHER = RegExp(
  String.raw`另外?一?[个個张張边]?(?:的)?${CHART}|其他的?${CHART}|\bother (?:chart|pane|window)s?\b|(?:もう一つ|别|別|他)のチャート|다른 ?차트`,
  'i',
)
const ALL = RegExp(
  String.raw`(?:[两二三四六九2-9][个個张張]|所有的?|全部的?|每[个個张張])${CHART}(?:表)?(?=.{0,4}(?:都|全|一起|各)|[^，。]{0,2}[加切换換改])|\b(?:both|all|every|(?:all |the |my )+(?:two|three|four|six|nine|[23469]))(?: of)?(?: the| my)? (?:charts?|panes?|windows?)\b|(?:両方|すべて|全部)のチャート|[二三四2-9]つの(?:全部の)?チャート(?=に|の|とも)|(?:모든|두) ?차트`,
  'i',
)
/** "Remove KDJ from the hourly chart" names it by what it shows, and not what it is to show. */
export const SHOWN_CHART = /\b(?:on|from|in|of) the [\w -]+ chart\b|[在从]?[^，。]{1,6}(?:图|图)(?:上|里|中)/i

/** "AAPL on the left and ETH on the right" speaks of two charts, even if there is only one yet. */
export function nameOtherCharts(one: string, other: string): boolean {
  const placesIn = (text: string) => PLACES.flatMap(([words], place) => (words.test(text) ? place : []))
  const [places, others] = [placesIn(one), placesIn(other)]
  return places.length > 0 && others.length > 0 && places.join() !== others.join()
}

/** Of two charts, one above the other. */
export function namesUpperOrLower(text: string): boolean {
  return UPPER.test(text) || LOWER.test(text)
}

interface NamedCharts {
  /** Empty when nobody can tell which one is meant. */
  chartIds: string[]
  /** The request without the words for its charts. */
  rest: string
}

/** Undefined for a request that names none: it is about the question's own. */
export function chartsInRequest(text: string, { context, layout }: TurnRequest): NamedCharts | undefined {
  if (!context) return undefined
  // A single chart travels without its layout.
  const grid = layout ?? { rows: 1, cols: 1, activeChartId: context.chartId, panes: [context] }
  const { panes, cols } = grid
  const named = (meant: readonly Pane[], ...words: readonly RegExp[]) => ({
    chartIds: meant.map(({ chartId }) => chartId),
    rest: words.reduce((rest, one) => rest.replace(one, ' '), text),
  })
  if (ALL.test(text)) return named(panes, ALL)
  const only: typeof named = (meant, ...words) => named(meant.length === 1 ? meant : [], ...words)
  const others = panes.filter(({ chartId }) => chartId !== context.chartId)
  if (OTHER.test(text)) return only(others, OTHER)
  const found = PLACES.filter(([words]) => words.test(text))
  const isThere = (_: Pane, index: number) => {
    const place = { index, row: Math.floor(index / cols), column: index % cols }
    return found.every(([, holds]) => holds(place, grid))
  }
  if (found.length > 0) return only(panes.filter(isThere), ...found.map(([words]) => words))
  const shown = SHOWN_CHART.exec(text)?.[0] ?? ''
  const { timeframe } = findTimeframe(shown) ?? {}
  const showing = panes.filter(({ interval }) => interval === timeframe)
  return showing.length === 1 ? only(showing, SHOWN_CHART) : undefined
}
