// "Undo that": takes back what the agent has changed in this conversation.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { EarlierAction } from '#local-services/operations/agent/tools/AgentTool.ts'
import { ABOUT_LAST, REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import type { AgentAction, UserDrawingEdit } from '#packages/core/agent/actions/AgentAction.ts'
import type { ChartOp, IndicatorOp } from '#packages/core/agent/actions/ChartOp.ts'
import type { AlertChange } from '#packages/core/agent/actions/memberActions.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { HandlersOf } from './ActionHandler.ts'
import { drawnAgain } from './drawingActions.ts'
import type { UndoAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import { nameOf, periodsOf, shownOfType, type ShownIndicator } from './shownIndicators.ts'

/** Undoes one of the things that an action has done. Missing when only the page knows what was there before. */
type Reverse = (() => Promise<unknown>) | undefined

export const UNDO_ACTIONS: HandlersOf<UndoAction> = {
  redo: async (answering) => answering.say(REFUSALS.noRedo),

  async undo(answering, { howMany, of }) {
    const changes = changesOf(answering).filter(({ earlier: { action } }) => {
      return of === 'look' ? changesLook(action) : of !== 'theme' || changesTheme(action)
    })
    const last = changes.at(-1)
    const isEarlier = of === 'lastAnswer' && last?.turnId !== answering.reading.earlierTurns().at(-1)?.id
    if (isEarlier) return answering.say(REFUSALS.nothingAsked)
    if (!last) return answering.say(ABOUT_LAST.nothing)
    const ofLast = changes.filter(({ turnId }) => turnId === last.turnId)
    const meant = howMany === 'all' ? changes : ofLast
    if (meant.every(({ earlier }) => earlier.action.state === 'pending')) return answering.say(ABOUT_LAST.waits)
    const left: AgentAction[] = []
    const passing = passingShapes(meant.map(({ earlier }) => earlier.action))
    for (const { earlier } of meant.toReversed()) {
      if (earlier.action.state === 'pending') continue
      const steps = reversesOf(answering, earlier, passing)
      // A part of it would leave the chart as it never was.
      if (steps.length === 0 || steps.includes(undefined)) left.push(earlier.action)
      else for (const step of steps) await step!()
    }
    for (const place of new Set(left.filter((action) => !isGone(answering, action)).map(placeOfUndo))) {
      answering.startParagraph()
      // Beside what is undone by now, it is no longer clear which card is meant.
      answering.say(ABOUT_LAST[place === 'onCard' && meant.length > 1 ? 'onCards' : place])
    }
  },
}

/** What was declined, has failed or is undone already is no change. */
function changesOf({ reading }: Answering): { turnId: string; earlier: EarlierAction }[] {
  const turnIdOf = new Map(reading.earlierTurns().flatMap((turn) => turnActions(turn).map(({ id }) => [id, turn.id])))
  return reading.earlierActions().flatMap((earlier) => {
    const isChange = earlier.action.state === 'applied' || earlier.action.state === 'pending'
    return isChange ? { turnId: turnIdOf.get(earlier.action.id) ?? '', earlier } : []
  })
}

/** The ids of shapes that were both drawn and erased: a line that got another color, or another price. */
function passingShapes(actions: readonly AgentAction[]): Set<string> {
  const idsIn = (kind: 'draw' | 'erase') =>
    actions.flatMap(({ chartOps = [] }) => chartOps.flatMap((op) => (op.kind === kind ? op.shapes : [])))
  const erased = new Set(idsIn('erase').map(({ id }) => id))
  return new Set(idsIn('draw').flatMap(({ id }) => (erased.has(id) ? id : [])))
}

/** The look of an indicator that has closed meanwhile needs no undoing. */
function isGone({ reading }: Answering, { chartOps = [] }: AgentAction): boolean {
  const isClosed = (op: ChartOp) =>
    op.kind === 'indicator' && shownOfType(reading.request.indicators, op.indicator.indicatorId).length === 0
  return chartOps.length > 0 && chartOps.every(isClosed)
}

function changesLook({ chartOps = [], userDrawingEdit }: AgentAction): boolean {
  const isStyled = chartOps.some((op) => op.kind === 'indicator' && op.indicator.style !== undefined)
  return isStyled || userDrawingEdit?.ops?.some(({ patch }) => patch?.color !== undefined) === true
}

function changesTheme({ settingsChange }: AgentAction): boolean {
  return settingsChange?.ops.some(({ setting }) => setting === 'theme') === true
}

/** Where the user can take back what the agent can't. */
function placeOfUndo({ type, undoable, scriptManage, scriptSave }: AgentAction): 'onCard' | 'onChart' | 'stays' {
  if (type === 'user_drawing_edit') return 'onChart'
  const isLost = (scriptManage && scriptManage.op !== 'rename') || (scriptSave && scriptSave.mode !== 'create')
  const isFinal = undoable === false || isLost || /^(?:support_ticket|pine_run|script_run)$/.test(type)
  return isFinal ? 'stays' : 'onCard'
}

/** The last thing that the action has done comes first. */
function reversesOf(
  answering: Answering,
  { action, interval: timeframe }: EarlierAction,
  passing: ReadonlySet<string>,
): Reverse[] {
  const { type, chartOps, chartOpResults = [], symbolSwitch, watchlistChange, userDrawingEdit, objectIds = [] } = action
  if (action.alertChange) return reversesOfAlerts(answering, action.alertChange)
  if (userDrawingEdit) return [reverseOfEdit(answering, userDrawingEdit)]
  if (symbolSwitch?.fromInstrumentId) {
    const { chartId, fromInstrumentId: instrumentId } = symbolSwitch
    return [() => answering.use('switch_chart_symbol', { chartId, instrumentId })]
  }
  if (watchlistChange?.op === 'add') {
    const instrumentIds = watchlistChange.items.map((item) => item.instrumentId)
    return [() => answering.use('change_watchlist', { op: 'remove', instrumentIds })]
  }
  if (type === 'create_price_alert' && objectIds.length > 0) {
    return [() => answering.use('manage_alert', { op: 'delete', alertIds: objectIds })]
  }
  const chartId = action.chartTarget?.chartId
  const done = chartOpResults.filter(({ status }) => status === 'applied').toReversed()
  return done.map(({ index, objectIds: ids }): Reverse => {
    const op = chartOps?.[index]
    switch (op?.kind) {
      case 'draw': {
        const left = ids.filter((id) => !passing.has(id))
        return () =>
          left.length > 0 ? answering.use('erase_chart_drawings', { chartId, ids: left }) : Promise.resolve()
      }
      case 'erase': {
        const shapes = op.shapes.filter(({ id }) => !passing.has(id)).map((shape) => drawnAgain(shape))
        return () => (shapes.length > 0 ? answering.use('draw_on_chart', { chartId, shapes }) : Promise.resolve())
      }
      case 'indicator':
        return reverseOfIndicator(answering, action, { op: op.indicator, ids })
      case 'display':
        return reverseOfDisplay(answering, op)
      case 'view':
        if (op.op !== 'set_timeframe' || timeframe === undefined) return undefined
        // A chart that was only kept from following the main one.
        if (timeframe === '') return () => Promise.resolve()
        return () => answering.use('set_chart_view', { chartId, op: 'set_timeframe', timeframe })
      default:
        return undefined
    }
  })
}

function reverseOfIndicator(
  answering: Answering,
  action: AgentAction,
  { op: { op, indicatorId, params, visible, style }, ids }: { op: IndicatorOp; ids: readonly string[] },
): Reverse {
  if (op === 'open') return reverseOfOpening(answering, action, ids)
  if (params?.['periods']) {
    const [shown] = shownOfType(answering.reading.request.indicators, indicatorId)
    return shown && reverseOfPeriods(answering, shown, action)
  }
  const lineVisibility = style?.lineVisibility?.map((isShown) => (isShown === null ? null : !isShown))
  const change = visible === false ? { visible: true } : lineVisibility && { style: { lineVisibility } }
  return change && (() => answering.use('set_chart_indicator', { op: 'configure', indicatorId, ...change }))
}

/** Only the page can bring a deleted one back. */
function reversesOfAlerts(answering: Answering, { op, items }: AlertChange): Reverse[] {
  if (op === 'set_threshold') {
    return items.map(({ alertId, fromValue: price }) => {
      if (price === undefined) return undefined
      return () => answering.use('manage_alert', { op, price, alertIds: [alertId] })
    })
  }
  if (op !== 'pause' && op !== 'resume') return [undefined]
  // Those that were paused already stay so.
  const changed = items.filter(({ wasActive = op === 'pause' }) => wasActive === (op === 'pause'))
  const alertIds = changed.map(({ alertId }) => alertId)
  return [() => answering.use('manage_alert', { op: op === 'pause' ? 'resume' : 'pause', alertIds })]
}

/** What is either shown or hidden. Of the rest, the action doesn't say what there was before. */
function reverseOfDisplay(answering: Answering, op: Extract<ChartOp, { kind: 'display' }>): Reverse {
  if (op.op === 'set_volume_pane') {
    return () => answering.use('set_workspace', { change: { what: 'volume', shown: !op.volumePane } })
  }
  const switched = op.op === 'set_display' ? Object.entries(op.display) : []
  if (switched.length === 0 || switched.some(([, isOn]) => typeof isOn !== 'boolean')) return undefined
  const switches = Object.fromEntries(switched.map(([name, isOn]) => [name, !isOn]))
  return () => answering.use('set_workspace', { change: { what: 'switches', switches } })
}

function reverseOfEdit(answering: Answering, { ops, bulk }: UserDrawingEdit): Reverse {
  const visible = (bulk ?? ops?.[0])?.patch?.visible
  if (visible === undefined) return undefined
  const { drawingType: type, exceptTypes: except } = bulk ?? {}
  const which = { ids: ops?.map(({ drawingId }) => drawingId), type, all: bulk && !type, except }
  return () => answering.use('edit_member_drawings', { op: 'update', ...which, patch: { visible: !visible } })
}

/** An indicator that the action has opened closes, and of averages that were there only the added ones go. */
function reverseOfOpening(answering: Answering, action: AgentAction, ids: readonly string[]): Reverse {
  const { indicators } = answering.reading.request
  const shown = indicators?.active.find(({ instanceId }) => ids.includes(instanceId))
  // It may be gone already.
  if (!shown) return () => Promise.resolve()
  const indicatorId = nameOf(shown, indicators)
  const first = changesOf(answering).find(({ earlier }) => {
    return earlier.action.chartOpResults?.some(({ objectIds }) => objectIds.some((one) => ids.includes(one)))
  })
  // One that was there before has no layer in its name, and belongs to the user.
  if (first?.earlier.action.id === action.id && ids.some((one) => one.includes('#'))) {
    return () => answering.use('set_chart_indicator', { op: 'close', indicatorId })
  }
  return reverseOfPeriods(answering, shown, action)
}

/** "The 20-day average to 30": of the periods that the words name, those that are there go, and the others come back. */
function reverseOfPeriods(answering: Answering, shown: ShownIndicator, { authority }: AgentAction): Reverse {
  const named = (authority?.quote.match(/\d+/g) ?? []).map(Number)
  const present = periodsOf(shown) ?? []
  const others = present.filter((period) => !named.includes(period))
  if (named.length === 0 || others.length === 0) return undefined
  const periods = [...others, ...named.filter((period) => !present.includes(period))]
  const indicatorId = nameOf(shown, answering.reading.request.indicators)
  const params = { periods: periods.toSorted((one, other) => one - other) }
  return () => answering.use('set_chart_indicator', { op: 'configure', indicatorId, params })
}
