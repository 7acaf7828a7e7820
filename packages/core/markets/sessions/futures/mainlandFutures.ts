import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { CN_FUTURES_EXCHANGE_CODES, normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { getFuturesSessionInfo } from './getFuturesSessionInfo.ts'

/** Every spelling of the futures exchanges; the gold exchange is none of them. */
const CN_FUTURES_MARKET_TEXTS = new Set([
  'FUT',
  'FUTURES',
  ...[...CN_FUTURES_EXCHANGE_CODES].filter((code) => code !== 'SGE'),
])

export const COMMODITY_EXCHANGES: ReadonlySet<string> = new Set(['SHF', 'DCE', 'ZCE', 'INE', 'GFEX'])

/** Whether a futures symbol belongs to the financial futures exchange. */
export function isCffexSymbol(symbol: unknown): boolean {
  return suffixExchangeOf(symbol) === 'CFX' || getFuturesSessionInfo(symbol)?.exchange === 'CFX'
}

export function isCnCommodityFuturesSymbol(market: unknown, symbol: unknown): boolean {
  const isFutures = CN_FUTURES_MARKET_TEXTS.has(upperText(market)) || COMMODITY_EXCHANGES.has(suffixExchangeOf(symbol))
  return isFutures && !isCffexSymbol(symbol)
}

export function isCnFuturesSymbol(market: unknown, symbol: unknown): boolean {
  return CN_FUTURES_MARKET_TEXTS.has(upperText(market)) || isCnCommodityFuturesSymbol(market, symbol)
}

/** The symbol's suffix, an exchange in the product table's spelling. */
export function suffixExchangeOf(symbol: unknown): string {
  return normalizeFuturesExchange(splitSuffix(upperText(symbol)).suffix)
}
