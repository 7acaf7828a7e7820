import { createStore } from 'zustand/vanilla'
import { barTimeText } from '#agent/answers/answerInstrument.ts'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { ChartController } from '#chart/engine/ChartController.ts'
import type { BarRange as ChartBarRange } from '#chart/engine/input/range/BarRange.ts'
import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import type { AgentChartContext, BarRange } from '#packages/core/agent/AgentChartContext.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'
import { isSignedIn, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { selectActiveTimeframe, selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { openChartAgent } from '#agent/asking/entry/agentRequests.ts'
import {
  contextTargetKey,
  currentAgentChartContext,
  emptyChartContext,
  INTRADAY,
  isContextReady,
  warmUpChartIdentity,
  withSelectedRange,
} from './agentChartContext.ts'
import { checkInstrumentSupport, getAgentChartScope } from './agentChartScope.ts'

/** Bars that the user has marked on the chart. */
export interface SelectedBars extends BarRange, Pick<AgentChartContext, 'instrumentId' | 'interval'> {
  barCount: number
}

interface SelectionView {
  selection: SelectedBars | null
  /** The user is dragging over the bars, or is about to. */
  selecting: boolean
  /** Why the selection can't be used, or empty. */
  error: string
}

interface StoredSelection {
  range: SelectedBars
  /** The chart on which the bars were marked. */
  target: string
  scope: AccountScope
}

/** A selection that waits for the end of the drag. */
interface Operation {
  conversationKey: string
  controller: ChartController
  target: string
  scope: AccountScope
  /** The open times of the bars as they were when the drag began. */
  barTimes: Float64Array
}

const NOTHING: SelectionView = { selection: null, selecting: false, error: '' }

/**
 * The bars that a question is about. Each conversation has its own selection, which lives as long as the panel. The
 * chart shows it as a highlight, which this object owns and restores after the chart has changed its bars.
 */
export class AgentRangeSelection {
  readonly store = createStore<SelectionView>(() => NOTHING)

  private readonly owner = Symbol('agent')
  private readonly selections = new Map<string, StoredSelection>()
  private conversationKey = ''
  private operation: Operation | undefined
  private onSelected: (() => void) | undefined
  private isPanelShown = false
  /** The toast that says what to do on a chart without the panel. */
  private hintId = ''
  private stopFollowing: Release | undefined

  /** Follows the charts and the account until the panel closes. Everything is forgotten then. */
  attach(onSelected: () => void): Release {
    this.onSelected = onSelected
    this.stopFollowing ??= this.follow()
    return () => {
      if (!this.operation) this.close()
    }
  }

  /**
   * Where the panel covers the chart, it gives way to the choice of bars, and comes back with its end. Whoever returns to it
   * earlier has given up the choice.
   */
  showPanel(): Release {
    this.isPanelShown = true
    this.cancel()
    return () => {
      this.isPanelShown = false
      if (this.operation) this.hintId = notify.info(t('chartAgent.composer.selecting'))
    }
  }

  private follow(): Release {
    let frame = 0
    const restoreSoon = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => this.restoreHighlight())
    }
    return releaseAll(
      watchWorkspace(readShownChart, () => this.reconsider()),
      watchWorkspace(readShownBars, restoreSoon),
      subscribeAuthIdentityChange(() => this.forgetAll()),
      () => cancelAnimationFrame(frame),
    )
  }

  close(): void {
    this.stopFollowing?.()
    this.stopFollowing = undefined
    this.forgetAll()
  }

  showConversation(conversationKey: string): void {
    if (conversationKey === this.conversationKey) return
    this.conversationKey = conversationKey
    this.reconsider()
  }

  /** Lets the user mark bars on the active chart. */
  begin(): void {
    const start = this.prepare()
    if (typeof start === 'string') {
      this.store.setState({ error: t(start) })
      return
    }
    this.cancel()
    this.operation = start
    this.store.setState({ selecting: true, error: '' })
    start.controller.beginRangeSelection((range) => this.complete(start, range), this.owner)
  }

  cancel(): void {
    const { operation } = this
    if (!operation) return
    this.endOperation()
    operation.controller.cancelRangeSelection(this.owner)
    this.restoreHighlight()
  }

  clear(): void {
    this.cancel()
    this.clearHighlights()
    this.selections.delete(this.conversationKey)
    this.store.setState(NOTHING)
  }

  /**
   * The context of a question that is sent now: null when there is no chart to ask about, undefined when there is a
   * selection that can't be used. `error` then says why.
   */
  captureContext(): AgentChartContext | null | undefined {
    if (this.operation) return this.refuse('finishFirst')
    const stored = this.selections.get(this.conversationKey)
    if (!stored) {
      this.store.setState({ error: '' })
      return captureChartContext()
    }
    const context = withSelectedRange(useAppStore.getState())
    if (!context || !isContextReady(context)) return this.refuse('barsUnavailable')
    if (contextTargetKey(context) !== stored.target) return this.refuse('chartSwitched')
    const controller = controllerOf(context)
    const isShown = isAccountScopeCurrent(stored.scope) && controller && findBars(controller, stored.range)
    const selected = isShown ? withSelectedRange(useAppStore.getState(), stored.range) : undefined
    if (!selected) return this.refuse('outOfView')
    this.store.setState({ error: '' })
    return selected
  }

  private refuse(reason: string): undefined {
    this.store.setState({ error: t(`chartAgent.selectionLogic.${reason}`) })
  }

  /** Everything that a selection needs, or the key of the text that says what is missing. */
  private prepare(): Operation | string {
    const scope = captureAccountScope()
    if (!scope) return `chartAgent.selectionLogic.${isSignedIn() ? 'authSyncing' : 'loginFirst'}`
    const context = currentAgentChartContext()
    if (!context) {
      const isPending = !selectCurrentStock(useAppStore.getState())?.instrumentId && warmUpChartIdentity()
      return `chartAgent.selectionLogic.${isPending ? 'identityPending' : 'chartNotReady'}`
    }
    // The intraday view has minutes, and no bars to drag over.
    if (context.interval === INTRADAY) return 'chartAgent.scope.selectionInterval'
    const hasScope = getAgentChartScope() !== null
    if (!hasScope && context.interval !== '1d') return 'chartAgent.selectionLogic.dailyOnly'
    const support = checkInstrumentSupport(context.instrumentId, context.interval)
    if (support !== 'ok' && !hasScope) return 'chartAgent.selectionLogic.aShareOnly'
    if (support === 'interval') return 'chartAgent.scope.selectionInterval'
    if (support === 'market') return 'chartAgent.scope.selectionMarket'
    const controller = controllerOf(context)
    if (!controller || !isContextReady(context)) return 'chartAgent.selectionLogic.barsNotReady'
    return {
      conversationKey: this.conversationKey,
      controller,
      target: contextTargetKey(context),
      scope,
      barTimes: barTimesOf(controller).slice(),
    }
  }

  /** The chart calls this once for each drag, also for one that was cancelled or replaced. */
  private complete(operation: Operation, drawn: ChartBarRange | null): void {
    if (operation !== this.operation) return
    this.endOperation()
    const { controller, scope, target } = operation
    const context = currentAgentChartContext()
    const isSameChart =
      isAccountScopeCurrent(scope) &&
      operation.conversationKey === this.conversationKey &&
      context &&
      isContextReady(context) &&
      contextTargetKey(context) === target &&
      controllerOf(context) === controller
    if (!isSameChart) {
      controller.clearRangeSelectionHighlightIfOwned(this.owner)
      return
    }
    if (!drawn) return this.restoreHighlight()
    const range = { fromMs: drawn.startTime, toMs: drawn.endTime }
    const hasSameBars = holdsInOneRow(barTimesOf(controller), operation.barTimes)
    const bars = findBars(controller, range)
    if (!hasSameBars || !bars || !withSelectedRange(useAppStore.getState(), range)) {
      controller.clearRangeSelectionHighlightIfOwned(this.owner)
      this.refuse(hasSameBars ? 'minBars' : 'barsChanged')
      return this.restoreHighlight()
    }
    const { instrumentId, interval } = context
    this.keep({ range: { ...range, instrumentId, interval, barCount: bars.barCount }, target, scope })
    this.onSelected?.()
  }

  private endOperation(): void {
    this.operation = undefined
    notify.dismiss(this.hintId)
    this.store.setState({ selecting: false })
    if (!this.isPanelShown) openChartAgent()
  }

  private keep(selection: StoredSelection): void {
    this.selections.set(this.conversationKey, selection)
    this.store.setState({ selection: selection.range, error: '' })
  }

  /** The chart, the conversation or the account is another one now. */
  private reconsider(): void {
    this.cancel()
    this.clearHighlights()
    const stored = this.selections.get(this.conversationKey)
    this.store.setState({ selection: stored?.range ?? null, error: '' })
    if (!stored) return
    const context = currentAgentChartContext()
    if (context && contextTargetKey(context) === stored.target) this.restoreHighlight()
    else this.refuse('chartSwitched')
  }

  private restoreHighlight(): void {
    const stored = this.selections.get(this.conversationKey)
    const context = stored && isAccountScopeCurrent(stored.scope) && withSelectedRange(useAppStore.getState())
    if (!context || !isContextReady(context) || contextTargetKey(context) !== stored.target) return
    const controller = controllerOf(context)
    const bars = controller && findBars(controller, stored.range)
    if (!bars) return
    controller.restoreRangeSelectionHighlightIfAvailable(bars.start, bars.end, this.owner)
    // Bars that were missing have arrived within the range.
    if (bars.barCount !== stored.range.barCount) {
      this.keep({ ...stored, range: { ...stored.range, barCount: bars.barCount } })
    }
  }

  private clearHighlights(): void {
    for (const chartId of Object.keys(useAppStore.getState().chartSessions)) {
      chartSyncManager.controllerOf(chartId)?.clearRangeSelectionHighlightIfOwned(this.owner)
    }
  }

  private forgetAll(): void {
    this.cancel()
    this.clearHighlights()
    this.selections.clear()
    this.store.setState(NOTHING)
  }
}

export const agentRangeSelection = new AgentRangeSelection()
onStartFresh(() => agentRangeSelection.close())

/** "2024-03-05 10:30 to 2024-03-05 15:00 · 4 bars", each bar as the chart names it. */
export function selectedBarsLabel({ fromMs, toMs, instrumentId, interval, barCount }: SelectedBars): string {
  const textOf = (timeMs: number) => barTimeText(timeMs, interval, instrumentId)
  return t('chartAgent.selectionLogic.label', { from: textOf(fromMs), to: textOf(toMs), count: barCount })
}

/** The active chart without a choice of bars, once its own bars are there, or are known not to exist. */
export function captureChartContext(): AgentChartContext | null {
  const context = currentAgentChartContext()
  return context && isContextReady(context) ? context : (emptyChartContext(useAppStore.getState()) ?? null)
}

function readShownChart(): unknown[] {
  const workspace = useAppStore.getState()
  const { klineAdjust } = useChartPreferencesStore.getState()
  const symbolKey = canonicalSymbolKey(selectCurrentStock(workspace))
  return [workspace.activeChartIndex, symbolKey, selectActiveTimeframe(workspace), klineAdjust]
}

function readShownBars(): unknown[] {
  const { chartSessions, activeChartIndex } = useAppStore.getState()
  return [chartSessions[chartIdOf(activeChartIndex)]?.dataVersion]
}

function controllerOf({ chartId }: AgentChartContext): ChartController | undefined {
  return chartSyncManager.controllerOf(chartId)
}

function barTimesOf(controller: ChartController) {
  const { time, length } = controller.getViewport().getAllCandles()
  return time.subarray(0, length)
}

function findBars(
  controller: ChartController,
  { fromMs, toMs }: BarRange,
): { start: number; end: number; barCount: number } | undefined {
  const times = barTimesOf(controller)
  const [start, end] = [lastAtOrBefore(times, fromMs), lastAtOrBefore(times, toMs)]
  return times[start] === fromMs && times[end] === toMs && start < end
    ? { start, end, barCount: end - start + 1 }
    : undefined
}

/** Whether the chart still has the bars that it had. Earlier ones may have loaded, and new ones may have begun. */
function holdsInOneRow(times: Float64Array, noted: Float64Array): boolean {
  const start = times.indexOf(noted[0]!)
  return start >= 0 && noted.every((time, index) => times[start + index] === time)
}
