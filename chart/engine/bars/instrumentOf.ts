import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'

/** A chart's instrument, as questions about its trading hours take it. */
export function instrumentOf(state: Readonly<ChartState>): SessionInstrument {
  return {
    symbol: state.currentSymbolCode,
    market: state.currentMarket,
    type: state.currentAssetType,
    kind: state.currentSymbolKind,
    category: state.currentSymbolCategory,
    sessionProfile: state.currentSessionProfile,
  }
}
