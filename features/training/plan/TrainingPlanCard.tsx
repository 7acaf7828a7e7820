/*
 * Sums up a run's plan: side, entry and size in a headline, the price rows below it, and the
 * distance to the entry. Headline and distance appear only until a position is open; the rows
 * stay.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatTrainingPercent, formatWholePercent } from '#features/training/archive/trainingFormat.ts'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { centsText, referenceCents } from '#packages/core/training/position.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import type { ShownPlan } from './PlanOperations.ts'
import { PriceRows } from './PriceRows.tsx'

interface TrainingPlanCardProps {
  dock: TrainingDock
  run: TrainingRun
  shown: ShownPlan
}

/** The plan in force, and how far the price still has to go to its entry. */
export function TrainingPlanCard({ dock, run, shown }: TrainingPlanCardProps) {
  const { t } = useI18n()
  const { plan, position, source } = run
  if (!plan) return null
  const isNextOpen = plan.entryMode === 'next_open'
  // A plan without a size counts as the full size of 1.
  const head = [
    t(`miscUi.training.side.${plan.side}`),
    isNextOpen
      ? t('miscUi.training.dock.entryModeNextOpen')
      : t('miscUi.training.panel.planEntry', { price: centsText(plan.entryCents, source.priceScale) }),
    t('miscUi.training.panel.planSize', { size: formatWholePercent(plan.size ?? 1) }),
  ]
  // Signed and relative to the reference price: an entry of 9800 against 10000 gives -0.02. It is
  // shown only for a priced entry, since an entry at the next open has no price to wait for.
  const distance = formatTrainingPercent(plan.entryCents / referenceCents(run) - 1)
  return (
    <div className="training-plan-card">
      {!position && <p>{head.join(' · ')}</p>}
      <PriceRows dock={dock} run={run} shown={shown} />
      {!position && !isNextOpen && <p>{t('miscUi.training.panel.pending', { pct: distance })}</p>}
    </div>
  )
}
