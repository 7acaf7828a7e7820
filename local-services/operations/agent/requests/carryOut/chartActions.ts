// What the charts show and how they are drawn, how many there are, and the panels beside them.
import { gridOf, MAIN_CHART_ID } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { chartCountOf, CHART_GRIDS } from '#packages/core/agent/actions/ChartOp.ts'
import { sayImpossible, type ActionHandler, type HandlersOf } from './ActionHandler.ts'
import { viewOf } from './chartDays.ts'
import { chartsMeant, panesOf } from './chartsMeant.ts'
import type { ChartAction } from '#local-services/operations/agent/requests/RequestedAction.ts'

/** The timeframes that people go through, in their order. */
const STEPS = ['1m', '5m', '15m', '30m', '1h', '4h', '1d', '1w', '1mo', '1q', '1y']

/**
 * Handlers keyed by the kind of action. Each one turns the request into tool calls through
 * `answering.use`, and where nothing fitting can be worked out it answers with `sayImpossible`
 * instead of guessing.
 */
export const CHART_ACTIONS: HandlersOf<ChartAction> = {
  show: (answering, { instrumentId }) => answering.use('switch_chart_symbol', { instrumentId }),

  async timeframe(answering, { timeframe: asked }) {
    // The index is -1 when the chart's interval isn't among the steps or no context came along.
    // "Longer" would then land on `STEPS[0]`, which is 1m, so the check on `step < 0` below has to
    // stay. From 1h, at index 4, "longer" gives 4h and "shorter" 30m. Past either end the lookup
    // is undefined, which is refused too.
    const step = STEPS.indexOf(answering.reading.request.context?.interval ?? '')
    const isStep = asked === 'longer' || asked === 'shorter'
    const timeframe = isStep ? STEPS[step + (asked === 'longer' ? 1 : -1)] : asked
    if (!timeframe || (isStep && step < 0)) return sayImpossible(answering)
    await answering.use('set_chart_view', { op: 'set_timeframe', timeframe })
  },

  async type(answering, { chartType, settings }) {
    const isNew = chartType !== answering.reading.request.chartDisplay?.chartType
    // With settings for the type that is already shown, only the settings are sent. A new type
    // goes first, so that the settings after it meet the right chart type.
    if (isNew || !settings) await answering.use('set_workspace', { change: { what: 'chart_type', chartType } })
    // Such as the size of the bricks.
    const given = settings as Record<string, number | string | boolean> | undefined
    if (given) await answering.use('set_workspace', { change: { what: 'settings', settings: given } })
  },

  scale: (answering, { scale }) => answering.use('set_workspace', { change: { what: 'scale', scale } }),
  volume: (answering, { isShown }) => answering.use('set_workspace', { change: { what: 'volume', shown: isShown } }),

  async display(answering, { name, isShown }) {
    // This name travels as a chart setting, while the other names are switches.
    if (name === 'showDragonMarks') {
      return answering.use('set_workspace', { change: { what: 'settings', settings: { [name]: isShown } } })
    }
    // Nothing is sent for a switch that is already as wanted. Without `chartDisplay` the state is
    // unknown, so the change is sent.
    if (answering.reading.request.chartDisplay?.switches[name] === isShown) return
    await answering.use('set_workspace', { change: { what: 'switches', switches: { [name]: isShown } } })
  },

  async view(answering, { view }, { asked }) {
    const wanted = await viewOf(answering, view, asked)
    return wanted ? answering.use('set_chart_view', wanted) : sayImpossible(answering)
  },

  grid: (answering, { grid }) => answering.use('set_workspace', { change: { what: 'grid', grid } }),

  async addChart(answering) {
    const { request } = answering.reading
    // Takes the first grid in the order of `CHART_GRIDS` that holds more charts than the present
    // one. When none does, there is no room for another.
    const grid = CHART_GRIDS.find((one) => chartCountOf(one) > chartCountOf(gridOf(request)))
    return grid ? answering.use('set_workspace', { change: { what: 'grid', grid } }) : sayImpossible(answering)
  },

  closeCharts: (answering, action) => leaveCharts(answering, action, false),
  keepCharts: (answering, action) => leaveCharts(answering, action, true),

  analysis: (answering, { analysis: tool, isShown }) =>
    answering.use('set_research_tool', { op: isShown ? 'open' : 'close', tool }),

  panel: (answering, { panel }) => answering.use('set_workspace', { change: { what: 'panel', panel } }),
}

/** The page drops the last charts, so those that are left move up first. */
async function leaveCharts(
  answering: Answering,
  { charts = ['this'] }: Parameters<ActionHandler<'closeCharts' | 'keepCharts'>>[1],
  areKept: boolean,
): Promise<unknown> {
  const { request } = answering.reading
  const panes = panesOf(request)
  // When the charts can't be told, nothing counts as named. Closing then leaves all panes, which
  // the length check below refuses, and keeping leaves none, which looks for a grid `1x0`.
  const named = chartsMeant(charts, request, []) ?? []
  const left = panes.filter(({ chartId }) => named.includes(chartId) === areKept)
  const grid = CHART_GRIDS.find((one) => one === `1x${left.length}`)
  // What is left is laid out as one row, so several charts can only stay if they were in one row
  // before. A single one may stay from any layout.
  const isRow = (request.layout?.rows ?? 1) === 1
  if (!grid || left.length === panes.length || !(isRow || left.length === 1)) return sayImpossible(answering)
  // Each remaining chart's contents get the id of the place they move to. Closing the middle of A,
  // B, C leaves A in the first place and puts C into the second, and the grid becomes `1x2`.
  const contents = left.map((pane, index) => ({ ...pane, chartId: panes[index]!.chartId }))
  // Others may follow the main chart's timeframe.
  const isMain = ({ chartId }: { chartId: string }) => chartId === MAIN_CHART_ID
  for (const { chartId, instrumentId, interval } of contents.toSorted(
    (a, b) => Number(isMain(a)) - Number(isMain(b)),
  )) {
    answering.turnTo(chartId)
    // Read anew after each `turnTo`, because the comparisons below are with the chart now turned
    // to. Places that already show the right instrument and timeframe get no call.
    const { context } = answering.reading.request
    if (instrumentId !== context?.instrumentId) await answering.use('switch_chart_symbol', { instrumentId })
    if (interval !== context?.interval)
      await answering.use('set_chart_view', { op: 'set_timeframe', timeframe: interval })
  }
  answering.turnTo()
  return answering.use('set_workspace', { change: { what: 'grid', grid } })
}
