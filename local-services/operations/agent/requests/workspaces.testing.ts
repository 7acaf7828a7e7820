// The workspaces in which typed requests are tried, and the names of what they change.
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { workspaceAfter } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import type { Answerer } from '#local-services/operations/agent/answerer/Answering.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { AgentShape, ChartOp, IndicatorOp, IndicatorStyleChange } from '#packages/core/agent/actions/ChartOp.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { DISPLAY_SWITCHES, type AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { toStoredForm } from '#packages/core/storage/storedForm.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * "Plain" has a chart with a few indicators, drawings and alerts. "Two" has a second chart beside it, and "empty" nothing but
 * the chart. In "busy", the second chart shows another share, and the user has no watchlist.
 */
export type WorkspaceName = 'plain' | 'two' | 'empty' | 'busy'

/**
 * One name is in English and one in Chinese, so a request in either language can name a group that
 * exists.
 */
const GROUPS = [
  { id: 'tech', name: 'Tech' },
  { id: 'keji', name: '科技' },
]

/** During the afternoon of a Friday, with 600519.SH at 2040. With an `answerer`, that one takes the place of the agent's own. */
export async function openWorkspaces(answerer?: Answerer) {
  const services = await TestServices.open()
  // The services are running by now, so they are restarted with the new answerer. This comes
  // before the accounts are registered and the clock is set.
  if (answerer) {
    services.surroundings.answerer = answerer
    await services.restart()
  }
  services.clock.set({ startMs: Date.parse('2026-03-06T14:10:00+08:00'), speed: 0 })
  // Each call registers an account of its own, so alerts and watchlists don't mix between them.
  const open = async ({ areEnabled = true, hasWatchlist = true } = {}) => {
    const account = await services.register()
    const alerts = [
      ruleOf('own', 'price_above', { price: 2100, threshold: 2100 }, { symbol: '600519.SH', enabled: areEnabled }),
      ruleOf('other', 'price_below', { price: 150, threshold: 150 }, { symbol: 'AAPL', enabled: areEnabled }),
    ]
    const body = { alerts, deletedClientIds: [] }
    await services.call(OPERATIONS_ROUTES.alertsSync, { token: account.token, body })
    const agent = new AgentClient(services, account)
    // This account gets no groups either, as they are stored below.
    if (!hasWatchlist) return agent
    const docs = services.operations.documentsOf(account.id)
    // Groups and list are written straight into the account's documents, not through a route as
    // the alerts are. AAPL is on the list but in neither group.
    docs.put('store', 'watchlistGroups', toStoredForm('watchlistGroups', GROUPS, Date.now()))
    const entries = [{ symbol: 'AAPL', stockName: 'AAPL', groupIds: [] }]
    docs.put('watchlist', 'list', { entries, hasRemoved: false })
    return agent
  }
  // These three accounts are made once and serve all workspaces: "plain", "two" and "empty" share
  // the first, and differ only in the fields that are sent with the question.
  const [agent, withoutWatchlist, withPausedAlerts] = [
    await open(),
    await open({ hasWatchlist: false }),
    await open({ areEnabled: false }),
  ]
  const agentOf = (name: WorkspaceName) => (name === 'busy' ? withoutWatchlist : agent)
  return {
    services,
    agentOf,
    /** Nothing is carried out, so that each question finds the same workspace. */
    askIn: (name: WorkspaceName, { arePaused = false } = {}) => {
      // `fields` replace whole fields of the workspace, which is built anew for each question.
      return async (text: string, fields: Partial<TurnRequest> = {}) => {
        const asked = { question: text, origin: 'typed' as const, ...workspaceOf(services, name), ...fields }
        // `arePaused` decides about the account alone. The request fields remain those of the
        // named workspace.
        const turn = await (arePaused ? withPausedAlerts : agentOf(name)).answer(question(asked))
        // The changes are named against the indicators that were really sent, which `fields` may
        // have replaced.
        return { ...turn, changes: changesOf(turn, asked.indicators) }
      }
    },
    // A conversation uses the same account as `askIn` does for that name, and it carries out
    // changes of alerts there.
    talkIn: (name: WorkspaceName, fields: Partial<TurnRequest> = {}) =>
      new Conversation(agentOf(name), { ...workspaceOf(services, name), ...fields }),
  }
}

/** A page on which each change is made as soon as it is proposed, so that the next question comes from the workspace after it. */
export class Conversation {
  /**
   * Undefined until the first answer, whose id then goes along with each further question.
   */
  private conversationId: string | undefined
  /**
   * Counts through the whole conversation, so that no two opened indicators get the same number.
   */
  private count = 0

  constructor(
    private readonly agent: AgentClient,
    private workspace: Partial<TurnRequest>,
  ) {}

  /**
   * `fields` hold for this one question and aren't kept in the workspace.
   */
  async say(text: string, fields: Partial<TurnRequest> = {}) {
    const { agent, workspace, conversationId } = this
    const turn = await agent.answer(
      question({ question: text, origin: 'typed', conversationId, ...workspace, ...fields }),
    )
    this.conversationId = turn.conversationId
    // One after another, since each action starts from the workspace that the one before has left.
    // Those that ask for a confirmation are made as well, and `waits` only reports them.
    for (const action of turnActions(turn)) await this.make(turn, action)
    // `workspace` is still the one from before the actions, which is what the changes must be
    // compared with. Against `this.workspace`, an average that was just added would count as one
    // that was there, and have no name.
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
    // Alerts belong to the account and not to the fields of the workspace, so they are executed on
    // the server, and there is nothing to apply or to report here.
    if (/alert/.test(action.type)) {
      await this.agent.call(`${path}/execute`, done)
      return
    }
    // Read before the action is applied, as this is how the new indicators are told from the old
    // ones.
    const before = this.workspace.indicators?.active.map(({ instanceId }) => instanceId) ?? []
    this.workspace = workspaceAfter(this.workspace as TurnRequest, action)
    // The page gives an indicator that the agent has opened a name of its own.
    const { indicators } = this.workspace
    // A new instance called KDJ becomes "KDJ#1", and the next new one of any type ends in "#2".
    // Those that were there keep their names.
    const active = indicators?.active.map((shown) => {
      return before.includes(shown.instanceId) ? shown : { ...shown, instanceId: `${shown.instanceId}#${++this.count}` }
    })
    if (indicators && active) this.workspace = { ...this.workspace, indicators: { ...indicators, active } }
    // What the receipt says that an operation has touched: its shapes, or each active indicator of
    // its type under the new name, which the next question will send too. Operations of other
    // kinds have no ids.
    const idsOf = (op: ChartOp) => {
      if (op.kind === 'draw' || op.kind === 'erase') return op.shapes.map((shape) => shape.id)
      const type = op.kind === 'indicator' ? op.indicator.indicatorId : ''
      return active?.flatMap((one) => (one.id === type ? one.instanceId : [])) ?? []
    }
    // Each operation is reported as applied, with its position in the action.
    const results = action.chartOps?.map((op, index) => ({ index, status: 'applied', objectIds: idsOf(op) })) ?? []
    // `objectIds` has the ids of all operations together. The results are left out altogether if
    // the action has no operations on the chart.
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
  // The chart is visible up to midnight in UTC+8, at the start of the Friday on which the
  // questions are asked.
  const context = chartOf(services, '600519.SH', { visibleToMs: Date.parse('2026-03-06T00:00:00+08:00') })
  const { instrumentId } = context
  const pane = (chartId: string, shownId = instrumentId, interval = '1d') => {
    return { chartId, instrumentId: shownId, interval, adjustment: 'raw' as const }
  }
  // In "two" the second chart is a twin of the first, with the same share and interval. In "busy"
  // it differs in both.
  const second = name === 'busy' ? pane('chart-1', chartOf(services, 'AAPL').instrumentId, '1h') : pane('chart-1')
  // The times are just 1, 2 and so on, in the order of the prices.
  const drawing = (id: string, type: string, prices: number[]) => {
    return { id, rev: '1', type, points: prices.map((price, index) => ({ timeMs: index + 1, price })) }
  }
  const drawings = [drawing('line', 'trendLine', [1900, 2000]), drawing('level', 'horizontalLine', [2000])]
  const isEmpty = name === 'empty'
  // "Plain" and "empty" have no layout at all, rather than one with a single pane.
  return {
    context,
    ...((name === 'two' || name === 'busy') && {
      layout: { rows: 1, cols: 2, activeChartId: 'chart-0', panes: [pane('chart-0'), second] },
    }),
    indicators: {
      available: [...INDICATOR_META_MAP.values()].map(({ type, name: called }) => ({
        id: type,
        name: called,
        panel: 'sub',
      })),
      active: indicatorsIn(name),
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

function indicatorsIn(name: WorkspaceName): AgentIndicators['active'] {
  const shown = (id: string, params: AgentIndicators['active'][number]['params'] = {}) => {
    return { id, instanceId: id, params, panel: id === 'MA' ? ('main' as const) : ('sub' as const) }
  }
  if (name === 'empty') return []
  // Here the average of 60 is missing, unlike in "plain" and "two", so adding it is a change in
  // this workspace and none in those.
  if (name === 'busy') return [shown('MA', { periods: [5, 10, 20] }), shown('KDJ'), shown('RSI', { period: 14 })]
  return [
    shown('MA', { periods: [5, 10, 20, 60] }),
    shown('MACD', { fast: 12, slow: 26, signal: 9 }),
    shown('RSI', { period: 14 }),
  ]
}

/**
 * What an answer does, each change by a name such as "add MA 30" or "show AAPL @chart-1". `indicators` are those that the
 * question came with.
 */
function changesOf(turn: Turn, indicators: AgentIndicators | undefined): string[] {
  // Made anew for each turn, because `namesOfIndicator` writes into it. `flat` takes a single
  // period as well as a list, and an indicator without periods gets an empty one.
  const averages: Averages = new Map(
    indicators?.active.map(({ id = '', params }) => [id, [params['periods'] ?? []].flat() as number[]]),
  )
  // The order of the actions matters, since each operation on averages is compared with what the
  // ones before it have left. After 5, 10 and 20, a first list that also has 30 gives "add MA 30",
  // and a second that has 60 on top of these gives only "add MA 60".
  const names = turnActions(turn).flatMap((action) => {
    const chartId = action.chartTarget?.chartId ?? action.symbolSwitch?.chartId ?? 'chart-0'
    const place = chartId === 'chart-0' ? '' : ` @${chartId}`
    return namesOf(action, averages).map((name) => name + place)
  })
  // The same change on the same chart is named once, where it first came.
  return [...new Set(names)]
}

/** The periods of the averages that share an indicator, by its type. */
type Averages = Map<string, readonly number[]>

/**
 * The first field that is set names the action, and operations on the chart are only looked at
 * when none of the others is there.
 */
function namesOf(action: AgentAction, averages: Averages): string[] {
  const { chartOps = [], symbolSwitch, userDrawingEdit, alertProposal, alertChange, settingsChange } = action
  const { watchlistChange, watchlistReorder, watchlistGroupChange: group } = action
  if (symbolSwitch) return [`show ${symbolSwitch.displaySymbol}`]
  if (alertProposal) {
    const { displaySymbol, condition, price, indicator } = alertProposal
    // The condition `price_above` with 2100 reads "above 2100". With an indicator, the sign comes
    // from `signOf` instead.
    return [`alert ${displaySymbol} ${indicator ? signOf(indicator) : `${condition.replace('price_', '')} ${price}`}`]
  }
  if (alertChange) {
    // Two operations get the words that tests use for them, and the others keep their own: a new
    // threshold reads "alerts move 600519.SH 2150".
    const op = { delete: 'remove', set_threshold: 'move' }[alertChange.op as string] ?? alertChange.op
    return alertChange.items.map(({ symbol, toValue }) => joined('alerts', op, symbol, toValue))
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
    // Each symbol gets a name of its own, such as "group move Tech AAPL". For an operation other
    // than a move, the group itself comes first and its symbols follow as moves into it.
    const moved = items.map(({ displaySymbol }) => `group move ${groupName ?? name} ${displaySymbol}`)
    return op === 'move' ? moved : [joined('group', op, groupName, name), ...moved]
  }
  if (settingsChange) {
    return settingsChange.ops.map((op) => {
      // Only what follows the last hyphen of the theme is kept.
      if (op.setting === 'theme') return `theme ${op.theme.split('-').at(-1)}`
      if (op.setting !== 'price_colors') return `new charts ${op.chartType}`
      const { preset, up, down } = op.priceColors
      // Without a preset, the two colors stand there with a comma between them, up before down.
      return `colors ${preset ?? [up, down].join()}`
    })
  }
  if (userDrawingEdit) return [nameOfEdit(userDrawingEdit)]
  return chartOps.flatMap((op) => namesOfOp(op, averages))
}

function signOf({ indicator, operator, direction, threshold }: Record<string, unknown>): string {
  // A cross has a direction in place of a threshold, so the operator isn't looked at.
  if (direction) return joined(indicator, direction, 'cross')
  // `crossing_up` at 70 on the RSI reads "RSI above 70". An operator that isn't in this table
  // stays as it is.
  const side = { crossing_up: 'above', crossing_down: 'below' }[operator as string] ?? operator
  return joined(indicator, side, threshold)
}

/** Each workspace has no more than two drawings. */
function nameOfEdit({ ops = [], bulk }: NonNullable<AgentAction['userDrawingEdit']>): string {
  // A bulk edit goes before single ones. Without it there has to be at least one operation.
  const { op, patch } = bulk ?? ops[0]!
  // Two single operations cover all the drawings a workspace has, so they read "all", like a bulk
  // edit that names no type.
  const what = ops.length === 1 ? ops[0]!.type : (bulk?.drawingType ?? 'all')
  if (!patch) return `drawings ${op} ${what}`
  const { visible, price, ...look } = patch
  // Visibility decides first, then the price, and only a patch with neither of them is a "set". A
  // level that goes to 2100 reads "drawings move horizontalLine 2100".
  const verb = visible === undefined ? (price === undefined ? 'set' : 'move') : visible ? 'show' : 'hide'
  return joined('drawings', verb, what, price, ...Object.values(look))
}

function namesOfOp(op: ChartOp, averages: Averages): string[] {
  switch (op.kind) {
    case 'indicator':
      return namesOfIndicator(op.indicator, averages)
    case 'indicator_clear':
      return ['clear indicators']
    case 'draw':
    case 'erase':
      return namesOfShapes(op.shapes).map((name) => `${op.kind} ${name}`)
    case 'view':
      // The id of a custom timeframe goes before the interval.
      if (op.op === 'set_timeframe') return [`timeframe ${op.customTimeframe?.id ?? op.interval}`]
      return [`view ${op.op === 'scroll_to' ? dayOf(op.barMs) : `${dayOf(op.fromMs)} – ${dayOf(op.toMs)}`}`]
    case 'layout':
      return [`grid ${op.layout}`]
    case 'display':
      return namesOfDisplay(op)
    case 'research_tool':
      // Opening has an empty verb, which `joined` drops, so that only "analysis" and the tool are
      // left.
      return [joined('analysis', { open: '', close: 'remove', configure: 'set' }[op.op], op.tool)]
    case 'panel':
      return [`panel ${op.panel}`]
    case 'replay':
      if (op.op === 'start') return [`replay start ${dayOf(op.barMs)}`]
      // The steps or the speed follow if the operation has them. Otherwise the empty string is
      // dropped and no space is left at the end.
      return [joined('replay', op.op.replace('set_', ''), 'steps' in op ? op.steps : 'speed' in op ? op.speed : '')]
    default:
      return [op.kind]
  }
}

function namesOfDisplay(op: Extract<ChartOp, { kind: 'display' }>): string[] {
  switch (op.op) {
    case 'set_display':
      return Object.entries(op.display).map(([name, isOn]) => `display ${name} ${String(isOn)}`)
    case 'set_chart_params':
      return Object.entries(op.chartParams).map(([name, value]) => `chart ${name} ${String(value)}`)
    case 'set_volume_pane':
      return [`volume ${op.volumePane ? 'on' : 'off'}`]
    case 'set_chart_type':
      return [`type ${op.chartType}`]
    case 'set_scale':
      return [`scale ${op.scale}`]
    case 'set_magnet':
      return [`magnet ${op.magnet}`]
  }
}

/** Levels are drawn all at once. */
function namesOfShapes(shapes: readonly AgentShape[]): string[] {
  // A level is a dashed horizontal line with a text. A plain line at a price lacks one of these,
  // and so keeps its own name and price.
  const isLevel = ({ type, text, lineStyle }: AgentShape) => type === 'horizontalLine' && text && lineStyle === 'dashed'
  // A single shape of another kind among them is enough for each to be named by itself.
  if (shapes.every(isLevel)) return ['levels']
  return shapes.map(({ type, points, text, look = {} }) => {
    // A ray goes by the name of a trend line, and its text is left out below. With two points it
    // reads "trendLine 2211.69,2099.44".
    const name = { ray: 'trendLine', fibRetracement: 'fibonacci' }[type]
    const prices = points.map(({ price }) => price).join()
    return joined(name ?? type, prices, type !== 'ray' && text, ...Object.values(look))
  })
}

/**
 * The day in UTC+8. Midnight of 6 March there is 16:00 of 5 March in UTC, and the eight hours
 * bring it back to the 6th before the date is cut off.
 */
const dayOf = (ms: number) => new Date(ms + 8 * 3_600_000).toISOString().slice(0, 10)

/** Averages beside those that were there are added, and anything else with numbers sets the indicator. */
function namesOfIndicator(
  { op, indicatorId: id, params, style = {}, visible, source, visibleTimeframes }: IndicatorOp,
  averages: Averages,
): string[] {
  if (op === 'close') return [`remove ${id}`]
  // Showing an indicator that was hidden has the same name as opening it, so a test accepts either
  // way.
  if (visible !== undefined) return [`${visible ? 'add' : 'hide'} ${id}`]
  // Has to be read before the new periods are stored two lines below, or nothing would ever count
  // as added.
  const before = averages.get(id) ?? []
  const numbers = Object.values(params ?? {}).flat() as number[]
  // Kept for the operations that follow in the same turn.
  if (params?.['periods']) averages.set(id, numbers)
  const others = [source, ...(visibleTimeframes ?? [])]
  // The looks belong to the periods after the change, so that a new average finds its own.
  const looks = looksOf(style, averages.get(id) ?? [])
  // Holds only if no earlier average is gone. From 5, 10, 20 and 60, a list that also has 30 gives
  // "add MA 30", while one of 5 and 10 alone goes on below and gives "set MA 5,10". With none
  // before, each period counts as added.
  if (params?.['periods'] && before.every((period) => numbers.includes(period))) {
    const added = numbers.filter((period) => !before.includes(period))
    // An average takes the look of its own line, or else the one that holds for the whole
    // indicator.
    return added.map((period) => joined('add', id, period, looks.get(period) ?? looks.get(undefined)))
  }
  // Opening counts as adding only without numbers and looks: "add KDJ", but "set RSI 9".
  const isChange = numbers.length > 0 || looks.size > 0 || op !== 'open'
  const name = joined(isChange ? 'set' : 'add', id, numbers.join(), ...others)
  // A name for each line whose look is given. Under the key undefined the look is that of the
  // whole indicator, and no period is named.
  return looks.size === 0 ? [name] : [...looks].map(([period, look]) => joined(name, period, look))
}

/** Of each average, or of the whole indicator. */
function looksOf(style: IndicatorStyleChange, periods: readonly number[]): Map<number | undefined, string> {
  const { colors = [], lineStyles = [], lineWidths = [], lineVisibility = [], lineWidth } = style
  // The lists may differ in length, so the longest one counts. What a shorter one lacks is left
  // out of the look of that line.
  const count = Math.max(colors.length, lineStyles.length, lineWidths.length, lineVisibility.length)
  const looks = Array.from({ length: count }, (_, line) => {
    const isShown = lineVisibility[line]
    // A width of its own goes before the common one.
    const width = lineWidths[line] ?? lineWidth
    // Visibility has three states here: "off" for false, "on" for true, and nothing where it isn't
    // given.
    return joined(colors[line], lineStyles[line], width && `${width} px`, isShown === false && 'off', isShown && 'on')
  })
  // A common width alone has no lines to go through, and holds for the whole indicator.
  if (count === 0) return new Map(lineWidth ? [[undefined, `${lineWidth} px`]] : [])
  // The same look on each line is one for the whole indicator, but only if there are as many lines
  // as averages. One look for the first of three averages stays with that one.
  if (new Set(looks).size === 1 && count >= periods.length) return new Map([[undefined, looks[0]!]])
  // Widths of 1, 1 and 2 for the averages 5, 10 and 20 give a look to each of the three. Lines
  // without a look are skipped, and one that has no period goes by its position, counted from 1.
  return new Map(looks.flatMap((look, line) => (look ? [[periods[line] ?? line + 1, look] as const] : [])))
}

/** Without what is missing. */
function joined(...parts: readonly unknown[]): string {
  // Checks for each missing value by itself, since a plain test for truth would also drop a 0,
  // which can be a real threshold or price.
  return parts.filter((part) => part !== undefined && part !== null && part !== false && part !== '').join(' ')
}
