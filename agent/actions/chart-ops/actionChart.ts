// The chart that an action is about: the context's, unless the action names another one.
import { hasSameScale } from '#agent/asking/charts/agentChartContext.ts'
import { isTurnUsableUnderReplay } from '#agent/asking/charts/agentChartState.ts'
import { inspectLayer } from '#agent/chart-layer/layerCommands.ts'
import { t } from '#app/i18n/i18n.ts'
import { viewLimitOf } from '#chart/host/viewLimits.ts'
import { layerIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { chartSeriesOf, isSettledSession } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf, chartIndexOf } from '#state/workspace/sessions/ChartSession.ts'
import { chartCountOf, chartTimeframeOf, followedStock } from '#state/workspace/symbols/chartSlots.ts'
import { ChartOpError } from './ChartOpError.ts'

const CHART_ID = /^chart-(\d)$/

export function chartIndexOfAction({ action, context }: Pick<ActionTurn, 'action' | 'context'>): number {
  return Number(CHART_ID.exec(action?.chartTarget?.chartId ?? context?.chartId ?? '')?.[1] ?? 0)
}

export function instrumentOfAction({ action, context }: Pick<ActionTurn, 'action' | 'context'>): string {
  return action?.chartTarget?.instrumentId ?? context?.instrumentId ?? ''
}

/**
 * Whether the action's chart, its bars or its drawings are still on their way, as after a reload, or on a phone that opens
 * the agent first. False when the chart shows something else, which no waiting would change.
 */
export function isActionChartLoading(turn: ActionTurn): boolean {
  const workspace = useAppStore.getState()
  const [chartIndex, instrumentId] = [chartIndexOfAction(turn), instrumentOfAction(turn)]
  if (chartIndex >= chartCountOf(workspace.chartLayout) || !followedStock(workspace, chartIndex)) return false
  const shown = chartSeriesOf(workspace, chartIndex)
  if (shown && shown.instrumentId !== lowerText(instrumentId)) return false
  // Such a view has no drawings, so they would never arrive.
  if (viewLimitOf(workspace, chartTimeframeOf(workspace, chartIndex))) return false
  const hasDrawings = inspectLayer({ chartIndex, layerId: layerIdOf(turn.id) }, [], { instrumentId }) !== undefined
  return !hasDrawings || !isSettledSession(workspace.chartSessions[chartIdOf(chartIndex)])
}

/** "Open MACD · chart 2". With one chart on screen, nobody asks which. */
export function withChartName(text: string, chartId: string): string {
  const { chartLayout } = useAppStore.getState()
  const number = chartIndexOf(chartId) + 1
  if (number === 1 && chartCountOf(chartLayout) === 1) return text
  return `${text} · ${t('chartAgent.symbolSwitch.onChart', { number })}`
}

export interface ChartCheck {
  /** The operation only makes sense on the timeframe that the answer was written about. */
  needsInterval?: boolean
  /** It names prices. */
  needsScale?: boolean
  /** The timeframe that the action itself has chosen. */
  interval?: string | undefined
  /** The replay that runs was begun by the action itself. */
  isOwnReplay?: boolean
}

/** Throws when the chart no longer shows what the answer was written about. The user may have scrolled meanwhile. */
export function assertChartUnchanged(
  turn: ActionTurn,
  { needsInterval, needsScale, interval, isOwnReplay }: ChartCheck,
): void {
  if (!isOwnReplay && !isTurnUsableUnderReplay(turn.context)) throw new ChartOpError('replay_unavailable')
  const workspace = useAppStore.getState()
  const chartIndex = chartIndexOfAction(turn)
  const shown = chartIndex < chartCountOf(workspace.chartLayout) ? chartSeriesOf(workspace, chartIndex) : undefined
  if (!shown) throw new ChartOpError('chart_unavailable')
  const expected = interval ?? turn.action?.chartTarget?.interval ?? turn.context?.interval
  // The context says nothing of how another chart than its own was adjusted.
  const known = turn.action?.chartTarget ? undefined : turn.context
  const isSame =
    shown.instrumentId === lowerText(instrumentOfAction(turn)) &&
    // Of a chart that it adds, an answer doesn't know the timeframe.
    (!needsInterval || expected === '' || shown.interval === normalizeTimeframe(expected)) &&
    (!needsScale || !known || hasSameScale(shown, known))
  if (!isSame) throw new ChartOpError('chart_changed')
}

/**
 * Called before anything is changed or noted down. When the chart passes none of the checks, nothing of the action could
 * be done. Then this throws with a text that sends the user back to the chart, and the card can be pressed again there.
 */
export function demandActionChart(turn: ActionTurn, checks: readonly (ChartCheck | undefined)[]): void {
  const codes = checks.map((check) => {
    try {
      if (check) assertChartUnchanged(turn, check)
      return undefined
    } catch (failure) {
      if (failure instanceof ChartOpError) return failure.code
      throw failure
    }
  })
  if (codes.includes(undefined)) return
  const reason = codes[0] === 'replay_unavailable' ? 'replayUnavailable' : 'chartChanged'
  throw new Error(t(`chartAgent.chartOps.err.${reason}`))
}
