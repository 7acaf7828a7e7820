// "The chart on the right", "the other chart", "both charts": which of the workspace's charts a request is about.
import { takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import type { AgentLayout } from '#packages/core/agent/workspaceState.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { anyPattern } from './requestIn.ts'
import { LIST } from './verbs.ts'

const CHART = String.raw`(?:图表?|窗口|视窗|K线|那[个张边只支档]|这[个张边])`
/** "左下换成以太坊" names a chart by its corner alone, and "左上角的图例" none. */
const AT_CORNER = String.raw`(?:的?${CHART}|(?=的?(?:[放换开切改看]|打开|显示[日周月季\d]|\d+\s*[分小时hm]|[日周月季][线kK])|\s*$))`
const ENGLISH_CHART = String.raw`(?:[- ]hand)?(?: side)?(?: (?:chart|pane|window|one|screen))`
/** "Draw a line at the top" and "Pin BTC at the top" are about no chart there. */
const OF_CHARTS = String.raw`(?<!\b(?:draw|lines?|mark|pin|keep|alert|notify|ping|tell|remind|warn)\b.*)`

type Pane = AgentLayout['panes'][number]
type Place = { row: number; column: number; index: number }

const [UPPER, LOWER] = [
  ['上', 'top', 'upper', '위'],
  ['下', 'bottom', 'lower', '아래'],
].map(([asian, english, other, korean]) => {
  const chinese = String.raw`${asian}[面边方](?:的?${CHART}|(?=的?(?:[放换开切]|\d+\s*[分小时hm])|[日周月季][线kK]))|${asian}角的?${CHART}|(?<=[左右])${asian}角?${AT_CORNER}`
  const inEnglish = String.raw`\b(?:${english}|${other})(?:${ENGLISH_CHART}|(?=[- ](?:left|right)\b))|\b(?:on|at) (?:the )?${english}\b(?! of)${OF_CHARTS}`
  return RegExp(
    `${chinese}|${inEnglish}|${asian}のチャート|(?<=[左右])${asian}(?=[をにはと])|${korean}(?:쪽)? ?차트`,
    'i',
  )
}) as [RegExp, RegExp]
const [LEFT, RIGHT] = [
  ['左', 'left', '왼쪽'],
  ['右', 'right', '오른쪽'],
].map(([asian, english, korean]) => {
  // "左苹果右比特币", "AAPL left, bitcoin right"
  const isShort = asian === '左' ? '左(?=[^边侧側，。]{2,12}右[^边])' : '(?<=左[^边侧側，。]{2,12})右(?=[^边])'
  const isBehind = String.raw`(?<=(?:^|, ?)(?!(?:what\w*|nothing|time|all|scroll|go|move|shift|pan|turn)\b)[\w.]+ )${english}(?=\W*$|,)`
  const chinese = `${isShort}|${isBehind}|${asian}[边侧側]?(?:的)?${CHART}|${asian}[上下]角?${AT_CORNER}|(?<![到在去回移往看]最)${asian}[边侧側](?!的?(?:工具|面板|价格|刻度|坐标|[栏轴菜]))[的那]?`
  const inEnglish = String.raw`\b(?:top|upper|bottom|lower)[- ]${english}(?:${ENGLISH_CHART})?\b|\b${english}(?:most)?${ENGLISH_CHART}|\b(?:on|at) the ${english}\b(?! (?:axis|scale|edge))|(?<!\b(?:to|from) )\bthe ${english}(?=\W*$| and\b)|^\W*(?:the )?${english}(?=:| (?:to|daily|weekly|monthly|hourly|\d)\b| \d)`
  const others = `${asian}(?:侧|側)?[のにをはと](?:チャート)?|${asian}[上下](?:のチャート|(?=[をにはと]))|^\\s*${asian}\\s*$|${korean}(?: ?차트)?(?:에(?!서))?`
  return RegExp(`${chinese}|${inEnglish}|${others}`, 'i')
}) as [RegExp, RegExp]

const MIDDLE = anyPattern(
  String.raw`(?:正?中间|中央)[那这]?的?${CHART}|(?:正中间|中间)(?=[放换开切\d]|的?(?:不|别))|(?<=(?:^|, ?)[\w.]+ )middle(?=\W*$|,)|\b(?:middle|cent(?:er|re))(?: (?:chart|pane|window|screen)|(?<!\b(?:delete|remove|hide)\b.*) one)|\b(?:in|on|at) the (?:middle|cent(?:er|re))\b(?! of)${OF_CHARTS}|(?:真ん中|中央)(?:のチャート|[にはをと])|가운데(?! ?(?:선|밴드|줄))(?: ?차트)?(?:에(?!서))?`,
)
const NUMBERS =
  '一|first|첫 二|second|두 三|third|세 四|fourth|네 五|fifth|다섯 六|sixth|여섯 七|seventh|일곱 八|eighth|여덟 九|ninth|아홉'
    .split(' ')
    .map((words) => words.split('|'))

/** What follows tells which of the charts are meant, by their places in the grid. */
export const PLACES: [RegExp, (place: Place, layout: AgentLayout) => boolean][] = [
  [LEFT, ({ column }, { cols }) => cols > 1 && column === 0],
  [RIGHT, ({ column }, { cols }) => cols > 1 && column === cols - 1],
  [UPPER, ({ row }, { rows }) => rows > 1 && row === 0],
  [LOWER, ({ row }, { rows }) => rows > 1 && row === rows - 1],
  [MIDDLE, ({ index }, { rows, cols }) => index === (rows * cols - 1) / 2],
  [
    anyPattern(String.raw`最后(?:一?[个张]|那)${CHART}|\blast (?:chart|pane|window)\b|最後のチャート|마지막 ?차트`),
    ({ index }, { rows, cols }) => index === rows * cols - 1,
  ],
  ...NUMBERS.map(([chinese, english, korean], place): [RegExp, (place: Place) => boolean] => {
    const number = place + 1
    const pattern = String.raw`第[${chinese}${number}][个张]?${CHART}|\b(?:${english}|${number}(?:st|nd|rd|th))${ENGLISH_CHART}|\bchart ${number}\b|图表?${number}(?!\d)|${number}(?:つ|番)目のチャート|${korean} ?번째 ?차트`
    return [RegExp(pattern, 'i'), ({ index }) => index === place]
  }),
]
const OTHERS = anyPattern(
  String.raw`(?:其[他它余]|剩下|另外[两几])[个张]?的?${CHART}|\bother (?:\w+ )?(?:charts|panes|windows)\b|\brest of the charts\b|(?:他|ほか|残り)のチャート|(?:다른|나머지) ?차트(?:들|는? ?(?:모두|전부|다 ))`,
)
const OTHER = anyPattern(
  String.raw`另外?一?[个张边]?(?:的)?${CHART}|\bother (?:chart|pane|window)\b|(?:もう一つ|別)のチャート|(?:다른|나머지) ?차트`,
)
const ALL = anyPattern(
  String.raw`(?:(?<!第)[两二三四六九2-9][个张]|所有的?|全部的?|每[个张])${CHART}(?:表)?(?=.{0,4}(?:都|全|一起|各)|[^，。]{0,2}[加切换改])|\b(?:both|all|every|(?:all |the |my )+(?:two|three|four|six|nine|[23469]))(?: of)?(?: the| my)? (?:charts?|panes?|windows?)\b|(?:両方|すべて|全部)のチャート|[二三四2-9]つの(?:全部の)?チャート(?=に|の|とも)|(?:모든|두) ?차트`,
)
/** "Remove KDJ from the hourly chart" names it by what it shows, and not what it is to show. */
export const SHOWN_CHART = /\b(?:on|from|in|of) the [\w -]+ chart\b|[在从]?[^，。]{1,6}图[上里中]/i

export function placesIn(text: string): number[] {
  return PLACES.flatMap(([words], place) => (words.test(text) ? place : []))
}

/** "AAPL on the left and ETH on the right" speaks of two charts, even if there is only one yet. */
export function nameOtherCharts(one: string, other: string): boolean {
  const [places, others] = [placesIn(one), placesIn(other)]
  return places.length > 0 && others.length > 0 && places.join() !== others.join()
}

/** Beside charts that were spoken of: "Left on daily, the others on weekly". */
export const THE_OTHERS =
  /^[\s，]*(?:[把将])?(?:其[他它余]|剩下|另一[个张边])的?|\bthe (?:others|rest|other one)\b(?= (?:on|to|in)\b)|^\s*(?:他|ほか|残り|もう(?:一つ|片方))は|^\s*(?:나머지|다른 (?:하나|쪽))[는은]?/i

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
  if (OTHERS.test(text)) return named(others, OTHERS)
  if (OTHER.test(text)) return only(others, OTHER)
  const places = PLACES.filter(([words]) => words.test(text))
  const words = places.map(([one]) => one)
  const found = places.map(([, holds]) =>
    panes.filter((_, index) => holds({ index, row: Math.floor(index / cols), column: index % cols }, grid)),
  )
  // "The left and the middle chart"
  const areListed = LIST.test(text) && found.length > 1 && found.every((one) => one.length === 1)
  if (areListed) return named(found.flat(), ...words)
  const meant = panes.filter((pane) => found.every((one) => one.includes(pane)))
  if (found.length > 0) return only(meant, ...words)
  const { timeframe } = takeTimeframe(SHOWN_CHART.exec(text)?.[0] ?? '')
  const showing = panes.filter(({ interval }) => interval === timeframe)
  return showing.length === 1 ? only(showing, SHOWN_CHART) : undefined
}
