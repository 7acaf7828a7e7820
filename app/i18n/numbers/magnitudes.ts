import { getLocale } from '#app/i18n/i18n.ts'
import { formatMagnitude, MAGNITUDE_WORDS, type MagnitudeWords } from '#packages/core/numbers/magnitudes.ts'

export function usesEnglishMagnitudes(): boolean {
  return getLocale() === 'en'
}

/** A chart may ask before the catalogues have loaded. */
export function getMagnitudeWords(locale = getLocale()): MagnitudeWords {
  return MAGNITUDE_WORDS[locale]
}

/** 1.23亿 or 123.46M, by the interface language. */
export function formatCompactAmount(value: number, decimals = 2): string {
  return formatMagnitude(value, getLocale(), decimals)
}

export function joinValueAndUnit(valueText: string, unit: string): string {
  return unit && usesEnglishMagnitudes() ? `${valueText} ${unit}` : valueText + unit
}
