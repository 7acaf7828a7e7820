export const MARKET_CODES = ['SH', 'SZ', 'BJ', 'CSI', 'HK', 'US', 'JP', 'KR', 'IN', 'TW', 'FUTURES', 'FX'] as const
export type MarketCode = (typeof MARKET_CODES)[number]
