/**
 * Holds the choices and limits of the watchlist import: which markets there are, which assets each
 * offers and which one is selected first. Texts are kept as translation keys, so the tables don't
 * depend on the language.
 */
export type ImportMarketId = 'cn' | 'hk' | 'us' | 'futures' | 'global'
export type ImportAssetId = 'stock' | 'etf' | 'index' | 'futures' | 'forex' | 'crypto' | 'commodity'

interface Choice<Id> {
  id: Id
  labelKey: string
  hintKey: string
}

export const MAX_IMPORT_STOCKS = 200
export const MAX_IMPORT_TEXT_LENGTH = 12_000
export const IMPORT_VERIFY_DELAY_MS = 250

const choice = <Id>(id: Id, label: string, hint: string): Choice<Id> => ({
  id,
  labelKey: `panelExtras.batchImport.${label}`,
  hintKey: `panelExtras.batchImport.${hint}`,
})

/**
 * Only the hints differ between these three markets. The labels are shared.
 */
const listedAssets = (market: 'Cn' | 'Hk' | 'Us'): Choice<ImportAssetId>[] => [
  choice('stock', 'assetStock', `assetHint${market}Stock`),
  choice('etf', 'assetEtf', `assetHint${market}Etf`),
  choice('index', 'assetIndex', `assetHint${market}Index`),
]

export const IMPORT_MARKETS: Choice<ImportMarketId>[] = [
  choice('cn', 'marketCn', 'hintCn'),
  choice('hk', 'marketHk', 'hintHk'),
  choice('us', 'marketUs', 'hintUs'),
  choice('futures', 'marketFutures', 'hintFutures'),
  choice('global', 'marketGlobal', 'hintGlobal'),
]

/**
 * Every market needs at least one entry, and its default below has to be among them, because the
 * dialog looks up the chosen asset's hint without a fallback.
 */
export const IMPORT_ASSETS: Record<ImportMarketId, Choice<ImportAssetId>[]> = {
  cn: listedAssets('Cn'),
  hk: listedAssets('Hk'),
  us: listedAssets('Us'),
  futures: [choice('futures', 'assetFutures', 'assetHintFutures')],
  global: [
    choice('forex', 'assetForex', 'assetHintForex'),
    choice('crypto', 'assetCrypto', 'assetHintCrypto'),
    choice('commodity', 'assetCommodity', 'assetHintCommodity'),
  ],
}

export const DEFAULT_IMPORT_ASSET: Record<ImportMarketId, ImportAssetId> = {
  cn: 'stock',
  hk: 'stock',
  us: 'stock',
  futures: 'futures',
  global: 'forex',
}
