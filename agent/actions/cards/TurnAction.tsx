/*
 * Decides how a turn's action is shown. With a runner in the context it becomes a plan card or the
 * card of its kind; without one, or without a card to show, a status strip stands in, or nothing.
 * The running variants first merge what the journal records say into the turn, then derive view,
 * status and commands from that merged turn, so that these agree with each other.
 */
import { memo, use } from 'react'
import { useStore } from 'zustand'
import { journalRecords, type JournalRecord } from '#agent/actions/journal/JournalRecords.ts'
import { PlanCard } from '#agent/actions/plans/PlanCard.tsx'
import type { ActionCardProps, ActionCommand } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionKindFor, actionViewOf } from '#agent/actions/kinds/actionKinds.ts'
import { actionStatusOf } from '#agent/actions/kinds/actionStatusOf.ts'
import { ActionRunnerContext, type ActionRunning } from '#agent/actions/running/ActionRunnerContext.ts'
import { errorRemedy } from '#agent/service/errorRemedy.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ACTION_PROGRESS } from '#packages/core/agent/actions/AgentAction.ts'
import { focusPlanStep, isPlanTurn, mergePlanStepTurn, turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { ActionStatusStrip } from './ActionStatusStrip.tsx'

/** What an answer proposes to do, or has done. */
export const TurnAction = memo(function TurnAction({ turn }: { turn: Turn }) {
  const running = use(ActionRunnerContext)
  // Without a runner no command could be carried out, so only the status is told.
  if (turn.action && running) {
    return isPlanTurn(turn) ? (
      <RunningPlan turn={turn} running={running} />
    ) : (
      <RunningAction turn={turn} running={running} />
    )
  }
  const status = actionStatusOf(turn)
  return status ? <ActionStatusStrip status={status} /> : null
})

interface RunningProps {
  turn: Turn
  running: ActionRunning
}

function RunningAction({ turn, running }: RunningProps) {
  // The caller has checked that the action exists. Selecting one record spares this card a render
  // when another action's record changes.
  const record = useStore(journalRecords, ({ records }) => records.get(turn.action!.id))
  const shown = withOutcome(turn, record)
  const props = useCardProps(shown, running)
  const kind = actionKindFor(shown.action?.type)
  // Whether the runner is busy isn't part of the turn, so it is handed in beside the view.
  const status = actionStatusOf(shown, { ...actionViewOf(shown), busy: props.busy })
  if (!kind?.Card || !kind.cardPresent(shown)) return status ? <ActionStatusStrip status={status} /> : null
  return <kind.Card {...props} turn={shown} status={status} />
}

function RunningPlan({ turn, running }: RunningProps) {
  const records = useStore(journalRecords, (journal) => journal.records)
  // Each step is focused as if it were the turn's only action, updated from its own record, and
  // merged back. The result is passed on to the next step, so earlier updates are kept.
  const shown = turnActions(turn).reduce((plan, { id }) => {
    return mergePlanStepTurn(plan, withOutcome(focusPlanStep(plan, id), records.get(id)), id)
  }, turn)
  const props = useCardProps(shown, running)
  const steps = turnActions(shown).map(({ id }) => actionViewOf(focusPlanStep(shown, id)))
  return <PlanCard {...props} turn={shown} status={actionStatusOf(shown, { steps, busy: props.busy })} />
}

/** What a card gets of the runner, whatever it shows. */
function useCardProps(turn: Turn, running: ActionRunning): Omit<ActionCardProps, 'turn' | 'status'> {
  // The texts of a failure are made here.
  useI18n()
  const { runner, disabled, syncing } = running
  // Busy means this very turn, either running a command or computing.
  const busy = useStore(runner.store, ({ actionBusy, computing }) => actionBusy === turn.id || computing.has(turn.id))
  // True for a command of whichever turn, this one included: while one runs, the buttons of all
  // cards are disabled.
  const isOtherBusy = useStore(runner.store, ({ actionBusy }) => actionBusy !== null)
  const failure = useStore(runner.store, ({ cardErrors }) => cardErrors.get(turn.id))
  const onCommand = (command: ActionCommand) => void runner.runRegisteredAction(turn, command)
  // Repeats the command that the failure names, so a failed undo is retried as an undo. Without
  // one there is nothing to repeat.
  const repeat = failure?.retry && (() => onCommand(failure.retry!))
  const remedy = failure && errorRemedy(failure, { retry: repeat, resync: repeat })
  const error = failure && { text: failure.text(), ...(remedy && { action: remedy }) }
  return {
    busy,
    disabled: disabled || isOtherBusy,
    sync: syncing.get(turn.id),
    error,
    onCommand,
    onStop: () => runner.stop(turn.id),
  }
}

/** The turn as the service last told it, here or in another tab. */
function withOutcome(turn: Turn, record: JournalRecord | undefined): Turn {
  const told = record?.entry?.turn
  // A record of another action must not overwrite this one.
  if (!turn.action || told?.action?.id !== turn.action.id) return turn
  // Only a state further along wins. On a tie the turn stays the same object, and a record that
  // lags behind can't set the action back.
  const isNewer = ACTION_PROGRESS[told.action.state] > ACTION_PROGRESS[turn.action.state]
  return isNewer ? { ...turn, status: told.status, action: told.action } : turn
}
