import { SHOW_CRYPTO_VENUE_TAG } from '#packages/core/markets/edition.ts'
import { normalizeGlobalTicker } from './spelling/normalizeCodeForMarket.ts'
import type { StockInfo } from './StockInfo.ts'
import { toQualifiedCode } from './toQualifiedCode.ts'

/** The exchanges of coins by the word that their codes begin with. */
export const COIN_VENUE_NAMES: ReadonlyMap<string, string> = new Map([
  ['binance', 'Binance'],
  ['okx', 'OKX'],
  ['hyperliquid', 'Hyperliquid'],
])

const CODE_AT_VENUE = /^([a-z]+):([A-Z\d]+?)(PERP)?$/

/**
 * Returns the code as a screen writes it. A pair that a second exchange trades has the code `okx:LTCUSDT`, which only the
 * edition that names exchanges can write as LTC/USDT: elsewhere it would look like the first one's.
 */
export function writtenCodeOf(stock: StockInfo): { code: string; venue?: string | undefined } {
  const code = stock.displaySymbol || toQualifiedCode(stock)
  const [, venueKey = '', pair = '', perpetual] = (SHOW_CRYPTO_VENUE_TAG && CODE_AT_VENUE.exec(code)) || []
  const venue = COIN_VENUE_NAMES.get(venueKey)
  if (!venue) return { code }
  return { code: normalizeGlobalTicker(pair, { isCrypto: true }) + (perpetual ? ` ${perpetual}` : ''), venue }
}

/** The same in one text: "LTC/USDT · OKX". */
export function writtenCodeText(stock: StockInfo): string {
  const { code, venue } = writtenCodeOf(stock)
  return venue ? `${code} · ${venue}` : code
}
