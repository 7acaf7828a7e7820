import { formatFixed, formatPlainNumber, MISSING_NUMBER, withRealMinus } from './decimals.ts'

/** 万: below it, numbers are written out in every language. */
export const WAN = 10_000

export interface MagnitudeWords {
  /** 10⁴ */
  wan: string
  /** 10⁸ */
  yi: string
  /** 10¹² */
  wanYi: string
}

/** These words are in no catalogue of texts, because each is tied to a factor. */
export const MAGNITUDE_WORDS = {
  'zh-CN': { wan: '万', yi: '亿', wanYi: '万亿' },
  'zh-TW': { wan: '萬', yi: '億', wanYi: '兆' },
  ja: { wan: '万', yi: '億', wanYi: '兆' },
  ko: { wan: '만', yi: '억', wanYi: '조' },
  en: { wan: '×10⁴', yi: '×10⁸', wanYi: '×10¹²' },
} as const satisfies Record<string, MagnitudeWords>

const ENGLISH_SUFFIXES = ['K', 'M', 'B', 'T']

export function formatEnglishMagnitude(value: number, decimals = 2): string {
  return abbreviate(value, decimals, 1000, ENGLISH_SUFFIXES)
}

/** 1.23亿 or 123.46M, by the language. */
export function formatMagnitude(value: number, language: keyof typeof MAGNITUDE_WORDS, decimals = 2): string {
  if (Math.abs(value) < WAN) return formatPlainNumber(value, decimals)
  if (language === 'en') return formatEnglishMagnitude(value, decimals)
  const { wan, yi, wanYi } = MAGNITUDE_WORDS[language]
  return abbreviate(value, decimals, WAN, [wan, yi, wanYi])
}

/** The unit of large sums in English, which has no word for it. */
export const HUNDRED_MILLIONS = '×100M'
const HUNDRED_MILLION = 1e8
/** Nobody types more of them into a condition. */
const TYPED_DECIMALS = 4

type Language = keyof typeof MAGNITUDE_WORDS

/** As short as somebody would type it, with what is left of the unit: 500 hundred millions are "50B", and need none. */
function shortAmount(value: number, unit: string, language: Language): { text: string; unit: string } {
  const isLargeSum = unit === HUNDRED_MILLIONS
  const text = formatMagnitude(isLargeSum ? value * HUNDRED_MILLION : value, language, TYPED_DECIMALS)
  const short = text.replace(/\.(\d*?)0+(?=\D|$)/, (_, digits: string) => (digits ? `.${digits}` : ''))
  return { text: short, unit: isLargeSum ? '' : unit }
}

/** "3%", "−8%", "20 CNY", "5万手" */
export function formatWithUnit(value: number, ofUnit: string, language: Language): string {
  const { text, unit } = shortAmount(value, ofUnit, language)
  const number = withRealMinus(text)
  return language === 'en' && unit && unit !== '%' ? `${number} ${unit}` : number + unit
}

/** A unit that both ends of a range need is told with each of them: "5B–20B", but "3–5%". */
export function formatRangeWithUnit(
  [low, high]: readonly [number, number],
  unit: string,
  language: Language,
): [low: string, high: string] {
  const ownUnit = unit === HUNDRED_MILLIONS ? unit : ''
  return [formatWithUnit(low, ownUnit, language), formatWithUnit(high, unit, language)]
}

/** Each suffix stands for `step` times the one before. */
function abbreviate(value: number, decimals: number, step: number, suffixes: readonly string[]): string {
  if (!Number.isFinite(value)) return MISSING_NUMBER
  // A value that would round up to a whole step takes the next suffix: 1.00M, not 1000.00K.
  const limit = step - 0.5 / 10 ** decimals
  let scaled = value
  let steps = 0
  for (; steps < suffixes.length && Math.abs(scaled) >= limit; steps++) scaled /= step
  return steps === 0 ? formatPlainNumber(value, decimals) : formatFixed(scaled, decimals) + suffixes[steps - 1]
}
