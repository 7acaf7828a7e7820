import { CRYPTO_BASE_SYMBOLS } from '#packages/core/markets/codes/cryptoSymbols.ts'
import { pairBaseOf } from '#packages/core/markets/codes/normalizeAssetType.ts'
import { beforeFirstDot } from '#packages/core/markets/codes/splitSuffix.ts'
import { invertGroups } from '#packages/core/records/invertGroups.ts'

export type CommodityGroup = 'metals' | 'energy' | 'grains' | 'index'

export const GROUP_BY_ROOT = invertGroups<CommodityGroup>({
  metals: ['XAU', 'XAG', 'XPT', 'XPD', 'XCU', 'GC', 'MGC', 'SI', 'HG', 'PL', 'PA', 'GOLD', 'SILVER', 'COPPER'],
  energy: ['WTI', 'XTI', 'XBR', 'XNG', 'CL', 'MCL', 'BZ', 'NG', 'HO', 'RB', 'BRENT', 'USOIL', 'UKOIL', 'NGAS'],
  grains: ['ZC', 'ZW', 'ZS', 'ZM', 'ZL', 'ZO', 'KE', 'CORN', 'WHEAT', 'SOYBEAN'],
  index: ['ES', 'MES', 'NQ', 'MNQ', 'YM', 'MYM', 'RTY', 'US30', 'US500', 'SPX500', 'NAS100'],
})

/** Indices and funds that are asked for without a market. */
export const US_SYMBOLS: ReadonlySet<string> = new Set(['SPX', 'DJI', 'IXIC', 'NDX', 'RUT', 'SPY', 'QQQ', 'DIA', 'IWM'])

const CURRENCY_CODES: ReadonlySet<string> = new Set(
  'USD EUR JPY GBP CHF AUD NZD CAD CNY CNH HKD SGD TWD KRW INR THB SEK NOK DKK PLN CZK HUF TRY RUB ZAR MXN BRL'.split(
    ' ',
  ),
)

/** BTCUSDT, XAUUSD, BTC-USDT, BTC-PERP: a pair without its slash. */
const DOLLAR_QUOTE = /(?:-?USD[TC]?)?(?:-PERP)?$/
/** HG1, CL2: the front month and the ones behind it. */
const MONTH_RANK = /\d$/

/** What an upper-case symbol trades: its code without venue, suffix, quote currency or month rank. */
export function rootOf(symbol: string): string {
  const ticker = symbol.slice(symbol.indexOf(':') + 1)
  const base = pairBaseOf(ticker)
  const code = base ?? beforeFirstDot(ticker)
  if (GROUP_BY_ROOT.has(code) || CRYPTO_BASE_SYMBOLS.has(code)) return code
  const commodity = code.replace(MONTH_RANK, '')
  return GROUP_BY_ROOT.has(commodity) ? commodity : (base ?? code.replace(DOLLAR_QUOTE, ''))
}

/** Whether the code is a currency pair without a slash, such as EURUSD. */
export function isJoinedCurrencyPair(code: string): boolean {
  return CURRENCY_CODES.has(code.slice(0, 3)) && CURRENCY_CODES.has(code.slice(3))
}
