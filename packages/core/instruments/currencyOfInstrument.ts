import { MARKET_CURRENCIES } from '#packages/core/markets/marketCurrencies.ts'
import type { StockInfo } from './StockInfo.ts'

/** An instrument restored from an old workspace may lack its currency, which its market or its pair then tells. */
export function currencyOfInstrument({ currency, settlementCurrency, market, code }: StockInfo): string {
  const implied = market === 'FX' ? (code.split('/')[1] ?? '') : MARKET_CURRENCIES[market]
  return currency ?? settlementCurrency ?? implied
}
