// Actions on what the service keeps. It carries them out itself, so its answer is all that this page knows of them.
import type {
  ActionCommandContext,
  ActionCommandResult,
  ActionKindSpec,
  ActionView,
} from '#agent/actions/kinds/ActionKindSpec.ts'
import { agentErrorCodeOf, readAgentErrorIssues } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { t } from '#app/i18n/i18n.ts'
import { cloudAlertSync } from '#features/alerts/rules/CloudAlertSync.ts'
import { loadNotifications, refreshUnreadCount } from '#features/notifications/notificationActions.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { focusPlanStep, toActionTurn, type ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'

/** The keys of the texts for the reasons of a conflict. */
const CONFLICTS: Record<string, string> = {
  action_expired: 'chartAgent.journal.expired',
  action_settled: 'chartAgent.journal.settledElsewhere',
  target_changed: 'chartAgent.serviceActions.targetChanged',
  alert_limit: 'chartAgent.serviceActions.alertLimit',
}

/** Has the service carry the turn's action out. */
export async function runServerAction(
  turn: ActionTurn,
  type: string,
  { signal, confirmed, planStep }: Pick<ActionCommandContext, 'signal' | 'confirmed' | 'planStep'>,
): Promise<ActionCommandResult> {
  const account = requireAccount()
  const action = requireAction(turn, type)
  if (action.state !== 'pending' || turn.status !== 'pending_action') return { turn, receiptPending: false }
  if (action.requiresConfirmation && !confirmed) throw new Error(t('chartAgent.journal.needsConfirmation'))
  try {
    const told = await chartAgentApi.executeServerAction(turn.id, nameOf(action), signal)
    return await settled(told, action, account)
  } catch (failure) {
    assertAccount(account)
    if (readAgentErrorIssues(failure).reason === 'ticket_daily_limit') {
      throw new Error(t('chartAgent.serviceActions.ticketLimit'), { cause: failure })
    }
    const error = conflictText(failure)
    if (!error) throw failure
    // A plan decides itself what becomes of its other steps. Otherwise the card must not offer the action any longer.
    const told = planStep ? turn : await chartAgentApi.cancelTurn(turn.id, signal).catch(() => turn)
    assertAccount(account)
    return { turn: toActionTurn(told), receiptPending: false, error }
  }
}

export async function revertServerAction(
  turn: ActionTurn,
  type: string,
  signal: AbortSignal,
): Promise<ActionCommandResult> {
  const account = requireAccount()
  const action = requireAction(turn, type)
  if (action.state === 'undone') return { turn, receiptPending: false }
  if (action.state !== 'applied') throw new Error(t('chartAgent.journal.notApplied'))
  try {
    return await settled(await chartAgentApi.undoServerAction(turn.id, nameOf(action), signal), action, account)
  } catch (failure) {
    assertAccount(account)
    const error = conflictText(failure)
    throw error ? new Error(error, { cause: failure }) : failure
  }
}

/** Lets this page's own copies follow what the service has changed. */
function refreshStoresAfterAction({ type, state, alertChange }: AgentAction): void {
  if (state !== 'applied' && state !== 'undone') return
  // A ticket brings a notice with its first reply.
  if (type === 'notification_change' || type === 'support_ticket') {
    void loadNotifications()
    void refreshUnreadCount()
  }
  if (type !== 'create_price_alert' && type !== 'alert_change') return
  if (type === 'create_price_alert' && state === 'applied') recordFirstRunAction('create-alert')
  const removeMissing =
    type === 'create_price_alert' ? state === 'undone' : alertChange?.op.startsWith('delete') === true
  cloudAlertSync.refreshAfterExternalChange({ removeMissing }).catch(() => {})
}

async function settled(told: ActionTurn, { id }: AgentAction, account: AccountScope): Promise<ActionCommandResult> {
  assertAccount(account)
  const turn = toActionTurn(focusPlanStep(told, id))
  refreshStoresAfterAction(turn.action!)
  return { turn, receiptPending: false }
}

type ServerKind = Pick<
  ActionKindSpec,
  'needsContext' | 'autoExecutable' | 'waitsForClick' | 'cardPresent' | 'inspect' | 'executor'
>

/** The part of a kind's row that all kinds of the service have in common. */
export function serverKind(type: string, reversible: (action: AgentAction) => boolean): ServerKind {
  return {
    needsContext: false,
    autoExecutable: () => true,
    waitsForClick: ({ requiresConfirmation }) => requiresConfirmation,
    cardPresent: ({ action }) => action?.type === type,
    inspect: (turn) => inspectServerAction(turn, reversible),
    executor: {
      execute: (turn, context) => runServerAction(turn, type, context),
      undo: (turn, { signal }) => revertServerAction(turn, type, signal),
      failureKey: 'chartAgent.journal.failed',
    },
  }
}

function inspectServerAction({ action, status }: ActionTurn, reversible: (action: AgentAction) => boolean): ActionView {
  const state = action?.state ?? 'unavailable'
  return {
    state,
    needsConfirmation: state === 'pending' && status === 'pending_action',
    receiptPending: false,
    recoveryRequired: false,
    canUndo: state === 'applied' && reversible(action!),
    ...(action?.errorCode && { errorCode: action.errorCode }),
    ...(action?.itemResults && { itemResults: action.itemResults }),
  }
}

function nameOf({ id: actionId, contextHash }: AgentAction): object {
  return { actionId, contextHash }
}

function conflictText(failure: unknown): string | undefined {
  const key =
    agentErrorCodeOf(failure) === 'CHART_AGENT_ACTION_CONFLICT' && CONFLICTS[readAgentErrorIssues(failure).reason]
  return key ? t(key) : undefined
}

function requireAccount(): AccountScope {
  const account = captureAccountScope()
  if (!account) throw new Error(t('agentCards.error.loginFirst'))
  return account
}

function assertAccount(account: AccountScope): void {
  if (!isAccountScopeCurrent(account)) throw new Error(t('chartAgent.journal.accountChanged'))
}

function requireAction({ action }: ActionTurn, type: string): AgentAction {
  if (action?.type !== type) throw new Error(t('chartAgent.journal.actionIncomplete'))
  return action
}
