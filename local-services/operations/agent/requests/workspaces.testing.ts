// The workspaces in which typed requests are tried, and the names of what they change.
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { workspaceAfter } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import type { Answerer } from '#local-services/operations/agent/answerer/Answering.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { AgentShape, ChartOp, IndicatorOp } from '#packages/core/agent/actions/ChartOp.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { DISPLAY_SWITCHES, type AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { toStoredForm } from '#packages/core/storage/storedForm.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** "Two" has a second chart beside the first, and "empty" nothing but the chart. */
export type WorkspaceName = 'plain' | 'two' | 'empty'

const AVERAGES = [5, 10, 20, 60]
const GROUPS = [
  { id: 'tech', name: 'Tech' },
  { id: 'keji', name: '科技' },
]

/** During the afternoon of a Friday, with 600519.SH at 2040. With an `answerer`, that one takes the place of the agent's own. */
export async function openWorkspaces(answerer?: Answerer) {
  const services = await TestServices.open()
  if (answerer) {
    services.surroundings.answerer = answerer
    await services.restart()
  }
  services.clock.set({ startMs: Date.parse('2026-03-06T14:10:00+08:00'), speed: 0 })
  const open = async (areEnabled: boolean) => {
    const account = await services.register()
    const alerts = [
      ruleOf('own', 'price_above', { price: 2100, threshold: 2100 }, { symbol: '600519.SH', enabled: areEnabled }),
      ruleOf('other', 'price_below', { price: 150, threshold: 150 }, { symbol: 'AAPL', enabled: areEnabled }),
    ]
    const body = { alerts, deletedClientIds: [] }
    await services.call(OPERATIONS_ROUTES.alertsSync, { token: account.token, body })
    const docs = services.operations.documentsOf(account.id)
    docs.put('store', 'watchlistGroups', toStoredForm('watchlistGroups', GROUPS, Date.now()))
    const entries = [{ symbol: 'AAPL', stockName: 'AAPL', groupIds: [] }]
    docs.put('watchlist', 'list', { entries, hasRemoved: false })
    return new AgentClient(services, account)
  }
  const [agent, withPausedAlerts] = [await open(true), await open(false)]
  return {
    services,
    agent,
    talkIn: (name: WorkspaceName, fields: Partial<TurnRequest> = {}) =>
      new Conversation(agent, { ...workspaceOf(services, name), ...fields }),
    ask: (text: string, name: WorkspaceName, fields: Partial<TurnRequest> = {}, { arePaused = false } = {}) => {
      const asked = { question: text, origin: 'typed' as const, ...workspaceOf(services, name), ...fields }
      return (arePaused ? withPausedAlerts : agent).answer(question(asked))
    },
  }
}

/** A page on which each change is made as soon as it is proposed, so that the next question comes from the workspace after it. */
export class Conversation {
  private conversationId: string | undefined
  private count = 0

  constructor(
    private readonly agent: AgentClient,
    private workspace: Partial<TurnRequest>,
  ) {}

  async say(text: string, fields: Partial<TurnRequest> = {}) {
    const { agent, workspace, conversationId } = this
    const turn = await agent.answer(
      question({ question: text, origin: 'typed', conversationId, ...workspace, ...fields }),
    )
    this.conversationId = turn.conversationId
    for (const action of turnActions(turn)) await this.make(turn, action)
    return {
      changes: changesOf(turn, workspace.indicators).join('; '),
      told: turn.answer.interpretation,
      buttons: turn.followUps ?? [],
      waits: turnActions(turn).some(({ requiresConfirmation }) => requiresConfirmation),
    }
  }

  private async make({ id, contextHash }: Turn, action: AgentAction): Promise<void> {
    const path = `/turns/${id}/actions`
    const done = { actionId: action.id, contextHash }
    if (/alert/.test(action.type)) {
      await this.agent.call(`${path}/execute`, done)
      return
    }
    const before = this.workspace.indicators?.active.map(({ instanceId }) => instanceId) ?? []
    this.workspace = workspaceAfter(this.workspace as TurnRequest, action)
    // The page gives an indicator that the agent has opened a name of its own.
    const { indicators } = this.workspace
    const active = indicators?.active.map((shown) => {
      return before.includes(shown.instanceId) ? shown : { ...shown, instanceId: `${shown.instanceId}#${++this.count}` }
    })
    if (indicators && active) this.workspace = { ...this.workspace, indicators: { ...indicators, active } }
    const idsOf = (op: ChartOp) => {
      if (op.kind === 'draw' || op.kind === 'erase') return op.shapes.map((shape) => shape.id)
      const type = op.kind === 'indicator' ? op.indicator.indicatorId : ''
      return active?.flatMap((one) => (one.id === type ? one.instanceId : [])) ?? []
    }
    const results = action.chartOps?.map((op, index) => ({ index, status: 'applied', objectIds: idsOf(op) })) ?? []
    await this.agent.call(`${path}/receipt`, {
      ...done,
      state: 'applied',
      key: 'a',
      objectIds: results.flatMap(({ objectIds }) => objectIds),
      ...(results.length > 0 && { chartOpResults: results }),
    })
  }
}

export function workspaceOf(services: TestServices, name: WorkspaceName): Partial<TurnRequest> {
  const context = chartOf(services, '600519.SH', { visibleToMs: Date.parse('2026-03-06T00:00:00+08:00') })
  const { instrumentId } = context
  const pane = (chartId: string) => ({ chartId, instrumentId, interval: '1d', adjustment: 'raw' as const })
  const shown = (id: string, params: AgentIndicators['active'][number]['params']) => {
    return { id, instanceId: id, params, panel: id === 'MA' ? ('main' as const) : ('sub' as const) }
  }
  const drawing = (id: string, type: string, prices: number[]) => {
    return { id, rev: '1', type, points: prices.map((price, index) => ({ timeMs: index + 1, price })) }
  }
  const drawings = [drawing('level', 'horizontalLine', [2000]), drawing('line', 'trendLine', [1900, 2000])]
  const isEmpty = name === 'empty'
  return {
    context,
    ...(name === 'two' && {
      layout: { rows: 1, cols: 2, activeChartId: 'chart-0', panes: [pane('chart-0'), pane('chart-1')] },
    }),
    indicators: {
      available: [...INDICATOR_META_MAP.values()].map(({ type, name: called }) => ({
        id: type,
        name: called,
        panel: 'sub',
      })),
      active: isEmpty
        ? []
        : [
            shown('MA', { periods: AVERAGES }),
            shown('MACD', { fast: 12, slow: 26, signal: 9 }),
            shown('RSI', { period: 14 }),
          ],
    },
    userDrawings: isEmpty
      ? { chartId: 'chart-0', instrumentId, total: 0, drawings: [] }
      : { chartId: 'chart-0', instrumentId, total: 2, drawings },
    chartDisplay: {
      chartType: 'candle',
      scale: 'linear',
      volumePane: true,
      magnet: 'off',
      switches: Object.fromEntries(
        DISPLAY_SWITCHES.map((one) => [one, one !== 'showGapMarks' && one !== 'invertScale']),
      ),
      panels: ['watchlist', 'auction', 'news', 'alerts', 'review', 'education', 'orderflow', 'dragon'],
    },
  }
}

/**
 * What an answer does, each change by a name such as "add MA 30" or "show AAPL @chart-1". `indicators` are those that the
 * question came with.
 */
export function changesOf(turn: Turn, indicators?: AgentIndicators): string[] {
  const shown = indicators?.active.find(({ id }) => id === 'MA')
  const averages = indicators ? [shown?.params['periods'] ?? []].flat() : AVERAGES
  const names = turnActions(turn).flatMap((action) => {
    const chartId = action.chartTarget?.chartId ?? action.symbolSwitch?.chartId ?? 'chart-0'
    const place = chartId === 'chart-0' ? '' : ` @${chartId}`
    return namesOf(action, averages).map((name) => name + place)
  })
  return [...new Set(names)]
}

function namesOf(action: AgentAction, averages: readonly number[]): string[] {
  const { chartOps = [], symbolSwitch, userDrawingEdit, alertProposal, alertChange, settingsChange } = action
  const { watchlistChange, watchlistReorder, watchlistGroupChange: group } = action
  if (symbolSwitch) return [`show ${symbolSwitch.displaySymbol}`]
  if (alertProposal) {
    const { displaySymbol, condition, price, indicator } = alertProposal
    const { indicator: name, operator, direction, threshold } = indicator ?? {}
    const sign = direction ? `${direction} cross` : `${operator === 'crossing_up' ? 'above' : 'below'} ${threshold}`
    return [`alert ${displaySymbol} ${name ? `${name} ${sign}` : `${condition.replace('price_', '')} ${price}`}`]
  }
  if (alertChange) {
    const op = alertChange.op.replace('delete', 'remove')
    return alertChange.items.map(({ symbol, toValue = '' }) => `alerts ${op} ${symbol} ${toValue}`.trim())
  }
  if (watchlistChange) {
    const verb = watchlistChange.op === 'add' ? 'watch' : 'unwatch'
    return watchlistChange.items.map(({ displaySymbol }) => `${verb} ${displaySymbol}`)
  }
  if (watchlistReorder) {
    return watchlistReorder.items.map(({ displaySymbol }) => `reorder ${watchlistReorder.position} ${displaySymbol}`)
  }
  if (group) {
    const { op, groupName, name = '', items = [] } = group
    const moved = items.map(({ displaySymbol }) => `group move ${groupName ?? name} ${displaySymbol}`)
    return op === 'move' ? moved : [`group ${[op, groupName, name].filter(Boolean).join(' ')}`, ...moved]
  }
  if (settingsChange) {
    return settingsChange.ops.map((op) => {
      if (op.setting === 'theme') return `theme ${op.theme.split('-').at(-1)}`
      return op.setting === 'price_colors' ? `colors ${op.priceColors.preset}` : `settings type ${op.chartType}`
    })
  }
  if (userDrawingEdit) return nameOfEdit(userDrawingEdit)
  return chartOps.flatMap((op) => namesOfOp(op, averages))
}

/** Of the two drawings that there are. */
function nameOfEdit({ ops = [] }: NonNullable<AgentAction['userDrawingEdit']>): string[] {
  const { op, patch = {} } = ops[0]!
  const what = ops.length > 1 ? 'all' : ops[0]!.type
  if (op === 'remove') return [`drawings remove ${what}`]
  if (patch.visible !== undefined) return [`drawings ${patch.visible ? 'show' : 'hide'} ${what}`]
  return [patch.price === undefined ? `drawings look ${what}` : `drawings move ${what} ${patch.price}`]
}

function namesOfOp(op: ChartOp, averages: readonly number[]): string[] {
  switch (op.kind) {
    case 'indicator':
      return namesOfIndicator(op.indicator, averages)
    case 'indicator_clear':
      return ['clear indicators']
    case 'draw':
      return namesOfShapes(op.shapes)
    case 'view':
      if (op.op === 'set_timeframe') return [`timeframe ${op.customTimeframe?.id ?? op.interval}`]
      return [`view ${op.op === 'scroll_to' ? dayOf(op.barMs) : `${dayOf(op.fromMs)} – ${dayOf(op.toMs)}`}`]
    case 'layout':
      return [`grid ${op.layout}`]
    case 'display':
      if (op.op === 'set_display') {
        return Object.entries(op.display).map(([name, isOn]) => `display ${name} ${String(isOn)}`)
      }
      if (op.op === 'set_volume_pane') return [`volume ${op.volumePane ? 'on' : 'off'}`]
      return [op.op === 'set_chart_type' ? `type ${op.chartType}` : op.op === 'set_scale' ? `scale ${op.scale}` : op.op]
    case 'research_tool':
      return [`analysis ${op.op === 'close' ? 'remove ' : ''}${op.tool}`]
    case 'panel':
      return [`panel ${op.panel}`]
    case 'replay':
      if (op.op === 'start') return [`replay start ${dayOf(op.barMs)}`]
      return [
        `replay ${op.op.replace('set_', '')} ${'steps' in op ? op.steps : ((op as { speed?: number }).speed ?? '')}`.trim(),
      ]
    default:
      return [op.kind]
  }
}

/** Levels are drawn all at once, and lines that turns of the price tell by their type alone. */
function namesOfShapes(shapes: Extract<ChartOp, { kind: 'draw' }>['shapes']): string[] {
  const isLevel = ({ type, text, lineStyle }: AgentShape) => type === 'horizontalLine' && text && lineStyle === 'dashed'
  if (shapes.every(isLevel)) return ['draw levels']
  return shapes.map(({ type, points, text, look = {} }) => {
    const found = { ray: 'trendLine', fibRetracement: 'fibonacci' }[type]
    const what = found ?? [type, points.map(({ price }) => price).join(), text].filter(Boolean).join(' ')
    return ['draw', what, ...Object.values(look)].join(' ')
  })
}

const dayOf = (ms: number) => new Date(ms + 8 * 3_600_000).toISOString().slice(0, 10)

/** Averages beside those that were there are added, and anything else with numbers sets the indicator. */
function namesOfIndicator(
  { op, indicatorId: id, params, style, visible }: IndicatorOp,
  averages: readonly number[],
): string[] {
  if (op === 'close') return [`remove ${id}`]
  if (visible !== undefined) return [`${visible ? 'add' : 'hide'} ${id}`]
  const numbers = Object.values(params ?? {})
    .flat()
    .map(Number)
  const isAverage = params !== undefined && 'periods' in params
  const areKept = isAverage && (id !== 'MA' || averages.every((period) => numbers.includes(period)))
  if (areKept) {
    const added = id === 'MA' ? numbers.filter((period) => !averages.includes(period)) : numbers
    return added.map((period) => `add ${id} ${period}`)
  }
  const isChange = numbers.length > 0 || style !== undefined
  return [[isChange ? 'set' : 'add', id, numbers.join(), style && 'look'].filter(Boolean).join(' ')]
}
