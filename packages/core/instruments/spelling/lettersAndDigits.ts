const OTHERS = /[^\p{L}\p{M}\p{N}]+/gu

/**
 * The form in which codes and names are compared with what was typed. Signs, blanks, capitals and width make no difference
 * in it: "BTC/USDT", "btc usdt" and "ＢＴＣＵＳＤＴ" are the same.
 */
export function lettersAndDigits(text: string): string {
  return text.normalize('NFKC').toLowerCase().replaceAll(OTHERS, '')
}

/**
 * Returns a check whether somebody has typed one of an instrument's names, or its beginning, with its signs. These tell the
 * gold Au99.99 from the futures AU9999, and the S&P 500 from the product SP.
 */
export function signedNameCheck(typed: string): (names: readonly string[]) => boolean {
  const text = typed.trim().toLowerCase()
  const hasSigns = text !== lettersAndDigits(text)
  return (names) => hasSigns && names.some((name) => name.toLowerCase().startsWith(text))
}
