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
