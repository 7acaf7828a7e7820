// How a category, or a caller's market and asset type, is put to the catalogue.
import { EDITION_COUNTRY_STOCK_MARKETS } from '#packages/core/markets/edition.ts'
import { COUNTRY_MARKETS } from '#packages/core/markets/marketCode.ts'
import { lowerText, trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import type { CatalogRowFilter } from '#packages/core/wire/catalogue.ts'

export interface CatalogFilter extends CatalogRowFilter {
  query?: string
  /** The catalogue takes one class or kind at a time, so these two lists fan out into one search for each member. */
  assetClasses?: readonly string[]
  productKinds?: readonly string[]
  marketGroupByAssetClass?: Record<string, string>
  /** The catalogue cannot filter by this, so the page does. */
  subcategory?: string
  limit?: number
}

export interface CatalogParams {
  market?: string
  assetType?: string
  category?: string
  subcategory?: string
  keyword?: string
  query?: string
}

const listed = (assetClass: string): CatalogFilter => ({
  assetClass,
  productKind: assetClass,
  marketGroup: assetClass.slice(0, 2),
})

/** What begins the asset classes of these markets' listings. */
const REGIONS = ['US', ...COUNTRY_MARKETS].map(lowerText)

const GLOBAL_FILTERS = {
  'intl-futures': {
    assetClasses: ['global-futures', 'commodity', 'us-index', 'world-index'],
    marketGroup: 'intl-futures',
    marketGroupByAssetClass: { 'world-index': 'world' },
  },
  'precious-metals': { assetClasses: ['global-futures', 'commodity', 'perpetual'], marketGroup: 'precious-metals' },
  energy: { assetClasses: ['global-futures', 'commodity'], marketGroup: 'energy' },
  forex: { assetClass: 'fx', productKind: 'forex-spot', marketGroup: 'forex' },
  crypto: { assetClasses: ['crypto-spot', 'perpetual'], marketGroup: 'crypto' },
} satisfies Record<string, CatalogFilter>

const GLOBAL_ASSET_CLASSES = [
  ...'global-futures commodity us-index world-index fx crypto-spot perpetual us-stock us-etf kr-stock'.split(' '),
  ...[...EDITION_COUNTRY_STOCK_MARKETS].map((market) => `${market.toLowerCase()}-stock`),
]

/** A filter is looked up by "category/subcategory", then by "category/*", then by the category alone. */
const CATEGORY_FILTERS = new Map(
  Object.entries<CatalogFilter>({
    'a-stock': { assetClass: 'cn-stock' },
    etf: { assetClass: 'cn-etf' },
    index: { assetClass: 'cn-index' },
    'hk-stock': { assetClasses: ['hk-stock', 'hk-etf', 'hk-index'], marketGroup: 'hk' },
    'hk-stock/etf': listed('hk-etf'),
    'hk-stock/index': listed('hk-index'),
    'hk-stock/*': listed('hk-stock'),
    futures: { assetClass: 'cn-futures' },
    'futures/monthly': { assetClass: 'cn-futures', productKind: 'futures' },
    global: { assetClasses: GLOBAL_ASSET_CLASSES },
    ...Object.fromEntries(Object.entries(GLOBAL_FILTERS).map(([key, filter]) => [`global/${key}`, filter])),
    'global/us': listed('us-stock'),
    'global/kr': listed('kr-stock'),
    'global/*': {},
    'global-index': { productKinds: ['us-index', 'world-index'] },
    ...GLOBAL_FILTERS,
    'crypto/binance': { ...GLOBAL_FILTERS.crypto, exchange: 'BINANCE' },
    'crypto/okx': { ...GLOBAL_FILTERS.crypto, exchange: 'OKX' },
    ...Object.fromEntries(REGIONS.map((region) => [`${region}-stock`, listed(`${region}-stock`)])),
  }),
)

const CATEGORIES_FILTERED_BY_PAGE = ['a-stock', 'etf', 'index', 'futures']
const LISTED_TYPES = ['stock', 'etf', 'index']
const FILTER_BY_TYPE = new Map<string, CatalogFilter>([
  ['futures', { assetClass: 'cn-futures' }],
  ['forex', { assetClass: 'fx' }],
  ['crypto', GLOBAL_FILTERS.crypto],
])

/** `region` begins the asset classes of the market's listings. Where the class says it all, no exchange is needed. */
const MARKETS = new Map<string, { region?: string; exchange?: string }>([
  ['SH', { exchange: 'SSE' }],
  ['SZ', { exchange: 'SZSE' }],
  ['BJ', { exchange: 'BSE' }],
  ['HK', { region: 'hk', exchange: 'HKEX' }],
  ...REGIONS.map((region) => [region.toUpperCase(), { region }] as const),
  ['FUTURES', {}],
  ['FX', {}],
])

/** Empty for a category that the catalogue does not hold, such as "sector". */
export function categoryCatalogFilter(category = '', subcategory = ''): CatalogFilter {
  const keys = subcategory ? [`${category}/${subcategory}`, `${category}/*`, category] : [category]
  const filter = keys.map((key) => CATEGORY_FILTERS.get(key)).find(Boolean) ?? {}
  return subcategory && CATEGORIES_FILTERED_BY_PAGE.includes(category) ? { ...filter, subcategory } : filter
}

export function categoryFilterList(category: string, subcategory?: string): CatalogRowFilter[] {
  return fanOut(categoryCatalogFilter(category, subcategory)).filter((filter) => Object.values(filter).some(Boolean))
}

/** What the category says goes before the market and the asset type. */
export function catalogQueryFromParams(params: CatalogParams): CatalogFilter {
  const [market, type] = [upperText(params.market), lowerText(params.assetType)]
  const { region = 'cn', exchange } = MARKETS.get(market) ?? { exchange: market }
  const byType = FILTER_BY_TYPE.get(type) ?? { assetClass: LISTED_TYPES.includes(type) ? `${region}-${type}` : type }
  const byCategory = categoryCatalogFilter(params.category, params.subcategory)
  const hasClass = type || Object.keys(byCategory).length > 0
  return {
    ...byType,
    // A market alone must still narrow the search.
    exchange: exchange ?? (hasClass || market === 'FUTURES' ? undefined : market),
    ...byCategory,
    query: trimmedText(params.keyword) || trimmedText(params.query),
  }
}

export function fanOut(filter: CatalogFilter): CatalogRowFilter[] {
  const { assetClass, productKind, marketGroup, exchange, assetClasses, productKinds } = filter
  const single = { assetClass, productKind, marketGroup, exchange }
  if (!assetClasses) return productKinds?.map((kind) => ({ ...single, productKind: kind })) ?? [single]
  return assetClasses.map((member) => ({
    ...single,
    assetClass: member,
    marketGroup: filter.marketGroupByAssetClass?.[member] ?? marketGroup,
  }))
}
