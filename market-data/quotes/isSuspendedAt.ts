import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'

/**
 * Whether the quote is that of a day without a trade. Elsewhere than on the mainland, a quiet day is no suspension.
 * Before the opening no stock has traded yet, so only the quote of an earlier day tells.
 */
export function isSuspendedAt(
  stock: StockInfo,
  { price, volume, preClose, timestamp }: Pick<Quote, 'price' | 'volume' | 'preClose' | 'timestamp'>,
  nowMs: number,
): boolean {
  if (volume !== 0 || price !== preClose || stock.type !== 'stock' || !isAShareMarket(stock.market)) return false
  return [nowMs, timestamp || nowMs].some((timeMs) => getMarketSessionStatus(stock, timeMs).reason !== 'pre-open')
}
