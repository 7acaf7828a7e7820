import { getLocale, t } from '#app/i18n/i18n.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { formatFixed, MISSING_NUMBER, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { formatEnglishMagnitude, WAN } from '#packages/core/numbers/magnitudes.ts'
import { formatCompactAmount, getMagnitudeWords, joinValueAndUnit, usesEnglishMagnitudes } from './magnitudes.ts'

/** Amounts from this size on are shown with one decimal. */
const THOUSAND_YI_IN_WAN = 10_000_000

export function formatCompactWithUnit(value: MaybeNumber, unit = ''): string {
  if (!isFiniteNumber(value)) return MISSING_NUMBER
  return (Math.abs(value) >= WAN ? formatCompactAmount(value) : formatFixed(value, 2)) + unit
}

export function formatWanAmount(valueInWan: MaybeNumber): string {
  if (!isFiniteNumber(valueInWan)) return MISSING_NUMBER
  if (usesEnglishMagnitudes()) return formatEnglishMagnitude(valueInWan * WAN)
  const { wan, yi } = getMagnitudeWords()
  const size = Math.abs(valueInWan)
  if (size < WAN) return formatFixed(valueInWan, 2) + wan
  return formatFixed(valueInWan / WAN, size >= THOUSAND_YI_IN_WAN ? 1 : 2) + yi
}

/**
 * Formats an amount that is given in 亿 (10⁸). The mainland edition writes Chinese units in every language, and there
 * `cnPlainYi` keeps even the largest amounts in 亿.
 */
export function formatYiAmount(valueInYi: MaybeNumber, locale = getLocale(), { cnPlainYi = false } = {}): string {
  if (!isFiniteNumber(valueInYi)) return MISSING_NUMBER
  const isMainland = EDITION === 'cn'
  const size = Math.abs(valueInYi)
  if (!isMainland && locale === 'en') {
    if (size >= WAN) return `${formatFixed(valueInYi / WAN, 2)}T`
    if (size >= 10) return `${formatFigure(valueInYi / 10)}B`
    return size >= 0.01 ? `${formatFigure(valueInYi * 100)}M` : formatFigure(valueInYi * WAN * WAN)
  }
  const { yi, wanYi } = getMagnitudeWords(isMainland ? 'zh-CN' : locale)
  const staysInYi = size < WAN || (isMainland && cnPlainYi)
  return staysInYi ? formatFigure(valueInYi) + yi : formatFixed(valueInYi / WAN, 2) + wanYi
}

export function formatWanShares(sharesInWan: MaybeNumber): string {
  if (!isFiniteNumber(sharesInWan)) return MISSING_NUMBER
  return joinValueAndUnit(formatWanAmount(sharesInWan), t('platformUi.formatters.shares'))
}

/** Formats a turnover without a currency sign, because the chart does not know the currency. */
export function formatTurnoverText(value: MaybeNumber): string {
  return isFiniteNumber(value) ? formatCompactAmount(value) : MISSING_NUMBER
}

/** Turnover per trade. */
export const formatAverageTradeText = formatTurnoverText

/** Formats a number with at most two decimals, and commas between the thousands. */
function formatFigure(value: number): string {
  return String(Number(formatFixed(value, 2))).replace(/\B(?=(\d{3})+(?!\d))/g, ',')
}
