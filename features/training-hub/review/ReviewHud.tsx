/*
 * Renders the account's state at one bar of a review as a list of labels and values. The component
 * picks the state by cursor and hands it to a pure helper, which decides which rows exist and
 * formats them; the markup then adds a colour tone to the returns.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { returnTone } from '#features/training/archive/trainingFormat.ts'
import { formatReviewPrice, formatReviewReturn, formatSizePercent } from '#features/training/review/reviewModel.ts'
import type { ReviewBarState, ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'

interface HudRow {
  /**
   * Also serves as the React key, so two rows of one list must not share a label.
   */
  label: string
  value: string
  /**
   * Set for returns alone. A rate of 0 still gets a tone, as the check is against undefined.
   */
  rate?: number
}

/** The account at the bar that a review has reached. */
export function ReviewHud({ timeline, cursor }: { timeline: ReviewTimeline; cursor: number }) {
  const { t } = useI18n()
  const state = timeline.states[cursor]
  // A cursor outside the timeline has no state and shows nothing.
  if (!state) return null
  return (
    <dl className="drill-review__hud" aria-label={t('drillReviewUi.panel.aria')}>
      {rowsOf(state, timeline.priceScale, t).map(({ label, value, rate }) => (
        <div key={label}>
          <dt>{label}</dt>
          <dd data-tone={rate === undefined ? undefined : returnTone(rate)}>{value}</dd>
        </div>
      ))}
    </dl>
  )
}

function rowsOf(state: ReviewBarState, priceScale: number, t: Translate): HudRow[] {
  const { position, pendingPlan, scaleOrders, roundPnl, realizedPnl, questionReturn } = state
  const text = (name: string) => t(`drillReviewUi.panel.${name}`)
  const kind = (name: string) => t(`miscUi.training.kind.${name}`)
  const price = (value: number) => formatReviewPrice(value, priceScale)
  const rate = (name: string, value: number) => ({ label: text(name), value: formatReviewReturn(value), rate: value })
  // Stays empty without a position, so that the first row falls back to waiting or flat.
  const held = position && `${t(`miscUi.training.side.${position.side}`)} ${formatSizePercent(position.size)}`
  // An order that is not set yields an empty list, which flatMap drops; adding comes before
  // reducing.
  const orders = (['add', 'reduce'] as const).flatMap((scale) => {
    const order = scaleOrders[scale]
    return order ? { label: text(scale === 'add' ? 'orderAdd' : 'orderReduce'), value: price(order.price) } : []
  })
  return [
    { label: text('position'), value: held ?? text(pendingPlan ? 'pending' : 'flat') },
    ...(position
      ? [
          { label: text('avgCost'), value: price(position.avgCost) },
          { label: kind('stop'), value: price(position.stop) },
          { label: kind('target'), value: price(position.target) },
        ]
      : []),
    ...(pendingPlan
      ? [{ label: kind('entry'), value: pendingPlan.entry === null ? text('nextOpen') : price(pendingPlan.entry) }]
      : []),
    ...orders,
    rate('roundPnl', roundPnl),
    ...(realizedPnl === 0 ? [] : [rate('realized', realizedPnl)]),
    rate('questionReturn', questionReturn),
  ]
}
