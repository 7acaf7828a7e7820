/** The codes of their shares always carry the market as a suffix. */
export const COUNTRY_MARKETS = ['JP', 'KR', 'IN', 'TW'] as const
export type CountryMarket = (typeof COUNTRY_MARKETS)[number]

/** All stock markets but the mainland's. */
export const OVERSEAS_MARKETS = ['HK', 'US', ...COUNTRY_MARKETS] as const
export type OverseasMarket = (typeof OVERSEAS_MARKETS)[number]

/**
 * To add a country's market, begin with its code in `COUNTRY_MARKETS`. The compiler then asks for what it needs, such as
 * its hours and holidays.
 */
export const MARKET_CODES = ['SH', 'SZ', 'BJ', 'CSI', ...OVERSEAS_MARKETS, 'FUTURES', 'FX'] as const
export type MarketCode = (typeof MARKET_CODES)[number]
