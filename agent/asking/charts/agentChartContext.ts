// Every question is bound to the chart that the user sees while asking. This file describes that chart, and tells later
// whether it is still the same.
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { shownMinutes } from '#chart/host/intraday/shownMinutes.ts'
import { UNLOADED_TIMEFRAMES } from '#market-data/charts/load/MainChartLoader.ts'
import { resolveInstrumentId, type InstrumentResolver } from '#market-data/instruments/resolveInstrument.ts'
import { isAgentChartContext, type AgentChartContext, type BarRange } from '#packages/core/agent/AgentChartContext.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { chartSeriesOf, isSettledSession } from '#state/agent/chartSeries.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { updateChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { checkInstrumentSupport, getAgentChartScope } from './agentChartScope.ts'
import { agentReplayCutoff } from './agentChartState.ts'

type Refusal = 'identity' | 'loading' | 'range' | 'span'
type Shown = BarRange | 'loading' | 'none'
type Capture = { ok: true; context: AgentChartContext } | { ok: false; reason: Refusal }

/** Longer than the oldest series. A wider range comes from bars with broken times. */
const MAX_SPAN_MS = 150 * 366 * DAY_MS
/** A bar can be dated by the end of its period, so the last one may lie ahead. */
const BARS_AHEAD = 2
const IDENTITY_RETRY_MS = 30_000
/** The view that reads its own minutes. */
export const INTRADAY = 'intraday'

const log = createLogger('AgentChartContext')
const resolutions = new Map<string, 'running' | { failedAt: number }>()
onStartFresh(() => resolutions.clear())

/** Describes the active chart, or says why it can't be described now. */
export function captureAgentChartContext(workspace: AppState): Capture {
  const chartIndex = Math.max(0, workspace.activeChartIndex)
  const series = chartSeriesOf(workspace, chartIndex)
  if (!series) return { ok: false, reason: 'identity' }
  const chartId = chartIdOf(chartIndex)
  const shown = visibleRangeOf(workspace, chartId, series.interval)
  const visible = typeof shown === 'object' ? shown : undefined
  const context: AgentChartContext = withoutUndefined({
    chartId,
    ...series,
    visibleFromMs: visible?.fromMs ?? 1,
    visibleToMs: visible?.toMs ?? 2,
    replayCutoffMs: agentReplayCutoff(workspace) ?? undefined,
  })
  // With a range that always passes, only the chart, the instrument and the interval can be wrong.
  if (!isAgentChartContext({ ...context, visibleFromMs: 1, visibleToMs: 2 })) return { ok: false, reason: 'identity' }
  if (!visible) return { ok: false, reason: shown === 'loading' ? 'loading' : 'range' }
  const latestMs = Date.now() + BARS_AHEAD * Math.max(DAY_MS, getMinutes(series.interval) * MINUTE_MS)
  if (!isAgentChartContext(context) || visible.toMs > latestMs) return { ok: false, reason: 'range' }
  return visible.toMs - visible.fromMs > MAX_SPAN_MS ? { ok: false, reason: 'span' } : { ok: true, context }
}

export function currentAgentChartContext(workspace: AppState = useAppStore.getState()): AgentChartContext | undefined {
  const capture = captureAgentChartContext(workspace)
  return capture.ok ? capture.context : undefined
}

/**
 * Describes the active chart when its instrument turned out to have no bars, such as a share on the morning before its
 * first trade. A question about it would otherwise seem to come without a chart.
 */
export function emptyChartContext(workspace: AppState): AgentChartContext | undefined {
  const chartIndex = Math.max(0, workspace.activeChartIndex)
  const session = workspace.chartSessions[chartIdOf(chartIndex)]
  const series = chartSeriesOf(workspace, chartIndex)
  if (!series || !session?.emptyMessage || session.loading || session.candles.length > 0) return undefined
  const nowMs = Date.now()
  const context = withoutUndefined({
    chartId: session.chartId,
    ...series,
    visibleFromMs: nowMs - DAY_MS,
    visibleToMs: nowMs,
    replayCutoffMs: agentReplayCutoff(workspace) ?? undefined,
  })
  return isAgentChartContext(context) ? context : undefined
}

/** Says what keeps the chart's bars from having the context's adjustment, if anything does. */
export function checkContextAdjustment(
  workspace: AppState,
  context: AgentChartContext,
): 'loading' | 'adjustment' | undefined {
  const session = workspace.chartSessions[chartIdOf(Math.max(0, workspace.activeChartIndex))]
  if (!isSettledSession(session)) return 'loading'
  const authority = session.marketAuthority
  if (!authority) return undefined
  const { instrumentId, interval, effectiveAdjustment, requestedAdjustment } = authority
  // The service answers with raw bars where an instrument has no adjusted ones.
  const agrees =
    effectiveAdjustment === context.adjustment ||
    (effectiveAdjustment === 'raw' && requestedAdjustment === context.adjustment)
  return lowerText(instrumentId) === context.instrumentId && interval === context.interval && agrees
    ? undefined
    : 'adjustment'
}

/** The context of a chart that the agent covers, with the bars that the user has chosen. */
export function withSelectedRange(workspace: AppState, range?: BarRange): AgentChartContext | undefined {
  const context = currentAgentChartContext(workspace)
  if (!context || checkInstrumentSupport(context.instrumentId, context.interval) !== 'ok') return undefined
  if (!range) return context
  if (!getAgentChartScope() && context.interval !== '1d') return undefined
  const { replayCutoffMs, ...shown } = context
  const selected = withoutUndefined({
    ...shown,
    selectedRange: { fromMs: range.fromMs, toMs: range.toMs },
    replayCutoffMs,
  })
  return isAgentChartContext(selected) ? selected : undefined
}

/** Whether the chart still shows what an earlier context describes. The user may have scrolled meanwhile. */
export function sameChartContext(
  current: AgentChartContext,
  earlier: AgentChartContext,
  { withInterval }: { withInterval: boolean },
): boolean {
  return (
    current.chartId === earlier.chartId &&
    current.instrumentId === earlier.instrumentId &&
    (!withInterval || current.interval === earlier.interval)
  )
}

/** Back-adjusted prices lie above those that are traded now, so a level of the one chart has no place on the other. */
export function hasSameScale(
  current: Pick<AgentChartContext, 'adjustment'>,
  earlier: Pick<AgentChartContext, 'adjustment'>,
): boolean {
  return (current.adjustment === 'hfq') === (earlier.adjustment === 'hfq')
}

/** Whether the bars of the context's chart have loaded and settled. */
export function isContextReady({ chartId, interval }: AgentChartContext): boolean {
  return interval === INTRADAY || isSettledSession(useAppStore.getState().chartSessions[chartId])
}

/** Equal for two contexts of one chart that is shown the same way, wherever it was scrolled to. */
export function contextTargetKey({ chartId, instrumentId, interval, adjustment }: AgentChartContext): string {
  return [chartId, instrumentId, interval, adjustment].join('|')
}

/**
 * Looks up the identity of the active chart's instrument when its record has none, as after a code was typed. Returns
 * whether the answer is still awaited.
 */
export function warmUpChartIdentity(resolver: InstrumentResolver = resolveInstrumentId): boolean {
  const workspace = useAppStore.getState()
  const symbol = selectCurrentStock(workspace)
  const key = canonicalSymbolKey(symbol)
  if (!symbol || !key || symbol.instrumentId) return false
  const earlier = resolutions.get(key)
  if (earlier === 'running') return true
  if (earlier && Date.now() - earlier.failedAt < IDENTITY_RETRY_MS) return false
  resolutions.set(key, 'running')
  void resolveIdentity(resolver, workspace.activeChartIndex, key).then((isResolved) => {
    if (isResolved) resolutions.delete(key)
    else resolutions.set(key, { failedAt: Date.now() })
  })
  return true
}

async function resolveIdentity(resolver: InstrumentResolver, chartIndex: number, key: string): Promise<boolean> {
  try {
    const instrumentId = await resolver(selectCurrentStock(useAppStore.getState())!)
    return updateChartSymbol(chartIndex, key, { instrumentId })
  } catch (error) {
    log.debug('No identity for', key, error)
    return false
  }
}

/** What the chart shows: from the opening of the first visible bar to that of the last one. A range has a length, also of one bar. */
function visibleRangeOf({ chartSessions }: AppState, chartId: string, interval: string): Shown {
  if (interval === INTRADAY) return shownMinutes.get(chartId) ?? 'none'
  const visible = chartSyncManager.controllerOf(chartId)?.shownBars()
  if (!visible || visible.end < visible.start) {
    const session = chartSessions[chartId]
    // A chart that has nothing to show, such as one of an instrument without bars, is never going to have a range.
    const isAsked = session !== undefined && session.requestId > 0 && !session.loading
    const isLoading = !isAsked && !session?.candles.length
    return isLoading && !UNLOADED_TIMEFRAMES.includes(interval) ? 'loading' : 'none'
  }
  const { time } = visible.candles
  const [fromMs, toMs] = [time[visible.start]!, time[visible.end]!]
  return { fromMs, toMs: Math.max(toMs, fromMs + 1) }
}
