/*
 * Turns a turn and what the device knows of it into one status, and a status into a tone.
 * `actionStatusOf` branches three ways: a plan is put together from the statuses of its steps, a
 * turn without an action tells its last refused change, and any other action is judged by its
 * state. A plan calls `actionStatusOf` again for each step, focused on that step. Nothing is
 * stored between calls, so the caller has to pass the current options each time.
 */
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { focusPlanStep, isPlanTurn, STOPPED_PLAN_CODES } from '#packages/core/agent/actions/planTurn.ts'
import type { ToolStep, Turn } from '#packages/core/agent/Turn.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { ActionView } from './ActionKindSpec.ts'
import { actionKindFor, actionKindOfTool } from './actionKinds.ts'
import type { ActionStatus, ActionStatusKind, ActionTone } from './ActionStatus.ts'

export interface StatusOptions extends Partial<Pick<ActionView, 'recoveryRequired' | 'receiptPending' | 'ops'>> {
  /** A command of this turn is running. */
  busy?: boolean
  /**
   * Undefined and `ok` both mean that there is no issue. Any other value becomes the reason code
   * of an applied action.
   */
  pineRunStatus?: string
  /** The turn is still being written. */
  fresh?: boolean
  /**
   * The current time in milliseconds. `Date.now()` is used when it is left out.
   */
  now?: number
  /** Of a plan, by the position of the step. */
  steps?: readonly Omit<StatusOptions, 'steps'>[]
}

const EXPIRED_CODE = 'action_expired'

/** The change was not needed. */
export const ALREADY_SO = [
  'view_no_change',
  'setting_unchanged',
  'order_unchanged',
  'already_in_watchlist',
  'already_in_group',
  'already_installed',
  'drawing_already_removed',
]

/** With these nothing went wrong: there was nothing to do. */
const NOTICE_CODES = [
  ...ALREADY_SO,
  'research_tool_already_open',
  'drawing_duplicate',
  'drawing_missing',
  'no_data',
  'no_bars',
]

/** What an undo has left as it is, because the user has changed it since. */
const LEFT_CODES = ['changed_since', 'review_changed']

/**
 * `not_executed` is left out because its tone depends on the reason. The `Record` type makes a new
 * kind fail to compile until it has a tone here.
 */
const TONES: Record<Exclude<ActionStatusKind, 'not_executed'>, ActionTone> = {
  awaiting_confirmation: 'attention',
  receipt_pending: 'attention',
  recovery_required: 'attention',
  running: 'progress',
  waiting: 'progress',
  needs_click: 'progress',
  applied: 'done',
  undone: 'done',
  applied_with_issue: 'issue',
  partial: 'issue',
  cancelled: 'muted',
  failed: 'failure',
  expired: 'failure',
}

export function actionStatusTone({ kind, reasonCode }: ActionStatus): ActionTone {
  if (kind === 'not_executed') return isOneOf(reasonCode, NOTICE_CODES) ? 'muted' : 'failure'
  return TONES[kind]
}

/**
 * How the turn's action stands, worked out anew from the turn and what this device knows of it. Undefined for a turn that
 * has proposed nothing, and for an action of an unknown type.
 */
export function actionStatusOf(turn: Turn, options: StatusOptions = {}): ActionStatus | undefined {
  if (isPlanTurn(turn)) return planStatusOf(turn, options)
  const { action } = turn
  if (!action) return refusedStatusOf(turn.toolSteps)
  const spec = actionKindFor(action.type)
  if (!spec) return undefined
  const standing = standingOf(turn, action, options)
  if (!standing) return undefined
  // `standing` is spread last, and keys without a value are dropped, so a reader can test for a
  // field by its presence.
  return withoutUndefined<ActionStatus>({
    action: spec.status,
    basis: action.authority?.basis,
    quote: action.authority?.quote,
    expiresAt: action.expiresAt,
    ...standing,
  })
}

/** A tool that refused has left no action behind, only its step. */
function refusedStatusOf(steps: readonly ToolStep[] = []): ActionStatus | undefined {
  const refused = refusedStepOf(steps)
  const spec = refused && actionKindOfTool(refused.name)
  return spec && withoutUndefined({ kind: 'not_executed', action: spec.status, reasonCode: refused.errorCode })
}

/** The one refused change that the status of a turn without an action tells. */
export function refusedStepOf(steps: readonly ToolStep[]): ToolStep | undefined {
  // Steps of tools that belong to no kind are passed over, so a failed read after a refused change
  // doesn't hide it.
  return steps.findLast(({ name, state }) => isOneOf(state, ['rejected', 'failed']) && actionKindOfTool(name))
}

type Standing = Pick<ActionStatus, 'kind' | 'reasonCode' | 'applied' | 'total'>

/**
 * What the device knows goes before the recorded state: a running command first, then an
 * interrupted one, then a receipt that is still to be sent.
 */
function standingOf(turn: Turn, action: AgentAction, options: StatusOptions): Standing | undefined {
  const { busy, recoveryRequired, receiptPending } = options
  if (busy) return { kind: 'running' }
  if (recoveryRequired) return { kind: 'recovery_required' }
  if (receiptPending) return { kind: 'receipt_pending' }
  // Results held by the device go before those on the action. An empty list counts as present and
  // stops the search too.
  const parts = options.ops ?? action.chartOpResults ?? action.itemResults ?? []
  const failed = parts.filter(({ status }) => status === 'failed')
  // The action's own code wins. Otherwise it is the first failed part that has a code.
  const reasonCode = action.errorCode ?? failed.find(({ errorCode }) => errorCode)?.errorCode
  const isExpired = reasonCode === EXPIRED_CODE
  switch (action.state) {
    case 'pending':
      return { kind: pendingKindOf(turn, action, options) }
    case 'applied': {
      const { pineRunStatus } = options
      if (pineRunStatus !== undefined && pineRunStatus !== 'ok') {
        return { kind: 'applied_with_issue', reasonCode: pineRunStatus }
      }
      if (failed.length === 0) return { kind: 'applied' }
      // Skipped parts count as neither applied nor failed. `chartOps` gives the total when it is
      // there, as there may be fewer results than operations: 2 applied of 3 results for 5
      // operations is told as 2 of 5.
      const applied = parts.filter(({ status }) => status === 'applied').length
      return { kind: 'partial', reasonCode, applied, total: action.chartOps?.length ?? parts.length }
    }
    case 'failed':
      return isExpired ? { kind: 'expired' } : { kind: 'failed', reasonCode }
    case 'cancelled':
      return { kind: isExpired ? 'expired' : 'cancelled' }
    case 'undone': {
      // Parts that the undo left alone don't change the kind. The first of them only lends its
      // reason.
      const left = parts.find(({ status, errorCode }) => status === 'skipped' && isOneOf(errorCode, LEFT_CODES))
      return { kind: 'undone', reasonCode: left?.errorCode }
    }
  }
}

function pendingKindOf(turn: Turn, action: AgentAction, { fresh, now }: StatusOptions): ActionStatusKind {
  if (turn.status === 'pending_action' && action.requiresConfirmation) {
    return isActionExpired(action, now) ? 'expired' : 'awaiting_confirmation'
  }
  return fresh ? 'waiting' : 'needs_click'
}

/**
 * The deadline itself is already too late. Without a deadline, or with one that can't be parsed,
 * the action doesn't expire, as a comparison with NaN is false.
 */
export function isActionExpired({ expiresAt }: Pick<AgentAction, 'expiresAt'>, now = Date.now()): boolean {
  return expiresAt !== undefined && now >= Date.parse(expiresAt)
}

function planStatusOf(turn: Turn, options: StatusOptions): ActionStatus {
  const { busy, fresh, now } = options
  const actions = turn.actions!
  const steps = actions.map((step, index): ActionStatus => {
    // `fresh` and `now` come from the plan, so all steps are judged by the same clock. `busy`
    // isn't handed down: it shows on the plan, and on a step only if its own options say so.
    const status = actionStatusOf(focusPlanStep(turn, step.id), { ...options.steps?.[index], fresh, now })
    // For a step of an unknown type, which has no status of its own. Its recorded state serves as
    // the kind, and a pending one counts as not executed.
    const kind = step.state === 'pending' ? 'not_executed' : step.state
    return status ?? withoutUndefined({ kind, action: 'other', reasonCode: step.errorCode })
  })
  return withoutUndefined<ActionStatus>({ ...planStandingOf(steps, actions, busy === true), action: 'plan', steps })
}

/**
 * The order of the checks decides: what needs the user or is still open comes first, then failure,
 * then the cases where all steps agree, and a mix is left for the end.
 */
function planStandingOf(
  steps: readonly ActionStatus[],
  actions: readonly AgentAction[],
  isBusy: boolean,
): Omit<ActionStatus, 'action'> {
  if (isBusy) return { kind: 'running' }
  const has = (...kinds: ActionStatusKind[]) => steps.some(({ kind }) => kinds.includes(kind))
  const areAll = (...kinds: ActionStatusKind[]) => steps.every(({ kind }) => kinds.includes(kind))
  for (const kind of ['recovery_required', 'receipt_pending'] as const) if (has(kind)) return { kind }
  for (const kind of ['awaiting_confirmation', 'waiting', 'needs_click'] as const) {
    const first = steps.find((step) => step.kind === kind)
    if (!first) continue
    // The steps share one button, so the earliest deadline holds for the plan. The strings are
    // sorted as text, which matches the order in time when they share one ISO format in UTC.
    const expiresAt = steps.flatMap((step) => step.expiresAt ?? []).toSorted()[0]
    return { kind, expiresAt, basis: first.basis, quote: first.quote }
  }

  const stopCode = actions.find(
    ({ state, errorCode }) => state === 'cancelled' && isOneOf(errorCode, STOPPED_PLAN_CODES),
  )
  const failed = steps.find(({ kind }) => kind === 'failed')
  if (failed || stopCode) {
    // A failed step with a reason is told together with its action. Otherwise the code of the
    // stopped plan stands in, without naming a step.
    if (failed?.reasonCode) return { kind: 'failed', reasonCode: failed.reasonCode, reasonAction: failed.action }
    return { kind: 'failed', reasonCode: stopCode?.errorCode }
  }
  if (areAll('applied')) return { kind: 'applied' }
  if (areAll('undone')) {
    const left = steps.find(({ reasonCode }) => reasonCode)
    return { kind: 'undone', ...(left && { reasonCode: left.reasonCode, reasonAction: left.action }) }
  }
  if (areAll('expired')) return { kind: 'expired' }
  if (areAll('cancelled', 'expired')) return { kind: 'cancelled' }
  // Only steps that stand at `applied` are counted, not those that are partial or have an issue.
  // One applied, one undone and one cancelled gives 1 of 3.
  return { kind: 'partial', applied: steps.filter(({ kind }) => kind === 'applied').length, total: steps.length }
}
