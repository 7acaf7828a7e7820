/*
 * Maps a short key to the component of a panel and the name of its heading. Scenes list their
 * panels by these keys and so decide which stand together. The components must render without
 * props, so a panel has to find its instrument by itself. The keys carry meaning: shownSceneOf
 * leaves out those that start with infoway when the instrument has no binding to that source,
 * except infowayInstrumentResearch, which goes by hasTradingRules. Renaming a key can therefore
 * change when its panel is shown.
 */
import type { ComponentType } from 'react'
import { ChipCardPanel } from './company/ChipCardPanel.tsx'
import { CompanyProfileCard } from './company/CompanyProfileCard.tsx'
import {
  BlockTradePanel,
  DividendPanel,
  ExpressPanel,
  ForecastPanel,
  HolderTradesPanel,
  ShareFloatPanel,
  Top10FloatHoldersPanel,
  Top10HoldersPanel,
} from './company/FundamentalCardPanels.tsx'
import { HolderNumbersPanel } from './company/HolderNumbersPanel.tsx'
import { NorthboundTop10Panel } from './company/NorthboundTop10Panel.tsx'
import { InfowayFinancialsPanel } from './financials/InfowayFinancialsPanel.tsx'
import { FutHoldingPanel, FutWsrPanel } from './futures/FuturesMarketPanels.tsx'
import { InstrumentResearchPanel } from './intelligence/InstrumentResearchPanel.tsx'
import { MarketIntelligencePanel } from './intelligence/MarketIntelligencePanel.tsx'
import { SecurityIntelligencePanel } from './intelligence/SecurityIntelligencePanel.tsx'
import { DetailsPanel, QuoteOverviewPanel } from './quotePanels.tsx'
import { TopListSummaryCard } from '#features/rankings/dragon/TopListSummaryCard.tsx'
import { InfowayMarketProfilePanel } from './InfowayMarketProfilePanel.tsx'

/** The panels of the market tab, each with the name of its heading. */
export const MARKET_PANELS = {
  market: { label: 'marketOverview', Panel: QuoteOverviewPanel },
  details: { label: 'detail', Panel: DetailsPanel },
  topListSummary: { label: 'dragonTigerSummary', Panel: TopListSummaryCard },
  companyProfile: { label: 'companyProfile', Panel: CompanyProfileCard },
  chipCard: { label: 'chipOverviewCard', Panel: ChipCardPanel },
  forecasts: { label: 'forecasts', Panel: ForecastPanel },
  expresses: { label: 'expresses', Panel: ExpressPanel },
  dividend: { label: 'dividend', Panel: DividendPanel },
  shareFloats: { label: 'shareFloats', Panel: ShareFloatPanel },
  top10Holders: { label: 'top10Holders', Panel: Top10HoldersPanel },
  top10FloatHolders: { label: 'top10FloatHolders', Panel: Top10FloatHoldersPanel },
  holderNumbers: { label: 'holderNumbers', Panel: HolderNumbersPanel },
  holderTrades: { label: 'holderTrades', Panel: HolderTradesPanel },
  blockTrades: { label: 'blockTrades', Panel: BlockTradePanel },
  northTop10: { label: 'northboundTop10', Panel: NorthboundTop10Panel },
  infowayFinancials: { label: 'globalFinancials', Panel: InfowayFinancialsPanel },
  infowayMarketProfile: { label: 'marketSessions', Panel: InfowayMarketProfilePanel },
  infowayMarketIntelligence: { label: 'marketIntelligence', Panel: MarketIntelligencePanel },
  infowaySecurityIntelligence: { label: 'securityIntelligence', Panel: SecurityIntelligencePanel },
  infowayInstrumentResearch: { label: 'instrumentResearch', Panel: InstrumentResearchPanel },
  futHolding: { label: 'futuresPositionRank', Panel: FutHoldingPanel },
  futWsr: { label: 'futuresWarehouse', Panel: FutWsrPanel },
} satisfies Record<string, { label: string; Panel: ComponentType }>

/**
 * The exact keys are known because the table is checked with satisfies. An annotation as a record
 * with string keys would widen this to string, and a misspelt panel in a scene would compile.
 * marketScenes imports the type alone, which doesn't load the panels.
 */
export type PanelKey = keyof typeof MARKET_PANELS
