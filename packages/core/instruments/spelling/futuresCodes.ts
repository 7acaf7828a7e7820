import { productOfLetters, resolveFuturesProductCode } from '#packages/core/markets/codes/futuresSymbols.ts'
import { splitSuffix } from '#packages/core/markets/codes/splitSuffix.ts'
import { normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import {
  FUTURES_PRODUCT_EXCHANGE_MAP,
  MAIN_CONTRACT_DIGITS,
  productByCode,
  productByMainSymbol,
} from '#packages/core/markets/futures/futuresProducts.ts'
import { tqsdkSymbolToCode } from './tqsdkSymbols.ts'

const LETTERS_AND_MONTH = /^([A-Z]+)(\d{3,6})?$/
const STRAY_STOCK_SUFFIX = /\.(?:SHFE?|DCE|ZCE|CZCE?|CFX|CFFEX|INE|GFEX?)\.(?:SH|SZ|BJ)$/i
const CONTINUOUS_PREFIX = /^KQ\.([MI])@/

/** Takes an upper-case code without a suffix. A product alone stands for its main continuous contract. */
export function futuresCodeForExchange(code: string, exchange: string): string {
  const [, letters = '', month] = LETTERS_AND_MONTH.exec(code) ?? []
  const product = month ? null : productOfLetters(letters)
  const isBareProduct = product !== null && exchange !== 'SGE' && FUTURES_PRODUCT_EXCHANGE_MAP.get(product) === exchange
  return isBareProduct ? `${product}${MAIN_CONTRACT_DIGITS}.${exchange}` : `${code}.${exchange}`
}

/** Finds the exchange of an upper-case code that names none. */
export function completeFuturesCode(code: string): string | null {
  const product = productByCode.get(resolveFuturesProductCode(code) ?? '')
  if (product?.exchange === 'SGE') return product.mainSymbol
  return product && LETTERS_AND_MONTH.test(code) ? futuresCodeForExchange(code, product.exchange) : null
}

export function qualifyFuturesCode(code: string): string | null {
  const text = withoutStraySuffix(code).toUpperCase()
  // Exchange-first spellings also arrive in the wrong case, from users and from stores that upper-case their keys.
  const converted = tqsdkSymbolToCode(text.replace(CONTINUOUS_PREFIX, (_, kind: string) => `KQ.${kind.toLowerCase()}@`))
  if (converted) return converted
  const { stem, suffix } = splitSuffix(text)
  if (!suffix || stem.includes('.')) return completeFuturesCode(text)
  return stem ? futuresCodeForExchange(stem, normalizeFuturesExchange(suffix)) : null
}

/** A bare AU9999 is the gold exchange's spot product, unless the record's market names the futures exchange. */
export function withNamedExchange(code: string, marketText: string): string {
  const qualified = `${code.toUpperCase()}.${normalizeFuturesExchange(marketText.toUpperCase())}`
  return productByMainSymbol.has(qualified) ? qualified : code
}

/** Stored records hold codes like RB2405.SHF.SH, from a time when every code got a stock suffix. */
export function withoutStraySuffix(code: string): string {
  return STRAY_STOCK_SUFFIX.test(code) ? splitSuffix(code).stem : code
}
