import { ActionCard } from '#agent/actions/cards/ActionCard.tsx'
import { cardError, manageCardButtons } from '#agent/actions/cards/cardButtons.ts'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { toolStepStateLabel } from '#agent/answers/turns/toolProgress.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { drawingToolLabelKey } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { DrawingPatch, UserDrawingBulk } from '#packages/core/agent/actions/AgentAction.ts'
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
  const lines = bulk
    ? [{ key: 'bulk', text: bulkText(t, bulk), result: itemResults[0] }]
    : ops.map(({ drawingId, op, type, patch }, index) => ({
        key: drawingId,
        text: [t(`chartAgent.memberActions.drawing.${op}`, { type: t(drawingToolLabelKey(type)) }), patchText(t, patch)]
          .filter(Boolean)
          .join(' · '),
        result: itemResults.find((item) => item.index === index),
      }))
  const changes = [...new Set(lines.map(({ text }) => text))]
  const summary = [
    lines.length > 1 && t('chartAgent.memberActions.drawing.summary', { count: lines.length }),
    ...changes,
  ]
  return (
    <ActionCard
      kind="user_drawing_edit"
      ariaLabel={t('chartAgent.memberActions.drawing.aria')}
      status={status}
      sync={receiptPending ? sync : undefined}
      action={turn.action!}
      awaiting={buttons.confirming && !busy}
      busy={busy}
      summary={summary.filter(Boolean).join(' · ')}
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
        {lines.map(({ key, text, result }) => (
          <li key={key}>
            {text}
            {result && <span className="action-card__note">{resultText(t, result)}</span>}
          </li>
        ))}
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

function bulkText(t: Translate, { op, scope, count, drawingType = '', patch }: UserDrawingBulk): string {
  const key = `${op}${scope === 'type' ? 'Type' : 'All'}`
  const type = drawingType && t(drawingToolLabelKey(drawingType))
  return t(`chartAgent.memberManage.drawing.bulk.${key}`, { count, type, changes: patchText(t, patch) })
}

function patchText(t: Translate, patch: DrawingPatch | undefined): string {
  const changes = Object.entries(patch ?? {}).map(([name, value]) => {
    const isFlag = typeof value === 'boolean'
    const key = `chartAgent.memberActions.drawing.patch.${name}`
    return t(isFlag ? `${key}.${value ? 'on' : 'off'}` : key, { value: String(value) })
  })
  return changes.join(t('chartAgent.common.listSeparator'))
}
