/*
 * Draws the recent net flows as a headline amount, a chart and a row of figures, for up to ten
 * entries. FundFlowPanel cuts the list once, and the summary, the chart and the counts in the
 * texts all read that same cut, so they can't disagree about the span. The flows must come oldest
 * first, because the last entry is taken as the newest day. summarizeFlows skips days without a
 * figure, while FlowChart keeps their column but draws no bar in it.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { signedYiText } from '#app/i18n/numbers/yiTexts.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { reviewToneClass } from '#state/review/model/model.ts'
import type { FundFlowDay } from './overview.ts'
import './FundFlowPanel.css'

const SHOWN_DAYS = 10
/** In hundred millions. Without a floor, the bars of a calm fortnight would fill the chart. */
const LEAST_SCALE_YI = 10
/** In percent of the bar's half, so that the smallest flow can be seen. */
const LEAST_BAR = 6
/**
 * Units of the SVG's own view box. The drawing is stretched to its container, so only the
 * proportions within these numbers matter.
 */
const PLOT = { width: 100, height: 60 }

/** What large orders have moved in the last days, day by day and in all. */
export function FundFlowPanel({ flows }: { flows: readonly FundFlowDay[] }) {
  const { t } = useI18n()
  // Takes the end of the list, so a shorter list is kept whole and an empty one stays empty.
  const days = flows.slice(-SHOWN_DAYS)
  // The non-null assertions on the first and last day further down, and the division by
  // days.length in FlowChart, rely on this early return.
  if (days.length === 0) {
    return (
      <section className="fund-flow">
        <h4>{t('reviewFlow.marketStep.mainCapital')}</h4>
        <p className="review-page__note">{t('reviewFlow.marketStep.noFlowData')}</p>
      </section>
    )
  }
  // If no day has a net amount, latest is undefined and average is null, while total is 0.
  const { latest, total, average, outflowDays } = summarizeFlows(days)
  const figures = [
    { label: t('reviewFlow.marketStep.daysCumulative', { days: days.length }), amount: total },
    { label: t('reviewFlow.marketStep.dailyAverageNet'), amount: average },
    { label: t('reviewFlow.marketStep.superLargeNet'), amount: latest?.buyElgAmount ?? null },
  ]
  const net = latest?.netAmount ?? null
  // A net of exactly 0 reads as an inflow; only a missing figure gets the text without a
  // direction.
  const direction = net === null ? 'marketStep.flowNoDirection' : net >= 0 ? 'common.netInflow' : 'common.netOutflow'
  return (
    <section className="fund-flow">
      <div className="fund-flow__head">
        <h4 title={t('reviewFlow.marketStep.mainCapitalTip')}>{t('reviewFlow.marketStep.mainCapital')}</h4>
        <strong className={reviewToneClass(net)}>{signedYiText(net)}</strong>
        <span>{t(`reviewFlow.${direction}`)}</span>
        <span>{t('reviewFlow.marketStep.flowMeta', { date: days.at(-1)!.tradeDate, days: days.length })}</span>
      </div>
      <FlowChart days={days} />
      <dl className="market-step__figures">
        {figures.map(({ label, amount }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd className={reviewToneClass(amount)}>{signedYiText(amount)}</dd>
          </div>
        ))}
        <div>
          <dt>{t('reviewFlow.marketStep.outflowDays')}</dt>
          <dd className={`review-tone-${outflowDays > days.length / 2 ? 'down' : 'up'}`}>
            {t('reviewFlow.marketStep.days', { count: outflowDays })}
          </dd>
        </div>
      </dl>
    </section>
  )
}

/** Days without a figure count for nothing. */
function summarizeFlows(days: readonly FundFlowDay[]) {
  // Filtering comes before the sums, so the average divides by the days that have a figure and not
  // by all days shown. Nets of 12, null and -6 give a total of 6, an average of 3 and one outflow
  // day.
  const nets = days.map(({ netAmount }) => netAmount).filter(isFiniteNumber)
  const total = nets.reduce((sum, net) => sum + net, 0)
  return {
    latest: days.findLast(({ netAmount }) => netAmount !== null),
    total,
    average: nets.length > 0 ? total / nets.length : null,
    outflowDays: nets.filter((net) => net < 0).length,
  }
}

/**
 * A bar's height is half of its share of the scale, since it only has its own side of the middle
 * line. A net of 4 on a scale of 10 is 40, so 20% of the plot; a net of 0.1 would be 1, is lifted
 * to 6 and takes 3%. A net of 0 or null draws no bar.
 */
function FlowChart({ days }: { days: readonly FundFlowDay[] }) {
  const { t } = useI18n()
  const scale = Math.max(LEAST_SCALE_YI, ...days.map(({ netAmount }) => Math.abs(netAmount ?? 0)))
  const sums = runningSums(days)
  // The line has its own scale, apart from the bars. The minimum of 1 keeps the division below
  // from being 0 / 0 when all sums are 0.
  const sumScale = Math.max(1, ...sums.map(Math.abs))
  const step = PLOT.width / days.length
  const middle = PLOT.height / 2
  // Each point sits in the middle of its day's column: with ten days the step is 10 and the first
  // x is 5. SVG counts y downwards, so a sum equal to sumScale lands at 0, the top, and its
  // negative at 60, the bottom.
  const line = sums.map((value, index) => `${(index + 0.5) * step},${middle - (value / sumScale) * middle}`)
  return (
    <figure aria-label={t('reviewFlow.marketStep.flowChartAria', { days: days.length })}>
      <div className="fund-flow__plot">
        <svg viewBox={`0 0 ${PLOT.width} ${PLOT.height}`} preserveAspectRatio="none" aria-hidden>
          <line x1="0" x2={PLOT.width} y1={middle} y2={middle} />
          <polyline points={line.join(' ')} />
        </svg>
        {days.map(({ tradeDate, netAmount }) => (
          <span key={tradeDate} title={`${tradeDate} ${signedYiText(netAmount)}`}>
            {Boolean(netAmount) && (
              <i
                data-tone={netAmount! > 0 ? 'up' : 'down'}
                style={{ height: `${Math.max(LEAST_BAR, (Math.abs(netAmount!) / scale) * 100) / 2}%` }}
              />
            )}
          </span>
        ))}
      </div>
      <figcaption>
        <span>{days[0]!.tradeDate.slice(5)}</span>
        <span className="fund-flow__legend">
          <span data-of="days">{t('reviewFlow.marketStep.dailyNet')}</span>
          <span>{t('reviewFlow.marketStep.cumulative')}</span>
        </span>
        <span>{days.at(-1)!.tradeDate.slice(5)}</span>
      </figcaption>
    </figure>
  )
}

/**
 * The assignment in the callback also returns the new sum, so one pass gives the whole series. A
 * day without a figure repeats the sum before it: 5, null and -8 become 5, 5 and -3.
 */
function runningSums(days: readonly FundFlowDay[]): number[] {
  let sum = 0
  return days.map(({ netAmount }) => (sum += netAmount ?? 0))
}
