import { importWithTexts } from '#app/i18n/i18n.ts'
import type { ConfirmSummaryRow } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** Why a question is about to be left. */
export type TrainingExitReason = 'exit-replay' | 'switch-to-replay' | 'switch-question' | 'open-review'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The user has agreed to leave a question, which settles what is open. */
    'training:settle-request': { reason: TrainingExitReason }
  }
}

/** What leaving does to the trade. */
export interface SettleSummary {
  /** The trade stays open, and the user can come back to it. */
  isKept: boolean
  rows: ConfirmSummaryRow[]
}

/** The chart host may not import the feature that knows it. */
type SettleSummaryProvider = () => SettleSummary

let settleSummary: SettleSummaryProvider | null = null

onStartFresh(() => (settleSummary = null))

export function setSettleSummaryProvider(provider: SettleSummaryProvider | null): void {
  settleSummary = provider
}

/** Whether leaving now would lose something. */
export function isTrainingGuardActive(): boolean {
  return useAppStore.getState().replayTrainingGuard.active
}

/**
 * Asks before a question is left that somebody is trading on. Returns whether it may be left. Every command that takes
 * the question's chart for something else asks here first.
 */
export async function confirmTrainingExit(reason: TrainingExitReason): Promise<boolean> {
  if (!isTrainingGuardActive()) return true
  const { askToLeaveQuestion } = await importWithTexts(() => import('./askToLeaveQuestion.ts'))
  const isConfirmed = await askToLeaveQuestion({ isKept: false, rows: [], ...settleSummary?.() })
  if (isConfirmed) eventBus.emit('training:settle-request', { reason })
  return isConfirmed
}
