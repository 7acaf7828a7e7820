import { inferPriceLimitPct } from './priceLimits.ts'

/** The rules and fees by which a backtest trades on a market. */
export interface MarketTradingProfile {
  /** The usual smallest order, in shares. */
  lotSize: number
  /** A fraction of the traded value, on each side. */
  defaultCommission: number
  /** A fraction of the traded value, on sales only. */
  stampDutyRate: number
  inferPriceLimitPct: (code?: string) => number
}

export const A_SHARE_PROFILE: MarketTradingProfile = {
  lotSize: 100,
  defaultCommission: 0.00025,
  stampDutyRate: 0.0005,
  inferPriceLimitPct,
}
