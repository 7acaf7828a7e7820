const OTHERS = /[^\p{L}\p{M}\p{N}]+/gu

/**
 * The form in which codes and names are compared with what was typed. Signs, blanks, capitals and width make no difference
 * in it: "BTC/USDT", "btc usdt" and "ＢＴＣＵＳＤＴ" are the same.
 */
export function lettersAndDigits(text: string): string {
  return text.normalize('NFKC').toLowerCase().replaceAll(OTHERS, '')
}

/**
 * Whether somebody has typed one of the names, or its beginning, with its signs. These tell the gold Au99.99 from the futures
 * AU9999, and the S&P 500 from the product SP.
 */
export function isSignedName(names: readonly string[], typed: string): boolean {
  const text = typed.trim().toLowerCase()
  return text !== lettersAndDigits(text) && names.some((name) => name.toLowerCase().startsWith(text))
}
