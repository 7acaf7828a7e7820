import type { ReviewMarket } from '#packages/core/review/reviewMarkets.ts'

/** What to look at before the day's verdict, by market. The text of a check is "reviewDomain.marketCheck.<key>". */
const MARKET_CHECKS: Record<ReviewMarket, readonly string[]> = {
  CN: ['breakout', 'breadth', 'sectorFollow', 'riskSignal'],
  HK: ['breakout', 'breadth', 'sectorFollow', 'riskSignal'],
  US: ['breakout', 'breadth', 'sectorFollow', 'riskSignal'],
  GLOBAL: ['breakout', 'riskSignal'],
}

export function marketChecksOf(market: ReviewMarket) {
  return MARKET_CHECKS[market].map((key) => ({ key, labelKey: `reviewDomain.marketCheck.${key}` }))
}

export function isMarketChecked(market: ReviewMarket, ticked: Readonly<Record<string, true>>): boolean {
  return MARKET_CHECKS[market].every((key) => ticked[key])
}
