/** One thing that the day's market has to say, in a few words. */
export interface MarketFact {
  kind: (typeof MARKET_FACT_KINDS)[number]
  label: string
  tone: 'up' | 'down' | 'flat'
}

export const MARKET_FACT_KINDS = ['sentiment', 'breadth', 'limit', 'north', 'capital'] as const
