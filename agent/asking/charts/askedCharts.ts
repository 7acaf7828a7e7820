/*
 * Answers what a turn wants to know of the charts, reading the workspace store and the range
 * selection anew at each call. Its only own state is the load of the research module, which calls
 * of `prepare` share. `prepare` returns undefined when nothing is outstanding, so a caller gets a
 * promise only if there is something to wait for.
 */
import type { AskedCharts } from '#agent/sending/AskedCharts.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { agentChartState, isTurnUsableUnderReplay } from './agentChartState.ts'
import { captureAgentChartContext, warmUpChartIdentity } from './agentChartContext.ts'
import { agentRangeSelection, captureChartContext } from './AgentRangeSelection.ts'

const CHART_WAIT_MS = 8000
const CHART_CHECK_MS = 50

const log = createLogger('AskedCharts')
let researchLoad: Promise<void> | undefined
let isResearchLoaded = false

/** The page's charts, as the turn controller asks for them. */
export const askedCharts: AskedCharts = {
  prepare() {
    // Both waits start here, before either is awaited, so together they last as long as the longer
    // one.
    const research = isResearchLoaded ? undefined : (researchLoad ??= loadResearch())
    const chart = isChartLoading() ? waitForChart() : undefined
    return research && chart ? research.then(() => chart) : (research ?? chart)
  },
  captureContext: () => agentRangeSelection.captureContext(),
  captureChartContext,
  isSelectionPending: () => agentRangeSelection.store.getState().selecting,
  isIdentityPending: () => warmUpChartIdentity(),
  activeChartIndex: () => useAppStore.getState().activeChartIndex,
  activeSymbol: () => selectCurrentStock(useAppStore.getState())?.code,
  chartState: (supportsReplay) =>
    agentChartState(useAppStore.getState(), { features: { replayCutoff: supportsReplay } }),
  isTurnUsable: (context) => isTurnUsableUnderReplay(context),
}

function isChartLoading(): boolean {
  const capture = captureAgentChartContext(useAppStore.getState())
  return !capture.ok && capture.reason === 'loading'
}

/** Somebody who opens an instrument and asks at once means that instrument, though its bars are still on their way. */
async function waitForChart(): Promise<void> {
  // After the eight seconds this resolves without an error, so the bars may still be missing
  // afterwards.
  const lastMs = Date.now() + CHART_WAIT_MS
  while (isChartLoading() && Date.now() < lastMs) await delay(CHART_CHECK_MS)
}

/** Nobody who asks nothing needs it. */
async function loadResearch(): Promise<void> {
  try {
    await importWithRecovery(() => import('#agent/research/joinRequests.ts'))
    isResearchLoaded = true
  } catch (failure) {
    log.warn('The analyses of the charts cannot be described', failure)
    // The failure isn't passed on, so `prepare` doesn't reject for it. Forgetting the promise lets
    // the next `prepare` try again.
    researchLoad = undefined
  }
}
