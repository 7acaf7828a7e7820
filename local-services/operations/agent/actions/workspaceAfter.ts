/*
 * Works out, without touching the real page, how a question's picture of the workspace would look
 * once proposed changes were made. Each function takes a request and returns a changed copy, or
 * the same request where nothing applies, so changes can be chained by passing each result on.
 * Symbol switches and timeframe or range changes meet in `withChart`, which keeps the context, the
 * panes and the drawings in step. The parts a request may lack, such as layout, drawings or
 * indicators, are not invented when a change concerns them, except that a grid change builds a
 * layout and a replay can start from none.
 */
import type { ActionPayload, AgentAction, UserDrawingEdit } from '#packages/core/agent/actions/AgentAction.ts'
import type { CHART_GRIDS, ChartOp, DisplayOp, IndicatorOp } from '#packages/core/agent/actions/ChartOp.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { AgentChartDisplay, AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

type Change = ActionPayload & Pick<AgentAction, 'chartTarget'>
type ShownIndicator = AgentIndicators['active'][number]

/** Charts without a timeframe of their own follow this one. */
export const MAIN_CHART_ID = 'chart-0'

/**
 * Returns what a question would tell of the workspace if a proposed change were made. Several requests may stand in one
 * question, and each is about the charts as those before it leave them.
 */
export function workspaceAfter(request: TurnRequest, change: Change): TurnRequest {
  const { chartOps = [], symbolSwitch, userDrawingEdit, chartTarget } = change
  // A symbol switch is taken first, then a drawing edit. Chart operations count only when neither
  // is there.
  if (symbolSwitch) return withChart(request, symbolSwitch.chartId, { instrumentId: symbolSwitch.toInstrumentId })
  if (userDrawingEdit) return afterEdit(request, userDrawingEdit)
  // Operations without a target of their own are about the chart that the question was asked on.
  const chartId = chartTarget?.chartId ?? request.context?.chartId ?? ''
  return chartOps.reduce((after, op) => afterOp(after, op, chartId), request)
}

/** The question as if it had been asked beside another of its charts. The drawings that came with it are of its own chart. */
export function requestBeside(request: TurnRequest, chartId: string | undefined): TurnRequest {
  const { context, layout, userDrawings } = request
  // The request comes back unchanged for its own chart and for an id that no pane has.
  const pane = chartId === context?.chartId ? undefined : layout?.panes.find((other) => other.chartId === chartId)
  if (!pane || !context) return request
  const { instrumentId, interval, adjustment } = pane
  // A selected range belongs to the chart it was made on, so it must not travel to the other one.
  const { selectedRange: _ofOwnChart, ...shared } = context
  return withoutUndefined<TurnRequest>({
    ...request,
    context: { ...shared, chartId: pane.chartId, instrumentId, interval, adjustment },
    userDrawings: userDrawings?.chartId === chartId ? userDrawings : undefined,
    clientResearch: undefined,
  })
}

type Grid = (typeof CHART_GRIDS)[number]

/** A single chart travels without its layout. */
export function gridOf({ layout }: TurnRequest): Grid {
  return layout ? (`${layout.rows}x${layout.cols}` as Grid) : '1x1'
}

/** What a new chart shows, and in which timeframe, only the page knows: both are empty. */
export function requestWithGrid(request: TurnRequest, grid: Grid): TurnRequest {
  const { context, layout } = request
  if (!context) return request
  // With 2 rows and 2 columns, the panes run from `chart-0` to `chart-3`.
  const [rows = 1, cols = 1] = grid.split('x').map(Number)
  const { chartId: activeChartId, adjustment } = context
  // Without a layout, the context stands in as the one pane shown.
  const shown = layout?.panes ?? [context]
  const panes = Array.from({ length: rows * cols }, (_, index) => {
    const chartId = `chart-${index}`
    // Panes are matched by id and not by position. A pane whose id lies outside the new grid is
    // dropped.
    return shown.find((pane) => pane.chartId === chartId) ?? { chartId, instrumentId: '', interval: '', adjustment }
  })
  // The order of the spread matters: an existing layout keeps its own active chart, while the new
  // rows, columns and panes replace its old ones.
  return { ...request, layout: { activeChartId, ...layout, rows, cols, panes } }
}

function withChart(
  request: TurnRequest,
  chartId: string,
  shown: Partial<Pick<AgentChartContext, 'instrumentId' | 'interval' | 'visibleFromMs' | 'visibleToMs'>>,
): TurnRequest {
  const { context, layout, userDrawings } = request
  const showsOther = shown.instrumentId !== undefined && userDrawings?.chartId === chartId
  const before = layout?.panes.find((pane) => pane.chartId === chartId)?.interval
  const isMainSwitched = chartId === MAIN_CHART_ID && shown.interval !== undefined && shown.interval !== before
  // Only the page knows whether another chart has a timeframe of its own, or follows. The intraday view holds for all.
  const followed = [before, shown.interval].includes('intraday') ? shown.interval! : ''
  // A chart whose interval differs from the main chart's former one is not following it and stays
  // as it is.
  const beside = <Chart extends { interval: string }>(chart: Chart): Chart => {
    return isMainSwitched && chart.interval === before ? { ...chart, interval: followed } : chart
  }
  // Panes take over only the instrument and the interval. A visible range lands in the context
  // alone, and only if the context is of this chart.
  const panes = layout?.panes.map((pane) => {
    const { instrumentId = pane.instrumentId, interval = pane.interval } = shown
    return pane.chartId === chartId ? { ...pane, instrumentId, interval } : beside(pane)
  })
  return withoutUndefined<TurnRequest>({
    ...request,
    context: context && (context.chartId === chartId ? { ...context, ...shown } : beside(context)),
    layout: layout && panes && { ...layout, panes },
    // Nothing tells what is drawn on the other instrument.
    userDrawings: showsOther ? undefined : userDrawings,
  })
}

function afterEdit(request: TurnRequest, { ops = [], bulk }: UserDrawingEdit): TurnRequest {
  const { userDrawings } = request
  if (!userDrawings) return request
  // A bulk edit without a `drawingType` means every type but the excepted ones. Otherwise the
  // drawings are picked by id.
  const isMeant = ({ id, type }: (typeof userDrawings.drawings)[number]) =>
    bulk
      ? (bulk.drawingType ?? type) === type && !bulk.exceptTypes?.includes(type)
      : ops.some(({ drawingId }) => drawingId === id)
  const { op, patch } = bulk ?? ops[0] ?? {}
  const drawings = userDrawings.drawings.flatMap((drawing) => {
    if (!isMeant(drawing)) return drawing
    // A new price leaves the drawing with a single point, its first, moved to that price.
    const points = patch?.price === undefined ? drawing.points : [{ ...drawing.points[0]!, price: patch.price }]
    const { visible, color } = patch ?? {}
    return op === 'remove' ? [] : { ...drawing, points, ...withoutUndefined({ visible, color }) }
  })
  // The count of a bulk removal goes before the number of listed drawings that vanished. With a
  // total of 40 and a count of 12, 28 remain, however many were listed.
  const removed = op !== 'remove' ? 0 : (bulk?.count ?? userDrawings.drawings.length - drawings.length)
  return { ...request, userDrawings: { ...userDrawings, drawings, total: userDrawings.total - removed } }
}

function afterOp(request: TurnRequest, op: ChartOp, chartId: string): TurnRequest {
  const { indicators, chartDisplay } = request
  switch (op.kind) {
    case 'view':
      if (op.op === 'set_timeframe') {
        return withChart(request, chartId, { interval: op.customTimeframe?.id ?? op.interval })
      }
      // Scrolling leaves the told range as it was.
      if (op.op === 'scroll_to') return request
      return withChart(request, chartId, { visibleFromMs: op.fromMs, visibleToMs: op.toMs })
    case 'indicator':
      return indicators
        ? { ...request, indicators: { ...indicators, active: afterIndicator(indicators.active, op.indicator) } }
        : request
    case 'indicator_clear': {
      // An id that the indicator table does not know counts as a script.
      const isScript = ({ id = '' }: ShownIndicator) => !INDICATOR_META_MAP.has(id)
      // The scope `all` keeps nothing, `indicators` keeps the scripts, and any other scope keeps
      // the built-in indicators.
      const isKept = (shown: ShownIndicator) => op.scope !== 'all' && isScript(shown) === (op.scope === 'indicators')
      return indicators
        ? { ...request, indicators: { ...indicators, active: indicators.active.filter(isKept) } }
        : request
    }
    case 'display':
      return chartDisplay ? { ...request, chartDisplay: afterDisplay(chartDisplay, op) } : request
    case 'layout':
      return requestWithGrid(request, op.layout)
    case 'replay':
      return withoutUndefined<TurnRequest>({ ...request, replay: afterReplayOp(request.replay, op, chartId) })
    default:
      return request
  }
}

function afterReplayOp(
  replay: TurnRequest['replay'],
  op: ChartOp & { kind: 'replay' },
  chartId: string,
): TurnRequest['replay'] {
  if (op.op === 'exit') return undefined
  if (op.op === 'start') return { chartId, cursorMs: op.barMs, speed: 1 }
  // A speed without a running replay changes nothing.
  return op.op === 'set_speed' && replay ? { ...replay, speed: op.speed } : replay
}

function afterIndicator(
  active: readonly ShownIndicator[],
  { op, indicatorId, params, visible, panel = 'sub', style }: IndicatorOp,
): ShownIndicator[] {
  // A type's id means all instances of that type, an instance id just the one.
  const isMeant = ({ id, instanceId }: ShownIndicator) => id === indicatorId || instanceId === indicatorId
  if (op === 'close') return active.filter((shown) => !isMeant(shown))
  // The page gives a new one its own name. Until then it goes by its type.
  const isNew = op === 'open' && !active.some(isMeant)
  const added: ShownIndicator[] = isNew ? [{ id: indicatorId, instanceId: indicatorId, params: {}, panel }] : []
  // A new entry passes through the same step as the old ones, which is how it gets its parameters
  // and style.
  return [...active, ...added].map((shown) => {
    if (!isMeant(shown)) return shown
    const colors = style?.colors?.flatMap((color) => color ?? [])
    const isVisible = op === 'open' ? true : visible
    // A line without a setting keeps its former visibility, or is shown if it had none: `[null,
    // false]` on a fresh indicator gives `[true, false]`.
    const lines = style?.lineVisibility?.map((isShown, line) => isShown ?? shown.lines?.[line] ?? true)
    return {
      ...shown,
      params: { ...shown.params, ...(params as ShownIndicator['params']) },
      ...withoutUndefined({ visible: isVisible, colors, lines }),
    }
  })
}

function afterDisplay(display: AgentChartDisplay, op: DisplayOp): AgentChartDisplay {
  switch (op.op) {
    case 'set_chart_type':
      return { ...display, chartType: op.chartType }
    case 'set_scale':
      return { ...display, scale: op.scale }
    case 'set_volume_pane':
      return { ...display, volumePane: op.volumePane }
    case 'set_magnet':
      return { ...display, magnet: op.magnet }
    case 'set_display':
      // Merged, so switches that the operation does not name keep their state.
      return { ...display, switches: { ...display.switches, ...(op.display as Record<string, boolean>) } }
    case 'set_chart_params':
      return display
  }
}
