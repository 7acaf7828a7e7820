/*
 * Shows an edit of the user's drawings as a card with a confirm button. The view comes from
 * inspectUserDrawingEdit, the wording from describeDrawingEdit, and ManagedCard gets both to
 * render the frame and the state.
 */
import { CardItems, ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { describeDrawingEdit, drawingEditSummary } from './describeDrawingEdit.ts'
import { inspectUserDrawingEdit } from './userDrawingEdit.ts'

/** Names the user's drawings that the agent would change, and waits for the click. */
export function UserDrawingEditCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = inspectUserDrawingEdit(props.turn)
  const { state, payload: edit, itemResults = [] } = view
  // Without a payload there is nothing to confirm, so no card appears.
  if (!edit) return null
  const { ops = [], bulk } = edit
  // The length is checked because `every` is true for an empty list, which would call an edit
  // without results unchanged.
  const isUnchanged = state === 'applied' && itemResults.length > 0 && itemResults.every(isSkipped)
  const unchanged = t('chartAgent.memberActions.drawing.unchanged')
  const removes = bulk ? bulk.op === 'remove' : ops.every(({ op }) => op === 'remove')
  // A bulk edit has a single result, whose count becomes the note. Single edits get none.
  const count = bulk && itemResults[0]?.status === 'applied' ? itemResults[0].count : undefined
  const note = count === undefined ? undefined : t('chartAgent.memberManage.drawing.bulk.outcome', { count })
  return (
    <ManagedCard
      {...props}
      kind="user_drawing_edit"
      ariaLabel={t('chartAgent.memberActions.drawing.aria')}
      view={view}
      summary={isUnchanged ? unchanged : drawingEditSummary(props.turn)}
      apply={t(`chartAgent.memberActions.drawing.${removes ? 'applyRemove' : 'apply'}`)}
    >
      <CardItems
        items={describeDrawingEdit(edit).map((text, index) => ({ key: ops[index]?.drawingId ?? 'bulk', text, note }))}
        results={itemResults}
        tool="edit_member_drawings"
      />
    </ManagedCard>
  )
}

function isSkipped({ status }: { status: string }): boolean {
  return status === 'skipped'
}
