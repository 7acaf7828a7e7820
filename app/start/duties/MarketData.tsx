import { useAppDataRuntime } from '#market-data/charts/useAppDataRuntime.ts'
import type { MarketDataProps } from './MarketDataSlot.tsx'

/** Loads the main chart's bars. It shows nothing. */
export function MarketData({ hasWorkspace }: MarketDataProps) {
  useAppDataRuntime({ enabled: hasWorkspace })
  return null
}
