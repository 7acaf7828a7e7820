/*
 * Builds the lookup tables that translate a written market into a `MarketCode`, and the sets that
 * only test membership. The maps start as market-to-spellings groups, which `invertGroups` turns
 * round so that a spelling finds its market. Prefix, suffix and market field each have their own
 * map, since they accept different spellings. All keys are upper case, so a text must be
 * upper-cased before it is looked up.
 */
import { CN_FUTURES_EXCHANGE_CODES } from '#packages/core/markets/futures/futuresExchanges.ts'
import { COUNTRY_MARKETS, type MarketCode } from '#packages/core/markets/marketCode.ts'
import { invertGroups } from '#packages/core/records/invertGroups.ts'

/**
 * Three maps below take in this group, so a spelling added here counts both as a suffix and as a
 * market name.
 */
const CHINA_SPELLINGS = {
  SH: ['SH', 'SSE', 'XSHG'],
  SZ: ['SZ', 'SZSE', 'XSHE'],
  BJ: ['BJ', 'BSE'],
  CSI: ['CSI'],
  HK: ['HK', 'HKEX', 'HKG'],
}

export const MARKET_SUFFIX_ALIASES = invertGroups<MarketCode>(CHINA_SPELLINGS)
/**
 * `MARKET_BY_SUFFIX` takes these in, but `MARKET_BY_NAME` does not: "N" means US behind a dot, not
 * in a market field.
 */
export const US_MARKET_SUFFIXES: ReadonlySet<string> = new Set(['US', 'NYSE', 'NASDAQ', 'AMEX', 'N', 'OQ', 'OB'])
export const FX_MARKET_SUFFIXES: ReadonlySet<string> = new Set(['FX', 'FXCM', 'FOREX'])

export const COUNTRY_MARKET_CODES: ReadonlySet<string> = new Set(COUNTRY_MARKETS)
export const CN_MARKET_CODES: ReadonlySet<string> = new Set(['CN', 'SH', 'SZ', 'BJ', 'CSI', 'SSE', 'SZSE', 'BSE'])
/**
 * FUT and FUTURES are accepted as market names only; the suffix map takes just the exchange codes.
 */
export const FUTURES_MARKET_CODES: ReadonlySet<string> = new Set(['FUT', 'FUTURES', ...CN_FUTURES_EXCHANGE_CODES])

/** What stands before the dot in `SSE.600519`. */
export const MARKET_BY_PREFIX = invertGroups<'SH' | 'SZ' | 'BJ'>({ SH: ['SSE'], SZ: ['SZSE'], BJ: ['BSE'] })

export const MARKET_BY_SUFFIX = invertGroups<MarketCode>({
  ...CHINA_SPELLINGS,
  JP: ['JP'],
  KR: ['KR'],
  IN: ['IN'],
  TW: ['TW'],
  US: [...US_MARKET_SUFFIXES],
  FUTURES: [...CN_FUTURES_EXCHANGE_CODES],
  FX: [...FX_MARKET_SUFFIXES],
} satisfies Record<MarketCode, readonly string[]>)

/**
 * The spellings accepted in a record's market field. "CN" is missing because only the code tells which exchange is
 * meant.
 */
export const MARKET_BY_NAME = invertGroups<MarketCode>({
  ...CHINA_SPELLINGS,
  JP: ['JP', 'TSE', 'XTKS'],
  KR: ['KR', 'KRX', 'XKRX'],
  IN: ['IN', 'NSE', 'XNSE', 'XBOM'],
  TW: ['TW', 'TWSE', 'XTAI'],
  US: ['US'],
  FUTURES: [...FUTURES_MARKET_CODES],
  FX: [...FX_MARKET_SUFFIXES, 'CRYPTO', 'CRYPTOCURRENCY', 'COMMODITY', 'COMMODITIES'],
} satisfies Record<MarketCode, readonly string[]>)
