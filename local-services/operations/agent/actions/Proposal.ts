import { ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import type {
  ActionAuthority,
  AgentAction,
  SymbolSwitch,
  UserDrawingEdit,
} from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { isValidChartOp, MAX_CHART_OPS, type ChartOp } from '#packages/core/agent/actions/ChartOp.ts'
import { annotationExceedsScope, requiresConfirmation } from '#packages/core/agent/actions/requiresConfirmation.ts'
import { hashAgentContext } from '#packages/core/agent/AgentChartContext.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

/** How long an action waits for the user's click. */
const CONFIRMATION_MS = 15 * MINUTE_MS

interface Asked {
  /** The words of the question that ask for it. Absent for marks that merely belong to the answer. */
  quote?: string | undefined
}

/** What a tool would have the page do. The tool itself changes nothing. */
export type Proposal = Asked &
  (
    | { type: 'chart_ops'; op: ChartOp; chartTarget?: AgentAction['chartTarget'] }
    | { type: 'switch_symbol'; symbolSwitch: SymbolSwitch }
    | { type: 'user_drawing_edit'; userDrawingEdit: UserDrawingEdit }
  )

type ChartProposal = Extract<Proposal, { type: 'chart_ops' }>

/** Adds what another tool proposes. An answer has one action, and only changes of one chart can share it. */
export function addProposal(proposals: Proposal[], next: Proposal): void {
  if (next.type === 'chart_ops' && !isValidChartOp(next.op)) {
    throw new ToolRefusal('invalid_arguments', 'The operation is not complete.')
  }
  const [first] = proposals
  if (first) {
    const isSameTarget =
      first.type === 'chart_ops' &&
      next.type === 'chart_ops' &&
      first.chartTarget?.chartId === next.chartTarget?.chartId
    if (!isSameTarget) {
      throw new ToolRefusal(
        'one_action',
        'An answer makes one kind of change, on one chart. Do the rest when asked again.',
      )
    }
    if (proposals.length === MAX_CHART_OPS) {
      throw new ToolRefusal('too_many_operations', `An answer makes at most ${MAX_CHART_OPS} changes.`)
    }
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

/** Makes the answer's action of all that its tools have proposed, and decides whether it needs a click. */
export function composeAction(
  proposals: readonly Proposal[],
  { turnId, request, hasOthersWords, endedMs }: Surroundings,
): AgentAction | undefined {
  const [first] = proposals
  if (!first) return undefined
  const { type } = first
  const { context, question, mentions, origin, replay } = request
  const payload =
    type === 'chart_ops'
      ? { chartOps: proposals.map((proposal) => (proposal as ChartProposal).op), chartTarget: first.chartTarget }
      : type === 'switch_symbol'
        ? { symbolSwitch: first.symbolSwitch }
        : { userDrawingEdit: first.userDrawingEdit }
  const action = withoutUndefined<AgentAction>({
    type,
    id: actionIdOf(turnId),
    state: 'pending',
    contextHash: context ? hashAgentContext(context) : '',
    requiresConfirmation: true,
    authority: authorityOf(proposals, request),
    ...payload,
  })
  if (!requiresConfirmation(action, { question, mentions, origin, hasOthersWords, replay })) {
    return { ...action, requiresConfirmation: false }
  }
  return { ...action, expiresAt: new Date(endedMs + CONFIRMATION_MS).toISOString() }
}

function authorityOf(proposals: readonly Proposal[], { question, origin }: TurnRequest): ActionAuthority {
  const quotes = proposals.flatMap(({ quote }) => quote?.trim() || [])
  if (quotes.length === 0) return { basis: 'answer_annotation', quote: '', reasons: [] }
  const basis = origin === 'follow_up' ? 'follow_up' : 'question'
  const isCovered = proposals.every((proposal) => proposal.quote?.trim() || isMark(proposal))
  return { basis, quote: isCovered ? spanOf(question, quotes) : '', reasons: [] }
}

/** Beside what was asked for, an answer may mark what it speaks of. */
function isMark(proposal: Proposal): boolean {
  if (proposal.type !== 'chart_ops') return false
  const { type, op } = proposal
  const authority = { basis: 'answer_annotation', quote: '', reasons: [] } as const
  return !annotationExceedsScope({ type, chartOps: [op], authority: { ...authority, reasons: [] } })
}

/** The part of the question that holds all quotes. Empty when one of them isn't in it. */
function spanOf(question: string, quotes: readonly string[]): string {
  const starts = quotes.map((quote) => question.indexOf(quote))
  if (starts.includes(-1)) return ''
  const ends = quotes.map((quote, index) => starts[index]! + quote.length)
  return question.slice(Math.min(...starts), Math.max(...ends))
}
