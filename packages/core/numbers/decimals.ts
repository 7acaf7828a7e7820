// Axis labels pass through here on every frame, so nothing in this folder uses `Intl`.

export const MISSING_NUMBER = '--'

const SIGNIFICANT_DIGITS = 4
/** Digits beyond this are floating-point noise, as in an axis tick that is meant to be 0. */
const MAX_DECIMALS = 12

export type MaybeNumber = number | null | undefined

/** Works like `toFixed`, but never returns a negative zero such as "-0.00". */
export function formatFixed(value: number, decimals: number): string {
  const text = value.toFixed(decimals)
  return value < 0 && Number(text) === 0 ? text.slice(1) : text
}

/** What rounds to zero gets no sign. */
export function formatSigned(value: number, decimals: number): string {
  const text = formatFixed(value, decimals)
  return Number(text) > 0 ? `+${text}` : text
}

/**
 * Replaces the hyphen with a minus sign as wide as the plus. Use it for display only: `Number` cannot parse the result.
 */
export function withRealMinus(numberText: string): string {
  return numberText.startsWith('-') && numberText !== MISSING_NUMBER ? `−${numberText.slice(1)}` : numberText
}

/** Undoes `withRealMinus` throughout a text that is copied: a spreadsheet adds up "-0.61%", but not "−0.61%". */
export function withPlainMinus(text: string): string {
  return text.replaceAll(/−(?=\p{Sc}?\d)/gu, '-')
}

/** Formats a number with at most `decimals` and no trailing zeros. A fraction keeps its significant digits. */
export function formatPlainNumber(value: number, decimals: number): string {
  const isFraction = Math.abs(value) < 1
  return isFraction ? formatFixed(value, decimalsToTell(value, 0)) : String(Number(value.toFixed(decimals)))
}

const PERCENT_DECIMALS = 2

/**
 * Rounds percentages as they are shown, or as exactly as the typed numbers that they are compared with: whoever asks for
 * "at least 10%" also means what every screen shows as 10.00%.
 */
export function roundedPercentFor(typed: readonly number[]): (value: number) => number {
  const decimals = Math.max(PERCENT_DECIMALS, ...typed.map((number) => String(number).split('.')[1]?.length ?? 0))
  return (value) => Number(value.toFixed(Math.min(decimals, MAX_DECIMALS)))
}

/**
 * Returns how many decimals a small value needs to show its first significant digits. Trailing zeros do not count, and
 * the result is at least `fewest`.
 */
export function decimalsToTell(value: number, fewest: number): number {
  const size = Math.abs(value)
  let decimals = Math.min(MAX_DECIMALS, SIGNIFICANT_DIGITS - 1 - Math.floor(Math.log10(size)))
  for (let digits = Math.round(size * 10 ** decimals); decimals > fewest && digits % 10 === 0; digits /= 10) decimals--
  return Math.max(fewest, decimals)
}

/** 1234567 gives 1,234,567. */
export function formatCount(count: number): string {
  return count.toFixed(0).replace(/\B(?=(\d{3})+$)/g, ',')
}
