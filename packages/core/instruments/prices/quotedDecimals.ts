import { normalizeGlobalTicker } from '#packages/core/instruments/spelling/normalizeCodeForMarket.ts'
import { hkIndexCode } from '#packages/core/instruments/spelling/specialCodes.ts'
import { isCnBondInstrument, isCnEtfInstrument } from '#packages/core/markets/codes/mainlandInstruments.ts'
import { refineFxAssetType } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { isAShareMarket } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { resolvePriceScale } from './resolvePriceScale.ts'

const INDEX_DECIMALS = 2
const FUND_AND_BOND_DECIMALS = 3
const WON_DECIMALS = 0
const KOREAN_STOCK = /^\d{6}(?:\.|$)/
const JOINED_CURRENCIES = /^([A-Z]{3})(USD|EUR|JPY|GBP|CHF|CAD|AUD|NZD|CNH|CNY|HKD)$/
const COPPER = /^HG1?(?:\/|$)/
/** International futures that tick in less than a cent: silver, natural gas, heating oil. */
const FINE_FUTURES_DECIMALS = new Map([
  ['SI1', 3],
  ['NG1', 3],
  ['HO1', 4],
])

/** The decimals in which an instrument is quoted, as far as market and code tell without its type. */
export function quotedDecimals(market: MarketCode | null, code: string): number {
  if (isAShareMarket(market) && (isCnEtfInstrument(market, code) || isCnBondInstrument(code)))
    return FUND_AND_BOND_DECIMALS
  if (hkIndexCode(code, market)) return INDEX_DECIMALS
  if (market === 'KR' && KOREAN_STOCK.test(code)) return WON_DECIMALS

  const symbol = market === 'FX' || market === null ? asPair(code) : code
  const fineDecimals = market === 'FX' ? FINE_FUTURES_DECIMALS.get(symbol.split('/')[0]!) : undefined
  if (fineDecimals) return fineDecimals
  const type = market === 'FX' && COPPER.test(symbol) ? 'futures' : refineFxAssetType(symbol, 'stock')
  return Math.round(Math.log10(resolvePriceScale(market ?? 'FX', symbol, type).pricescale))
}

/** binance:BTCUSDT and BTC-USDT give BTC/USDT, EURUSD gives EUR/USD. */
function asPair(code: string): string {
  const ticker = code.slice(code.indexOf(':') + 1).replace(/-(?=USD)/, '/')
  return normalizeGlobalTicker(ticker).replace(JOINED_CURRENCIES, '$1/$2')
}
