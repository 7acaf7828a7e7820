import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { actionIdsOf, composeActions } from '#local-services/operations/agent/actions/Proposal.ts'
import type { EvidenceList } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { hashAgentContext } from '#packages/core/agent/AgentChartContext.ts'
import { MAX_FRAME_LENGTH } from '#packages/core/agent/AgentStreamEvent.ts'
import { isPlanTurn } from '#packages/core/agent/actions/planTurn.ts'
import { attachedEntryOf } from '#packages/core/agent/entryChecks.ts'
import { findInvalidCards, isTargetOf } from '#packages/core/agent/evidenceChecks.ts'
import type { ToolStep, Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { validateAgentTurn } from '#packages/core/agent/validateAgentTurn.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { TurnTicket } from './TurnStore.ts'

const log = createLogger('Agent')

/** The rest of a frame around its turn. */
const FRAME_MARGIN = 1000

/** What a stopped answer says last, about itself. */
const STOPPED: Texts = {
  'zh-CN': '回答在完成前已停止',
  'zh-TW': '回答在完成前已停止',
  en: 'The answer was stopped before it was finished',
  ja: '回答は完了前に停止されました',
  ko: '답변이 완료되기 전에 중지되었습니다',
}

interface Answered {
  answering: Answering
  request: TurnRequest
  createdAt: string
}

/**
 * The record of a question with its answer as it stands. It passes the checks that the page will make, so that nothing is
 * stored which no page would show.
 */
export function composeTurn(
  { id, conversationId }: TurnTicket,
  { answering, request, createdAt }: Answered,
  { isStopped, endedMs }: { isStopped: boolean; endedMs: number },
): Turn {
  const { question, mode, context, entry, attachments } = request
  const { facts, blocks, sections, steps, followUps, clarifications, reading } = answering
  const { proposals, hasOthersWords } = answering
  const words = answering.conclude?.() ?? answering
  // Who stops an answer doesn't want it to go on with the charts.
  const actions = isStopped ? [] : composeActions(proposals, { turnId: id, request, hasOthersWords, endedMs })
  const [action] = actions
  const unknowns = isStopped ? [...words.unknowns, STOPPED[reading.language]] : [...words.unknowns]
  // "Go to weekly and tell me the support" reads what the chart is to show, and the question came with the daily one.
  const researchResults = answering.evidence.researchResults?.map((result) => {
    const isOfChart = result.target.source !== 'current_chart' || isTargetOf(context, result.target)
    return isOfChart ? result : { ...result, target: { ...result.target, source: 'named' as const } }
  })
  const evidence = withoutUndefined({ ...answering.evidence, researchResults })
  const onChart = researchResults?.find(
    ({ toolName, target }) => toolName === 'calculate_summary' && target.source === 'current_chart',
  )
  const turn = fitFrame(
    withoutUndefined<Turn>({
      id,
      conversationId,
      question,
      mode,
      status: isStopped ? 'cancelled' : action ? 'pending_action' : 'completed',
      context,
      contextHash: context ? hashAgentContext(context) : '',
      createdAt,
      attachments,
      answer: { interpretation: words.text, facts, unknowns },
      evidence: onChart?.evidence ?? {},
      usage: answering.usage,
      answerSections: sections,
      answerBlocks: listOrNone(blocks),
      ...evidence,
      toolSteps: isPlanTurn({ actions }) ? withActionIds(steps, actionIdsOf(proposals, id)) : steps,
      pineDraft: answering.draft,
      followUps: listOrNone(followUps),
      targetClarifications: listOrNone(clarifications),
      entry: entry?.data && attachedEntryOf(entry.data),
      action,
      actions: isPlanTurn({ actions }) ? actions : undefined,
      sourceTurnId: request.sourceTurnId,
      stopped: isStopped || undefined,
    }),
  )
  if (validateAgentTurn(turn, request)) throw new Error('The answer does not fit its question.')
  const invalid: readonly string[] = findInvalidCards(turn)
  if (invalid.length === 0) return turn
  log.error(`An answer goes without its ${invalid.join(', ')}, which broke their format`)
  return Object.fromEntries(Object.entries(turn).filter(([field]) => !invalid.includes(field))) as unknown as Turn
}

/** Tells of each step that has proposed something which action that has become. */
function withActionIds(steps: readonly ToolStep[], actionIds: readonly string[]): ToolStep[] {
  let proposed = 0
  return steps.map((step) => (step.state === 'pending_action' ? { ...step, actionId: actionIds[proposed++] } : step))
}

function listOrNone<Item>(items: Item[]): Item[] | undefined {
  return items.length > 0 ? items : undefined
}

/** The page accepts no longer frame. The longest tables and charts go first, and the text never. */
function fitFrame(turn: Turn): Turn {
  let excess = JSON.stringify(turn).length - (MAX_FRAME_LENGTH - FRAME_MARGIN)
  if (excess <= 0) return turn
  const lists: (EvidenceList | 'answerBlocks')[] = [
    'analysisEvidence',
    'datasetEvidence',
    'researchResults',
    'clientResearch',
    'answerBlocks',
  ]
  const longestFirst = lists
    .flatMap((list) => (turn[list] ?? []).map((item) => ({ item, length: JSON.stringify(item).length })))
    .toSorted((a, b) => b.length - a.length)
  const dropped = new Set<unknown>()
  for (const { item, length } of longestFirst) {
    if (excess <= 0) break
    dropped.add(item)
    excess -= length
  }
  const kept = lists.map((list) => [list, turn[list]?.filter((item: unknown) => !dropped.has(item))])
  return withoutUndefined({ ...turn, ...Object.fromEntries(kept) })
}
