// "The right chart", "both", "the BTC chart": which of the workspace's charts an action is about.
import { gridOf, requestWithGrid } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import { chartCountOf, CHART_GRIDS } from '#packages/core/agent/actions/ChartOp.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { AgentLayout } from '#packages/core/agent/workspaceState.ts'
import type { ChartMeant, RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'

type Pane = AgentLayout['panes'][number]
interface Place {
  row: number
  column: number
  index: number
}
type Grid = Pick<AgentLayout, 'rows' | 'cols'>

const isLeft = ({ column }: Place, { cols }: Grid) => cols > 1 && column === 0
const isRight = ({ column }: Place, { cols }: Grid) => cols > 1 && column === cols - 1
const isTop = ({ row }: Place, { rows }: Grid) => rows > 1 && row === 0
const isBottom = ({ row }: Place, { rows }: Grid) => rows > 1 && row === rows - 1

const PLACES: Record<Exclude<ChartMeant, object | 'this' | 'other' | 'all'>, (place: Place, grid: Grid) => boolean> = {
  left: isLeft,
  right: isRight,
  top: isTop,
  bottom: isBottom,
  topLeft: (place, grid) => isTop(place, grid) && isLeft(place, grid),
  topRight: (place, grid) => isTop(place, grid) && isRight(place, grid),
  bottomLeft: (place, grid) => isBottom(place, grid) && isLeft(place, grid),
  bottomRight: (place, grid) => isBottom(place, grid) && isRight(place, grid),
  middle: ({ index }, { rows, cols }) => index === (rows * cols - 1) / 2,
  last: ({ index }, { rows, cols }) => index === rows * cols - 1,
}

/** A single chart travels without its layout. */
export function panesOf({ context, layout }: TurnRequest): readonly Pane[] {
  return layout?.panes ?? (context ? [context] : [])
}

/** The ids of the charts. Undefined when one of them isn't there, or nobody can tell which it is. */
export function chartsMeant(
  charts: readonly ChartMeant[],
  request: TurnRequest,
  spokenOf: readonly string[],
): string[] | undefined {
  const found = charts.map((chart) => chartsAt(chart, request, spokenOf))
  return found.every((ids) => ids.length > 0) ? [...new Set(found.flat())] : undefined
}

function chartsAt(chart: ChartMeant, request: TurnRequest, spokenOf: readonly string[]): string[] {
  const panes = panesOf(request)
  const { rows = 1, cols = 1 } = request.layout ?? {}
  const idsOf = (meant: readonly Pane[]) => meant.map(({ chartId }) => chartId)
  const onlyOne = (meant: readonly Pane[]) => (meant.length === 1 ? idsOf(meant) : [])
  if (typeof chart === 'object') {
    if ('chartId' in chart) return idsOf(panes.filter(({ chartId }) => chartId === chart.chartId))
    if ('number' in chart) return idsOf(panes.slice(chart.number - 1, chart.number))
    return idsOf(panes.filter(({ instrumentId, interval }) => [instrumentId, interval].includes(chart.showing)))
  }
  const own = request.context?.chartId ?? ''
  if (chart === 'all') return idsOf(panes)
  if (chart === 'this') return [own]
  if (chart === 'other') {
    const others = spokenOf.length > 0 ? spokenOf : [own]
    return idsOf(panes.filter(({ chartId }) => !others.includes(chartId)))
  }
  return onlyOne(
    panes.filter((_, index) =>
      PLACES[chart]({ index, row: Math.floor(index / cols), column: index % cols }, { rows, cols }),
    ),
  )
}

/**
 * "AAPL on the left, BTC on the right" beside a single chart needs a second one: the smallest grid that has each of the
 * places. Undefined when the present one does, or when the actions make a grid of their own.
 */
export function gridFor(
  actions: readonly RequestedAction[],
  request: TurnRequest,
): (typeof CHART_GRIDS)[number] | undefined {
  if (actions.some(({ kind }) => kind === 'grid' || kind === 'addChart')) return undefined
  const places = actions.flatMap(({ kind, charts = [] }) => (/^(?:show|timeframe)$/.test(kind) ? charts : []))
  const hasAll = (workspace: TurnRequest) => places.every((place) => chartsAt(place, workspace, []).length > 0)
  const count = new Set(places.map((place) => JSON.stringify(place))).size
  // Nobody can tell which of two charts side by side is "the top one".
  if (count < 2 || count <= panesOf(request).length || hasAll(request)) return undefined
  const larger = CHART_GRIDS.filter((grid) => chartCountOf(grid) > chartCountOf(gridOf(request)))
  return larger.find((grid) => hasAll(requestWithGrid(request, grid)))
}
