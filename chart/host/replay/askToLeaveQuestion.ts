/*
 * Words the dialog that asks before a question is left, and resolves to the user's answer.
 * `confirmTrainingExit` loads it only while the guard is active, and passes `isKept: false`
 * without rows unless a provider says otherwise.
 */
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { SettleSummary } from './confirmTrainingExit.ts'

/** Returns whether the user agrees to what leaving does to the trade. */
export function askToLeaveQuestion({ isKept, rows }: SettleSummary): Promise<boolean> {
  const { hasPosition } = useAppStore.getState().replayTrainingGuard
  // An open position matters only when the trade is not kept, and then it changes the message
  // alone; the title and the confirming text stay the same.
  const texts = isKept
    ? {
        title: t('drillSessionUi.guardOfficialLeaveTitle'),
        message: t('drillSessionUi.guardOfficialLeave'),
        confirmText: t('drillSessionUi.guardOfficialLeaveConfirm'),
      }
    : {
        title: t('miscUi.training.dock.nextConfirmTitle'),
        message: t(
          hasPosition ? 'chartUi.replay.shell.guardPositionSettleNote' : 'miscUi.training.dock.nextConfirmMsg',
        ),
        confirmText: t('miscUi.training.dock.nextConfirmOk'),
      }
  const cancelText = t('chartUi.replay.shell.guardCancel')
  return confirmDialog({ ...texts, cancelText, summary: rows, variant: 'warning' })
}
