// How a review words its operations, and marks its trades.
import type { Translate } from '#app/i18n/i18n.ts'
import { formatTrainingPercent } from '#features/training/archive/trainingFormat.ts'
import { reviewMessageText } from '#features/training/session/reviewMessageText.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { ReviewOp, ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'

const NO_PRICE = '—'
const MAX_DECIMALS = 8

/**
 * The scale is the number of price steps in one unit: 100 gives 2 decimals, 1000 gives 3, and 1 or
 * less gives none.
 */
export function priceScaleDecimals(priceScale: number): number {
  return priceScale > 1 ? clamp(Math.round(Math.log10(priceScale)), 0, MAX_DECIMALS) : 0
}

/**
 * Zero counts as no price, just like undefined, and gives the dash.
 */
export function formatReviewPrice(price: number | undefined, priceScale: number): string {
  return price ? price.toFixed(priceScaleDecimals(priceScale)) : NO_PRICE
}

export function formatReviewReturn(rate: number | undefined, decimals = 2): string {
  return formatTrainingPercent(rate, decimals)
}

/**
 * Keeps at most one decimal: 0.3333 becomes 333 tenths and reads 33.3%, while 0.5 reads 50%.
 */
export function formatSizePercent(fraction: number): string {
  return `${Math.round(fraction * 1000) / 10}%`
}

export interface ReviewTradeMark {
  id: string
  roundNo: number
  barIndex: number
  time: number
  price: number
  /**
   * The direction of the order, not of the position: opening a short is a sell.
   */
  action: 'buy' | 'sell'
  tone: 'accent' | 'warning' | 'up' | 'down' | 'neutral'
}

const OPENING = ['entry', 'add']

/** The bars on which money changed hands. */
export function buildReviewTradeMarks({ ops }: ReviewTimeline): ReviewTradeMark[] {
  return ops.flatMap((op) => {
    const { id, roundNo, barIndex, time, price, kind, side } = op
    const isOpening = OPENING.includes(kind)
    // Plans, amendments and resting orders fall out here, as does a trade without a price, which
    // would have no place on the chart.
    if (price === undefined || (!isOpening && kind !== 'reduce' && kind !== 'exit')) return []
    // Opening a long and closing a short both buy, the other two sell. For a short exit both sides
    // of the comparison are false, which gives a buy. A missing side counts as long.
    const action = isOpening === (side !== 'short') ? 'buy' : 'sell'
    return { id, roundNo, barIndex, time, price, action, tone: toneOf(op) }
  })
}

function toneOf({ kind, exitKind, returnRate = 0 }: ReviewOp): ReviewTradeMark['tone'] {
  if (kind === 'reduce') return 'warning'
  // The remaining kinds that reach this point are entries and additions.
  if (kind !== 'exit') return 'accent'
  if (exitKind === 'target') return 'up'
  if (exitKind === 'stop') return 'down'
  // Other exits go by their own result, and one without a return rate counts as zero and stays
  // neutral.
  return returnRate > 0 ? 'up' : returnRate < 0 ? 'down' : 'neutral'
}

/** The last operation within so many bars before the cursor. */
export function lastReviewOpNear({ states }: ReviewTimeline, index: number, lookBack = 0): ReviewOp | null {
  // Both ends are included: index 10 with a look-back of 3 tries bars 10, 9, 8 and 7, and the
  // default of 0 tries the one bar alone. The nearest bar wins, and on it the latest operation.
  for (let at = index; at >= Math.max(0, index - lookBack); at--) {
    const op = states[at]?.ops.at(-1)
    if (op) return op
  }
  return null
}

export function hasReviewOpsInRange({ states }: ReviewTimeline, from: number, to: number): boolean {
  // A negative start would make slice count from the end of the list, hence the floor at 0. The
  // bar at the upper bound belongs to the range, hence the 1 added to it.
  return states.slice(Math.max(0, from), to + 1).some(({ ops }) => ops.length > 0)
}

export function formatReviewOpCaption(op: ReviewOp, timeline: ReviewTimeline, t: Translate, stepNo?: number): string {
  // Without a given step number, bars count from the question's start, which is 1: bar 12 with a
  // start of 10 is step 3. Bars before the start also read 1.
  const n = stepNo ?? Math.max(1, op.barIndex - timeline.startIndex + 1)
  return t('drillReviewUi.cap.line', { n, text: captionOf(op, timeline.priceScale, t) })
}

function captionOf(op: ReviewOp, priceScale: number, t: Translate): string {
  const { kind, side, size, orderKind, message, accountReturnRate } = op
  const price = (value: number | undefined) => formatReviewPrice(value, priceScale)
  const text = (name: string, values?: Record<string, string>) => t(`drillReviewUi.cap.${name}`, values)
  const levels = { entry: price(op.entry), stop: price(op.stop), target: price(op.target) }
  const isAdd = orderKind === 'add'
  switch (kind) {
    case 'plan':
      return text(`plan${side === 'short' ? 'Short' : 'Long'}${op.nextOpen ? 'NextOpen' : ''}`, levels)
    case 'plan_cleared':
      return text('planCleared')
    case 'plan_amended':
      return text('planAmended', levels)
    case 'entry':
      // An entry without a size reads as 100%, whereas additions, reductions and scale orders
      // without one read as 0%.
      return text('entry', {
        side: t(`miscUi.training.side.${side ?? 'long'}`),
        price: price(op.price),
        size: formatSizePercent(size ?? 1),
      })
    case 'add':
    case 'reduce':
      return text(kind, { price: price(op.price), size: formatSizePercent(size ?? 0) })
    case 'exit': {
      // An exit of no stated kind is worded as a manual one.
      const name = { stop: 'exitStop', target: 'exitTarget', end: 'exitEnd', manual: 'exitManual' }[
        op.exitKind ?? 'manual'
      ]
      // This is the return on the account, not the operation's own rate that colours the mark.
      // When it is missing the caption gets an empty text.
      const pct = accountReturnRate === undefined ? '' : formatReviewReturn(accountReturnRate)
      return text(name, { price: price(op.price), pct })
    }
    case 'exit_amended':
      return text('exitAmended', levels)
    case 'scale_order_placed':
      return text(isAdd ? 'orderAddPlaced' : 'orderReducePlaced', {
        price: price(op.price),
        size: formatSizePercent(size ?? 0),
      })
    case 'scale_order_canceled':
      return text(isAdd ? 'orderAddCanceled' : 'orderReduceCanceled')
    case 'scale_order_dropped':
      return text('ordersDropped')
    case 'exit_pending':
      return text('exitPending')
    case 'unfilled':
      // An empty message text falls back to the general wording too, not just a missing one.
      return reviewMessageText(message, t) || text('unfilled')
    case 'abandon':
      return text('abandon')
  }
}
