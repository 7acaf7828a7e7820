const OTHERS = /[^\p{L}\p{M}\p{N}]+/gu

/**
 * The form in which codes and names are compared with what was typed. Signs, blanks, capitals and width make no difference
 * in it: "BTC/USDT", "btc usdt" and "ＢＴＣＵＳＤＴ" are the same.
 */
export function lettersAndDigits(text: string): string {
  return text.normalize('NFKC').toLowerCase().replaceAll(OTHERS, '')
}
