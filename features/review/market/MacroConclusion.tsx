/*
 * Loads growth and inflation figures and turns them into up to three rows in the side column. The
 * last two entries of each series are kept: the newest gives the value and the one before it the
 * difference. Rows without a usable number are dropped, and if none is left nothing is rendered.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { useReviewData } from '#features/review/data/useReviewData.ts'
import { SideSection } from '#features/review/window/ReviewSide.tsx'
import { fetchCnCpiWithFallback, fetchCnGdpWithFallback } from '#market-data/reference/macro/officialFigures.ts'
import { reviewToneClass } from '#state/review/model/model.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'

/** The latest official figures, which change a few times a year. Without them there is no such block. */
export function MacroConclusion() {
  const { t } = useI18n()
  // Both series are requested at once. If either comes back empty the result is marked as late,
  // yet the other one is still shown.
  const { value } = useReviewData('review:macro', async () => {
    const [gdp, cpi] = await Promise.all([fetchCnGdpWithFallback(), fetchCnCpiWithFallback()])
    const isLate = gdp.length === 0 || cpi.length === 0
    return { value: { gdp: gdp.slice(-2), cpi: cpi.slice(-2) }, failures: [], isLate }
  })
  // Both are undefined until the data has arrived, so the figures below come out empty and the
  // component renders null meanwhile.
  const [gdp, cpi] = [value?.gdp.at(-1), value?.cpi.at(-1)]
  // Inflation gives two rows from the same month, and the month-on-month one has no difference
  // because its before is undefined. The flatMap removes absent series and values that aren't
  // finite, and also narrows value to a number for toFixed.
  const figures = [
    gdp && {
      label: t('reviewFlow.macro.gdpYoy', { quarter: gdp.quarter }),
      value: gdp.gdpYoy,
      before: value?.gdp.at(-2)?.gdpYoy,
    },
    cpi && {
      label: t('reviewFlow.macro.cpiYoy', { month: dashedMonth(cpi.month) }),
      value: cpi.ntYoy,
      before: value?.cpi.at(-2)?.ntYoy,
    },
    cpi && { label: t('reviewFlow.macro.cpiMom'), value: cpi.ntMom, before: undefined },
  ].flatMap((figure) => (figure && isFiniteNumber(figure.value) ? [{ ...figure, value: figure.value }] : []))
  if (figures.length === 0) return null
  return (
    <SideSection
      title={
        <>
          {t('reviewFlow.macro.title')} <small>GDP / CPI</small>
        </>
      }
    >
      <ul aria-label={t('reviewFlow.macro.aria')}>
        {figures.map(({ label, value: percent, before }) => (
          <li key={label} className="review-side__row">
            <span>{label}</span>
            <span>
              {isFiniteNumber(before) && <small>{formatDifference(percent - before)}</small>}{' '}
              <span className={reviewToneClass(percent)}>{withRealMinus(`${percent.toFixed(1)}%`)}</span>
            </span>
          </li>
        ))}
      </ul>
    </SideSection>
  )
}

/** The dataset writes "202611". */
function dashedMonth(month: string): string {
  // Turns "202611" into "2026-11". Text of any other shape doesn't match and is returned
  // unchanged.
  return month.replace(/^(\d{4})(\d{2})$/, '$1-$2')
}

/** Against the quarter or month before, in points. */
function formatDifference(points: number): string {
  // Rounding comes before the test for zero, so that a change too small to show has no arrow: 0.04
  // becomes "0.0" and gives an empty text, while -0.3 gives "↓0.3".
  const size = Math.abs(points).toFixed(1)
  return Number(size) === 0 ? '' : `${points > 0 ? '↑' : '↓'}${size}`
}
