// Carries out the steps of a plan one after the other. When one fails, what was done before it is taken back.
import { discardJournalRecord } from '#agent/actions/journal/ActionJournal.ts'
import type { ActionCommand, ActionCommandContext, ActionCommandResult } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionKindFor, actionViewOf, whenReady } from '#agent/actions/kinds/actionKinds.ts'
import { describeAgentError } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { t } from '#app/i18n/i18n.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import {
  focusPlanStep,
  isPlanTurn,
  mergePlanStepTurn,
  toActionTurn,
  turnActions,
  type ActionTurn,
} from '#packages/core/agent/actions/planTurn.ts'
import { isAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'

type Context = Omit<ActionCommandContext, 'confirmed'>
type StepCommand = 'confirm' | 'undo' | 'resume'

interface StepOutcome {
  /** The plan as it stands after the command. */
  turn: ActionTurn
  /** Why the command has failed. */
  error?: string
  /** The change has been made, and the service doesn't know of it yet. */
  receiptPending?: boolean
}

export function planCommandHandler(
  turn: ActionTurn,
  command: ActionCommand,
  context: Context,
): () => Promise<ActionCommandResult> {
  switch (command) {
    case 'execute':
    case 'confirm':
      return () => executePlan(turn, context)
    case 'undo':
      return () => undoPlan(turn, context)
    case 'resume':
      return () => resumePlan(turn, context)
    case 'cancel':
      return async () => ({ turn: await chartAgentApi.cancelTurn(turn.id, context.signal), receiptPending: false })
    case 'discard':
      return async () => {
        for (const { id } of turnActions(turn)) await discardJournalRecord(focusPlanStep(turn, id))
        return { turn: { ...turn }, receiptPending: false }
      }
  }
}

export async function executePlan(plan: ActionTurn, context: Context): Promise<ActionCommandResult> {
  let turn = plan
  for (const [index, { id }] of turnActions(plan).entries()) {
    const before = findStep(turn, id)
    if (before?.state === 'applied') continue
    const outcome = before?.state === 'pending' ? await runPlanStep(turn, before, 'confirm', context) : { turn }
    turn = outcome.turn
    const { error, receiptPending } = outcome as StepOutcome
    // The next step would build on something that the service may still refuse.
    if (receiptPending) return { turn, receiptPending, ...(error && { error }) }
    const state = findStep(turn, id)?.state
    // An applied step comes with an error when another device was first. The plan goes on there and here.
    if (state === 'failed' || (error && state !== 'applied')) return rollbackPlan(turn, index, error ?? '', context)
    if (state === 'cancelled' || state === 'undone') {
      const isMidway = turnActions(turn).some((step) => step.state === 'applied')
      const text = t('chartAgent.plan.cancelledMidway', { step: index + 1 })
      return { turn, receiptPending: false, ...(isMidway && { error: text }) }
    }
    if (state !== 'applied') break
  }
  return { turn, receiptPending: false }
}

/** Takes back what was done up to the failed step, and gives the others up. */
async function rollbackPlan(
  plan: ActionTurn,
  failedIndex: number,
  error: string,
  context: Context,
): Promise<ActionCommandResult> {
  const failed = turnActions(plan)[failedIndex]!
  let [turn, isComplete] = [plan, true]
  const takeBack = async (step: AgentAction) => {
    const outcome = await runPlanStep(turn, step, 'undo', context)
    turn = outcome.turn
    isComplete &&= outcome.error === undefined
  }
  for (const { id } of turnActions(plan)
    .slice(0, failedIndex + 1)
    .toReversed()) {
    const step = findStep(turn, id)!
    // A step that was cancelled on another device may have changed something here.
    if (step.state !== 'applied' && !actionViewOf(focusPlanStep(turn, id)).canCleanup) continue
    await takeBack(step)
  }
  if (turnActions(turn).some(({ state }) => state === 'pending')) {
    const body = { reason: 'step_failed', actionId: failed.id }
    const told = await chartAgentApi.cancelTurn(turn.id, context.signal, body).catch(() => undefined)
    if (told && isPlanTurn(told)) turn = toActionTurn(told)
    // The service has done the step, and only its answer was lost.
    const late = findStep(turn, failed.id)
    if (late?.state === 'applied') await takeBack(late)
  }
  const reason = error || t(`chartAgent.plan.failed`)
  const key = isComplete ? 'rolledBack' : 'rollbackIncomplete'
  return { turn, receiptPending: false, error: t(`chartAgent.plan.${key}`, { step: failedIndex + 1, reason }) }
}

/** A step that the user has changed since stays, and the others are taken back all the same. */
export async function undoPlan(plan: ActionTurn, context: Context): Promise<ActionCommandResult> {
  if (!actionViewOf(plan).canUndo) throw new Error(t('chartAgent.plan.stepIrreversible'))
  let turn = plan
  let refusal: string | undefined
  for (const { id, state } of turnActions(plan).toReversed()) {
    if (state !== 'applied') continue
    const outcome = await runPlanStep(turn, findStep(turn, id)!, 'undo', context)
    turn = outcome.turn
    const { error, receiptPending } = outcome
    if (receiptPending) return { turn, receiptPending, ...(error && { error }) }
    refusal ??= error
  }
  return { turn, receiptPending: false, ...(refusal && { error: refusal }) }
}

/** Settles what was interrupted. The steps that are left wait for another click. */
async function resumePlan(plan: ActionTurn, context: Context): Promise<ActionCommandResult> {
  let turn = plan
  for (const step of turnActions(plan)) {
    const { recoveryRequired, receiptPending } = actionViewOf(focusPlanStep(turn, step.id))
    if (!recoveryRequired && !receiptPending) continue
    const outcome = await runPlanStep(turn, step, 'resume', context)
    turn = outcome.turn
    if (outcome.receiptPending || outcome.error) {
      return { receiptPending: false, ...outcome }
    }
  }
  return { turn, receiptPending: false }
}

/** The kind of the step sees a turn with this one action. */
async function runPlanStep(
  plan: ActionTurn,
  step: AgentAction,
  command: StepCommand,
  context: Context,
): Promise<StepOutcome> {
  const kind = actionKindFor(step.type)
  if (!kind) return { turn: plan, error: t('chartAgent.plan.stepUnsupported') }
  const { execute, undo, resume } = kind.executor
  const run = { confirm: execute, undo, resume }[command]
  if (!run) return command === 'undo' ? { turn: plan, error: t('chartAgent.plan.stepIrreversible') } : { turn: plan }
  const focused = focusPlanStep(plan, step.id)
  // Whoever has signed in since the last step has asked for nothing.
  throwIfAborted(context.signal)
  try {
    await whenReady(kind, focused, context.signal)
    const result = await run(focused, { ...context, confirmed: command === 'confirm', planStep: true })
    const turn = mergePlanStepTurn(plan, result.turn, step.id)
    const { receiptPending, error } = result
    return { turn, ...(receiptPending && { receiptPending }), ...(error && { error }) }
  } catch (failure) {
    if (isAbortError(failure)) throw failure
    return { turn: plan, error: describeAgentError(failure, t(kind.executor.failureKey)).text }
  }
}

function findStep(turn: ActionTurn, id: string): AgentAction | undefined {
  return turnActions(turn).find((step) => step.id === id)
}
