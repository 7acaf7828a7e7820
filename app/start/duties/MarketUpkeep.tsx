import { useEffect } from 'react'
import { useChartUpkeep } from '#market-data/charts/useChartUpkeep.ts'
import {
  useAutoSwitchInactiveSymbol,
  useRefreshCurrentSymbolBinding,
} from '#market-data/instruments/currentSymbolUpkeep.ts'
import { installRealtimeReconnectNotifier } from '#market-data/live/installRealtimeReconnectNotifier.ts'
import type { MarketDataProps } from './MarketDataSlot.tsx'

/** Keeps the charts' bars and prices live, and the current instrument's record up to date. It shows nothing. */
export function MarketUpkeep({ hasWorkspace, isBooting, accountKey }: MarketDataProps) {
  // The streams open with the first subscription, which comes next.
  useEffect(installRealtimeReconnectNotifier, [])
  useChartUpkeep({ enabled: hasWorkspace })
  useAutoSwitchInactiveSymbol({ enabled: accountKey !== null, accountKey })
  useRefreshCurrentSymbolBinding(!isBooting)
  return null
}
