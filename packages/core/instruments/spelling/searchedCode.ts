import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { productByMainSymbol } from '#packages/core/markets/futures/futuresProducts.ts'
import { lettersAndDigits } from './lettersAndDigits.ts'
import { readWrittenCode } from './readWrittenCode.ts'

/** A code as searches compare it, both texts in the form of `lettersAndDigits`. */
export interface SearchedCode {
  /** Without its exchange, whose letters count only together with a code: all its members share them. */
  code: string
  /** With the exchange behind it, so that half a text such as "600519.s" begins it. */
  symbol: string
}

export function searchedCodeOf(written: string): SearchedCode {
  const code = lettersAndDigits(readWrittenCode(written).code)
  const whole = lettersAndDigits(written)
  return { code, symbol: whole.endsWith(code) ? code + whole.slice(0, whole.length - code.length) : whole }
}

/**
 * The texts that mean exactly this instrument, in the form of `lettersAndDigits`: its code, its aliases such as AAPL.US, and
 * for a main contract its product, such as TA. Else the first letters of AAPL/USDT would pass for AAPL.US.
 */
export function wholeCodesOf(stock: StockInfo): string[] {
  const written = toQualifiedCode(stock)
  const { code, symbol } = searchedCodeOf(written)
  const product = productByMainSymbol.get(written)?.productCode ?? ''
  return [code, symbol, ...[product, ...(stock.aliases ?? [])].map(lettersAndDigits)].filter(Boolean)
}
