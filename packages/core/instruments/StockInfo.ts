import type { AssetType } from '#packages/core/markets/assetType.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'

/** Dotted lower-case text of region, asset class, venue and code, such as `cn.stock.sse.600519`. */
export type InstrumentId = string

export interface ProviderBinding {
  source: string
  exchange?: string
  sourceSymbol?: string
  capabilities?: string[]
  quality?: string
}

/** An instrument as every screen, store and cache names it. An optional field is absent rather than empty. */
export interface StockInfo {
  code: string
  displaySymbol?: string
  /** The exchange-first spelling, such as `KQ.m@SHFE.rb`. */
  tqsdkSymbol?: string
  name: string
  aliases?: string[]
  market: MarketCode
  type: AssetType
  instrumentId?: InstrumentId
  marketGroup?: string
  productType?: string
  sessionProfile?: string
  category?: string
  catalogSource?: string
  quoteSource?: string
  klineSource?: string
  adjustmentSupported?: boolean
  supportedIntervals?: string[]
  providerBindings?: ProviderBinding[]
  underlying?: string
  settlementCurrency?: string
  currency?: string
  tickSize?: number
  lotSize?: number
  availabilityStatus?: 'ready' | 'unknown' | 'unsupported'
  kind?: string
}
