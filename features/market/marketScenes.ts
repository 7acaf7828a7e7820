import { useState } from 'react'
import { useStore } from 'zustand'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { rightPanelSectionStore } from '#state/workspace/ui/rightPanelSectionStore.ts'
import type { PanelKey } from './marketPanels.tsx'

const HOST = 'market'
const DEFAULT_SCENE = 'overview'
const A_SHARE_MARKETS = ['SH', 'SZ', 'BJ', 'CSI', 'SSE', 'SZSE', 'BSE']

export interface SceneGroup {
  key: string
  labelKey: string
  panels: readonly PanelKey[]
}

const scene = (key: string, ...panels: PanelKey[]): SceneGroup => ({
  key,
  labelKey: `sweepUi.marketTab.scenes.${key}`,
  panels,
})

const OVERVIEW = scene('overview', 'market')
const A_SHARES = [
  scene('overview', 'market', 'details', 'companyProfile', 'chipCard'),
  scene('results', 'forecasts', 'expresses', 'dividend', 'shareFloats'),
  scene('holders', 'top10Holders', 'top10FloatHolders', 'holderNumbers', 'holderTrades'),
  scene('trading', 'blockTrades', 'northTop10'),
]

/** What is known about an instrument, by its kind. A fund on a mainland exchange has no company behind it. */
export function sceneGroupsForMarket(market: string | undefined, type: string | undefined): readonly SceneGroup[] {
  const isCompany = type?.toLowerCase() === 'stock'
  return isCompany && A_SHARE_MARKETS.includes(market?.toUpperCase() ?? '') ? A_SHARES : [OVERVIEW]
}

/** The scene is shared and stored. What is collapsed lives with the tab. */
export function useMarketScenes() {
  const activeScene = useStore(rightPanelSectionStore, ({ sections }) => sections[HOST] ?? DEFAULT_SCENE)
  const [collapsedPanels, setCollapsedPanels] = useState<readonly PanelKey[]>([])
  return {
    activeScene,
    setActiveScene: (key: string) => rightPanelSectionStore.getState().setSection(HOST, key),
    collapsedPanels,
    toggleCollapse: (key: PanelKey) =>
      setCollapsedPanels((known) => (known.includes(key) ? known.filter((other) => other !== key) : [...known, key])),
    setAllCollapsed: (keys: readonly PanelKey[], isCollapsed: boolean) =>
      setCollapsedPanels((known) => [...known.filter((key) => !keys.includes(key)), ...(isCollapsed ? keys : [])]),
  }
}

/** The stored scene if the instrument has it, and else the first. */
export function shownSceneOf(
  stock: StockInfo,
  activeScene: string,
): { scenes: readonly SceneGroup[]; shown: SceneGroup } {
  const scenes = sceneGroupsForMarket(stock.market, stock.type)
  return { scenes, shown: scenes.find(({ key }) => key === activeScene) ?? scenes[0]! }
}
