import { isForbiddenIn } from '#local-services/operations/agent/requests/reading/segments.ts'
import { ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { ActionAuthority, ActionPayload, AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { isValidChartOp, MAX_CHART_OPS, type ChartOp } from '#packages/core/agent/actions/ChartOp.ts'
import { MAX_PLAN_STEPS } from '#packages/core/agent/actions/planTurn.ts'
import { annotationExceedsScope, requiresConfirmation } from '#packages/core/agent/actions/requiresConfirmation.ts'
import { hashAgentContext } from '#packages/core/agent/AgentChartContext.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { requestBeside, workspaceAfter } from './workspaceAfter.ts'

/** How long an action waits for the user's click. */
const CONFIRMATION_MS = 15 * MINUTE_MS

/** What a tool would have done. The tool itself changes nothing. */
export interface Proposal {
  type: string
  /** What the action of this type holds. Each proposal for a chart has one operation. */
  payload: ActionPayload
  /** The words of the question that ask for it. Absent for marks that merely belong to the answer. */
  quote?: string | undefined
  /** The user has pressed a button that says what would be done. */
  isChosen?: true
  /** The user says what is not wanted, such as "不要KDJ", and this is what that asks for. */
  isMeant?: true
  chartTarget?: AgentAction['chartTarget']
}

export function isAboutChart({ payload }: Proposal): boolean {
  return Boolean(payload.chartOps ?? payload.symbolSwitch ?? payload.userDrawingEdit)
}

/** Adds what another tool proposes. */
export function addProposal(proposals: Proposal[], next: Proposal): void {
  if (!opsOf(next).every(isValidChartOp)) throw new ToolRefusal('invalid_arguments', 'The operation is not complete.')
  const steps = toSteps([...proposals, next])
  if (steps.length > MAX_PLAN_STEPS) {
    throw new ToolRefusal('too_many_steps', `An answer does at most ${MAX_PLAN_STEPS} different things.`)
  }
  if (steps.some((step) => step.flatMap(opsOf).length > MAX_CHART_OPS)) {
    throw new ToolRefusal('too_many_operations', `An answer makes at most ${MAX_CHART_OPS} changes to one chart.`)
  }
  proposals.push(next)
}

interface Surroundings {
  turnId: string
  request: TurnRequest
  hasOthersWords: boolean
  /** When the answer was finished. */
  endedMs: number
}

/**
 * Makes the answer's actions of all that its tools have proposed, and decides which need a click. Changes of one chart are
 * one action. Several actions are a plan.
 */
export function composeActions(proposals: readonly Proposal[], surroundings: Surroundings): AgentAction[] {
  const { turnId, request, hasOthersWords, endedMs } = surroundings
  const { context, question, mentions, origin, replay } = request
  const contextHash = context ? hashAgentContext(context) : ''
  let shown = request
  return toSteps(proposals).map((step, index) => {
    const [{ type, payload, chartTarget }] = step
    const chartOps = step.flatMap(opsOf).filter((op, place, ops) => !(isTimeframe(op) && isTimeframe(ops[place + 1])))
    const action = withoutUndefined<AgentAction>({
      type,
      id: actionIdOf(turnId, index + 1),
      state: 'pending',
      contextHash,
      requiresConfirmation: true,
      authority: authorityOf(step, request),
      ...(chartOps.length > 0 ? { chartOps, chartTarget: targetIn(shown, chartTarget, context) } : payload),
    })
    shown = workspaceAfter(shown, { ...payload, ...action })
    const isFree = !requiresConfirmation(action, { question, mentions, origin, hasOthersWords, replay })
    if (isFree) return { ...action, requiresConfirmation: false }
    return { ...action, expiresAt: new Date(endedMs + CONFIRMATION_MS).toISOString() }
  })
}

/** The id of the action that each of the proposals is part of. */
export function actionIdsOf(proposals: readonly Proposal[], turnId: string): string[] {
  const steps = toSteps(proposals)
  return proposals.map((proposal) => actionIdOf(turnId, steps.findIndex((step) => step.includes(proposal)) + 1))
}

type Step = [Proposal, ...Proposal[]]

function toSteps(proposals: readonly Proposal[]): Step[] {
  const steps: Step[] = []
  for (const proposal of proposals) {
    const chartId = proposal.chartTarget?.chartId
    const last = steps.findLast(([{ type, chartTarget }]) => type === 'chart_ops' && chartTarget?.chartId === chartId)
    // After another instrument has come onto a chart, its changes are for that one.
    const isSwitched = last && steps.slice(steps.indexOf(last)).some(([{ type }]) => type === 'switch_symbol')
    if (proposal.type === 'chart_ops' && last && !isSwitched) last.push(proposal)
    else steps.push([proposal])
  }
  return steps
}

/** Of two in a row, only the last one counts. */
function isTimeframe(op: ChartOp | undefined): boolean {
  return op?.kind === 'view' && op.op === 'set_timeframe'
}

function opsOf({ payload }: Proposal): ChartOp[] {
  return payload.chartOps ?? []
}

/** Undefined for the question's own chart, as long as that shows what it did. */
function targetIn(
  shown: TurnRequest,
  target: AgentAction['chartTarget'],
  asked: TurnRequest['context'],
): AgentAction['chartTarget'] {
  const { context } = requestBeside(shown, target?.chartId ?? asked?.chartId)
  if (!context || !asked) return target
  const { chartId, instrumentId, interval } = context
  const isAsAsked = instrumentId === asked.instrumentId && interval === asked.interval
  return chartId === asked.chartId && isAsAsked ? undefined : { chartId, instrumentId, interval }
}

function authorityOf(step: Step, { question, origin, responseLanguage }: TurnRequest): ActionAuthority {
  const quotes = step.flatMap(({ quote }) => quote?.trim() || [])
  if (quotes.length === 0) return { basis: 'answer_annotation', quote: '', reasons: [] }
  const isChosen = step.every((proposal) => proposal.isChosen)
  const basis = origin === 'follow_up' && !isChosen ? 'follow_up' : 'question'
  const isCovered = step.every((proposal) => proposal.quote?.trim() || isMark(proposal))
  const read = (text: string) => readableQuestion(text, responseLanguage)
  const isForbidden = step.some(({ quote = '', isMeant }) => {
    return quote.trim() && !isMeant && isForbiddenIn(read(question), read(quote.trim()))
  })
  return {
    basis,
    quote: isCovered ? spanOf(question, quotes) : '',
    reasons: isForbidden ? ['negation_hint'] : [],
  }
}

/** Beside what was asked for, an answer may mark what it speaks of. */
function isMark({ type, payload }: Proposal): boolean {
  const authority = { basis: 'answer_annotation', quote: '', reasons: [] } satisfies ActionAuthority
  return !annotationExceedsScope({ type, ...payload, authority })
}

/** The part of the question that holds all quotes. Empty when one of them isn't in it. */
function spanOf(question: string, quotes: readonly string[]): string {
  const starts = quotes.map((quote) => question.indexOf(quote))
  if (starts.includes(-1)) return ''
  const ends = quotes.map((quote, index) => starts[index]! + quote.length)
  return question.slice(Math.min(...starts), Math.max(...ends))
}
