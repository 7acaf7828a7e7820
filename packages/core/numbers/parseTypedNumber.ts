/** Commas only where they group thousands: in "1,5" somebody may have meant one and a half. */
const PLAIN_NUMBER = /^[-+]?(\d+|\d{1,3}(,\d{3})+)?(\.\d*)?$/

/**
 * Reads what people type or paste, such as "12,000.50", "−3" with a real minus, or "１２。５" from an input method. Null
 * for anything that is no plain number.
 */
export function parseTypedNumber(text: string): number | null {
  const typed = text.normalize('NFKC').replace(/\s/g, '').replace('−', '-').replace('。', '.')
  return /\d/.test(typed) && PLAIN_NUMBER.test(typed) ? Number(typed.replaceAll(',', '')) : null
}

/** The same with NaN for anything that is no plain number, for checks that compare it with limits. */
export function typedNumber(text: string): number {
  return parseTypedNumber(text) ?? NaN
}
