/*
 * Draws the card for script_manage actions and, inside it, the list of the scripts concerned. Both
 * components call scriptManageKit.inspect on the turn, the card for its payload and view, the list
 * for the items and their results. The operation in the payload picks the label of the button and
 * the tool name given to the list.
 */
import { CardItems, ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps, ActionDetailsProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { scriptManageSummary } from '#agent/actions/scripts/scriptTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ScriptManage } from '#packages/core/agent/actions/scriptActions.ts'
import { scriptManageKit } from './scriptManage.ts'

/**
 * Endings of translation keys: delete gives chartAgent.memberManage.script.applyDelete. The Record
 * type makes the compiler ask for an entry when an op is added.
 */
const APPLY: Record<ScriptManage['op'], string> = {
  rename: 'applyRename',
  delete: 'applyDelete',
  restore_version: 'applyRestore',
}

/** Renames, deletes or restores scripts of the user. */
export function ScriptManageCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = scriptManageKit.inspect(props.turn)
  const { payload } = view
  if (!payload) return null
  const { op } = payload
  const text = (name: string) => t(`chartAgent.memberManage.script.${name}`)
  const summary = scriptManageSummary(props.turn)
  return (
    <ManagedCard
      {...props}
      kind="script_manage"
      ariaLabel={text('aria')}
      view={view}
      summary={summary}
      apply={text(APPLY[op])}
      undoTitle={text('undoTitle')}
    >
      <p>{summary}</p>
      <ManagedScripts turn={props.turn} />
    </ManagedCard>
  )
}

/** The scripts by their titles, of which the summary may only tell the number. */
export function ManagedScripts({ turn }: Pick<ActionDetailsProps, 'turn'>) {
  const { payload, itemResults } = scriptManageKit.inspect(turn)
  // For a rename the card shows the summary alone.
  if (!payload || payload.op === 'rename') return null
  return (
    <CardItems
      items={payload.items.map(({ scriptId, title }) => ({ key: scriptId, text: title }))}
      results={itemResults}
      tool={payload.op === 'delete' ? 'delete_scripts' : 'restore_script_version'}
    />
  )
}
