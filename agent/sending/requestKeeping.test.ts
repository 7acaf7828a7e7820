/*
 * Checks three helpers for sending a question: keeping an unanswered request in the tab's storage,
 * cutting a request down to a byte budget, and joining the pieces of an answer into one text. Each
 * test gets its own page from openTestPage, and whatever one user saves is looked up by that
 * user's name. The requests all derive from one sample, so the cases differ only in the fields
 * they replace.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import { sampleRequest, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { EntryData, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { openTestPage, type TestPage } from '#services/page.testing.ts'
import { AnswerStream, appendAnswerDelta, EMPTY_ANSWER } from './answerStream.ts'
import { fitRequestToBudget } from './fitRequestToBudget.ts'
import {
  clearPendingAgentRequest,
  loadPendingAgentRequest,
  loadPendingTurnPointer,
  savePendingAgentRequest,
  savePendingTurnPointer,
} from './pendingRequest.ts'

let page: TestPage
beforeEach(async () => (page = await openTestPage()))

const request = sampleRequest()
const { idempotencyKey } = request
/**
 * The edge has to match the limit in pendingRequest.ts to the byte, because one test saves a
 * request of this size and expects one byte more to be refused.
 */
const MAX_BYTES = 131_072

/** A request of exactly this size, nearly all of it emoji. */
function requestOf(bytes: number): TurnRequest {
  // An emoji takes four bytes in UTF-8 and an x takes one; repeat drops the fraction of its count.
  // With 10 bytes to spare that gives 2 emoji and 2 x. A string's length counts each emoji as 2,
  // so a check of characters instead of bytes would let far too much through.
  const spare = bytes - jsonBytes({ ...request, question: '' })
  return { ...request, question: '📈'.repeat(spare / 4) + 'x'.repeat(spare % 4) }
}

test('a request of exactly the limit is kept, and one that is larger is refused whole', () => {
  const largest = requestOf(MAX_BYTES)
  savePendingAgentRequest('ada', largest)
  expect(loadPendingAgentRequest('ada')).toEqual(largest)
  expect(loadPendingAgentRequest('bob')).toBeUndefined()
  expect(() => savePendingAgentRequest('ada', requestOf(MAX_BYTES + 1))).toThrow('too large')
  // The refusal has to come before anything is written, so the request saved earlier survives it.
  expect(loadPendingAgentRequest('ada')).toEqual(largest)
})

test('a pointer belongs to one request, and goes with it', () => {
  const pointer = { idempotencyKey, turnId: TURN_ID, startedAt: 5 }
  savePendingAgentRequest('ada', request)
  savePendingTurnPointer('ada', pointer)
  expect(loadPendingTurnPointer('ada', idempotencyKey)).toEqual(pointer)
  expect(loadPendingTurnPointer('ada', 'other')).toBeUndefined()
  // Only the user is named here, yet the pointer must go as well: the storage has to end up empty.
  clearPendingAgentRequest('ada')
  expect(page.tabStorage.entries.size).toBe(0)
})

test.each<[string, unknown]>([
  ['no JSON', '{'],
  ['a list', []],
  ['no question', { ...request, question: undefined }],
  ['a context without its instrument', { ...request, context: {} }],
  ['an attachment that leads elsewhere', { ...request, attachments: [{ objectKey: '../secret' }] }],
])('a saved request with %s counts as none', (_name, stored) => {
  // Written directly, since a string such as '{' has to arrive unparsed. The key must stay the one
  // that loading uses: under any other key nothing is found, which also reads as undefined.
  page.tabStorage.setItem(
    'kestrune-chart-agent-request:ada',
    typeof stored === 'string' ? stored : JSON.stringify(stored),
  )
  expect(loadPendingAgentRequest('ada')).toBeUndefined()
})

/**
 * One filler is 1000 bytes and the backtest holds two, so 9000 fits both, 1700 fits one and 700
 * fits none. Each budget thus stops the cutting at a different step.
 */
const filler = 'x'.repeat(1000)
const withData = (data: EntryData, changes: Partial<TurnRequest> = {}): TurnRequest => ({
  ...request,
  entry: { scene: 's', intent: 'i', dispatch: 'fill', data },
  ...changes,
})
const backtest = withData(
  { kind: 'backtest', trades: { total: 9, rows: [filler] }, script: { title: 't', source: filler } },
  { clientResearch: { chartId: '', instrumentId: '', interval: '', capturedAtMs: 0, tools: [], results: [] } },
)
const script = withData({ kind: 'script', script: { source: filler } })

test.each<[string, TurnRequest, number, TurnRequest | undefined]>([
  ['stays as it is', backtest, 9000, backtest],
  [
    'loses research and trades first',
    backtest,
    1700,
    withData({ kind: 'backtest', truncated: true, trades: { total: 9 }, script: { title: 't', source: filler } }),
  ],
  [
    'loses the source of its script next',
    backtest,
    700,
    withData({ kind: 'backtest', truncated: true, trades: { total: 9 }, script: { title: 't' } }),
  ],
  ['loses the data of a script', script, 700, { ...request, entry: { scene: 's', intent: 'i', dispatch: 'fill' } }],
  ['keeps a script that is to be repaired', { ...script, pineFix: { entryScript: true } }, 700, undefined],
  ['cannot fit', backtest, 100, undefined],
])('a request %s', (_name, given, maxBytes, expected) => {
  // Four rows share the same backtest, so a cut made in place would spoil the rows after it.
  const before = structuredClone(given)
  expect(fitRequestToBudget(given, maxBytes)).toEqual(expected)
  expect(given).toEqual(before)
})

/**
 * The sequence is the same for all pieces, which leaves deltaSeq alone to order them.
 */
const delta = (deltaSeq: number, text: string, reset?: true) =>
  ({ sequence: 1, type: 'answer_delta', deltaSeq, text, reset }) as AgentStreamEvent

// In the first row 2 and 3 wait for 1, and the repeats of 2 and 1 are ignored. In the second the
// reset discards 'ab' and starts over from 'c'.
test.each([
  ['in any order', [delta(2, 'b'), delta(3, 'c'), delta(2, 'x'), delta(1, 'a'), delta(1, 'x')], 'abc'],
  ['with a new beginning', [delta(1, 'a'), delta(2, 'b'), delta(3, 'c', true)], 'c'],
])('pieces %s make one text', (_name, pieces, text) => {
  expect(pieces.reduce(appendAnswerDelta, EMPTY_ANSWER).text).toBe(text)
})

test('a full buffer gives up the latest pieces', () => {
  // Pieces 10 to 73 fill the buffer, since none can be joined before piece 1. Piece 80 is later
  // than all of them and changes nothing, while piece 5 takes the place of 73.
  const early = Array.from({ length: 64 }, (_, index) => delta(10 + index, 'x'))
  const full = early.reduce(appendAnswerDelta, EMPTY_ANSWER)
  expect(appendAnswerDelta(full, delta(80, 'x'))).toBe(full)
  expect([...appendAnswerDelta(full, delta(5, 'x')).pending.keys()]).not.toContain(73)
})

test('the text is published once a frame', () => {
  // Callbacks are only collected, so both pushes happen before a frame runs and must share the
  // single one requested.
  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => frames.push(run))
  const published: string[] = []
  const answer = new AnswerStream((text) => published.push(text))
  answer.push(delta(1, 'a'))
  answer.push(delta(2, 'b'))
  frames.forEach((run) => run())
  expect({ published, frames: frames.length }).toEqual({ published: ['ab'], frames: 1 })
})
