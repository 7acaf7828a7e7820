/*
 * Turns a catalogue row into a StockInfo. The market is told from the identifier, the asset class
 * and the exchange, in that order, and the type from the asset class alone; without both there is
 * no record. Name, kind and data sources are then worked out separately, laid over the row's own
 * fields and passed through normalizeStockInfo. No state is kept here, so the result depends on
 * the row, the edition and the fixed tables.
 */
import { COIN_VENUE_NAMES } from '#packages/core/instruments/coinVenues.ts'
import { normalizeStockInfo } from '#packages/core/instruments/normalizeStockInfo.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { AssetType } from '#packages/core/markets/assetType.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import { contractNameOf, MAIN_CONTRACT_DIGITS, productByCode } from '#packages/core/markets/futures/futuresProducts.ts'
import { OVERSEAS_MARKETS, type MarketCode } from '#packages/core/markets/marketCode.ts'
import { lowerText, trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import type { CatalogInstrument } from '#packages/core/wire/catalogue.ts'
import { dataVenueOf } from './isTimeframeSupported.ts'

/**
 * Captures the market code at the front of a class or of a "global." identifier. The closing
 * hyphen keeps a code from matching the beginning of a longer word.
 */
const COUNTRY_CLASS = new RegExp(String.raw`^(?:global\.)?(${OVERSEAS_MARKETS.join('|').toLowerCase()})-`)
/**
 * Splits "RB2605.SHF" into RB, 2605 and SHF. The comparison needs capitals, so symbols are put in
 * upper case first.
 */
const CONTRACT = /^([A-Z]+)(\d{3,4})\.([A-Z]+)$/
const CHINESE = /\p{Script=Han}/u
const FX_CLASSES = ['fx', 'commodity', 'global-futures', 'crypto-spot', 'perpetual']

/** The first match decides. There is no type "commodity": a perpetual on one is a coin, and any other a future. */
const TYPES_BY_CLASS: [RegExp, AssetType][] = [
  [/future/, 'futures'],
  [/index/, 'index'],
  [/etf/, 'etf'],
  [/bond/, 'bond'],
  [/forex|^fx$/, 'forex'],
  [/crypto|perpetual/, 'crypto'],
  [/commodity|metal|energy/, 'futures'],
  [/stock|equity/, 'stock'],
]

const KINDS_KEPT = ['usd-m-perp', 'equity-perp', 'commodity-perp', 'index-perp', 'crypto-spot', 'us-stock']
/**
 * The first match decides, so the exact "global-futures" has to stand before the looser /future/,
 * which would make it "futures". A kind that names both an index and a future becomes "index", the
 * reverse of the order used for types.
 */
const KINDS_BY_PRODUCT: [RegExp, string][] = [
  [/^forex-spot$/, 'forex'],
  [/^commodity-spot$/, 'otc-spot'],
  [/^global-futures$/, 'cme-futures'],
  [/etf/, 'etf'],
  [/index/, 'index'],
  [/future/, 'futures'],
  [/stock/, 'stock'],
]

/** Returns null for a row whose market or type cannot be told. */
export function catalogInstrumentToStockInfo(row: CatalogInstrument): StockInfo | null {
  const market = marketOfCatalogInstrument(row)
  const type = assetTypeOfCatalogClass(row.assetClass)
  if (!market || !type) return null
  // The row is spread first so that the derived fields replace its own fields of the same name.
  return normalizeStockInfo({
    ...row,
    name: catalogDisplayName(row),
    code: row.displaySymbol,
    market,
    type,
    availabilityStatus: 'ready',
    tickSize: row.priceTick,
    adjustmentSupported: row.dataPlan?.adjustmentSupported,
    supportedIntervals: row.dataPlan?.intervals,
    productType: row.productKind,
    kind: kindOfCatalogInstrument(row),
    ...sourcesOfCatalogInstrument(row),
  })
}

/** The mainland edition names a futures contract after its product, whatever the catalogue calls it. */
export function catalogDisplayName(row: CatalogInstrument): string {
  const name = trimmedText(row.name) || row.displaySymbol
  if (EDITION !== 'cn' || marketOfCatalogInstrument(row) !== 'FUTURES') return name
  const [, letters = '', digits, exchange = ''] = CONTRACT.exec(upperText(row.displaySymbol)) ?? []
  const product = productByCode.get(letters)
  // AU9999.SGE has the letters of another exchange's gold future. There 9999 is the metal's purity, not the mark of a
  // main contract.
  if (product?.exchange !== normalizeFuturesExchange(exchange)) return name
  // For RB9999.SHF the digits alone decide; the product kind catches continuous contracts with
  // other digits. The ending is added once, even if the product's name already has it.
  if (digits === MAIN_CONTRACT_DIGITS || lowerText(row.productKind) === 'futures-continuous') {
    return product.name.endsWith('主连') ? product.name : `${product.name}主连`
  }
  // A name with Chinese characters is kept. For RB2605.SHF, a name such as "Other" gives way to
  // 螺纹钢2605.
  return CHINESE.test(name) ? name : contractNameOf(product, digits!)
}

export function marketOfCatalogInstrument({
  instrumentId,
  assetClass,
  exchange,
}: CatalogInstrument): MarketCode | null {
  const [id, classText] = [lowerText(instrumentId), lowerText(assetClass)]
  // The identifier goes before the class. A "global." identifier that names no overseas market
  // counts as FX.
  if (id.startsWith('global.')) return normalizeMarketCode(COUNTRY_CLASS.exec(id)?.[1] ?? 'FX')
  if (id.startsWith('cn.futures') || classText === 'cn-futures') return 'FUTURES'
  if (FX_CLASSES.includes(classText)) return 'FX'
  // The exchange is consulted when the class doesn't begin with an overseas market.
  return normalizeMarketCode(COUNTRY_CLASS.exec(classText)?.[1] ?? exchange)
}

export function assetTypeOfCatalogClass(assetClass: string): AssetType | undefined {
  return TYPES_BY_CLASS.find(([pattern]) => pattern.test(lowerText(assetClass)))?.[1]
}

function kindOfCatalogInstrument(row: CatalogInstrument): string | undefined {
  const productKind = lowerText(row.productKind)
  // Checked before the patterns, or "us-stock" would be reduced to "stock" and "equity-perp" would
  // find no kind at all.
  if (KINDS_KEPT.includes(productKind)) return productKind
  return KINDS_BY_PRODUCT.find(([pattern]) => pattern.test(productKind))?.[1]
}

function sourcesOfCatalogInstrument({ instrumentId, assetClass, dataPlan }: CatalogInstrument) {
  const provider = lowerText(dataPlan?.primaryProvider)
  const source =
    provider === 'infoway'
      ? provider
      : dataVenueOf({ instrumentId, klineSource: provider }, [...COIN_VENUE_NAMES.keys()])
  // A recognised source fills all three fields. Without one, the fallback depends on whether the
  // identifier or the class marks the row as mainland Chinese.
  if (source) return { catalogSource: source, quoteSource: source, klineSource: source }
  return instrumentId.startsWith('cn.') || lowerText(assetClass).startsWith('cn-')
    ? { catalogSource: 'tushare', quoteSource: 'tqsdk', klineSource: 'tushare' }
    : { catalogSource: 'backend-catalog', quoteSource: 'data-public-market', klineSource: 'data-analysis' }
}
