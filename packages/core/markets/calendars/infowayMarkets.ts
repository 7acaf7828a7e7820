import type { OverseasMarket } from '#packages/core/markets/marketCode.ts'

/** The names that the data service gives to the markets' calendars. */
export const INFOWAY_MARKETS = {
  HK: 'HK',
  US: 'US',
  JP: 'JP',
  KR: 'KS',
  IN: 'IN',
  TW: 'TW',
} as const satisfies Record<OverseasMarket, string>

export type InfowayMarket = (typeof INFOWAY_MARKETS)[OverseasMarket]
