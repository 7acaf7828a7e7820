// The reference datasets name an instrument by its "ts code": 600519.SH, RB9999.SHF, AAPL.
import type { CodeAndMarket } from '#packages/core/instruments/toQualifiedCode.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { normalizeFuturesExchange } from '#packages/core/markets/futures/futuresExchanges.ts'
import { FUTURES_PRODUCT_EXCHANGE_MAP, MAIN_CONTRACT_DIGITS } from '#packages/core/markets/futures/futuresProducts.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'

const VENUE_PREFIXED = /^([a-z\d]{1,6}):([a-z\d]{1,24})$/i

/** The first pattern that matches decides the suffix. */
const SUFFIXES: [RegExp, string][] = [
  [/^(SH|SSE|XSHG)$/, 'SH'],
  [/^(SZ|SZSE|XSHE|)$/, 'SZ'],
  [/^(BJ|BSE)$/, 'BJ'],
  [/^(HK|HKEX|HKG)$/, 'HK'],
  [/^US$|NASDAQ|NYSE|AMEX/, 'US'],
  [/^(FX|FOREX|FXCM)$/, 'FXCM'],
  [/^(FUTURES|FUT)$|CFFEX|SHFE|DCE|CZCE|INE|CME|CBOT|NYMEX/, 'FUT'],
]

const log = createLogger('ReferenceData')

export function toTsCode(symbol: CodeAndMarket): string {
  const [code, market] = [trimmedText(symbol.code), upperText(symbol.market)]
  const [, venue, pair] = VENUE_PREFIXED.exec(code) ?? []
  if (venue && pair) return `${venue.toLowerCase()}:${pair.toUpperCase()}`
  if (market === 'FUTURES' || market === 'FUT') {
    const futuresCode = toTsFuturesCode(code)
    if (!futuresCode) log.warn(`[toTsCode] 未找到期货交易所映射，使用原始代码: ${code}`)
    return futuresCode ?? code
  }
  if (market === 'US') return code.toUpperCase().replace(/\.US$/, '')
  return code.includes('.') ? code : `${code}.${tsCodeMarketSuffix(market)}`
}

export function tsCodeMarketSuffix(market: unknown): string {
  const text = upperText(market)
  return SUFFIXES.find(([pattern]) => pattern.test(text))?.[1] ?? text
}

/** A product without a delivery month stands for its main contract. Returns nothing when no exchange can be told. */
export function toTsFuturesCode(code: string): string | undefined {
  const text = upperText(code)
  const [contract = '', exchangeText] = text.split('.')
  if (exchangeText !== undefined && !(contract && exchangeText)) return text
  const letters = productLettersOf(contract)
  const productExchange = FUTURES_PRODUCT_EXCHANGE_MAP.get(letters)
  const exchange = exchangeText ? normalizeFuturesExchange(exchangeText) : productExchange
  if (!exchange) return undefined
  const isMain = exchange === productExchange && !/\d/.test(contract)
  return `${isMain ? letters + MAIN_CONTRACT_DIGITS : contract}.${exchange}`
}

/** A trailing L marks the continuous contract (RBL), unless it belongs to the product's own name (AL). */
function productLettersOf(contract: string): string {
  const letters = contract.replace(/\d+$/, '')
  return FUTURES_PRODUCT_EXCHANGE_MAP.has(letters) ? letters : letters.replace(/(?<=.)L$/, '')
}
