import type { ComponentType } from 'react'
import { create } from 'zustand'
import { importUntilLoaded } from '#app/platform/importWithRecovery.ts'
import type { MarketDataProps } from './MarketData.tsx'

const useLoaded = create<{ MarketData?: ComponentType<MarketDataProps> }>(() => ({}))

/** Its code loads beside that of the surface, which is larger. So the bars are asked for while the surface is loading. */
export async function loadMarketData(): Promise<void> {
  const { MarketData } = await importUntilLoaded(() => import('./MarketData.tsx'))
  useLoaded.setState({ MarketData })
}

export function MarketDataSlot(props: MarketDataProps) {
  const { MarketData } = useLoaded()
  return MarketData && <MarketData {...props} />
}
