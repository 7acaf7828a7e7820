// How the holdings' screens read and write numbers and days. Money is rounded half up, and only here.
import type { Translate } from '#app/i18n/i18n.ts'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { Decimal } from '#packages/core/math/Decimal.ts'
import { MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'

export { parseTypedNumber as parseHoldingNumber } from '#packages/core/numbers/parseTypedNumber.ts'

export const MONEY_DECIMALS = 2

/** The text of a stored number for a field, never with an exponent. */
export function toFieldText(value: number): string {
  return new Decimal(value).toFixed()
}

/** 1234567.891 gives 1,234,567.89, and null what stands for a missing number. */
export function formatHoldingNumber(value: number | null, decimals = MONEY_DECIMALS): string {
  if (value === null) return MISSING_NUMBER
  const rounded = new Decimal(value).toDecimalPlaces(decimals)
  const [whole = '', fraction] = rounded.abs().toFixed(decimals).split('.')
  const size = whole.replace(/\B(?=(\d{3})+$)/g, ',') + (fraction ? `.${fraction}` : '')
  return rounded.lt(0) ? withRealMinus(`-${size}`) : size
}

/** With a plus above zero. What rounds to zero has no sign. */
export function formatSignedAmount(value: number | null): string {
  const text = formatHoldingNumber(value)
  return value !== null && new Decimal(value).toDecimalPlaces(MONEY_DECIMALS).gt(0) ? `+${text}` : text
}

/** How many decimals a column needs so that it shows all of its numbers whole, with their points in one line. */
export function sharedDecimals(values: readonly number[], fewest = 0): number {
  return values.reduce((most, value) => Math.max(most, new Decimal(value).decimalPlaces()), fewest)
}

/** The `data-tone` that colours a gain or a loss, of money or in percent. What rounds to zero is neither. */
export function valueTone(value: number | null): 'up' | 'down' | 'flat' {
  const rounded = new Decimal(value ?? 0).toDecimalPlaces(MONEY_DECIMALS)
  return rounded.isZero() ? 'flat' : rounded.gt(0) ? 'up' : 'down'
}

/** "Dec 25" */
export function formatHoldingDayLabel(day: string): string {
  return formatDate(day, 'dayOfYear', { timeZone: 'UTC', fallback: day })
}

/** Heads the profit of a day, which is today's unless a past one is given. */
export function profitDayLabel(pastDay: string | null, t: Translate): string {
  return pastDay ? t('holdingDay.pane.onDay', { day: formatHoldingDayLabel(pastDay) }) : t('holdingDay.pane.today')
}
