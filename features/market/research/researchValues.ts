// A research figure is shown in the unit that its source documents. An amount without a documented currency is not shown.
import { getLocale, type t as translate } from '#app/i18n/i18n.ts'
import { LOCALE_LANGUAGE_TAGS } from '#app/i18n/locale.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { lowerText, trimmedText } from '#packages/core/records/trimmedText.ts'
import { isRatioItem } from './ratioItems.ts'

const PLAIN_WORDS =
  'percent percentage pct margin yield rate growth roe roa roic roi ratio shares count number employees'.split(' ')
const PER_SHARE_WORDS = ['eps', 'dps', 'bps']
const CURRENCY_WORDS =
  'cash revenue profit income assets liabilities cap capitalization capitalisation equity bonds turnover price'.split(
    ' ',
  )
const SHOWN_UNITS = ['percent', 'times', 'ratio']

/** A row of the source, or a record of its own. */
export type ResearchItem = Readonly<Record<string, unknown>>

type CurrencyUnit = 'currency' | 'currency_per_share'

interface ResolvedResearchValue {
  value: number
  unit: string
  currency: string
  /** The number is shown as the source gives it, without a unit. */
  sourceNative: boolean
}

/**
 * Guesses from whole words of the name, or of the id if there is no name, whether a figure is
 * money. The order of the tests matters: "Revenue growth" has a currency word, but "growth" is
 * found first and makes it plain. "Cash per share" becomes currency_per_share before "cash" could
 * make it a currency.
 */
export function inferResearchUnit(item: ResearchItem): CurrencyUnit | undefined {
  const words = (lowerText(item['itemName']) || lowerText(item['itemId'])).split(/[^a-z\d]+/)
  const has = (list: readonly string[]) => words.some((word) => list.includes(word))
  if (has(PLAIN_WORDS)) return undefined
  if (has(PER_SHARE_WORDS) || (words.includes('per') && words.includes('share'))) return 'currency_per_share'
  return has(CURRENCY_WORDS) ? 'currency' : undefined
}

export function isDocumentedSource(source: unknown): boolean {
  return source === 'upstream' || source === 'documented'
}

/**
 * Null means that the figure must not be shown: it is no finite number, its origin, time or period
 * is missing, or it is money without a documented unit, scale and currency. Other figures in doubt
 * are still returned, but without a unit.
 */
export function resolveResearchValue(
  value: unknown,
  item: ResearchItem,
  override?: CurrencyUnit,
): ResolvedResearchValue | null {
  // A blank string stays a string and fails the check below, since Number would turn it into 0.
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  const isKnown = item['source'] === 'infoway' && isFiniteNumber(item['asOf']) && item['asOf'] > 0
  if (!isFiniteNumber(number) || !isKnown || !trimmedText(item['period'])) return null
  const isRatio = !override && isRatioItem(item['itemId'])
  const inferred = override ?? (isRatio ? undefined : inferResearchUnit(item))
  const declared = trimmedText(item['unit']) || 'source_native'
  // An inferred unit wins over the declared one. A ratio item that is declared as a currency falls
  // back to source_native, so it is shown as a bare number and not rejected as money.
  const unit = inferred ?? (isRatio && declared.startsWith('currency') ? 'source_native' : declared)
  const currency = trimmedText(item['currency'])
  // Where the unit was inferred as money, the source must have declared one of the two currency
  // units as well, though not necessarily the same one.
  const isUnitTrusted =
    isDocumentedSource(item['unitSource']) && (!inferred || ['currency', 'currency_per_share'].includes(declared))
  const isTrusted = isUnitTrusted && isDocumentedSource(item['scaleSource']) && Number(item['scale']) === 1
  if (unit.startsWith('currency')) {
    const isNamed = currency !== '' && isDocumentedSource(item['currencySource'])
    return isTrusted && isNamed ? { value: number, unit, currency, sourceNative: false } : null
  }
  if (isTrusted && SHOWN_UNITS.includes(unit)) return { value: number, unit, currency: '', sourceNative: false }
  return { value: number, unit: 'source_native', currency: '', sourceNative: true }
}

export function formatResearchNumber(value: number, maximumFractionDigits = 4): string {
  return value.toLocaleString(LOCALE_LANGUAGE_TAGS[getLocale()], { maximumFractionDigits })
}

/**
 * With known origin, time and period, a "Gross margin" of "12.5" in percent, with documented unit
 * and scale and a scale of 1, gives "12.5%". With a scale of 100 it gives a bare "12.5".
 */
export function formatResearchValue(
  value: unknown,
  t: typeof translate,
  item?: ResearchItem,
  override?: CurrencyUnit,
): string {
  if (value === undefined || value === null || value === '') return MISSING_NUMBER
  // Without an item there is nothing to check a unit against, so numbers are only formatted and
  // text is only trimmed.
  if (!item) return isFiniteNumber(value) ? formatResearchNumber(value) : trimmedText(value)
  const resolved = resolveResearchValue(value, item, override)
  if (!resolved) return MISSING_NUMBER
  const { unit, currency } = resolved
  const text = formatResearchNumber(resolved.value)
  if (unit === 'percent') return `${text}%`
  if (unit === 'times') return `${text}×`
  if (unit === 'currency') return `${text} ${currency}`
  return unit === 'currency_per_share' ? text + t('marketIntel.fundamental.profile.perShare', { currency }) : text
}
