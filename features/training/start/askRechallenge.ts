/*
 * Asks whether to go on with a further attempt, naming its number and the result at stake. The
 * promise gives the user's answer, and the caller starts dealing only on true.
 */
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { formatTrainingPercent } from '#features/training/archive/trainingFormat.ts'
import type { RechallengeOffer } from '#features/training/session/attempts.ts'

/** A further attempt's result replaces the one that counts, also when it is worse. */
export function askRechallenge({ currentReturn, nextNo }: RechallengeOffer): Promise<boolean> {
  const text = (name: string, values?: Record<string, string | number>) => t(`drillSessionUi.attempt.${name}`, values)
  // Only null takes the general wording. A return of 0 is a result and is shown as a percentage.
  const current = currentReturn === null ? text('currentScore') : formatTrainingPercent(currentReturn)
  return confirmDialog({
    title: text('rechallengeTitle', { no: nextNo }),
    message: text('rechallengeConfirm', { current }),
    confirmText: text('rechallengeOk'),
    cancelText: t('chartUi.replay.shell.guardCancel'),
    variant: 'warning',
  })
}
