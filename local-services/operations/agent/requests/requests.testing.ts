/*
 * Opens a test backend with a used-looking workspace, and turns the agent's answers into short
 * strings that tests can compare. `openWorkspace` registers a user, syncs two alerts and builds
 * the request fields once, and its `ask` sends these along with each question. `changesOf` takes
 * the actions out of the answered turn and hands each to `describe`, which leaves the operations
 * on a chart to `describeOp`. `ask` doesn't apply what an answer proposes to the workspace, so the
 * next question is sent with the same fields.
 */
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { DISPLAY_SWITCHES } from '#packages/core/agent/workspaceState.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** The workspace of somebody who has been at it for a while: two charts, three indicators, two drawings and two alerts. */
export async function openWorkspace() {
  // They are handed back open with the rest, so whoever calls this has to close them.
  const services = await TestServices.open()
  // During the afternoon of a Friday.
  services.clock.set({ startMs: Date.parse('2026-03-06T14:10:00+08:00'), speed: 0 })
  const agent = new AgentClient(services, await services.register())
  const alerts = [
    ruleOf('own', 'price_above', { price: 2100, threshold: 2100 }, { symbol: '600519.SH' }),
    ruleOf('other', 'price_below', { price: 150, threshold: 150 }, { symbol: 'AAPL' }),
  ]
  // Alerts are no part of the request fields below. The agent can only know them from the account,
  // so they are synced with the token of the user who asks.
  await services.call(OPERATIONS_ROUTES.alertsSync, { token: agent.token, body: { alerts, deletedClientIds: [] } })
  // The visible range ends at midnight in UTC+8, at the start of the Friday on whose afternoon the
  // clock is set.
  const context = chartOf(services, '600519.SH', { visibleToMs: Date.parse('2026-03-06T00:00:00+08:00') })
  const { instrumentId } = context
  const paneOf = (chartId: string, id: string, interval: string) => {
    return { chartId, instrumentId: id, interval, adjustment: 'raw' as const }
  }
  // The instance has the same id as its type, so there can be one of each type here, and a test
  // can name it by the type.
  const shown = (id: string, params = {}) => ({ id, instanceId: id, params, panel: 'sub' as const })
  // The ids are what `describe` prints for an edit, so tests refer to these drawings as "line" and
  // "level".
  const drawing = (id: string, type: string) => ({ id, rev: '1', type, points: [{ timeMs: 1, price: 2000 }] })
  const workspace: Partial<TurnRequest> = {
    context,
    layout: {
      rows: 1,
      cols: 2,
      activeChartId: 'chart-0',
      panes: [paneOf('chart-0', instrumentId, '1d'), paneOf('chart-1', chartOf(services, 'AAPL').instrumentId, '1h')],
    },
    indicators: {
      available: [...INDICATOR_META_MAP.values()].map(({ type, name }) => ({ id: type, name, panel: 'sub' })),
      active: [shown('MA', { periods: [5, 10, 20] }), shown('KDJ'), shown('RSI')],
    },
    userDrawings: {
      chartId: 'chart-0',
      instrumentId,
      total: 2,
      drawings: [drawing('line', 'trendLine'), drawing('level', 'horizontalLine')],
    },
    chartDisplay: {
      chartType: 'candle',
      scale: 'linear',
      volumePane: true,
      magnet: 'off',
      switches: Object.fromEntries(
        DISPLAY_SWITCHES.map((name) => [name, name !== 'showGapMarks' && name !== 'invertScale']),
      ),
      panels: ['watchlist', 'auction', 'news', 'alerts', 'review', 'education', 'orderflow', 'dragon'],
    },
  }
  return {
    services,
    agent,
    workspace,
    // `fields` come last and replace whole fields: with `indicators` given, none of the three
    // above are left, and `available` has to be given too.
    ask: (text: string, fields: Partial<TurnRequest> = {}) => {
      return agent.answer(question({ question: text, origin: 'typed', ...workspace, ...fields }))
    },
  }
}

/** What an answer does, each change on a line of its own: "1: KDJ close" is one on the second chart. */
export function changesOf(turn: Turn): string[] {
  // An action without a target and without a switch of symbol counts as one on chart-0, which gets
  // no prefix.
  return turnActions(turn).flatMap((action) => {
    const chartId = action.chartTarget?.chartId ?? action.symbolSwitch?.chartId ?? 'chart-0'
    const place = chartId === 'chart-0' ? '' : `${chartId.replace('chart-', '')}: `
    return describe(action).map((change) => place + change)
  })
}

function describe(action: AgentAction): string[] {
  // The first of these fields that is set decides the description, and whatever else the action
  // holds is not shown. Operations on the chart come last.
  const { chartOps, symbolSwitch, userDrawingEdit, alertProposal, alertChange, settingsChange } = action
  const { watchlistChange, watchlistReorder, watchlistGroupChange } = action
  if (symbolSwitch) return [`open ${symbolSwitch.displaySymbol}`]
  if (alertProposal) {
    const { displaySymbol, condition, price, indicator } = alertProposal
    const { indicator: name, operator } = indicator ?? {}
    // An alert on an indicator has its name, operator and threshold in here. The threshold only
    // stands in where the alert has no price.
    return [
      ['alert', displaySymbol, condition, name, operator, price ?? indicator?.threshold].filter(Boolean).join(' '),
    ]
  }
  if (alertChange)
    return alertChange.items.map(({ name, toValue }) => [alertChange.op, name, toValue].filter(Boolean).join(' '))
  if (watchlistChange) return watchlistChange.items.map(({ displaySymbol }) => `${watchlistChange.op} ${displaySymbol}`)
  // The group and its symbols make a single line, joined by " + ", whereas changes of the
  // watchlist give a line for each symbol.
  if (watchlistGroupChange) {
    const { op, name, items = [] } = watchlistGroupChange
    return [[`${op} group ${name}`, ...items.map(({ displaySymbol }) => displaySymbol)].join(' + ')]
  }
  if (watchlistReorder)
    return watchlistReorder.items.map((item) => `${item.displaySymbol} ${watchlistReorder.position}`)
  if (settingsChange) return settingsChange.ops.map(({ setting }) => setting)
  const edits = userDrawingEdit?.ops?.map(({ op, drawingId, patch }) => {
    return `${op} ${drawingId}${patch ? ` ${JSON.stringify(patch)}` : ''}`
  })
  // Only without a list of edits are the operations on the chart described. An empty list of edits
  // stays empty.
  return edits ?? (chartOps ?? []).map(describeOp)
}

function describeOp(op: NonNullable<AgentAction['chartOps']>[number]): string {
  switch (op.kind) {
    case 'indicator': {
      const { op: what, indicatorId, params, visible, style, source, visibleTimeframes } = op.indicator
      // Lists among the parameters are flattened, so an `open` of MA with the periods 5 and 10
      // reads "MA open 5 10".
      const values = [...Object.values(params ?? {}).flat(), ...(style ? [JSON.stringify(style)] : [])]
      const reads = [...(source ? [source] : []), ...(visibleTimeframes ?? [])]
      // `visible` goes before the operation: where it is set, the line says "show" or "hide" and
      // not what `op` is.
      return [indicatorId, visible === undefined ? what : visible ? 'show' : 'hide', ...values, ...reads].join(' ')
    }
    case 'indicator_clear':
      return 'clear indicators'
    case 'draw':
      // All shapes of one operation share a line, separated by commas, so a test sees one change
      // for them.
      return op.shapes
        .map(({ type, points, text, look }) => {
          const prices = points.map(({ price }) => price)
          return [type, ...prices, text, look && JSON.stringify(look)].filter(Boolean).join(' ')
        })
        .join(', ')
    case 'view':
      // A custom timeframe is named by its id, even if there is an interval too. Other changes of
      // the view only give their kind, without the range.
      return op.op === 'set_timeframe' ? (op.customTimeframe?.id ?? op.interval) : op.op
    case 'layout':
      return op.layout
    case 'display':
      if (op.op === 'set_display')
        return Object.entries(op.display)
          .map(([name, isOn]) => `${name} ${String(isOn)}`)
          .join(' ')
      return op.op === 'set_chart_type' ? op.chartType : op.op
    case 'research_tool':
      return `${op.tool} ${op.op}`
    case 'panel':
      return op.panel
    case 'replay':
      // This is the day in UTC.
      if (op.op === 'start') return `replay from ${new Date(op.barMs).toISOString().slice(0, 10)}`
      // The operations differ in their fields, hence the checks with `in`. One with neither steps
      // nor speed would end in a space without the `trim`.
      return [op.op, 'steps' in op ? op.steps : 'speed' in op ? op.speed : ''].join(' ').trim()
    default:
      return op.kind
  }
}
