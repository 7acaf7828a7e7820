import type { StockInfo } from './StockInfo.ts'

const MARKET_CURRENCIES: Record<string, string> = { HK: 'HKD', US: 'USD', JP: 'JPY', KR: 'KRW', IN: 'INR', TW: 'TWD' }

/** An instrument restored from an old workspace may lack its currency, which its market or its pair then tells. */
export function currencyOfInstrument({ currency, settlementCurrency, market, code }: StockInfo): string {
  const implied = market === 'FX' ? (code.split('/')[1] ?? '') : (MARKET_CURRENCIES[market] ?? 'CNY')
  return currency ?? settlementCurrency ?? implied
}
