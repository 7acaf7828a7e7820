import { ActionCard } from '#agent/actions/cards/ActionCard.tsx'
import { cardError, manageCardButtons } from '#agent/actions/cards/cardButtons.ts'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { toolStepStateLabel } from '#agent/answers/turns/toolProgress.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import { describeDrawingEdit, drawingEditSummary } from './describeDrawingEdit.ts'
import { inspectUserDrawingEdit } from './userDrawingEdit.ts'

/** Names the user's drawings that the agent would change, and waits for the click. */
export function UserDrawingEditCard({ turn, busy, disabled, onCommand, status, sync, error }: ActionCardProps) {
  const { t } = useI18n()
  const view = inspectUserDrawingEdit(turn)
  const { state, edit, bulk, itemResults = [], recoveryRequired, receiptPending } = view
  if (state === 'unavailable' || !edit) return null
  const { ops = [] } = edit
  const isPending = state === 'pending'
  const isUnchanged = state === 'applied' && itemResults.length > 0 && itemResults.every(isSkipped)
  const removes = bulk ? bulk.op === 'remove' : ops.every(({ op }) => op === 'remove')
  const buttons = manageCardButtons(
    view,
    disabled || busy,
    t(`chartAgent.memberActions.drawing.${removes ? 'applyRemove' : 'apply'}`),
    '',
    onCommand,
    sync,
  )
  const note = t(bulk ? 'chartAgent.memberManage.drawing.bulk.note' : 'chartAgent.memberActions.drawing.note')
  return (
    <ActionCard
      kind="user_drawing_edit"
      ariaLabel={t('chartAgent.memberActions.drawing.aria')}
      status={status}
      sync={receiptPending ? sync : undefined}
      action={turn.action!}
      awaiting={buttons.confirming && !busy}
      busy={busy}
      summary={drawingEditSummary(turn)}
      error={cardError(error, view)}
      notes={[
        recoveryRequired && t('agentCards.sync.recovery'),
        isPending && note,
        isUnchanged && t('chartAgent.memberActions.drawing.unchanged'),
      ]}
      primary={buttons.primary}
      secondary={buttons.secondary}
    >
      <ul className="action-card__items">
        {describeDrawingEdit(edit).map((text, index) => {
          const result = itemResults.find((item) => item.index === index)
          return (
            <li key={ops[index]?.drawingId ?? 'bulk'}>
              {text}
              {result && <span className="action-card__note">{resultText(t, result)}</span>}
            </li>
          )
        })}
      </ul>
    </ActionCard>
  )
}

function isSkipped({ status }: ActionItemResult): boolean {
  return status === 'skipped'
}

function resultText(t: Translate, { status, errorCode, count }: ActionItemResult): string {
  if (status === 'applied' && count !== undefined) return t('chartAgent.memberManage.drawing.bulk.outcome', { count })
  return toolStepStateLabel('edit_member_drawings', status === 'applied' ? 'succeeded' : 'failed', errorCode)
}
