// A question with its answer, for the tests of everybody who sends, answers or shows one.
import type { AgentChartContext } from './AgentChartContext.ts'
import type { AnswerBlock } from './blocks/AnswerBlock.ts'
import type { AnswerSurface } from './blocks/parseAnswerSurface.ts'
import { hashAgentContext } from './AgentChartContext.ts'
import type { ResearchResult, Turn } from './Turn.ts'
import type { Attachment, TurnRequest } from './TurnRequest.ts'

/**
 * Has the form of a version 4 UUID, so it passes the id pattern in `validateAgentTurn.ts`. Outside
 * the 4 and the 8 it holds only ones, which `samplePicture` relies on.
 */
export const TURN_ID = '11111111-1111-4111-8111-111111111111'

/** An uploaded picture. `digit` tells it from others. */
export function samplePicture(digit: number): Attachment {
  // Replaces the ones alone: `samplePicture(2)` gives
  // "image-22222222-2222-4222-8222-222222222222.png". The digit must be a single one, since 10
  // would lengthen the groups of the id.
  return { objectKey: `image-${TURN_ID.replaceAll('1', String(digit))}.png` }
}

/**
 * `sampleResearch` takes its target from the unchanged context, so changing the instrument here
 * makes the two disagree in `isTargetOf`.
 */
export function sampleContext(changes: Partial<AgentChartContext> = {}): AgentChartContext {
  return {
    chartId: 'chart-0',
    instrumentId: 'cn.stock.sse.600519',
    interval: '1d',
    adjustment: 'qfq',
    visibleFromMs: 1,
    visibleToMs: 30,
    ...changes,
  }
}

/**
 * Names no conversation, for which `sampleTurn` puts in "conversation-1". A nested value in
 * `changes`, such as `context`, replaces the whole default.
 */
export function sampleRequest(changes: Partial<TurnRequest> = {}): TurnRequest {
  return {
    idempotencyKey: '22222222-2222-4222-8222-222222222222',
    mode: 'auto',
    question: 'How does it stand?',
    context: sampleContext(),
    thinking: 'off',
    clientVersion: '3.2.39',
    ...changes,
  }
}

/** The answer to a request. */
export function sampleTurn(request = sampleRequest(), changes: Partial<Turn> = {}): Turn {
  // `validateAgentTurn` compares the question, context, attachments and conversation with the
  // request, so they are copied from it. `sourceTurnId` isn't: for a request that has one, pass it
  // in `changes`.
  const { question, mode, context, attachments, conversationId = 'conversation-1' } = request
  return {
    id: TURN_ID,
    conversationId,
    question,
    mode,
    status: 'completed',
    context,
    contextHash: context ? hashAgentContext(context) : '',
    createdAt: '2024-03-05T02:00:00.000Z',
    answer: { interpretation: 'It closed at 1,700.', facts: [], unknowns: [] },
    evidence: {},
    usage: {},
    ...(attachments && { attachments }),
    ...changes,
  }
}

export function sampleResearch(changes: Partial<ResearchResult> = {}): ResearchResult {
  const { instrumentId, interval, adjustment } = sampleContext()
  // The fact and the evidence share the id "ref-1", and the evidence repeats the target's
  // instrument, interval and adjustment, as `validateResearchResults` demands. A test that changes
  // one side must change the other.
  return {
    toolName: 'calculate_summary',
    state: 'succeeded',
    target: {
      instrumentId,
      interval,
      adjustment,
      fromMs: 1,
      toMs: 30,
      name: 'Moutai',
      displaySymbol: '600519.SH',
      exchange: 'SSE',
      currency: 'CNY',
      timezone: 'Asia/Shanghai',
      source: 'current_chart',
      rangeKind: 'visible',
    },
    facts: [{ label: 'Close', value: '1,700', evidenceId: 'ref-1' }],
    unknowns: [],
    evidence: {
      id: 'ref-1',
      source: 'bars',
      retrievedAt: '2024-03-05T02:00:00.000Z',
      instrumentId,
      interval,
      adjustment,
      barCount: 30,
      visibleBarCount: 30,
      latestBarMs: 30,
      readiness: 'ready',
      quality: 'complete',
    },
    ...changes,
  }
}

/** A column with a table. */
export function sampleSurface(): AnswerSurface {
  // The parts refer to each other by text: "rows" is the id of the table, and "/table" leads to
  // `dataModel.table`. Each row needs one cell per column.
  return {
    version: 1,
    catalogId: 'kestrune.answer',
    components: [
      { id: 'root', component: 'Column', children: ['rows'] },
      { id: 'rows', component: 'DataTable', data: { path: '/table' }, sortable: true, rowAction: 'none' },
    ],
    dataModel: {
      table: {
        columns: [{ key: 'close', label: 'Close', kind: 'number' }],
        rows: [[1700]],
        instruments: ['cn.stock.sse.600519'],
        rowsTotal: 1,
      },
    },
  }
}

/**
 * The slot contains the id, so a change of `id` needs a matching `slot`. The source cites the
 * "ref-1" of `sampleResearch`.
 */
export function sampleBlock(changes: Partial<AnswerBlock> = {}): AnswerBlock {
  return {
    id: 'b1',
    slot: '[[block:b1]]',
    blockType: 'table',
    sources: [{ evidenceId: 'ref-1', label: 'Bars', source: 'bars', retrievedAt: '2024-03-05T02:00:00.000Z' }],
    exportable: true,
    fallbackText: 'Close: 1,700',
    a2ui: { ...sampleSurface() },
    ...changes,
  }
}
