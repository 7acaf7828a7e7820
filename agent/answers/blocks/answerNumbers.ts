// How an answer writes its numbers. Percentages come as percentages: 5 is 5 %.
import type { Locale } from '#app/i18n/locale.ts'
import type { AnswerBoundNumber, AnswerFormat } from '#packages/core/agent/blocks/answerData.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  decimalsToTell,
  formatCount,
  formatFixed,
  formatPlainNumber,
  type MaybeNumber,
} from '#packages/core/numbers/decimals.ts'
import { MAGNITUDE_WORDS, WAN } from '#packages/core/numbers/magnitudes.ts'

/** "up" and "down" have the price colours, "flat" is muted. */
export type AnswerTone = 'up' | 'down' | 'flat'

/** One displayed value. */
export interface AnswerCell {
  text: string
  tone?: AnswerTone | undefined
  /** What sorting compares. Without it the cell counts as empty. */
  sortValue?: number | string | null | undefined
  /** Where the value comes from. */
  provenance?: string | undefined
  /** A short label after the value. */
  tag?: string | undefined
  /** A second, smaller line. */
  sub?: string | undefined
}

export const EMPTY_VALUE = '—'
export const PRICE_FORMAT: AnswerFormat = { style: 'price' }

const YI = WAN * WAN
const ENGLISH_UNITS = [
  { divisor: 1e9, unit: 'B' },
  { divisor: 1e6, unit: 'M' },
  { divisor: 1e3, unit: 'K' },
]
const NO_UNIT = { divisor: 1, unit: '' }
const USUAL_DECIMALS = 2
/** No market quotes more decimals above 1. A longer number was computed, and its last digits say nothing. */
const MOST_QUOTED_DECIMALS = 5

/** By what a number is divided before it is written, and the word that says so. */
export function scaleAnswerNumber(value: number, { style, scale }: AnswerFormat, language: Locale) {
  const isAutomatic = scale === undefined && (style === 'amount' || style === 'volume')
  if (style === 'percent' || scale === 'raw' || (scale === undefined && !isAutomatic)) return NO_UNIT
  const size = Math.abs(value)
  if (language === 'en') return ENGLISH_UNITS.find(({ divisor }) => size >= divisor) ?? NO_UNIT
  const { wan, yi } = MAGNITUDE_WORDS[language]
  if (scale === 'yi' || (isAutomatic && size >= YI)) return { divisor: YI, unit: yi }
  return scale === 'wan' || (isAutomatic && size >= WAN) ? { divisor: WAN, unit: wan } : NO_UNIT
}

export function formatAnswerNumber(value: MaybeNumber, format: AnswerFormat, language: Locale): string {
  if (!isFiniteNumber(value)) return EMPTY_VALUE
  const { style, signed, digits = USUAL_DECIMALS } = format
  const first = scaleAnswerNumber(value, format, language).divisor
  // A value that rounds up to the next unit takes it: 1.00M, not 1000.00K.
  const { divisor, unit } = scaleAnswerNumber(Number((value / first).toFixed(digits)) * first, format, language)
  const size = writeSize(Math.abs(value) / divisor, format, divisor > 1)
  const isZero = !/[1-9]/.test(size)
  const sign = isZero ? '' : value < 0 ? '−' : signed ? '+' : ''
  return sign + size + (style === 'percent' ? '%' : unit)
}

export function formatAnswerCell(value: MaybeNumber, format: AnswerFormat, language: Locale): AnswerCell {
  const text = formatAnswerNumber(value, format, language)
  const cell: AnswerCell = { text, sortValue: isFiniteNumber(value) ? value : null }
  if (format.tone === 'sign' && isFiniteNumber(value)) cell.tone = toneOf(value, text)
  return cell
}

export function formatBoundAnswerCell({ value }: AnswerBoundNumber, format: AnswerFormat, language: Locale) {
  return formatAnswerCell(value, format, language)
}

export function answerTextCell(text: string | null | undefined): AnswerCell {
  return text ? { text, sortValue: text } : { text: EMPTY_VALUE, sortValue: null }
}

/**
 * A quoted price keeps its own decimals, and a computed one gets as many as its size asks for, so that 0.0000213 does
 * not read 0.00.
 */
export function answerPriceDecimals(price: number): number {
  const own = String(price).split('.')[1]?.length ?? 0
  if (own <= MOST_QUOTED_DECIMALS && !String(price).includes('e')) return Math.max(USUAL_DECIMALS, own)
  return Math.abs(price) < 1 ? decimalsToTell(price, USUAL_DECIMALS) : USUAL_DECIMALS
}

/** Rounds a number for a file, which has it in full units, to the decimals of the screen. */
export function roundAnswerNumber(value: number, { style, digits }: AnswerFormat): number {
  const isShare = style === 'percent' || style === 'ratio'
  return Number(value.toFixed(digits ?? (isShare ? USUAL_DECIMALS : answerPriceDecimals(Math.abs(value)))))
}

function writeSize(size: number, { style, digits }: AnswerFormat, isScaled: boolean): string {
  if (digits !== undefined) return formatFixed(size, digits)
  switch (style) {
    case 'price':
      return formatFixed(size, answerPriceDecimals(size))
    case 'count':
      return formatCount(size)
    case 'percent':
    case 'ratio':
      return formatFixed(size, USUAL_DECIMALS)
    case 'amount':
    case 'volume':
    case 'plain':
      return isScaled ? formatFixed(size, USUAL_DECIMALS) : formatPlainNumber(size, USUAL_DECIMALS)
  }
}

/** What reads as zero has no direction. */
function toneOf(value: number, text: string): AnswerTone {
  if (!/[1-9]/.test(text)) return 'flat'
  return value > 0 ? 'up' : 'down'
}
