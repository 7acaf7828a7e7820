import type { AskedCharts } from '#agent/sending/AskedCharts.ts'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { agentChartState, isTurnUsableUnderReplay } from './agentChartState.ts'
import { warmUpChartIdentity } from './agentChartContext.ts'
import { agentRangeSelection, captureChartContext } from './AgentRangeSelection.ts'

const log = createLogger('AskedCharts')
let researchLoad: Promise<void> | undefined
let isResearchLoaded = false

/** The page's charts, as the turn controller asks for them. */
export const askedCharts: AskedCharts = {
  prepare: () => (isResearchLoaded ? undefined : (researchLoad ??= loadResearch())),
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

/** Nobody who asks nothing needs it. */
async function loadResearch(): Promise<void> {
  try {
    await importWithRecovery(() => import('#agent/research/joinRequests.ts'))
    isResearchLoaded = true
  } catch (failure) {
    log.warn('The analyses of the charts cannot be described', failure)
    researchLoad = undefined
  }
}
