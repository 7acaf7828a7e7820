import type { ComponentType } from 'react'
import { create } from 'zustand'
import { importWithTexts } from '#app/i18n/i18n.ts'
import { importUntilLoaded } from '#app/platform/importWithRecovery.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'

export interface MarketDataProps {
  /** Whether the workspace has loaded, and knows its instruments. */
  hasWorkspace: boolean
  isBooting: boolean
  /** Whose instruments are checked against the catalogue. Null while nobody's are. */
  accountKey: string | null
}

type Part = ComponentType<MarketDataProps>

const useLoaded = create<{ MarketData?: Part; MarketUpkeep?: Part }>(() => ({}))

/**
 * The code that asks for the bars loads beside that of the surface, which is larger. So the bars are on their way while
 * the surface is loading. What keeps them live comes after the first of them.
 */
export async function loadMarketData(): Promise<void> {
  const { MarketData } = await importUntilLoaded(() => import('./MarketData.tsx'))
  useLoaded.setState({ MarketData })
  await afterFirstBars()
  const { MarketUpkeep } = await importWithTexts(() => import('./MarketUpkeep.tsx'), 'frame')
  useLoaded.setState({ MarketUpkeep })
}

export function MarketDataSlot(props: MarketDataProps) {
  const { MarketData, MarketUpkeep } = useLoaded()
  return (
    <>
      {MarketData && <MarketData {...props} />}
      {MarketUpkeep && <MarketUpkeep {...props} />}
    </>
  )
}
