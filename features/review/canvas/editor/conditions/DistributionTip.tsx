/*
 * Draws a small strip for the spread of a figure, with a mark at the median, another at the typed
 * value if it falls on the strip, and the median as text beside it. Positions reach the stylesheet
 * as percentages in the custom property --at. The tooltip and the aria-label share one text, and
 * the inner spans are hidden from assistive technology so that the figures aren't read twice.
 */
import type { CSSProperties } from 'react'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { withUnit } from '#features/review/canvas/conditionText.ts'
import type { ConditionLeaf } from '#packages/core/canvas/conditions.ts'
import type { FieldDistribution } from '#packages/core/canvas/ReviewCanvas.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'

/** The strip goes beyond the middle 80 % of the stocks by this share of it, at both ends. */
const MARGIN_SHARE = 0.5

interface DistributionTipProps {
  distribution: FieldDistribution
  value: ConditionLeaf['value']
}

/** How a figure is spread over the stocks, and where the typed value lies. */
export function DistributionTip({ distribution: { p10, p50, p90, unit }, value }: DistributionTipProps) {
  const { t } = useI18n()
  // Equal percentiles would make the divisor in placeOf zero, so such a figure gets no strip, like
  // one with a percentile missing.
  if (p10 === null || p50 === null || p90 === null || p90 <= p10) return null
  const start = p10 - (p90 - p10) * MARGIN_SHARE
  // With p10 = 0 and p90 = 10 the strip runs from -5 to 15, so 0 lies at 0.25, 4 at 0.45 and 10 at
  // 0.75.
  const placeOf = (number: number) => (number - start) / ((p90 - p10) * (1 + 2 * MARGIN_SHARE))
  const at = (number: number) => ({ '--at': `${placeOf(number) * 100}%` }) as CSSProperties
  const text = (number: number) => withUnit(withRealMinus(formatCompactAmount(number)), unit)
  const tip = t('aiCanvasEdit.cond.distTip', { p10: text(p10), p50: text(p50), p90: text(p90) })
  // A value beyond either end loses its mark instead of being pinned to the edge.
  const hasMark = isFiniteNumber(value) && placeOf(value) >= 0 && placeOf(value) <= 1
  const median = withRealMinus(formatCompactAmount(p50))
  return (
    <Tooltip content={tip}>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- The keyboard reaches its tooltip too. */}
      <span role="img" aria-label={tip} tabIndex={0} className="canvas-spread">
        <span className="canvas-spread__strip" aria-hidden>
          <span className="canvas-spread__median" style={at(p50)} />
          {hasMark && <span className="canvas-spread__value" style={at(value)} />}
        </span>
        <span aria-hidden>{t('aiCanvasEdit.cond.distMedian', { value: unit === '%' ? `${median}%` : median })}</span>
      </span>
    </Tooltip>
  )
}
