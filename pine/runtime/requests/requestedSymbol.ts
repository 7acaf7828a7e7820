// How a script names an instrument: "600519", "600519.SH", "SSE:600519" or "okx:BTCUSDT".
import { COIN_VENUE_NAMES } from '#packages/core/instruments/coinVenues.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { isAShareMarket, normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { CN_FUTURES_EXCHANGE_CODES, normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import type { ScriptSymbol } from '#pine/runtime/context/symbolInfo.ts'

const PREFIXED = /^([^:]+):(.+)$/
const HK_CODE_LENGTH = 5
/** The coins of this exchange have plain codes, such as BTC/USDT. */
const FIRST_COIN_VENUE = 'BINANCE'

/** The chart's symbol may be written with or without its exchange. Another exchange's instrument may have the same code. */
export function isOwnRequestSymbol(
  text: string,
  { ticker, tickerid }: Pick<ScriptSymbol, 'ticker' | 'tickerid'>,
): boolean {
  const spellings = [ticker, tickerid, tickerid.replace(/\.[^.]*$/, '')]
    .filter(Boolean)
    .map((name) => name.trim().toUpperCase())
  const name = text.toUpperCase()
  if (name === '' || spellings.includes(name)) return true
  const [, prefix = '', code = ''] = PREFIXED.exec(name) ?? []
  if (!spellings.includes(code)) return false
  const [asked, own] = [exchangeNamed(prefix), exchangeOf(tickerid.toUpperCase())]
  return !asked || !own || asked === own
}

/**
 * Returns the spellings under which the catalogue may know what a script asks for, the most binding first. An exchange
 * that we know binds, so that nobody silently gets the instrument of another one. Any other prefix counts for nothing.
 */
export function spellingsOfRequest(text: string): string[] {
  const whole = text.trim()
  const [, prefix = '', code = ''] = PREFIXED.exec(whole) ?? []
  // The engine can't make Renko or Kagi bars, and plain ones in their place would be wrong.
  if (prefix.startsWith('__')) return []
  if (!prefix) return [whole]
  const exchange = exchangeNamed(prefix)
  if (COIN_VENUE_NAMES.has(prefix.toLowerCase())) return [whole, `${prefix}:${code.replace('/', '')}`]
  if (exchange && !isAShareMarket(exchange)) return [whole, code.includes('.') ? code : `${code}.${exchange}`]
  const market = normalizeMarketCode(prefix)
  if (market === 'HK' && /^\d+$/.test(code)) return [whole, `${code.padStart(HK_CODE_LENGTH, '0')}.HK`]
  return [whole, market ? toQualifiedCode({ code, market }) : code]
}

/** Undefined for a text that names no exchange, or one whose codes no other exchange has. */
function exchangeNamed(text: string): string | undefined {
  const name = text.toUpperCase()
  if (COIN_VENUE_NAMES.has(name.toLowerCase())) return name
  if (CN_FUTURES_EXCHANGE_CODES.has(name)) return normalizeFuturesExchange(name)
  const market = normalizeMarketCode(name)
  return isAShareMarket(market) ? market : undefined
}

function exchangeOf(code: string): string | undefined {
  const venue = PREFIXED.exec(code)?.[1]
  if (venue) return exchangeNamed(venue)
  return code.includes('/') ? FIRST_COIN_VENUE : exchangeNamed(splitSuffix(code).suffix)
}
