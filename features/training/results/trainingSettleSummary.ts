/*
 * Builds the rows of the dialog that asks whether to leave a round. An active run with a position
 * gives a row for the trade and, if there are any, one for its orders; without a position, a
 * waiting plan gives a single row. The mode changes only the outcome texts, never which rows
 * appear.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import type { ConfirmSummaryRow } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { formatTrainingPercent, formatWholePercent, returnTone } from '#features/training/archive/trainingFormat.ts'
import { centsText } from '#packages/core/training/position.ts'
import { trainingRunMetrics } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { FACT_SEPARATOR } from './tradeTexts.ts'

/** What leaving does to the trade, the orders or the plan of a round. */
export function trainingSettleSummary(
  run: TrainingRun,
  t: Translate,
  mode: 'settle' | 'keep' = 'settle',
): ConfirmSummaryRow[] {
  const { position, plan, source, status } = run
  if (status !== 'active') return []
  const text = (name: string, values?: Record<string, string>) => t(`miscUi.training.settleSummary.${name}`, values)
  // Returns a list so that callers can spread it: a price of 0 or undefined adds nothing, while
  // 950 cents at a scale of 100 add one text.
  const at = (name: string, cents: number | undefined) =>
    cents ? [text(name, { price: centsText(cents, source.priceScale) })] : []
  const outcome = (name: string) => text(mode === 'keep' ? 'keep' : name)
  // The position is asked first, so a plan that is still on the run is not listed beside the trade
  // it led to.
  if (position) {
    const { side, size, stopCents, targetCents, scaleOrders } = position
    const { returnRate } = trainingRunMetrics(run)
    const tone = returnTone(returnRate)
    const result = { up: 'floatWin', down: 'floatLoss', flat: 'flat' }[tone]
    const value = [
      t(`miscUi.training.side.${side}`),
      t('miscUi.training.panel.planSize', { size: formatWholePercent(size) }),
      t(`miscUi.training.summary.${result}`),
    ]
    // This order is also the reading order of the row: target, stop, add, reduce.
    const orders = [
      ...at('targetAt', targetCents),
      ...at('stopAt', stopCents),
      ...at('addAt', scaleOrders?.add?.priceCents),
      ...at('reduceAt', scaleOrders?.reduce?.priceCents),
    ]
    return [
      {
        label: text('position'),
        value: value.join(FACT_SEPARATOR),
        change: { text: formatTrainingPercent(returnRate), tone },
        outcome: outcome('closeOut'),
      },
      ...(orders.length > 0
        ? [{ label: text('orders'), value: orders.join(FACT_SEPARATOR), outcome: outcome('cancelAll') }]
        : []),
    ]
  }
  if (!plan) return []
  // An entry at the next open has no price yet, so a fixed text stands in for it.
  const value = [
    t(`miscUi.training.side.${plan.side}`),
    ...(plan.entryMode === 'next_open' ? [text('entryNextOpen')] : at('entryAt', plan.entryCents)),
    ...at('targetAt', plan.targetCents),
    ...at('stopAt', plan.stopCents),
  ]
  return [{ label: text('plan'), value: value.join(FACT_SEPARATOR), outcome: outcome('cancel') }]
}
