import type { InstrumentId, ProviderBinding } from '#packages/core/instruments/StockInfo.ts'
import type { BarInterval } from './bars.ts'
import type { StreamChannel } from './stream.ts'

export const MAX_CATALOG_PAGE_ROWS = 500
export const MAX_LOOKUPS_PER_REQUEST = 2000
export const MAX_SEARCH_GROUPS = 50

export const CATALOG_FILTER_KEYS = ['assetClass', 'productKind', 'marketGroup', 'exchange'] as const
export const CAPABILITY_CHANNELS = ['stream', 'rest', 'quote-snapshot', 'none'] as const

/** A row passes when it has every value given, in any letter case. */
export type CatalogRowFilter = Partial<Record<(typeof CATALOG_FILTER_KEYS)[number], string>>

interface DataPlan {
  primaryProvider: string
  channels: readonly StreamChannel[]
  intervals: readonly BarInterval[]
  adjustmentSupported: boolean
}

export interface CatalogInstrument {
  instrumentId: InstrumentId
  displaySymbol: string
  name: string
  /** The names, by locale. */
  localizedNames: Record<string, string>
  aliases: string[]
  assetClass: string
  productKind?: string
  exchange: string
  marketGroup?: string
  sessionProfile: string
  priceTick: number
  lotSize: number
  currency: string
  /** A suspended instrument is active; a delisted or expired one is not. */
  status: 'active' | 'inactive'
  providerBindings: ProviderBinding[]
  dataPlan: DataPlan
}

export interface CatalogPage {
  instruments: CatalogInstrument[]
  nextCursor?: string
  hasMore: boolean
}

export interface InstrumentReply {
  instrument: CatalogInstrument
}

export type Resolution = { lookup: string } & (
  | { status: 'resolved'; instrumentId: InstrumentId; instrument: CatalogInstrument }
  | { status: 'not_found' | 'ambiguous' }
)

/** The reply to `{lookups}`, in the same order. */
export interface ResolveReply {
  results: Resolution[]
}

export interface InstrumentGroupResult {
  key: string
  instruments: CatalogInstrument[]
  hasMore: boolean
}

/** The reply to `{query, limit, groups: [{key, filters}]}`. A row is in a group when it passes any of its filters. */
export interface GroupSearchReply {
  groups: InstrumentGroupResult[]
}

export interface ChannelCapability {
  channel: (typeof CAPABILITY_CHANNELS)[number]
  provider: string
  available: boolean
  notes?: string
}

export interface CapabilitiesReply {
  capabilities: Record<StreamChannel, ChannelCapability> & {
    infowayEnabled: boolean
    infowayDepthEnabled: boolean
    /** By the keys of `instrumentMarketKey`. */
    depthByMarket: Record<string, ChannelCapability>
  }
}
