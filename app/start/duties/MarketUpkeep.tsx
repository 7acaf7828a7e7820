import { useEffect } from 'react'
import { useChartUpkeep } from '#market-data/charts/useChartUpkeep.ts'
import {
  useAutoSwitchInactiveSymbol,
  useRefreshCurrentSymbolBinding,
} from '#market-data/instruments/currentSymbolUpkeep.ts'
import { installRealtimeReconnectNotifier } from '#market-data/live/installRealtimeReconnectNotifier.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartCountOf } from '#state/workspace/symbols/chartSlots.ts'
import type { MarketDataProps } from './MarketDataSlot.tsx'

/** Keeps the charts' bars and prices live, and the records of their instruments up to date. It shows nothing. */
export function MarketUpkeep({ hasWorkspace, isBooting, accountKey }: MarketDataProps) {
  // The streams open with the first subscription, which comes next.
  useEffect(installRealtimeReconnectNotifier, [])
  useChartUpkeep({ enabled: hasWorkspace })
  useAutoSwitchInactiveSymbol({ enabled: accountKey !== null, accountKey })
  const chartCount = useAppStore(({ chartLayout }) => chartCountOf(chartLayout))
  return Array.from({ length: chartCount }, (_, chartIndex) => (
    <InstrumentUpkeep key={chartIndex} chartIndex={chartIndex} isEnabled={!isBooting} />
  ))
}

function InstrumentUpkeep({ chartIndex, isEnabled }: { chartIndex: number; isEnabled: boolean }) {
  useRefreshCurrentSymbolBinding(chartIndex, isEnabled)
  return null
}
