// Axis labels pass through here on every frame, so nothing in this folder uses `Intl`.

export const MISSING_NUMBER = '--'

const SIGNIFICANT_DIGITS = 4
/** Anything finer is the noise of floating-point arithmetic, as in an axis tick meant to be 0. */
const MAX_DECIMALS = 12

export type MaybeNumber = number | null | undefined

/** `toFixed` without its "-0.00". */
export function formatFixed(value: number, decimals: number): string {
  const text = value.toFixed(decimals)
  return value < 0 && Number(text) === 0 ? text.slice(1) : text
}

/** What rounds to zero gets no sign. */
export function formatSigned(value: number, decimals: number): string {
  const text = formatFixed(value, decimals)
  return Number(text) > 0 ? `+${text}` : text
}

/** For the eye only: a hyphen is shorter than the plus, and `Number` cannot read the result. */
export function withRealMinus(numberText: string): string {
  return numberText.startsWith('-') && numberText !== MISSING_NUMBER ? `−${numberText.slice(1)}` : numberText
}

/** At most `decimals`, without trailing zeros; a fraction keeps its significant digits. */
export function formatPlainNumber(value: number, decimals: number): string {
  const isFraction = Math.abs(value) < 1
  return isFraction ? formatFixed(value, decimalsToTell(value, 0)) : String(Number(value.toFixed(decimals)))
}

/** The decimals that show the first significant digits of a small value, less trailing zeros, but at least `fewest`. */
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
