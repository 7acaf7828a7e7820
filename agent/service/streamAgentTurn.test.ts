/*
 * Runs whole questions through `streamAgentTurn` against a page whose answers are scripted, on a
 * faked clock. `ask` starts a question, moves the clock until it settles and boils the outcome
 * down to one text, while `events` gathers what was handed on. The setup renews the page, the
 * account and the events before each test; a test that asks more than once adds to the same events
 * unless it clears them itself.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import { sampleBlock, sampleRequest, sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import { adoptCredentials, announceAuthIdentityChange } from '#services/auth/credentials.ts'
import { registerTokenRefresher } from '#services/auth/refreshAuthToken.ts'
import { noAnswer, openTestPage, refusal, type TestPage } from '#services/page.testing.ts'
import { getErrorReporter } from '#services/reporting/reporterSlot.ts'
import { frameText, sampleFrames, streamOf } from './agentStream.testing.ts'
import { streamAgentTurn } from './streamAgentTurn.ts'

const ASK = 'chart-agent/turns/stream'
const RESUME = `chart-agent/turns/${TURN_ID}/events`

/**
 * The frame at index i has the sequence number i + 1, so `texts.slice(cut)` is just what the
 * service would send after frame `cut`.
 */
const frames = sampleFrames()
const texts = frames.map(frameText)
let page: TestPage
let events: AgentStreamEvent[]

beforeEach(async () => {
  page = await openTestPage()
  vi.useFakeTimers()
  // Without an account `streamAgentTurn` rejects before it sends anything.
  adoptCredentials('ada', 'old')
  events = []
})

/** Resolves to the id of the answer, or to the code of the failure. */
async function ask(options: { signal?: AbortSignal; answerBlocks?: boolean; onEvent?: () => void } = {}) {
  const onEvent = (event: AgentStreamEvent) => {
    events.push(event)
    options.onEvent?.()
  }
  let outcome: string | undefined
  // This isn't awaited, because the sample streams and the waits between attempts stand still
  // until the loop below moves the faked clock.
  void streamAgentTurn(sampleRequest(), onEvent, options.signal, options).then(
    (turn) => (outcome = turn.id),
    ({ name, code }: { name: string; code: string }) => (outcome = name === 'AbortError' ? 'aborted' : code),
  )
  while (outcome === undefined) await vi.advanceTimersByTimeAsync(500)
  return outcome
}

test('every cut of the line and every split of the bytes gives the same answer, once', async () => {
  // Single bytes split the line ends as well as the two characters of the answer, which take three
  // and four bytes in UTF-8.
  const bytes = new TextEncoder().encode(texts.join(''))
  page.answer(ASK, () => streamOf(Array.from(bytes, (byte) => Uint8Array.of(byte))))
  expect(await ask()).toBe(TURN_ID)
  expect(events).toEqual(frames)

  // The cut starts at 1, since the first frame names the turn and nothing can be resumed without
  // that name.
  for (let cut = 1; cut < texts.length; cut++) {
    events = []
    // The first attempt to go on is cut at once, in the middle of a frame.
    const resumed = [streamOf([texts[cut]!.slice(0, 20)], { breaks: true }), streamOf(texts.slice(cut))]
    // Even cuts break with an error and odd ones end in order. Both have to lead to a resumption.
    page.answer(ASK, () => streamOf(texts.slice(0, cut), { breaks: cut % 2 === 0 }))
    page.answer(RESUME, () => resumed.shift()!)
    expect(await ask()).toBe(TURN_ID)
    expect({ cut, events }).toEqual({ cut, events: frames })
    // The half frame of the first attempt was not counted, so the second attempt asks from the
    // same place again.
    expect(page.requests.at(-1)!.query).toEqual({ after: String(cut) })
  }
})

const first = texts[0]!
// Where the second answer would complete the turn, the test also proves that no resumption takes
// place: it would give the id of the turn instead of the code. A refusal while resuming shows up
// as an interruption, not with its own code.
test.each<[string, () => Response, () => Response]>([
  ['before the turn has a name', () => streamOf([': beat\n\n'], { breaks: true }), () => streamOf(texts)],
  ['and three resumptions bring nothing', () => streamOf([first], { breaks: true }), () => streamOf([])],
  ['and the service is gone', () => streamOf([first], { breaks: true }), noAnswer],
  ['and the events are gone', () => streamOf([first]), () => refusal(409, 'CHART_AGENT_TURN_EVENTS_UNAVAILABLE')],
  ['with a wrong byte', () => streamOf([Uint8Array.of(0xff)]), () => streamOf(texts)],
  ['and is a page of a proxy', () => new Response('<html>'), () => streamOf(texts)],
  ['and never was', noAnswer, () => streamOf(texts)],
])('a stream that breaks %s is interrupted', async (_name, start, resumed) => {
  page.answer(ASK, start)
  page.answer(RESUME, resumed)
  expect(await ask()).toBe('CHART_AGENT_STREAM_INTERRUPTED')
})

const delta = { sequence: 2, type: 'answer_delta', deltaSeq: 1 }
// Each frame follows a good first one, which has set the name of the turn and the next number, 2.
// The last row never closes its frame, so it is the unfinished rest of the text that grows too
// long.
test.each<[string, object | string, string]>([
  ['a gap', { sequence: 3, type: 'answer_ready' }, 'invalid_progress'],
  ['another turn', { sequence: 2, turnId: 'other', type: 'answer_ready' }, 'invalid_progress'],
  ['a piece of text that is too long', { ...delta, text: 'x'.repeat(8193) }, 'invalid_progress'],
  ['a 65th round', { sequence: 2, type: 'thinking', round: 65, phase: 'planning' }, 'invalid_progress'],
  ['an unknown type', { sequence: 2, type: 'constructor' }, 'unknown_event'],
  ['a block that nobody can show', { sequence: 2, turnId: TURN_ID, type: 'answer_block' }, 'unknown_event'],
  [
    'an answer to another question',
    { sequence: 2, type: 'completed', turn: sampleTurn(sampleRequest({ question: 'x' })) },
    'invalid_turn',
  ],
  ['the end of another turn', { sequence: 2, type: 'completed', turn: { ...sampleTurn(), id: 'x' } }, 'invalid_turn'],
  ['a frame without end', `data: ${'x'.repeat(2 ** 20)}`, 'frame_too_large'],
])('%s ends the stream and is reported', async (_name, frame, reason) => {
  const report = vi.spyOn(getErrorReporter(), 'captureException')
  page.answer(ASK, () => streamOf([first, typeof frame === 'string' ? frame : frameText(frame)]))
  expect(await ask()).toBe('CHART_AGENT_STREAM_INTERRUPTED')
  // Exactly one report also shows that a rejected stream isn't resumed.
  expect(report).toHaveBeenCalledExactlyOnceWith(
    new Error(`chart_agent_stream_rejected:${reason}`),
    expect.objectContaining({ turnId: TURN_ID }),
  )
})

test('an event loses what is wrong in it but not needed', async () => {
  const turnId = TURN_ID
  // The id "b7" makes the second block invalid, which takes `superseded` with it. The third text
  // has just the greatest length allowed, and the reason in the last frame fails on its capital
  // letter.
  const sent = [
    { sequence: 1, turnId, type: 'answer_block', block: sampleBlock(), superseded: true },
    { sequence: 2, turnId, type: 'answer_block', block: { ...sampleBlock(), id: 'b7' }, superseded: true },
    { sequence: 3, type: 'answer_delta', deltaSeq: 1, text: 'x'.repeat(8192), reset: false, more: 1 },
    { sequence: 4, type: 'failed', error: { status: 503, code: 'X', message: '', reason: 'Not_this' } },
  ]
  page.answer(ASK, () => streamOf(sent.map(frameText)))
  expect(await ask({ answerBlocks: true })).toBe('X')
  expect(events).toEqual([
    sent[0],
    { sequence: 2, turnId, type: 'answer_block' },
    { sequence: 3, type: 'answer_delta', deltaSeq: 1, text: 'x'.repeat(8192) },
    { sequence: 4, type: 'failed', error: { status: 503, code: 'X', message: '' } },
  ])
})

test('an outdated token is refreshed once, and a refusal tells its code', async () => {
  registerTokenRefresher(async () => 'new')
  // The first request carries "old" and gets 401, the second carries "new" and gets 409. A third
  // would mean that the refusal was retried, too.
  page.answer(ASK, ({ headers }) =>
    headers.get('Authorization') === 'Bearer new'
      ? refusal(409, 'CHART_AGENT_CONVERSATION_BUSY')
      : refusal(401, 'TOKEN_EXPIRED'),
  )
  expect(await ask()).toBe('CHART_AGENT_CONVERSATION_BUSY')
  expect(page.requests).toHaveLength(2)
})

test('nothing arrives after the caller has stopped, or the account has changed', async () => {
  page.answer(ASK, () => streamOf(texts))
  const stop = new AbortController()
  // The abort happens inside the first callback, while further frames may already be waiting in
  // the same text. None of them may be handed on.
  expect(await ask({ signal: stop.signal, onEvent: () => stop.abort() })).toBe('aborted')
  expect(events).toHaveLength(1)

  const signIn = () => {
    adoptCredentials('bob', 'his')
    announceAuthIdentityChange('login')
  }
  expect(await ask({ onEvent: signIn })).toBe('aborted')
  // One event is from the first question and one from the second, as the list isn't emptied in
  // between.
  expect(events).toHaveLength(2)
})

test('a silent line times out after 90 s', async () => {
  page.answer(ASK, ({ init }) => {
    // The line sends nothing and fails only when the request is aborted, as the body of a real
    // `fetch` does.
    const start = (line: ReadableStreamDefaultController) =>
      init.signal!.addEventListener('abort', () => line.error(init.signal!.reason))
    return new Response(new ReadableStream({ start }), { headers: { 'Content-Type': 'text/event-stream' } })
  })
  const startedAt = Date.now()
  expect(await ask()).toBe('CHART_AGENT_STREAM_INTERRUPTED')
  // The clock moves in steps of 500 ms, and 90 000 is a multiple of that, so the time can be
  // compared exactly.
  expect(Date.now() - startedAt).toBe(90_000)
})
