// Numbers as the cards of evidence write them.
import { answerPriceDecimals, EMPTY_VALUE, type AnswerTone } from '#agent/answers/blocks/answerNumbers.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatFixed, withRealMinus } from '#packages/core/numbers/decimals.ts'

type Maybe = number | null | undefined

/** 1.50 gives 1.5, and 2.00 gives 2. */
export function trimmedFixed(value: number, decimals: number): string {
  const text = formatFixed(value, decimals)
  return decimals === 0 ? text : text.replace(/\.?0+$/, '') || '0'
}

export function formatPct(value: Maybe, signed = false): string {
  if (!isFiniteNumber(value)) return EMPTY_VALUE
  return `${withSign(formatFixed(value, 2), signed && value > 0)}%`
}

export function formatNumber(value: Maybe, decimals = 2): string {
  return isFiniteNumber(value) ? withRealMinus(trimmedFixed(value, decimals)) : EMPTY_VALUE
}

/** The direction of a value that is written as `text`. What reads as zero has none, nor has nothing. */
export function signClass(value: Maybe, text: string): Exclude<AnswerTone, 'flat'> | undefined {
  if (!isFiniteNumber(value) || !/[1-9]/.test(text)) return undefined
  return value > 0 ? 'up' : 'down'
}

export function formatPrice(value: Maybe, decimals?: number): string {
  if (!isFiniteNumber(value)) return EMPTY_VALUE
  return withRealMinus(formatFixed(value, decimals ?? answerPriceDecimals(value)))
}

/** As many decimals as the most exact of several prices has, for those that stand under or beside one another. */
export function commonPriceDecimals(prices: readonly unknown[]): number {
  return Math.max(2, ...prices.filter(isFiniteNumber).map(answerPriceDecimals))
}

export function toned(text: string, value: Maybe) {
  return { content: text, tone: signClass(value, text) }
}

function withSign(text: string, isPlus: boolean): string {
  return isPlus && /[1-9]/.test(text) ? `+${text}` : withRealMinus(text)
}
