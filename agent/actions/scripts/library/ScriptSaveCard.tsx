/*
 * Draws the card of a script_save action from the view that scriptSaveKit.inspect reads from the
 * turn. The view goes to ManagedCard as it is, and the card has no content of its own besides the
 * summary and the labels.
 */
import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { scriptSaveSummary } from '#agent/actions/scripts/scriptTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { scriptSaveKit } from './scriptSave.ts'

/** Saves a script that an answer has written. */
export function ScriptSaveCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = scriptSaveKit.inspect(props.turn)
  return (
    <ManagedCard
      {...props}
      kind="script_save"
      ariaLabel={t('chartAgent.memberActions.script.saveAria')}
      view={view}
      summary={scriptSaveSummary(props.turn)}
      apply={t('chartAgent.memberActions.script.apply')}
      undoTitle={t('chartAgent.memberActions.script.saveUndoTitle')}
    />
  )
}
