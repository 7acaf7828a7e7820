import { createContext, use } from 'react'
import type { FreshnessTag } from '#market-data/freshness/describeDataFreshness.ts'
import type { DailyBasic } from '#market-data/reference/trading/dailyBasic.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'

/** What the chart's own data says about the instrument now. */
export interface MarketQuote {
  lastCandle?: Candle | undefined
  change?: number | null
  changePercent?: number | null
  dailyBasic?: DailyBasic | null
  quoteSnapshot?: Quote | null | undefined
  /** Why there is no newer quote. */
  quoteError?: string | null
  freshnessTag?: FreshnessTag | null
}

/** Only the panels that read it render with each price. */
export const MarketQuoteContext = createContext<MarketQuote>({})

export const useMarketQuote = (): MarketQuote => use(MarketQuoteContext)
