import { t } from '#app/i18n/i18n.ts'
import { formatPlainNumber, formatSigned, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'

/** What the mainland's datasets call the outcome of a forecast, with its direction. */
const FORECAST_TYPES: Record<string, { key: string; sign: number }> = {
  预增: { key: 'increase', sign: 1 },
  略增: { key: 'slightIncrease', sign: 1 },
  续盈: { key: 'stillProfit', sign: 1 },
  扭亏: { key: 'turnedProfit', sign: 1 },
  预减: { key: 'decrease', sign: -1 },
  略减: { key: 'slightDecrease', sign: -1 },
  首亏: { key: 'firstLoss', sign: -1 },
  续亏: { key: 'stillLoss', sign: -1 },
  不确定: { key: 'uncertain', sign: 0 },
}

const DIVIDEND_STAGES: Record<string, string> = { 预案: 'proposed', 股东大会通过: 'approved', 实施: 'paid' }

const PERIOD_ENDS: Record<string, string> = { '0331': 'q1', '0630': 'half', '0930': 'q3', '1231': 'full' }

export function forecastTypeOf(type: string): { text: string; sign: number } {
  const known = FORECAST_TYPES[type]
  if (known) return { text: t(`marketIntel.fundamental.forecast.types.${known.key}`), sign: known.sign }
  return { text: type || t('marketIntel.fundamental.forecast.unknown'), sign: 0 }
}

export function dividendStageText(stage: string): string {
  const key = DIVIDEND_STAGES[stage]
  return key ? t(`marketIntel.fundamental.dividend.stages.${key}`) : stage || MISSING_NUMBER
}

/** Names the period that ends on a day, such as "2026 half". */
export function reportPeriodText(endDate: string): string {
  const [year, end] = [endDate.slice(0, 4), PERIOD_ENDS[endDate.slice(4)]]
  return end ? t(`marketIntel.common.periods.${end}`, { year }) : endDate || MISSING_NUMBER
}

/** Two percentages as one range: "+12 – 18%". Only a plus may stand for both ends, since "−20 – 5%" has two readings. */
export function forecastRangeText(min: number | null, max: number | null): string {
  const ends = [min, max].filter((end) => end !== null)
  if (ends.length === 0) return MISSING_NUMBER
  const [first = 0, last = first] = ends
  const start = withRealMinus(formatSigned(first, 0))
  if (first === last) return `${start}%`
  const end = first > 0 && last > 0 ? formatPlainNumber(last, 0) : formatSigned(last, 0)
  return `${start} – ${withRealMinus(end)}%`
}

export function cutName(name: string, length: number): string {
  const characters = Array.from(name)
  return characters.length > length ? `${characters.slice(0, length).join('')}…` : name
}
