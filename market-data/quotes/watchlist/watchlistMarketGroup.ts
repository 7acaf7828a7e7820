// The sections under which the watchlist panels group their rows.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { CRYPTO_BASE_SYMBOLS } from '#packages/core/markets/codes/cryptoSymbols.ts'
import { normalizeAssetType, pairBaseOf } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { EDITION_COUNTRY_STOCK_MARKETS } from '#packages/core/markets/edition.ts'
import { COUNTRY_MARKETS, type CountryMarket } from '#packages/core/markets/marketCode.ts'
import { invertGroups } from '#packages/core/records/invertGroups.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'

export type WatchlistMarketGroup =
  | 'INDEX'
  | 'A_STOCK'
  | 'ETF'
  | 'BOND'
  | 'HK'
  | 'US_STOCK'
  | CountryMarket
  | 'FUTURES'
  | 'PRECIOUS_METALS'
  | 'ENERGY'
  | 'INTL_FUTURES'
  | 'CRYPTO'
  | 'FX'
  | 'OTHER'

/**
 * Maps a text to its group. The tables below are written the other way round, group first, and
 * inverted. Market keys are in upper case and the others in lower case, matching how the lookups
 * convert their text.
 */
type Groups = ReadonlyMap<string, WatchlistMarketGroup>

const MAINLAND_MARKETS = ['SH', 'SZ', 'BJ', 'CN', 'CSI']
/**
 * Only in these markets does a category decide the group. The empty text stands for a row without
 * a market. Mainland markets and HK are left out, so an ETF in SZ stays `ETF` even with the
 * category `energy`.
 */
const MARKETS_BY_CATEGORY = ['', 'FX', 'US', ...COUNTRY_MARKETS]

const BY_MARKET: Groups = invertGroups({ HK: ['HK'], US_STOCK: ['US'], KR: ['KR'], FUTURES: ['FUTURES'] })
const BY_MAINLAND_TYPE: Groups = invertGroups({ ETF: ['etf'], BOND: ['bond'] })
const BY_FX_TYPE: Groups = invertGroups({ CRYPTO: ['crypto'], INTL_FUTURES: ['futures'] })
const BY_CATEGORY: Groups = invertGroups({
  INTL_FUTURES: ['intl-futures'],
  ENERGY: ['energy'],
  PRECIOUS_METALS: ['precious-metals'],
  FX: ['forex'],
  CRYPTO: ['crypto'],
  US_STOCK: ['us'],
  KR: ['kr'],
  OTHER: ['asia'],
})
const BY_SESSION_PROFILE: Groups = invertGroups({
  CRYPTO: ['crypto-24x7'],
  PRECIOUS_METALS: ['intl-metals-spot', 'cme-metals'],
  ENERGY: ['intl-energy-spot', 'cme-energy'],
  INTL_FUTURES: ['cme-grains', 'cme-index'],
})
/**
 * `GC1`, `CL1` and the like end in 1, so this table has to be asked before the rule that takes
 * such a base for a future.
 */
const BY_PAIR_BASE: Groups = invertGroups({
  PRECIOUS_METALS: ['XAU', 'XAG', 'XPT', 'XPD', 'GC1', 'SI1'],
  ENERGY: ['WTI', 'XBR', 'CL1', 'HO1', 'NG1'],
})

export function watchlistMarketGroup(
  marketText: string | undefined,
  typeText?: string,
  sessionProfile?: string,
  category?: string,
): WatchlistMarketGroup {
  const [market, type] = [upperText(marketText), normalizeAssetType(typeText)]
  // An index is grouped as such in whatever market it is listed, so this comes before the category
  // and the market.
  if (type === 'index') return 'INDEX'
  // False for a market outside the list and undefined for an unknown category. Both fall through
  // to the market rules.
  const byCategory = MARKETS_BY_CATEGORY.includes(market) && catalogGroupFor(category)
  if (byCategory) return byCategory
  if (MAINLAND_MARKETS.includes(market)) return BY_MAINLAND_TYPE.get(type) ?? 'A_STOCK'
  // The session profile is more precise than the type: `futures` with `cme-energy` gives `ENERGY`,
  // where the type alone would give `INTL_FUTURES`.
  if (market === 'FX') return BY_SESSION_PROFILE.get(lowerText(sessionProfile)) ?? BY_FX_TYPE.get(type) ?? 'FX'
  return BY_MARKET.get(market) ?? countryGroupOf(market) ?? 'OTHER'
}

/**
 * Undefined means that the category is unknown, and callers then go on to other evidence. A
 * country code also counts as a category: `jp` is looked up as `JP`.
 */
export function catalogGroupFor(category: string | undefined): WatchlistMarketGroup | undefined {
  return BY_CATEGORY.get(lowerText(category)) ?? countryGroupOf(upperText(category))
}

/** Tells the group of a global instrument by its symbol, for rows that know no category. */
export function globalSymbolGroup(symbol: string, typeText?: string): WatchlistMarketGroup | undefined {
  // Tested on the whole symbol, before a base is taken from it.
  if (upperText(symbol).startsWith('XYZ:GOLD')) return 'PRECIOUS_METALS'
  const [base, type] = [pairBaseOf(symbol), normalizeAssetType(typeText)]
  if (base === null) return undefined
  // Coins come before commodities and futures, so a base known as a coin is never judged by its
  // ending.
  if (type === 'crypto' || CRYPTO_BASE_SYMBOLS.has(base)) return 'CRYPTO'
  const commodity = BY_PAIR_BASE.get(base)
  if (commodity) return commodity
  // The front month of a future is its root followed by 1, as in ZC1/USD.
  if (type === 'futures' || base.endsWith('1')) return 'INTL_FUTURES'
  // Without a type, only three letters on both sides of the slash pass for a currency pair, as in
  // EUR/USD.
  return type === 'forex' || /^[A-Z]{3}\/[A-Z]{3}$/i.test(symbol) ? 'FX' : undefined
}

/** A global instrument that the catalogue has not described yet is placed by its symbol. */
export function marketGroupOf({
  code,
  market,
  type,
  sessionProfile,
  category,
  marketGroup,
}: StockInfo): WatchlistMarketGroup {
  // A category that names no group gives way to the stored `marketGroup`, which is then read as a
  // category itself.
  const group = catalogGroupFor(category) ? category : marketGroup
  // The symbol is asked only when neither field names a group. `WTI/USD` in the market `FX`
  // without a category becomes `ENERGY` this way.
  const bySymbol = market === 'FX' && type !== 'index' && !catalogGroupFor(group) && globalSymbolGroup(code, type)
  return bySymbol || watchlistMarketGroup(market, type, sessionProfile, group)
}

/**
 * Undefined means no country market at all. `OTHER` means a country market whose stocks this
 * edition does not list.
 */
function countryGroupOf(market: string): WatchlistMarketGroup | undefined {
  if (!isOneOf(market, COUNTRY_MARKETS)) return undefined
  return EDITION_COUNTRY_STOCK_MARKETS.has(market) ? market : 'OTHER'
}
