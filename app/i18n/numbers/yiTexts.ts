import { formatCompactAmount } from './magnitudes.ts'
import { MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'

const YUAN_PER_YI = 100_000_000

/** An amount that is given in hundred millions, such as 1.23B or 12.30亿. */
export function yiText(amountYi: number | null): string {
  return amountYi === null ? MISSING_NUMBER : formatCompactAmount(amountYi * YUAN_PER_YI)
}

export function signedYiText(amountYi: number | null): string {
  return withRealMinus((amountYi !== null && amountYi > 0 ? '+' : '') + yiText(amountYi))
}
