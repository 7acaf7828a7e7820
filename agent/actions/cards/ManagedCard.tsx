import { useState, type ReactNode } from 'react'
import type { ActionCardProps, ActionCommand, ActionView } from '#agent/actions/kinds/ActionKindSpec.ts'
import { toolStepStateLabel } from '#agent/answers/turns/toolProgress.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import { actionWarningOf } from '#agent/actions/kinds/actionKinds.ts'
import { ActionCard, CardActionButton } from './ActionCard.tsx'
import type { CardButton } from './CardButton.ts'
import { cardError, manageCardButtons, shownView } from './cardButtons.ts'

interface UndoQuestion {
  text: string
  confirm: string
  keep: string
}

interface ManagedCardProps extends ActionCardProps {
  kind: string
  ariaLabel: string
  view: ActionView
  summary: string
  /** The word of the button that confirms the action. */
  apply: string
  /** Why nothing can be confirmed at the moment. */
  applyBlocked?: string | undefined
  undoTitle?: string
  /** Asked before an undo that takes something away for good. */
  undoQuestion?: UndoQuestion
  /** The title, when the name of the action's type says less. */
  label?: string
  /** Another step after the end, for a kind that has no undo. */
  receiptAction?: CardButton
  /** What the summary leaves out. Without any, a waiting card shows the summary. */
  children?: ReactNode
}

/** The card of every kind that needs no buttons of its own. */
export function ManagedCard({ turn, busy, disabled, onCommand, status, sync, error, ...kind }: ManagedCardProps) {
  const { t } = useI18n()
  const { apply, applyBlocked, undoTitle = '', undoQuestion, label, children } = kind
  const view = shownView(kind.view, busy)
  const blocked = disabled || busy
  const [isUndoAsked, setUndoAsked] = useState(false)
  const isAsking = isUndoAsked && view.canUndo
  const send = (command: ActionCommand) => {
    const isQuestion = command === 'undo' && undoQuestion !== undefined && !isAsking
    setUndoAsked(isQuestion)
    if (!isQuestion) onCommand(command)
  }
  const buttons = manageCardButtons(view, blocked, apply, undoTitle, send, sync)
  if (view.state === 'unavailable' || !turn.action) return null
  if (buttons.confirming && applyBlocked) Object.assign(buttons.primary!, { disabled: true, title: applyBlocked })
  const shownError = cardError(error, view)
  return (
    <ActionCard
      kind={kind.kind}
      {...(label && { label })}
      ariaLabel={kind.ariaLabel}
      status={status}
      sync={view.receiptPending ? sync : undefined}
      action={turn.action}
      awaiting={buttons.confirming && !busy}
      busy={busy}
      summary={kind.summary}
      error={shownError}
      notes={[
        view.recoveryRequired && t('agentCards.sync.recovery'),
        view.state === 'pending' && actionWarningOf(turn.action),
        view.note !== shownError?.text && view.note,
      ]}
      primary={buttons.primary}
      secondary={buttons.secondary}
      receiptAction={isAsking ? undefined : (buttons.receiptAction ?? kind.receiptAction)}
      forceExpanded={isAsking}
    >
      {isAsking && undoQuestion ? (
        <>
          {children}
          <p>{undoQuestion.text}</p>
          <div className="action-card__buttons">
            <CardActionButton
              button={{ label: undoQuestion.confirm, onClick: () => send('undo'), disabled: blocked }}
              variant="primary"
            />
            <CardActionButton
              button={{ label: undoQuestion.keep, onClick: () => setUndoAsked(false) }}
              variant="secondary"
            />
          </div>
        </>
      ) : (
        children
      )}
    </ActionCard>
  )
}

interface CardItem {
  key: string
  text: string
  /** In place of the result's own text. */
  note?: string | undefined
}

interface ItemListProps {
  items: readonly CardItem[]
  results: readonly ActionItemResult[] | undefined
  /** The tool that has proposed the action. Its texts say what a reason means. */
  tool: string
}

/** The objects of an action, each with what has become of it. That all went well is told by the card itself. */
export function CardItems({ items, results = [], tool }: ItemListProps) {
  return (
    <ul className="action-card__items">
      {items.map(({ key, text, note }, index) => {
        const result = results.find((other) => other.index === index)
        const hasReason = result && result.status !== 'applied' && result.status !== 'undone'
        const told = note ?? (hasReason ? toolStepStateLabel(tool, 'failed', result.errorCode) : '')
        return (
          <li key={key}>
            {text}
            {told && <span className="action-card__note">{told}</span>}
          </li>
        )
      })}
    </ul>
  )
}
