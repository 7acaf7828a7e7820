/*
 * Decides from a stock's code, market and type whether the mainland-only reference data applies to
 * it, with one shared rule behind each check.
 */
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'

interface Described {
  symbol: string
  market: string | undefined
  assetType: string | undefined
}

/** Only mainland companies have the datasets of holders, results and trades. */
export function skipsCnReferenceData({ symbol, market, assetType }: Described): boolean {
  // An empty symbol or an unknown type is skipped as well.
  return !symbol || assetType !== 'stock' || !isAShareMarket(market)
}

export function supportsChipData(stock: StockInfo | null | undefined): boolean {
  // No stock gives false.
  return !!stock && !skipsCnReferenceData({ symbol: stock.code, market: stock.market, assetType: stock.type })
}

export const supportsCompanyProfile = (stock: StockInfo) => supportsChipData(stock)
