import { useAppDataRuntime, useTailAudit } from '#market-data/charts/useAppDataRuntime.ts'
import {
  useAutoSwitchInactiveSymbol,
  useRefreshCurrentSymbolBinding,
} from '#market-data/instruments/currentSymbolUpkeep.ts'

export interface MarketDataProps {
  /** Whether the workspace has loaded, and knows its instruments. */
  hasWorkspace: boolean
  isBooting: boolean
  /** Whose instruments are checked against the catalogue. Null while nobody's are. */
  accountKey: string | null
}

/** Keeps the charts supplied with bars and prices, and the current instrument's record up to date. It shows nothing. */
export function MarketData({ hasWorkspace, isBooting, accountKey }: MarketDataProps) {
  useAppDataRuntime({ enabled: hasWorkspace })
  useTailAudit({ enabled: hasWorkspace })
  useAutoSwitchInactiveSymbol({ enabled: accountKey !== null, accountKey })
  useRefreshCurrentSymbolBinding(!isBooting)
  return null
}
