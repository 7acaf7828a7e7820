import { inferPriceLimitPct } from './priceLimits.ts'

/** The smallest part of a coin that can be traded. */
export const DEFAULT_CRYPTO_QTY_STEP = 0.00001

/** The rules and fees by which a backtest trades on a market. */
export interface MarketTradingProfile {
  id: string
  name: string
  /** The trading days after which a purchase may be sold. */
  tPlus: number
  allowShort: boolean
  /** The usual smallest order, in shares. */
  lotSize: number
  hasPriceLimit: boolean
  inferPriceLimitPct: (code?: string) => number
  /** The offset in hours, in winter time. */
  utcOffset: number
  /** The weekdays that trade. Monday is 1. */
  tradingDays: readonly number[]
  /** The sessions, in decimal hours of local time. */
  tradingHours: readonly (readonly [from: number, to: number])[]
  /** A fraction of the traded value, on each side. */
  defaultCommission: number
  /** A fraction of the traded value, on sales only. */
  stampDutyRate: number
  feeProfile: 'a_share' | 'commission_only'
  upColor: string
  downColor: string
}

const RED = '#FA2C37'
const GREEN = '#00AA3B'

// oxfmt-ignore
export const A_SHARE_PROFILE: MarketTradingProfile = {
  id: 'a-share', name: 'A股', tPlus: 1, allowShort: false, lotSize: 100, hasPriceLimit: true, inferPriceLimitPct,
  utcOffset: 8, tradingDays: [1, 2, 3, 4, 5], tradingHours: [[9.25, 11.5], [13, 15]],
  defaultCommission: 0.00025, stampDutyRate: 0.0005, feeProfile: 'a_share', upColor: RED, downColor: GREEN,
}

/** Returns the profile of the market that the code's suffix names. A code without a known suffix is an A-share's. */
export function marketProfileForSymbol(code?: string | null): MarketTradingProfile {
  const own = OTHER_MARKETS.find(([suffix]) => suffix.test(code ?? ''))?.[1]
  return own ? { ...A_SHARE_PROFILE, ...WITHOUT_LIMITS, ...own } : A_SHARE_PROFILE
}

// oxfmt-ignore
const WITHOUT_LIMITS: Partial<MarketTradingProfile> = {
  tPlus: 0, allowShort: true, lotSize: 1, hasPriceLimit: false, inferPriceLimitPct: () => 0,
  stampDutyRate: 0, feeProfile: 'commission_only', upColor: GREEN, downColor: RED,
}

// oxfmt-ignore
const OTHER_MARKETS: [suffix: RegExp, own: Partial<MarketTradingProfile>][] = [
  [/\.(HK|HKEX|HKG)$/i, { id: 'hk', name: '港股', lotSize: 100, tradingHours: [[9.5, 12], [13, 16]] }],
  [/\.(US|N|OQ)$/i, { id: 'us', name: '美股', utcOffset: -5, tradingHours: [[9.5, 16]] }],
  [/\.(FX|FXCM|FOREX)$/i, { id: 'forex', name: '外汇', utcOffset: 0, tradingHours: [[0, 24]] }],
  [/\.(SHFE?|DCE|C?ZCE|CFX|CFFEX|INE|GFEX)$/i,
    { id: 'cn-futures', name: '期货', tradingHours: [[9, 11.5], [13.5, 15]], upColor: RED, downColor: GREEN }],
]
