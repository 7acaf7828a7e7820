import type { MarketCode } from './marketCode.ts'

/** What shares and contracts are priced in. A pair of market FX names its own currency, so this is only its fallback. */
export const MARKET_CURRENCIES: Readonly<Record<MarketCode, string>> = {
  SH: 'CNY',
  SZ: 'CNY',
  BJ: 'CNY',
  CSI: 'CNY',
  FUTURES: 'CNY',
  HK: 'HKD',
  US: 'USD',
  JP: 'JPY',
  KR: 'KRW',
  IN: 'INR',
  TW: 'TWD',
  FX: 'USD',
}
