import { useState } from 'react'
import { useStore } from 'zustand'
import { hasInfowayBinding } from '#market-data/instruments/sources/resolveMarketDataSource.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { hasEditionFeature, type EditionFeature } from '#packages/core/markets/edition.ts'
import { OVERSEAS_MARKETS } from '#packages/core/markets/marketCode.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'
import { rightPanelSectionStore } from '#state/workspace/ui/rightPanelSectionStore.ts'
import { hasTradingRules } from './MarketInstrument.ts'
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

/** Not every edition tells of everything. */
function inEdition(feature: EditionFeature, panel: PanelKey): PanelKey[] {
  return hasEditionFeature(feature) ? [panel] : []
}

/** It has no panels but a screen of its own. */
export const ORDER_FLOW = scene('orderflow')

const RULES_PANEL = 'infowayInstrumentResearch'

const OVERVIEW = scene('overview', 'market')
const FINANCIALS = scene('financials', 'infowayFinancials')
const WHOLE_MARKET = scene('wholeMarket', 'infowayMarketIntelligence')
const RULES = scene('rules', RULES_PANEL, 'infowayMarketProfile')
const POSITIONS = scene('positions', 'futHolding', 'futWsr')
const RULES_OF_INSTRUMENT = scene('rules', RULES_PANEL)

const A_SHARES = [
  scene('overview', 'market', 'details', 'companyProfile', 'chipCard'),
  scene('results', 'forecasts', 'expresses', 'dividend', 'shareFloats'),
  scene('holders', 'top10Holders', 'top10FloatHolders', 'holderNumbers', 'holderTrades'),
  scene(
    'trading',
    ...inEdition('dragon-tiger', 'topListSummary'),
    'blockTrades',
    ...inEdition('northbound', 'northTop10'),
  ),
]
const HK_AND_US = [scene('overview', 'market', 'infowaySecurityIntelligence'), FINANCIALS, WHOLE_MARKET, RULES]

/** What is known about an instrument, by its kind. Panels that can never have anything for it are left out. */
export function sceneGroupsForMarket(
  marketText: string | undefined,
  typeText: string | undefined,
): readonly SceneGroup[] {
  const [market, type] = [upperText(marketText), lowerText(typeText)]
  const isMainland = A_SHARE_MARKETS.includes(market)
  if (['FUTURES', 'FUT'].includes(market)) return [OVERVIEW, POSITIONS]
  if (type === 'futures') return [OVERVIEW, RULES_OF_INSTRUMENT]
  const isCovered = ['HK', 'US'].includes(market)
  const hasCalendar = isOneOf(market, OVERSEAS_MARKETS)
  if (['stock', ''].includes(type)) {
    if (isMainland) return A_SHARES
    if (isCovered) return HK_AND_US
    if (hasCalendar) return [OVERVIEW, FINANCIALS, RULES]
  }
  // No company is behind a fund or an index.
  if (isMainland) return [OVERVIEW]
  if (isCovered) return [OVERVIEW, WHOLE_MARKET, RULES]
  return [OVERVIEW, hasCalendar ? RULES : RULES_OF_INSTRUMENT]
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

/**
 * The stored scene if the instrument has it, and else the first. Panels of a source that doesn't know it are left out,
 * once the catalogue has told so: until then the chosen scene stays.
 */
export function shownSceneOf(
  stock: StockInfo,
  activeScene: string,
  isLookedUp: boolean,
): { scenes: readonly SceneGroup[]; shown: SceneGroup } {
  const isOffered = (key: PanelKey) =>
    !isLookedUp ||
    (key === RULES_PANEL ? hasTradingRules(stock) : !key.startsWith('infoway') || hasInfowayBinding(stock))
  const scenes: SceneGroup[] = sceneGroupsForMarket(stock.market, stock.type)
    .map((group) => ({ ...group, panels: group.panels.filter(isOffered) }))
    .filter(({ panels }) => panels.length > 0)
  // Nobody trades an index itself.
  if (lowerText(stock.type) !== 'index') scenes.push(ORDER_FLOW)
  return { scenes, shown: scenes.find(({ key }) => key === activeScene) ?? scenes[0]! }
}
