import type { AskedCharts } from '#agent/sending/AskedCharts.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { agentChartState, isTurnUsableUnderReplay } from './agentChartState.ts'
import { warmUpChartIdentity } from './agentChartContext.ts'
import { agentRangeSelection, captureChartContext } from './AgentRangeSelection.ts'

/** The page's charts, as the turn controller asks for them. */
export const askedCharts: AskedCharts = {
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
