/*
 * Works out the market of an instrument from its market text and its symbol. The market text is
 * tried first, and the symbol is read only when that text settles nothing. Inputs are upper-cased
 * before any lookup, and null means that neither told the market.
 */
import { LEADING_FUTURES_EXCHANGE } from '#packages/core/markets/futures/futuresExchanges.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import {
  CN_MARKET_CODES,
  FUTURES_MARKET_CODES,
  MARKET_BY_NAME,
  MARKET_BY_PREFIX,
  MARKET_BY_SUFFIX,
} from './marketSpellings.ts'
import { beforeFirstDot, splitSuffix } from './splitSuffix.ts'

export const SIX_DIGITS = /^\d{6}$/

/**
 * Unanchored, so a longer text that contains one of these names also counts as US.
 */
const US_EXCHANGE = /NASDAQ|NYSE|AMEX/
const FUTURES_PREFIX = new RegExp(`^(?:KQ|${LEADING_FUTURES_EXCHANGE})\\.`)

/**
 * The ranges do not overlap: 600519 gives SH, 300750 gives SZ, 920002 gives BJ, and 123456 fits
 * none and gives null.
 */
const BARE_CODE_RANGES: [RegExp, MarketCode][] = [
  [/^[56]/, 'SH'],
  [/^(?:00[0-3]|30[0-2]|15[09]|16[0-3])/, 'SZ'],
  [/^(?:[48]|920)/, 'BJ'],
]

/** The market that a market text names; where it names none, the one that the symbol shows. */
export function normalizeMarketCode(market: unknown, symbol?: unknown): MarketCode | null {
  const name = upperText(market)
  // "CN" is in neither check, so CN with 600519 falls through to the symbol and becomes SH.
  return MARKET_BY_NAME.get(name) ?? (US_EXCHANGE.test(name) ? 'US' : marketFromSymbol(symbol))
}

/** The market that a symbol shows by its prefix, its suffix or the range of its six digits. */
export function marketFromSymbol(symbol: unknown): MarketCode | null {
  const text = upperText(symbol)
  if (!text.includes('.')) return SIX_DIGITS.test(text) ? marketOfBareCode(text) : null
  // Must come before the suffix lookup: in SHFE.RB2405 the part behind the dot is a contract,
  // which names no market.
  if (FUTURES_PREFIX.test(text)) return 'FUTURES'
  return MARKET_BY_PREFIX.get(beforeFirstDot(text)) ?? MARKET_BY_SUFFIX.get(splitSuffix(text).suffix) ?? null
}

export function isCnMarketCode(market: unknown): boolean {
  return CN_MARKET_CODES.has(upperText(market))
}

export function isFuturesMarketCode(market: unknown): boolean {
  return FUTURES_MARKET_CODES.has(upperText(market))
}

export function isAShareMarket(market: unknown): market is 'SH' | 'SZ' | 'BJ' {
  // Compares exactly, without upper-casing, so "sh" or "SSE" is refused; pass a normalized code.
  return market === 'SH' || market === 'SZ' || market === 'BJ'
}

function marketOfBareCode(code: string): MarketCode | null {
  return BARE_CODE_RANGES.find(([range]) => range.test(code))?.[1] ?? null
}
