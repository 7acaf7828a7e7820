/*
 * Draws a plan as one card with a numbered list of its steps. The view common to all steps and the
 * state of the turn decide which buttons appear: run and cancel while the plan waits, recovery
 * when something was interrupted, undo at the end. Each button sends one command for the whole
 * plan. For its text, details and warning, a step is handed to its own kind, mostly through a turn
 * focused on that step.
 */
import { ListChecks } from 'lucide-react'
import { ActionCard } from '#agent/actions/cards/ActionCard.tsx'
import {
  cancelButton,
  cardError,
  plainUndoButton,
  recoveryButton,
  shownView,
} from '#agent/actions/cards/cardButtons.ts'
import { reasonText, stateText } from '#agent/actions/cards/statusTexts.ts'
import type { ActionCardProps, ActionDetailsProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionKindFor, actionViewOf, actionWarningOf } from '#agent/actions/kinds/actionKinds.ts'
import type { ActionStatus } from '#agent/actions/kinds/ActionStatus.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { focusPlanStep, turnActions, type ActionTurn } from '#packages/core/agent/actions/planTurn.ts'

/** Several changes that one question has asked for, as a list with one button. */
export function PlanCard({ turn, busy, disabled, onCommand, status, sync, error }: ActionCardProps) {
  const { t } = useI18n()
  const steps = turnActions(turn)
  const view = shownView(actionViewOf(turn), busy)
  const blocked = disabled || busy
  // One pending step is enough for the plan to count as unfinished, even if others are already
  // applied.
  const isPending = steps.some(({ state }) => state === 'pending')
  const isRecovering = view.recoveryRequired || view.receiptPending
  // An interrupted step has to be settled first, so run and cancel stay hidden until then.
  const confirming = isPending && turn.status === 'pending_action' && !isRecovering
  // The card takes the step that needs the user's word as its action, and the first step when none
  // does.
  const asking = steps.find(({ state, requiresConfirmation }) => state === 'pending' && requiresConfirmation)
  const resume = () => onCommand('resume')
  const recovery = recoveryButton(view, sync, blocked, resume, () => onCommand('discard'))
  const count = steps.length
  // Sends `confirm` for the whole plan. Steps that are already applied are skipped when it runs,
  // so the count in the label is that of all steps.
  const run = { label: t('chartAgent.plan.runAll', { count }), onClick: () => onCommand('confirm'), disabled: blocked }
  // Undo is offered only when no step is pending or interrupted, and when every applied step that
  // changed something can be taken back.
  const canUndo = !isPending && !isRecovering && view.canUndo
  return (
    <ActionCard
      kind="plan"
      label={t('chartAgent.plan.summary', { count })}
      icon={ListChecks}
      ariaLabel={t('chartAgent.plan.aria', { count })}
      status={status}
      sync={view.receiptPending ? sync : undefined}
      action={asking ?? steps[0]!}
      awaiting={confirming && !busy}
      busy={busy}
      summary={steps
        .map((step) => planStepText(focusPlanStep(turn, step.id), step, t))
        .join(t('chartAgent.common.listSeparator'))}
      unfoldedSummary={t('chartAgent.plan.summary', { count })}
      error={cardError(error, view)}
      notes={[view.recoveryRequired && t('agentCards.sync.recovery')]}
      primary={recovery ?? (confirming ? run : undefined)}
      secondary={confirming ? cancelButton(blocked, () => onCommand('cancel')) : undefined}
      receiptAction={
        canUndo ? plainUndoButton(blocked, () => onCommand('undo'), t('chartAgent.plan.undoAllTitle')) : undefined
      }
    >
      <ol className="action-card__items">
        {steps.map((step, index) => (
          <li key={step.id}>
            {planStepText(focusPlanStep(turn, step.id), step, t)}
            <StepState step={step} status={status?.steps?.[index]} />
            {confirming && <StepDetails turn={focusPlanStep(turn, step.id)} disabled={blocked} />}
            {confirming && <StepWarning step={step} />}
          </li>
        ))}
      </ol>
    </ActionCard>
  )
}

/** While a step waits, the card says so once for all. */
function StepState({ step: { state, errorCode }, status }: { step: AgentAction; status: ActionStatus | undefined }) {
  const { t } = useI18n()
  // These two codes mark steps that were dropped with the plan, and they get a text of their own.
  // A step cancelled for another reason goes on to the general text.
  const isGivenUp = state === 'cancelled' && (errorCode === 'step_failed' || errorCode === 'plan_aborted')
  if (isGivenUp) {
    const key = errorCode === 'step_failed' ? 'stepFailed' : 'stepAborted'
    return <span className="action-card__note">{t(`chartAgent.plan.${key}`)}</span>
  }
  if (!status || state === 'pending') return null
  // Empty parts are filtered out, so a status without a reason shows no stray separator.
  const text = [stateText(t, status), reasonText(status)].filter(Boolean).join(' · ')
  return <span className="action-card__note">{text}</span>
}

function StepDetails(props: ActionDetailsProps) {
  // Not every kind has details, and an unknown type has no kind at all. In both cases nothing is
  // shown.
  const Details = actionKindFor(props.turn.action!.type)?.Details
  return Details ? <Details {...props} /> : null
}

function StepWarning({ step }: { step: AgentAction }) {
  const warning = actionWarningOf(step)
  return warning && <p className="action-card__note">{warning}</p>
}

/** What a step does, as its own card would say it. */
function planStepText(stepTurn: ActionTurn, { type }: AgentAction, t: Translate): string {
  const kind = actionKindFor(type)
  // `||` lets an empty summary fall back to the kind's label as well. An unknown type gets the
  // general label, so no step in the list is left without text.
  return kind?.summary(stepTurn) || t(kind?.statusLabelKey ?? 'chartAgent.actionStatus.kind.other')
}
