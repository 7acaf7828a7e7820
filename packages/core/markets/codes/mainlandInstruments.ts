/*
 * Sorts mainland instruments into stocks, funds, indices and bonds by their exchange and the
 * leading digits of their code. The code and the market are first split from the symbol, on
 * whichever side the exchange stands, and the separate checks work on these parts.
 * `isCnExchangeInstrument` joins them and adds futures contracts; the order of its steps matters,
 * since an early refusal keeps the later, looser checks from seeing foreign or bond codes.
 */
import { lowerText, upperText } from '#packages/core/records/trimmedText.ts'
import { isContinuousFuturesSymbol, isDatedFuturesContract } from './futuresSymbols.ts'
import { CN_MARKET_CODES, FUTURES_MARKET_CODES, MARKET_BY_PREFIX, MARKET_SUFFIX_ALIASES } from './marketSpellings.ts'
import { normalizeAssetType } from './normalizeAssetType.ts'
import { marketFromSymbol, SIX_DIGITS } from './normalizeMarketCode.ts'
import { beforeFirstDot, splitSuffix } from './splitSuffix.ts'

/**
 * The stock patterns look at the first digits alone, so the length must be checked before them.
 */
const SHANGHAI_STOCK = /^(?:60[0135]|68[89])/
const SHENZHEN_STOCK = /^(?:00[0-3]|30[0-2])/
const SHENZHEN_FUND = /^1[568]/
const INDEX = /^(?:[38]99\d{3}|9[78]\d{4})$/
/** These codes are indices in Shanghai, but stocks in Shenzhen. */
const SHANGHAI_INDEX = /^000\d{3}$/
const CONVERTIBLE_BOND = /^1[12]\d{4}$/

const INDEX_TYPES = new Set(['index', 'indices', 'benchmark'])
/**
 * The empty string lets an instrument without a type count as a stock.
 */
const STOCK_TYPES = new Set(['', 'stock', 'a_share', 'equity'])
const PLAIN_SUFFIXES = new Set(['SH', 'SZ', 'BJ', 'CSI', 'HK', 'US', 'FX'])

/** The code without its exchange, whichever side that stands on. */
export function instrumentCodeOf(symbol: unknown): string {
  const text = upperText(symbol)
  const first = beforeFirstDot(text)
  // SZSE.000001 gives 000001, and 600519.SH gives 600519. A text without a dot is returned whole,
  // even if it is itself the name of an exchange.
  return first !== text && MARKET_BY_PREFIX.has(first) ? text.slice(first.length + 1) : first
}

/** Unlike `marketFromSymbol` it never guesses from digits: empty unless the symbol spells its market out. */
export function marketFromSymbolSuffix(symbol: unknown): string {
  const text = upperText(symbol)
  const { suffix } = splitSuffix(text)
  // A known prefix is tried before the suffix, since in SZSE.000001 the part after the dot is the
  // code.
  const prefixed = suffix && MARKET_BY_PREFIX.get(beforeFirstDot(text))
  if (prefixed) return prefixed
  if (PLAIN_SUFFIXES.has(suffix)) return suffix
  return suffix === 'FXCM' || text.includes('/') ? 'FX' : ''
}

export function isEtfCode(market: unknown, code: unknown): boolean {
  if (typeof code !== 'string' || code.length !== 6) return false
  const exchange = exchangeOf(market)
  return exchange === 'SH' ? code.startsWith('5') : exchange === 'SZ' && SHENZHEN_FUND.test(code)
}

export function isConvertibleBondCode(code: string): boolean {
  return CONVERTIBLE_BOND.test(code)
}

export function isCnIndexInstrument(market: unknown, symbol: unknown, assetType?: unknown): boolean {
  // CN names no exchange, so the symbol has to: SSE.000001 is then an index and 000001.SZ is not.
  const exchange = upperText(market) === 'CN' ? marketFromSymbol(symbol) : exchangeOf(market)
  if (exchange === 'CSI' || INDEX_TYPES.has(lowerText(assetType))) return true
  const code = instrumentCodeOf(symbol)
  return INDEX.test(code) || (exchange === 'SH' && SHANGHAI_INDEX.test(code))
}

export function isCnEtfInstrument(market: unknown, symbol: unknown, assetType?: unknown): boolean {
  // The type can confirm a fund but not rule one out: with any other type the code still decides.
  if (normalizeAssetType(assetType) === 'etf') return true
  const code = instrumentCodeOf(symbol)
  // Under CN either exchange's funds will do, so 159915 passes by the Shenzhen pattern.
  return upperText(market) === 'CN' ? isEtfCode('SH', code) || isEtfCode('SZ', code) : isEtfCode(market, code)
}

export function isCnBondInstrument(symbol: unknown, assetType?: unknown): boolean {
  return normalizeAssetType(assetType) === 'bond' || isConvertibleBondCode(instrumentCodeOf(symbol))
}

export function isAShareStockCode(market: unknown, symbol: unknown): boolean {
  const code = instrumentCodeOf(symbol)
  if (!SIX_DIGITS.test(code)) return false
  const exchange = exchangeOf(market)
  if (exchange === 'BJ') return true
  // The exchange only rules out the other one's codes. A market that is neither Shanghai nor
  // Shenzhen leaves both patterns open, so a caller must have excluded foreign markets before.
  return (exchange !== 'SZ' && SHANGHAI_STOCK.test(code)) || (exchange !== 'SH' && SHENZHEN_STOCK.test(code))
}

/** Stocks, funds, indices and futures contracts of the mainland exchanges; bonds do not count. */
export function isCnExchangeInstrument(instrument: {
  symbol?: unknown
  market?: unknown
  assetType?: unknown
}): boolean {
  const symbol = upperText(instrument?.symbol)
  if (isContinuousFuturesSymbol(symbol) || isDatedFuturesContract(symbol)) return true
  // What the symbol spells out wins over the `market` field.
  const market = marketFromSymbolSuffix(symbol) || upperText(instrument?.market)
  if (FUTURES_MARKET_CODES.has(market) || symbol.startsWith('KQ.')) return false

  const type = lowerText(instrument?.assetType)
  const isMainland = market ? CN_MARKET_CODES.has(market) : SIX_DIGITS.test(symbol)
  // Bonds are refused before the index and fund checks, either of which would return true at once.
  if (!isMainland || isCnBondInstrument(symbol, type)) return false
  // With no market given, funds are checked as Shanghai's, so a bare 510300 passes.
  if (isCnIndexInstrument(market, symbol, type) || isCnEtfInstrument(market || 'SH', symbol, type)) return true
  // The type is consulted only when a market is known: 600519.SH typed as a warrant is refused
  // here.
  return (!market || STOCK_TYPES.has(type)) && isAShareStockCode(market, symbol)
}

function exchangeOf(market: unknown) {
  return MARKET_SUFFIX_ALIASES.get(upperText(market))
}
