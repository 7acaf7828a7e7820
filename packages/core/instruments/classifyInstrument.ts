/*
 * Answers questions about an instrument from whichever fields its record happens to have. The
 * three functions that take a whole record ask the normalised identifier first and turn to market,
 * type and code when it does not settle the matter; without a record they answer false. Text is
 * brought to one case before it meets the constant sets and patterns: lower for identifiers,
 * groups and types, upper for codes and markets.
 */
import { isConvertibleBondCode } from '#packages/core/markets/codes/mainlandInstruments.ts'
import { normalizeAssetType, refineFxAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import {
  isAShareMarket,
  isCnMarketCode,
  normalizeMarketCode,
} from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { COUNTRY_MARKETS } from '#packages/core/markets/marketCode.ts'
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'
import type { KeyedSymbol } from './canonicalSymbolKey.ts'
import { normalizeInstrumentId } from './instrumentId.ts'

/** Currencies and spot commodities have three letters; futures (HG1/USD) and stablecoins (…/USDT) do not. */
const SPOT_PAIR = /^[A-Z]{3}\/[A-Z]{3}$/i

/** A `StockInfo`, or a catalogue row with its own words for the type. */
interface ClassifiedSymbol extends KeyedSymbol {
  displaySymbol?: string | undefined
  marketGroup?: string | undefined
  assetType?: string | undefined
  assetClass?: string | undefined
}

/**
 * The closing dot makes the asset class match as a whole word.
 */
const COMPLETE_HISTORY_ID = /^(?:cn\.(?:stock|etf|index|futures|futures-continuous)|global\.hk-stock)\./
const GLOBAL_HK_ID = /^global\.hk-(?:stock|index|etf)\./
const US_EQUITY_ID = /^global\.us-(?:stock|etf)\./
/**
 * Identifiers outside these two namespaces decide nothing about US equities.
 */
const CATALOG_ID = /^(?:global|cn)\./

const GLOBAL_MARKETS = new Set(['US', 'FX', ...COUNTRY_MARKETS])
const GLOBAL_GROUPS = new Set([
  ...'us forex crypto intl-futures precious-metals energy'.split(' '),
  ...COUNTRY_MARKETS.map(lowerText),
])
const GLOBAL_TYPES = new Set(['forex', 'crypto'])
/**
 * The pattern has no `i` flag, so the text must be in upper case. It accepts AAPL.US and BTC-PERP.
 */
const GLOBAL_ENDING = new RegExp(
  String.raw`(?:\.(?:US|NASDAQ|NYSE|AMEX|${COUNTRY_MARKETS.join('|')})|-(?:PERP|USDT|USDC))$`,
)
/**
 * Exactly one slash with text on both sides.
 */
const PAIR = /^[\w.-]+\/[\w.-]+$/

export function convertibleBondKind(instrument: {
  symbol?: unknown
  market?: unknown
  assetType?: unknown
}): 'convertible-bond' | null {
  const symbol = upperText(instrument.symbol)
  if (!symbol) return null
  const { stem, suffix } = splitSuffix(symbol)
  // A suffix, where there is one, overrides the market: 113050.SH is mainland whatever the record
  // says.
  const isMainland = suffix ? suffix === 'SH' || suffix === 'SZ' : isCnMarketCode(instrument.market)
  // The type "bond" is enough by itself. The digits count on the mainland only, because the same
  // number elsewhere is another instrument.
  const isBond = normalizeAssetType(instrument.assetType) === 'bond' || (isMainland && isConvertibleBondCode(stem))
  return isBond ? 'convertible-bond' : null
}

/** Whether an empty page of earlier bars from the service means that no earlier bars exist. */
export function hasCompleteServerHistory(symbol: ClassifiedSymbol | null | undefined): boolean {
  if (!symbol) return false
  // A match is a shortcut to true. Any other identifier falls through to market and type.
  if (COMPLETE_HISTORY_ID.test(normalizeInstrumentId(symbol.instrumentId))) return true
  const market = normalizeMarketCode(symbol.market, symbol.code)
  const type = normalizeAssetType(symbol.type)
  const productType = lowerText(symbol.productType)
  // Catalogue rows may carry the word in any of three fields, so one match is enough.
  const isA = (name: string) => type === name || lowerText(symbol.kind) === name || productType === name
  // An index on a mainland exchange ends here as false: 000001 in SH with type index is neither
  // stock nor ETF.
  if (isAShareMarket(market)) return type === 'stock' || isA('etf') || productType.endsWith('-etf')
  if (market === 'HK') return type === 'stock' || productType === 'hk-stock'
  return market === 'FUTURES' && isA('futures')
}

/** Hong Kong does not count, although the global catalogue lists it. */
export function isGlobalMarketInstrument(symbol: ClassifiedSymbol | null | undefined): boolean {
  if (!symbol) return false
  const id = normalizeInstrumentId(symbol.instrumentId)
  // A global identifier settles the answer here; a `cn.` one still goes through the checks below.
  if (id.startsWith('global.')) return !GLOBAL_HK_ID.test(id)
  if (GLOBAL_GROUPS.has(lowerText(symbol.marketGroup)) || GLOBAL_MARKETS.has(upperText(symbol.market))) return true
  // `||` rather than `??`, so that an empty asset type gives way to the type.
  if (GLOBAL_TYPES.has(lowerText(symbol.assetType || symbol.type))) return true
  const shown = upperText(symbol.displaySymbol || symbol.code)
  // Last resort, the spelling alone: btc-perp becomes BTC-PERP and matches by its ending.
  return !shown.endsWith('.HK') && (GLOBAL_ENDING.test(shown) || PAIR.test(shown))
}

export function isUsEquityInstrument(symbol: ClassifiedSymbol | null | undefined): boolean {
  if (!symbol) return false
  const id = normalizeInstrumentId(symbol.instrumentId)
  // A catalogue identifier decides alone, so `global.index.infoway.spx` is no equity even with
  // market US.
  if (CATALOG_ID.test(id)) return US_EQUITY_ID.test(id)
  const kind = lowerText(symbol.kind)
  const assetClass = lowerText(symbol.assetClass)
  // Must come before the market test, which would otherwise let an index such as SPX in the US
  // market pass as an equity.
  if (lowerText(symbol.type) === 'index' || kind === 'index' || assetClass.includes('index')) return false
  return upperText(symbol.market) === 'US' || kind === 'us-stock' || assetClass.startsWith('us-')
}

/** Over-the-counter instruments: whatever volume their feed reports is one dealer's, so it is not shown. */
export function hasNoCentralizedVolume({ symbolCode }: { symbolCode?: string | null | undefined }): boolean {
  return SPOT_PAIR.test(symbolCode ?? '') && refineFxAssetType(symbolCode, 'stock') !== 'crypto'
}
