import { CRYPTO_BASE_SYMBOLS } from '#packages/core/markets/codes/cryptoSymbols.ts'
import {
  COUNTRY_MARKET_CODES,
  FX_MARKET_SUFFIXES,
  MARKET_SUFFIX_ALIASES,
  US_MARKET_SUFFIXES,
} from '#packages/core/markets/codes/marketSpellings.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import { qualifyFuturesCode } from './futuresCodes.ts'
import { BROAD_INDEX_CODES, csiIndexAlias, fixedQualifiedCode } from './specialCodes.ts'
import { isTqsdkSymbol } from './tqsdkSymbols.ts'

const VENUE_AND_SYMBOL = /^([^:]+):([^:]+)$/
/** The suffix ".A" is left out, although some vendors use it for an exchange: in BRK.A it is a share class. */
const US_SUFFIXED = /^([A-Z\d.&-]{1,24})\.(?:US|O|N)$/
const PAIR_BASE = /^[A-Z\d]{1,20}$/
const QUOTE_CURRENCIES = ['USDT', 'USDC', 'USD', 'EUR', 'BTC', 'ETH', 'BNB']

interface GlobalTickerOptions {
  /** Whether a ticker that ends in a quote currency is a pair. Unless told, that goes by the list of known coins. */
  isCrypto?: boolean
}

/** "compact" writes mainland, Hong Kong and CSI codes without their suffix; "preserve" keeps or adds it. */
export type CodeStyle = 'compact' | 'preserve'

const VENUE_PREFIXED = /^([a-z\d]{1,12}):([a-z\d]{1,24})$/i
const CSI_SUFFIXES = new Set(['CSI', 'SH', 'SZ'])

/** Null when the code does not belong to the market: it is refused, not moved to the market of its suffix. */
export function normalizeCodeForMarket(
  value: unknown,
  market: MarketCode,
  style: CodeStyle = 'compact',
): string | null {
  const code = trimmedText(value)
  if (!code) return null
  if (isTqsdkSymbol(code)) return code
  return fixedQualifiedCode(code) ?? spellCode(code, market, style)
}

/** The rules of each market, for a trimmed code that is neither exchange-first nor a fixed spelling. */
export function spellCode(code: string, market: MarketCode, style: CodeStyle): string | null {
  const venue = VENUE_PREFIXED.exec(code)
  if (venue) return `${venue[1]!.toLowerCase()}:${venue[2]!.toUpperCase()}`
  if (market === 'FUTURES') return qualifyFuturesCode(code)
  if (market === 'US') return withoutSuffix(code.toUpperCase(), US_MARKET_SUFFIXES)
  if (market === 'FX') return withoutSuffix(code.toUpperCase(), FX_MARKET_SUFFIXES)
  if (market === 'CSI') return spellCsiCode(code, style)
  if (COUNTRY_MARKET_CODES.has(market)) return spellCountryCode(code.toUpperCase(), market)
  return spellChinaCode(code, market, style)
}

export function qualifyBareCsiCode(code: string): string {
  return `${code}.${BROAD_INDEX_CODES.includes(code) ? 'SH' : 'CSI'}`
}

function withoutSuffix(code: string, suffixes: ReadonlySet<string>): string | null {
  const { stem, suffix } = splitSuffix(code)
  return suffixes.has(suffix) ? stem || null : code
}

function spellCsiCode(code: string, style: CodeStyle): string | null {
  const upper = code.toUpperCase()
  const { stem, suffix } = splitSuffix(upper)
  if (CSI_SUFFIXES.has(suffix)) return stem ? (csiIndexAlias(upper) ?? upper) : null
  return style === 'preserve' ? qualifyBareCsiCode(code) : code
}

function spellCountryCode(code: string, market: MarketCode): string | null {
  const { suffix } = splitSuffix(code)
  if (suffix === market) return code
  return COUNTRY_MARKET_CODES.has(suffix) ? null : `${code}.${market}`
}

function spellChinaCode(code: string, market: MarketCode, style: CodeStyle): string | null {
  const { stem, suffix } = splitSuffix(code)
  const suffixMarket = MARKET_SUFFIX_ALIASES.get(suffix.toUpperCase())
  if (suffixMarket && (suffixMarket !== market || !stem)) return null
  const bare = suffixMarket ? stem : code
  return style === 'preserve' ? `${bare}.${market}` : bare
}

export function normalizeGlobalTicker(value: unknown, { isCrypto }: GlobalTickerOptions = {}): string {
  const text = upperText(value)
  const venue = VENUE_AND_SYMBOL.exec(text)
  if (venue) return `${venue[1]!.toLowerCase()}:${venue[2]}`
  const usTicker = US_SUFFIXED.exec(text)?.[1]
  if (usTicker) return usTicker

  const quote = QUOTE_CURRENCIES.find((currency) => text.endsWith(currency))
  const base = quote ? text.slice(0, -quote.length) : ''
  return PAIR_BASE.test(base) && (isCrypto ?? CRYPTO_BASE_SYMBOLS.has(base)) ? `${base}/${quote}` : text
}
