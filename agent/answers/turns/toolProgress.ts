import { actionKindFor, actionKindOfTool } from '#agent/actions/kinds/actionKinds.ts'
import { ALREADY_SO, refusedStepOf } from '#agent/actions/kinds/actionStatusOf.ts'
import { chartAgentRegistry } from '#agent/registry/chartAgentRegistry.ts'
import { t } from '#app/i18n/i18n.ts'
import type { AgentStreamEvent, ThinkingPhase } from '#packages/core/agent/AgentStreamEvent.ts'
import { TOOL_STATES, type ResearchResult, type ToolStep, type Turn } from '#packages/core/agent/Turn.ts'
import { toolTextKey } from '#packages/core/agent/toolTexts.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'

/** A tool as the user sees it: the service tells of its start, and later of its outcome. */
export interface ShownStep extends Omit<ToolStep, 'state'> {
  state: ToolStep['state'] | 'started'
}

export interface ProgressInput {
  /** A finished turn. Without it, the progress is that of the live events. */
  turn?: Turn | undefined
  events?: readonly AgentStreamEvent[]
  /** The answer is being written. */
  busy?: boolean
  /** The outcome of the question is unknown. */
  unresolved?: boolean
  /** Names the chart that the turn is about. */
  binding?: string | undefined
}

export interface Progress {
  steps: ShownStep[]
  thinking: ThinkingPhase | undefined
  summary: string
  /** Says how the turn stands when there is no step to tell it. */
  note: string
  isWaitingForUser: boolean
}

const FAILED_STATES = ['failed', 'rejected']
/** What was asked for has no data. That is no failure of the tool. */
const DATA_GAPS = ['no_bars', 'no_data']

/** What a turn has done so far, or nothing when there is nothing to tell. */
export function progressOf(input: ProgressInput): Progress | undefined {
  const { events = [], busy = false, unresolved = false, binding } = input
  const turn = input.turn && withoutAction(input.turn)
  const steps = withoutMended(turn ? (turn.toolSteps ?? []) : stepsOf(events))
  const results = turn?.researchResults ?? []
  const isWaitingForUser =
    turn !== undefined &&
    turn.status !== 'failed' &&
    turn.status !== 'cancelled' &&
    (turn.status === 'pending_action' || turn.action?.state === 'pending')
  const hasFailed = isFailed({ ...input, turn }, steps, results)
  const isSilent = !busy && !unresolved && !isWaitingForUser && !hasFailed
  if (isSilent && steps.length === 0 && !binding && results.length === 0) return undefined

  const last = events.at(-1)
  const thinking = busy && last?.type === 'thinking' ? last.phase : undefined
  const standing = standingOf({ ...input, turn, steps, results, hasFailed, isWaitingForUser })
  const running = busy ? steps.findLast(({ state }) => state === 'started') : undefined
  const summary = running
    ? `${toolLabel(running.name)}…`
    : thinking
      ? `${thinkingLabel(thinking)}…`
      : t(`chartAgent.progress.summary.${standing}`, { count: steps.length })
  return {
    steps,
    thinking,
    isWaitingForUser,
    summary: binding ? `${t('chartAgent.progress.basedOn', { binding })} · ${summary}` : summary,
    note: t(`chartAgent.progress.note.${noteOf(standing, events)}`),
  }
}

/** How an action stands is told by its own line, so here the steps are all there is to tell. */
function withoutAction(turn: Turn): Turn {
  if (!actionKindFor(turn.action?.type)) return turn
  const { action: _action, ...answered } = turn
  return { ...answered, status: 'completed' }
}

export function toolLabel(name: string): string {
  return firstText(toolTextKey(name), 'chartAgent.progress.genericStep')
}

export function thinkingLabel(phase: ThinkingPhase): string {
  return t(`chartAgent.progress.thinking.${phase}`)
}

export function toolStepStateLabel(name: string, state: string | undefined, errorCode?: string): string {
  if (errorCode && DATA_GAPS.includes(errorCode)) return t('chartAgent.progress.state.dataGap')
  if (isOneOf(state, FAILED_STATES) && errorCode) {
    return firstText(
      `chartAgent.progress.error.${errorCode}`,
      `chartAgent.memberData.errorCode.${errorCode}`,
      `chartAgent.progress.state.${state}`,
    )
  }
  const registered = chartAgentRegistry.toolStates.get(name)
  if (state === 'pending_action') return t(registered?.pending ?? 'chartAgent.chartOps.opState.pending')
  if (state === 'applied') return t(registered?.applied ?? 'chartAgent.chartOps.opState.applied')
  const isKnown = state === 'started' || isOneOf(state, TOOL_STATES)
  return t(`chartAgent.progress.state.${isKnown ? state : 'unknown'}`)
}

/**
 * Changes that are missing from the answer's action, with the reason. Its card tells only of those that are in it, and where
 * there is no action, its line tells of one refused change. The built-in rules write of each that they could not make, while
 * a language model may tell it as done.
 */
export function refusedChanges({ action, usage, toolSteps = [] }: Turn, text: string): string[] {
  const isByModel = usage?.['model'] !== undefined
  if (!isByModel && (text || !action)) return []
  const told = action ? undefined : refusedStepOf(toolSteps)
  const refused = toolSteps.filter(({ name, state, errorCode = '' }, index) => {
    if (name === told?.name && errorCode === (told.errorCode ?? '')) return false
    if (state !== 'rejected' || !actionKindOfTool(name) || ALREADY_SO.includes(errorCode)) return false
    const isMended = toolSteps.slice(index + 1).some((later) => {
      return later.name === name && (later.state === 'pending_action' || later.state === 'applied')
    })
    return errorCode !== 'invalid_arguments' || !isMended
  })
  const texts = refused.map(({ name, state, errorCode }) => {
    return `${toolLabel(name)} · ${toolStepStateLabel(name, state, errorCode)}`
  })
  return [...new Set(texts)]
}

/** A language model may first call a tool wrongly, and then rightly. Only the second is worth telling. */
function withoutMended(steps: readonly ShownStep[]): ShownStep[] {
  return steps.filter(({ name, state, errorCode }, index) => {
    const isMistake = state === 'rejected' && errorCode === 'invalid_arguments'
    return !isMistake || !steps.slice(index + 1).some((later) => later.name === name && later.state === 'succeeded')
  })
}

/** The end of a step belongs to the latest one of its tool that still runs. */
function stepsOf(events: readonly AgentStreamEvent[]): ShownStep[] {
  const steps: ShownStep[] = []
  for (const event of events) {
    if (event.type === 'tool_started') steps.push({ name: event.toolName, state: 'started' })
    if (event.type !== 'tool_finished') continue
    const { toolName: name, state, errorCode } = event
    const started = steps.findLastIndex((step) => step.name === name && step.state === 'started')
    steps.splice(started < 0 ? steps.length : started, 1, { name, state, ...(errorCode && { errorCode }) })
  }
  return steps
}

type Standing =
  | 'busy'
  | 'unresolved'
  | 'pendingAction'
  | 'partial'
  | 'failed'
  | 'cancelled'
  | 'undone'
  | 'doneSteps'
  | 'done'

interface Findings extends ProgressInput {
  steps: readonly ShownStep[]
  results: readonly ResearchResult[]
  hasFailed: boolean
  isWaitingForUser: boolean
}

function standingOf({ turn, busy, unresolved, steps, results, hasFailed, isWaitingForUser }: Findings): Standing {
  if (busy) return 'busy'
  if (unresolved) return 'unresolved'
  if (isWaitingForUser) return 'pendingAction'
  if (hasFailed) {
    const hasSucceeded =
      steps.some(({ state }) => state === 'succeeded' || state === 'applied') ||
      results.some(({ state }) => state === 'succeeded') ||
      turn?.pineDraft !== undefined
    return hasSucceeded ? 'partial' : 'failed'
  }
  if (turn?.status === 'cancelled' || turn?.action?.state === 'cancelled') return 'cancelled'
  if (turn?.action?.state === 'undone') return 'undone'
  return steps.length > 0 ? 'doneSteps' : 'done'
}

function isFailed(
  { turn, events = [] }: ProgressInput,
  steps: readonly ShownStep[],
  results: readonly ResearchResult[],
): boolean {
  return (
    turn?.status === 'failed' ||
    turn?.action?.state === 'failed' ||
    events.some(({ type }) => type === 'failed') ||
    [...steps.filter(({ name }) => !actionKindOfTool(name)), ...results].some(({ state, errorCode }) =>
      isFailedOutcome(state, errorCode),
    )
  )
}

/** Whether a tool has failed at what it was asked, rather than found no data. */
export function isFailedOutcome(state: string, errorCode: string | undefined): boolean {
  return isOneOf(state, FAILED_STATES) && !isOneOf(errorCode, DATA_GAPS)
}

function noteOf(standing: Standing, events: readonly AgentStreamEvent[]): string {
  if (standing === 'busy') return events.some(({ type }) => type === 'accepted') ? 'accepted' : 'submitting'
  return standing === 'unresolved' || standing === 'pendingAction' ? standing : 'saved'
}

/** Tools and error codes come from the service, which may be newer than the page and know some that have no text here. */
export function firstText(...keys: string[]): string {
  return keys.map((key) => t(key)).find((text, index) => text !== keys[index]) ?? ''
}
