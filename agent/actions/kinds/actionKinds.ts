import { discardJournalRecord } from '#agent/actions/journal/ActionJournal.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { focusPlanStep, isPlanTurn, turnActions, type ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type {
  ActionCommand,
  ActionCommandContext,
  ActionCommandResult,
  ActionKindSpec,
  ActionView,
} from './ActionKindSpec.ts'

const kinds = new Map<string, ActionKindSpec>()

/** Each kind calls it once, when its module loads (`registerActionKinds.ts`). */
export function registerActionKind(type: string, spec: ActionKindSpec): void {
  if (kinds.has(type)) throw new Error(`The action kind ${type} is registered twice`)
  kinds.set(type, spec)
}

/** Undefined for a type that this page doesn't know. Such an action has no status, card or command. */
export function actionKindFor(type: string | undefined): ActionKindSpec | undefined {
  return type === undefined ? undefined : kinds.get(type)
}

/** The same on the action's own card and on that of its plan. */
export function actionWarningOf(action: AgentAction): string | undefined {
  return actionKindFor(action.type)?.warning?.(action) || undefined
}

export function actionKindOfTool(toolName: string): ActionKindSpec | undefined {
  return [...kinds.values()].find(({ tools }) => tools.includes(toolName))
}

/** Longer than a phone takes for the chart behind the agent's page. */
const LONGEST_WAIT_MS = 15 * SECOND_MS
const WAIT_CHECK_MS = 50

/** Resolves when what the turn's action works on has loaded. After a while it resolves all the same: the action tells what is missing. */
export async function whenReady(kind: ActionKindSpec, turn: ActionTurn, signal: AbortSignal): Promise<void> {
  const lastMs = Date.now() + LONGEST_WAIT_MS
  while (kind.waits?.(turn) && Date.now() < lastMs) await delay(WAIT_CHECK_MS, signal)
}

const NO_ACTION: ActionView = {
  state: 'unavailable',
  needsConfirmation: false,
  receiptPending: false,
  recoveryRequired: false,
  canUndo: false,
}

/** How the turn's action stands on this device. For a plan, what its steps have in common: one button takes back all or nothing. */
export function actionViewOf(turn: ActionTurn): ActionView {
  if (!isPlanTurn(turn)) return actionKindFor(turn.action?.type)?.inspect(turn) ?? NO_ACTION
  const views = turnActions(turn).map(({ id }) => actionViewOf(focusPlanStep(turn, id)))
  const changed = views.filter(({ state, changedNothing }) => state === 'applied' && !changedNothing)
  return {
    ...NO_ACTION,
    canUndo: changed.length > 0 && changed.every(({ canUndo }) => canUndo),
    recoveryRequired: views.some((view) => view.recoveryRequired),
    receiptPending: views.some((view) => view.receiptPending),
    discardable: views.some((view) => view.discardable === true),
  }
}

/** Returns what carries the command out, or undefined when the kind can't do it. */
export function actionCommandHandler(
  { executor }: ActionKindSpec,
  turn: ActionTurn,
  command: ActionCommand,
  context: Omit<ActionCommandContext, 'confirmed'>,
): (() => Promise<ActionCommandResult>) | undefined {
  const given = { ...context, confirmed: command === 'confirm' }
  switch (command) {
    case 'discard':
      return async () => {
        await discardJournalRecord(turn)
        return { turn: { ...turn }, receiptPending: false }
      }
    case 'execute':
    case 'confirm':
      return () => executor.execute(turn, given)
    case 'undo':
    case 'resume': {
      const run = executor[command]
      return run && (() => run(turn, given))
    }
    case 'cancel':
      return executor.cancel
        ? () => executor.cancel!(turn, given)
        : async () => ({ turn: await chartAgentApi.cancelTurn(turn.id, context.signal), receiptPending: false })
  }
}
