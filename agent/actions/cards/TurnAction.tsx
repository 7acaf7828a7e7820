import { memo, use } from 'react'
import { useStore } from 'zustand'
import { journalRecords, type JournalRecord } from '#agent/actions/journal/JournalRecords.ts'
import type { ActionCommand } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionKindFor, actionViewOf } from '#agent/actions/kinds/actionKinds.ts'
import { actionStatusOf } from '#agent/actions/kinds/actionStatusOf.ts'
import { ActionRunnerContext, type ActionRunning } from '#agent/actions/running/ActionRunnerContext.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ACTION_PROGRESS } from '#packages/core/agent/actions/AgentAction.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { ActionStatusStrip } from './ActionStatusStrip.tsx'

/** What an answer proposes to do, or has done. */
export const TurnAction = memo(function TurnAction({ turn }: { turn: Turn }) {
  const running = use(ActionRunnerContext)
  if (turn.action && running) return <RunningAction turn={turn} running={running} />
  const status = actionStatusOf(turn)
  return status ? <ActionStatusStrip status={status} /> : null
})

function RunningAction({ turn, running }: { turn: Turn; running: ActionRunning }) {
  const { t } = useI18n()
  const { runner, disabled, syncing } = running
  const record = useStore(journalRecords, ({ records }) => records.get(turn.action!.id))
  const busy = useStore(runner.store, ({ actionBusy }) => actionBusy === turn.id)
  const isOtherBusy = useStore(runner.store, ({ actionBusy }) => actionBusy !== null)
  const failure = useStore(runner.store, ({ cardErrors }) => cardErrors.get(turn.id))

  const shown = withOutcome(turn, record)
  const kind = actionKindFor(shown.action?.type)
  const status = actionStatusOf(shown, { ...actionViewOf(shown), busy })
  if (!kind?.Card || !kind.cardPresent(shown)) return status ? <ActionStatusStrip status={status} /> : null
  const onCommand = (command: ActionCommand) => void runner.runRegisteredAction(shown, command)
  const retry = failure?.retry
  const error = failure && {
    text: failure.text,
    ...(retry && { action: { label: t('agentCards.error.action.retry'), onClick: () => onCommand(retry) } }),
  }
  return (
    <kind.Card
      turn={shown}
      status={status}
      busy={busy}
      disabled={disabled || isOtherBusy}
      sync={syncing.get(turn.id)}
      error={error}
      onCommand={onCommand}
    />
  )
}

/** The turn as the service last told it, here or in another tab. */
function withOutcome(turn: Turn, record: JournalRecord | undefined): Turn {
  const told = record?.entry?.turn
  if (!turn.action || told?.action?.id !== turn.action.id) return turn
  const isNewer = ACTION_PROGRESS[told.action.state] > ACTION_PROGRESS[turn.action.state]
  return isNewer ? { ...turn, status: told.status, action: told.action } : turn
}
