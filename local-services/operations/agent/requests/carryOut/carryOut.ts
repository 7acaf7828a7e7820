// Does what a typed sentence asks for, once it is read.
import { MAIN_CHART_ID } from '#local-services/operations/agent/actions/workspaceAfter.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { REFUSALS } from '#local-services/operations/agent/wording/refusals.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { ActionHandler, Around, HandlersOf } from './ActionHandler.ts'
import { ALERT_ACTIONS } from './alertActions.ts'
import { CHART_ACTIONS } from './chartActions.ts'
import { chartsMeant, gridFor, panesOf } from './chartsMeant.ts'
import { DRAWING_ACTIONS } from './drawingActions.ts'
import { isMeant } from './drawingsMeant.ts'
import { INDICATOR_ACTIONS } from './indicatorActions.ts'
import { REPLAY_ACTIONS } from './replayActions.ts'
import type {
  ActionKind,
  AlertsMeant,
  Kept,
  RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import { SETTINGS_ACTIONS } from './settingsActions.ts'
import { UNDO_ACTIONS } from './undoAction.ts'
import { WATCHLIST_ACTIONS } from './watchlistActions.ts'

const HANDLERS: HandlersOf<RequestedAction> = {
  ...INDICATOR_ACTIONS,
  ...CHART_ACTIONS,
  ...DRAWING_ACTIONS,
  ...ALERT_ACTIONS,
  ...WATCHLIST_ACTIONS,
  ...REPLAY_ACTIONS,
  ...SETTINGS_ACTIONS,
  ...UNDO_ACTIONS,
}

/** Each chart has its own. All charts share the others, or only one can have it. */
const OF_EACH_CHART = new Set<ActionKind>([
  'show',
  'timeframe',
  'view',
  'draw',
  'drawLevels',
  'watch',
  'unwatch',
  'alert',
])
const OF_ALL_CHARTS = new Set<ActionKind>([
  ...(Object.keys(INDICATOR_ACTIONS) as ActionKind[]),
  ...(['type', 'scale', 'volume', 'display', 'analysis'] as const),
])
const WITHOUT_CHART = new Set(
  Object.keys({ ...ALERT_ACTIONS, ...WATCHLIST_ACTIONS, ...SETTINGS_ACTIONS, ...UNDO_ACTIONS }) as ActionKind[],
)
/** These read the charts that are named by themselves. */
const OF_THE_GRID = new Set<ActionKind>(['closeCharts', 'keepCharts'])

/** By the refusals of tools. */
const WHY_NOT: Partial<Record<string, Texts>> = {
  alert_missing: REFUSALS.alertMissing,
  not_in_watchlist: REFUSALS.notWatched,
  no_order_flow: REFUSALS.noOrderFlow,
  replay_not_active: REFUSALS.noReplay,
  view_no_change: REFUSALS.isSoAlready,
  already_in_watchlist: REFUSALS.isSoAlready,
  drawing_already_removed: REFUSALS.isSoAlready,
}

/** Each action sees the workspace as those before it have left it, and none of them sees what is to stay. */
export async function carryOut(
  answering: Answering,
  { actions, kept }: Pick<Around, 'actions' | 'kept'>,
): Promise<void> {
  const around = { actions, kept, asked: answering.reading.request }
  answering.isMeant = true
  answering.withoutSpared = (workspace) => withoutKept(workspace, kept)
  answering.turnTo()
  const grid = gridFor(actions, answering.reading.request)
  answering.quote = actions[0]?.quote ?? ''
  if (grid) await answering.use('set_workspace', { change: { what: 'grid', grid } })
  const spokenOf: string[] = []
  for (const action of actions) {
    if (answering.reading.turns.isOver) await answering.reading.turns.next()
    await carryOutOne(answering, action, { around, spokenOf })
  }
  answering.withoutSpared = (workspace) => workspace
  answering.turnTo()
  answering.isMeant = false
}

async function carryOutOne(
  answering: Answering,
  asked: RequestedAction,
  { around, spokenOf }: { around: Around; spokenOf: string[] },
): Promise<void> {
  const { kind, quote } = asked
  // "Two charts, BTC on the right" doesn't split the right one.
  const charts = kind === 'grid' || kind === 'addChart' ? undefined : asked.charts
  const { reading, proposals, steps } = answering
  answering.quote = quote
  // The page carries out nothing of a chart for a question that came without one.
  if (!reading.request.context && !WITHOUT_CHART.has(kind)) return tell(answering, REFUSALS.noChart)
  const named = namedCharts(answering, { kind, charts }, { around, spokenOf })
  if (charts && !named) return tell(answering, REFUSALS.whichChart)
  // All charts share their indicators, so that none can be left out.
  if (around.kept.charts.length > 0 && OF_ALL_CHARTS.has(kind)) {
    tell(answering, REFUSALS.nothingChanged)
    answering.startLine()
    return answering.say(REFUSALS.onAllCharts)
  }
  // "Pause the alerts on the right chart" is about those of what it shows.
  const shown = panesOf(reading.request).filter(({ chartId }) => named?.includes(chartId))
  const isOfShown = named && /Alerts?$/.test(kind) && !(asked as AlertsMeant).instrumentIds
  const action = isOfShown ? { ...asked, instrumentIds: shown.map(({ instrumentId }) => instrumentId) } : asked
  const before = {
    text: answering.text,
    proposals: proposals.length,
    steps: steps.length,
    panes: panesOf(reading.request),
  }
  const chartIds =
    OF_THE_GRID.has(kind) || !named ? [undefined] : OF_EACH_CHART.has(kind) ? mainLast(named) : named.slice(0, 1)
  for (const chartId of chartIds) {
    answering.turnTo(chartId)
    if (kind !== 'show') await fillNewChart(answering)
    await (HANDLERS[kind] as ActionHandler<typeof kind>)(answering, action as never, around)
  }
  if (named) {
    spokenOf.push(...named)
    // "This chart" is named by whoever looks at no other.
    if (!charts?.every((chart) => chart === 'this')) await keepTimeframes(answering, before.panes)
  }
  answering.turnTo()
  const isChanged = proposals.length > before.proposals
  const isOfOne = named?.length === 1 && panesOf(reading.request).length > 1
  if (isChanged && isOfOne && OF_ALL_CHARTS.has(kind)) tell(answering, REFUSALS.onAllCharts)
  const { state, errorCode = '' } = steps.at(-1) ?? {}
  const isRejected = steps.length > before.steps && state === 'rejected'
  if (isRejected && errorCode.startsWith('too_many')) return tell(answering, REFUSALS.notAll)
  if (isChanged || answering.text !== before.text) return
  // "The weekly chart of AAPL" may show weeks already, which is no news beside what has changed.
  const isSo = !isRejected || WHY_NOT[errorCode] === REFUSALS.isSoAlready
  if (isSo && around.actions.length > 1) return
  tell(answering, isRejected ? (WHY_NOT[errorCode] ?? REFUSALS.nothingChanged) : REFUSALS.isSoAlready)
}

/** Undefined when no chart is named, or when nobody can tell which one it is. */
function namedCharts(
  { reading }: Answering,
  { kind, charts }: Pick<RequestedAction, 'kind' | 'charts'>,
  { around: { kept, asked }, spokenOf }: { around: Around; spokenOf: readonly string[] },
): string[] | undefined {
  const panes = panesOf(reading.request)
  // "Close the right chart, and put the left one on weekly": only one is left by then.
  const isLastLeft = panes.length === 1 && panesOf(asked).length > 1
  const named = charts && (chartsMeant(charts, reading.request, spokenOf) ?? (isLastLeft ? [MAIN_CHART_ID] : undefined))
  const spared = chartsMeant(kept.charts, reading.request, []) ?? []
  if (spared.length === 0 || !OF_EACH_CHART.has(kind)) return named
  return (named ?? panes.map(({ chartId }) => chartId)).filter((chartId) => !spared.includes(chartId))
}

/** Once for each part of the sentence, though it may ask for several things. */
function tell(answering: Answering, texts: Texts): void {
  const request = answering.asWritten(answering.quote)
  if (answering.text.includes(fillText(texts[answering.reading.language], { request }))) return
  answering.startParagraph()
  answering.say(texts, { request })
}

/** The others may follow the main chart, and would have changed already. */
function mainLast(chartIds: readonly string[]): string[] {
  return chartIds.toSorted((one, other) => Number(one === MAIN_CHART_ID) - Number(other === MAIN_CHART_ID))
}

/**
 * Only the page knows what a chart will show that this answer adds. "Two charts, the right one weekly" names no instrument
 * for it, and means the one that the user looks at.
 */
async function fillNewChart(answering: Answering): Promise<void> {
  const { chartId, instrumentId } = answering.reading.request.context ?? {}
  if (instrumentId !== '') return
  answering.turnTo()
  const own = answering.instrument()
  answering.turnTo(chartId)
  if (own) await answering.use('switch_chart_symbol', { instrumentId: own.instrumentId })
}

/** "Put the left chart on weekly" is about no other chart, though others may follow it. */
async function keepTimeframes(answering: Answering, before: ReturnType<typeof panesOf>): Promise<void> {
  for (const { chartId, interval: timeframe } of before) {
    answering.turnTo(chartId)
    const isFollowing = answering.reading.request.context?.interval === '' && timeframe !== ''
    if (isFollowing) await answering.use('set_chart_view', { op: 'set_timeframe', timeframe })
  }
}

/** So that "all" means the others. Of averages that share an indicator, each is looked at when the others go. */
function withoutKept(request: TurnRequest, { indicators: kept, drawings: keptDrawings }: Kept): TurnRequest {
  const { indicators, userDrawings } = request
  const isKept = (id: string | undefined) =>
    kept.some(({ indicatorId, numbers }) => indicatorId === id && !numbers?.length)
  const drawings = userDrawings?.drawings.filter(({ type, points }) => {
    return !keptDrawings.some((one) => one.whose !== 'agent' && isMeant(type, points, one))
  })
  return {
    ...request,
    ...(indicators && { indicators: { ...indicators, active: indicators.active.filter(({ id }) => !isKept(id)) } }),
    ...(userDrawings &&
      drawings && {
        userDrawings: {
          ...userDrawings,
          drawings,
          total: userDrawings.total - userDrawings.drawings.length + drawings.length,
        },
      }),
  }
}
