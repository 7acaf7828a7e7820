// How `str.tostring` and the placeholders of `str.format` write numbers. The two follow different rules.
import { Decimal } from '#packages/core/math/Decimal.ts'
import { twoDigits } from '#packages/core/markets/zones/days.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import { zonedCalendarFields } from '#pine/runtime/context/zonedTime.ts'
import { roundToTick } from './conversions.ts'

const SIGNIFICANT_DIGITS = 8
/** The most that the platform writes. */
const MAX_DECIMALS = 100

/** Its groups are the digits before and after the point. */
const PATTERN_DIGITS = /(?=[,.]*[#0])([#0,]*)(?:\.([#0]*))?/

const VOLUME_UNITS: [unit: number, letter: string][] = [
  [1e12, 'T'],
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
]

/** `mintick` is the instrument's, where that is known. */
export function formatNumberText(value: number, format: string | undefined, mintick?: number): string {
  if (!Number.isFinite(value)) return 'NaN'
  if (format === undefined) return Number.isInteger(value) ? String(value) : withSignificantDigits(value)
  const name = format.replace(/^format\./, '')
  if (name === 'volume') return formatVolume(value, VOLUME_UNITS)
  if (name === 'percent') return formatPercent(value)
  if (name === 'mintick' && mintick) return roundToTick(value, mintick).toFixed(new Decimal(mintick).decimalPlaces())
  if (name === 'price' || name === 'mintick' || name === 'inherit') return value.toFixed(priceDecimals(Math.abs(value)))
  if (/[0#.,]/.test(format)) return formatByPattern(format, value)
  return (/[yMdHhms]/.test(format) && formatUtcTime(value, format)) || String(value)
}

/** `format` is what follows the comma in a placeholder such as "{0,number,#.##}". */
export function formatPlaceholderNumber(value: number, format = ''): string {
  const [kind, ...rest] = format.split(',')
  const style = rest.join(',').trim()
  if (kind?.trim() !== 'number') return String(value)
  if (style === 'integer') return String(Math.round(value))
  if (/[0#]/.test(style)) return formatByPattern(style, value)
  if (style === 'percent') return formatPercent(value)
  return style === 'volume' ? formatVolume(value, VOLUME_UNITS.slice(1)) : String(value)
}

function withSignificantDigits(value: number): string {
  const text = value.toPrecision(SIGNIFICANT_DIGITS)
  return text.includes('.') && !text.includes('e') ? text.replace(/\.?0+$/, '') : text
}

/**
 * In a pattern such as "$#,##0.00", "0" and "#" stand for digits, and the text around them is kept. Each "0" before the
 * point is written in any case, so "00" gives 09. A comma groups the thousands, and a percent sign multiplies by 100.
 */
function formatByPattern(pattern: string, value: number): string {
  const [all, whole = '', fraction = ''] = PATTERN_DIGITS.exec(pattern) ?? [pattern]
  if (fraction.length > MAX_DECIMALS)
    throw new PineRuntimeError(`数字格式的小数位超过上限 ${MAX_DECIMALS}（请求 ${fraction.length}）`)
  const zeros = whole.replace(/[^0]/g, '').length
  const text = (pattern.includes('%') ? value * 100 : value)
    .toFixed(fraction.length)
    .replace(/\d+/, (written) => written.padStart(zeros, '0'))
  return pattern.replace(all, () => (all.includes(',') ? groupThousands(text) : text))
}

function groupThousands(text: string): string {
  return text.replace(/\d+/, (whole) => whole.replace(/\B(?=(?:\d{3})+$)/g, ','))
}

function formatVolume(value: number, units: typeof VOLUME_UNITS): string {
  const [unit, letter] = units.find(([least]) => Math.abs(value) >= least) ?? [1, '']
  return `${(value / unit).toFixed(2)}${letter}`
}

function formatPercent(value: number): string {
  return `${(value * 100).toFixed(2)}%`
}

function priceDecimals(size: number): number {
  return size >= 100 ? 2 : size >= 10 ? 3 : size >= 1 ? 4 : 6
}

/** Each field is written once, in this order. Returns nothing for a number that is no time. */
function formatUtcTime(time: number, pattern: string): string | undefined {
  const { year, month, day, hour, minute, second } = zonedCalendarFields(time, 0)
  if (Number.isNaN(year)) return undefined
  const fields = { yy: year % 100, MM: month, dd: day, HH: hour, hh: hour % 12 || 12, mm: minute, ss: second }
  return Object.entries(fields).reduce(
    (text, [letters, value]) => text.replace(letters, twoDigits(value)),
    pattern.replace('yyyy', String(year)),
  )
}
