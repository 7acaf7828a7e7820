/*
 * Follows turns from the question through their frames to the stored answer, mostly over HTTP and
 * in two tests on the agent object itself. The answerer given to `openAgent` decides how a turn
 * runs: it may finish at once, throw, never settle, or pass on what the test writes piece by
 * piece. Refusals are compared as text: the status, the code and, where there is one, the reason.
 * Order matters: a stop, a restart or a sign-out must meet a turn that is still running, so such
 * tests first wait for a frame or a write.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { BUILT_IN_MODEL_ID, LONGEST_TURN_MS } from '#packages/core/agent/contract.ts'
import { samplePicture } from '#packages/core/agent/samples.testing.ts'
import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import type { AgentConversation, Turn } from '#packages/core/agent/Turn.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { chartOf, openAgent, openAgentWithModel, openAnswer, question, readFrames } from './agent.testing.ts'
import type { Answerer } from './answerer/Answering.ts'

/**
 * With a promise that never settles, a turn can end only by a stop, by its time limit or with the
 * service.
 */
const NEVER_ENDS: Answerer = () => new Promise(() => {})

test('steps arrive, then the text, then the answer, which is kept in its conversation', async () => {
  const agent = await openAgent()
  const context = chartOf(agent.services, 'BTC/USDT')
  const frames = await agent.ask(question({ question: 'How has the volume been?', context }))
  expect(frames.map(({ type }) => type)).toEqual([
    'accepted',
    'tool_started',
    'tool_finished',
    'answer_delta',
    'answer_ready',
    'completed',
  ])
  const { turn } = frames.at(-1) as AgentStreamEvent & { type: 'completed' }
  expect(turn).toMatchObject({
    status: 'completed',
    context,
    toolSteps: [{ name: 'calculate_summary', state: 'succeeded' }],
  })

  // The second turn joins by the conversation's id. The title stays that of the first question,
  // and the turns are listed in the order in which they were asked.
  const next = await agent.answer(question({ conversationId: turn.conversationId }))
  const conversation = await agent.call<AgentConversation>(`/conversations/${turn.conversationId}`)
  expect(conversation).toMatchObject({ title: 'How has the volume been?', turns: [turn, next] })
  expect(await agent.call(`/turns/${turn.id}`)).toEqual(turn)
})

test('a request that comes again joins its turn, then gets the answer, and never a second one', async () => {
  const { answerer, writer } = openAnswer()
  const agent = await openAgent(answerer)
  const asked = question()
  // Nothing has been written yet, so whichever request comes second finds the running turn under
  // its key and follows the same frames. `resumableStream` doesn't make it a different request.
  const responses = await Promise.all([agent.send(asked), agent.send({ ...asked, resumableStream: true })])
  await writer.write('All there is.')
  await writer.close()
  const [first, second] = await Promise.all(responses.map(readFrames))
  expect(second).toEqual(first)
  // The turn has ended, so `ask` makes a single frame from the stored answer. It has number 1,
  // however many frames the live stream had.
  expect(await agent.ask(asked)).toEqual([{ ...first!.at(-1), sequence: 1 }])
  // The key is known, but the hash of the request differs from the stored one.
  expect(await agent.result({ ...asked, question: 'Another one' })).toBe('409 CHART_AGENT_IDEMPOTENCY_CONFLICT')
  const { conversationId } = (first!.at(-1) as { turn: Turn }).turn
  expect((await agent.call<AgentConversation>(`/conversations/${conversationId}`)).turns).toHaveLength(1)
})

test('a client that was cut off after any frame gets the rest', async () => {
  const agent = await openAgent()
  const frames = await agent.ask(question({ context: chartOf(agent.services, 'BTC/USDT') }))
  const { turnId } = frames[0]!
  // The turn has ended, but its frames are still in memory. Of six frames, a client that has 4
  // gets the last two.
  for (let after = 0; after < frames.length; after++) {
    expect(await agent.framesAfter(turnId!, after)).toEqual(frames.slice(after))
  }
  // The frames don't outlast the service, but the answer does. It comes as one `completed` frame
  // with the number that follows the client's last: 2 were read, so it is 3.
  await agent.services.restart()
  expect(await agent.framesAfter(turnId!, 2)).toEqual([{ ...frames.at(-1), sequence: 3 }])
})

test("an account's newest 20 answers keep their frames, and older ones only the last", async () => {
  const agent = await openAgent(() => Promise.resolve())
  const answers: AgentStreamEvent[][] = []
  // Each question waits for the answer before it, so the first is the oldest. The 21st answer
  // pushes its frames out, and only the stored answer is left of it.
  for (let i = 0; i < 21; i++) answers.push(await agent.ask(question()))
  const [oldest, next] = answers
  expect(await agent.framesAfter(oldest![0]!.turnId!, 0)).toEqual([{ ...oldest!.at(-1), sequence: 1 }])
  expect(await agent.framesAfter(next![0]!.turnId!, 0)).toEqual(next)
})

test('a turn goes on when its client leaves', async () => {
  const { answerer, writer } = openAnswer()
  const agent = await openAgent(answerer)
  const response = await agent.send(question())
  const reader = response.body!.getReader()
  // The first chunk brings the `accepted` frame. Its turn id is the only way back to the turn once
  // the stream is cancelled.
  const accepted = new TextDecoder().decode((await reader.read()).value)
  const turnId = /"turnId":"([^"]+)"/.exec(accepted)![1]!
  await reader.cancel()
  // This refusal is given for a running turn only, so leaving has not ended it.
  expect(await agent.outcome(`/turns/${turnId}`)).toBe('409 CHART_AGENT_IN_PROGRESS')
  await writer.write('Still here.')
  await writer.close()
  expect((await agent.framesAfter(turnId, 1)).map(({ type }) => type)).toEqual([
    'answer_delta',
    'answer_ready',
    'completed',
  ])
})

test('a stop keeps what has been written, by key and by turn, once and again', async () => {
  const { answerer, writer } = openAnswer()
  const agent = await openAgent(answerer)
  const asked = question()
  const frames = agent.ask(asked)
  // The text must have been written before the stop, which keeps only what is there by then.
  await writer.write('Half an ans')
  const { idempotencyKey } = asked
  const { turn } = await agent.call<{ turn: Turn }>('/turns/stop', { idempotencyKey })
  expect(turn).toMatchObject({
    status: 'cancelled',
    stopped: true,
    answer: { interpretation: 'Half an ans', unknowns: ['The answer was stopped before it was finished'] },
  })
  // A stop ends the turn through `complete`, as an answer does, so the open stream closes with
  // `completed` and not with `failed`.
  expect((await frames).at(-1)).toMatchObject({ type: 'completed', turn })
  expect(await agent.call('/turns/stop', { idempotencyKey })).toEqual({ started: true, turn })
  // The turn no longer runs and has no actions to cancel, so `cancel` passes on to `stop`, which
  // returns a turn that was stopped before.
  expect(await agent.call(`/turns/${turn.id}/cancel`, {})).toEqual(turn)
})

test('a stop that comes before its question keeps that out for a day', async () => {
  const agent = await openAgent()
  const asked = question()
  const { idempotencyKey } = asked
  // No turn is stored under this key yet. The stop can only note the key, and `ask` then refuses
  // it.
  expect(await agent.call('/turns/stop', { idempotencyKey })).toEqual({ started: false })
  expect(await agent.result(asked)).toBe('409 CHART_AGENT_TURN_STOPPED')
  agent.services.skipTime(DAY_MS)
  await agent.signInAgain()
  const turn = await agent.answer(asked)
  // This turn ended with an answer and not by a stop, so there is nothing left to stop, by key or
  // by turn.
  expect(await agent.outcome('/turns/stop', { idempotencyKey })).toBe('409 CHART_AGENT_ACTION_CONFLICT')
  expect(await agent.outcome(`/turns/${turn.id}/cancel`, {})).toBe('409 CHART_AGENT_ACTION_CONFLICT')
})

test('a turn that ends with the service has failed, and leaves no trace in its conversation', async () => {
  const agent = await openAgent()
  const { conversationId } = await agent.answer(question())
  // The agent keeps what it has loaded, the answerer included. The new one takes effect with the
  // restart, after the first question has been answered.
  agent.services.surroundings.answerer = NEVER_ENDS
  await agent.services.restart()
  const asked = question({ conversationId })
  const response = await agent.send(asked)
  // The first frame shows that the turn has begun, so the restart interrupts it and doesn't come
  // before it.
  await response.body!.getReader().read()
  await agent.services.restart()
  expect(await agent.result(asked)).toBe('409 CHART_AGENT_RETRY_NEW_KEY service_ended')
  expect((await agent.call<AgentConversation>(`/conversations/${conversationId}`)).turns).toHaveLength(1)
})

// The code of a failure decides about the key. `CHART_AGENT_UNAVAILABLE` makes the agent forget
// the turn, so the same request starts afresh. Any other error is stored as `internal_error`, and
// the same key gets that failure again.
test.each([
  { error: new Error('A fault'), again: '409 CHART_AGENT_RETRY_NEW_KEY internal_error' },
  { error: new Failure('CHART_AGENT_UNAVAILABLE'), again: 'completed' },
])('after "$error.message" the same request gives: $again', async ({ error, again }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const errors = [error]
  const agent = await openAgent(async () => {
    // `splice(0)` empties the list as it hands it over, so the answerer throws the first time and
    // succeeds after that.
    for (const next of errors.splice(0)) throw next
  })
  const asked = question()
  expect({ first: await agent.result(asked), again: await agent.result(asked) }).toEqual({ first: 'failed', again })
})

test('a turn that never ends is ended after ten minutes, unless it was stopped before', async () => {
  const { agent } = (await openAgent(NEVER_ENDS)).services.operations
  const means = await agent.load()
  const ask = () => agent.ask('ada', { request: question(), requestHash: '', language: 'en', means })
  // The fake timers must be in place before the questions, since each turn sets its time limit as
  // it begins. Loading comes earlier, with real ones.
  vi.useFakeTimers()
  const [left, stopped] = [ask(), ask()]
  const turn = agent.stop('ada', stopped.readAfter(0)[0]!.turnId!)
  vi.advanceTimersByTime(LONGEST_TURN_MS)
  vi.useRealTimers()
  // Frame 1 is `accepted`. Nothing had been written, so the turn fails instead of keeping an
  // incomplete answer.
  expect(left.readAfter(1)).toMatchObject([{ error: { code: 'CHART_AGENT_RETRY_NEW_KEY', reason: 'timed_out' } }])
  // The stop has cleared the time limit of this turn, so the ten minutes change nothing about it.
  expect(agent.read('ada', turn.id)).toEqual(turn)
})

test('what an answer has written when its time runs out stays, and is marked', async () => {
  const { answerer, writer } = openAnswer()
  const { agent } = (await openAgent(answerer)).services.operations
  const means = await agent.load()
  vi.useFakeTimers()
  const live = agent.ask('ada', { request: question(), requestHash: '', language: 'en', means })
  const { turnId } = live.readAfter(0)[0]!
  await writer.write('The first half')
  // There is text by now, so `timeOut` completes the turn and adds the note, where a turn without
  // text would fail.
  vi.advanceTimersByTime(LONGEST_TURN_MS)
  vi.useRealTimers()
  expect(agent.read('ada', turnId!).answer).toMatchObject({
    interpretation: 'The first half',
    unknowns: ['The answer is incomplete: its time had run out'],
  })
})

test('an agent that cannot be loaded, as after a new build, ends nothing but its own answers', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // By default, Node ends the process on a rejection that nobody handles, and everything else in
  // the service would end with it.
  const unhandled = vi.fn()
  process.once('unhandledRejection', unhandled)
  onTestFinished(() => void process.off('unhandledRejection', unhandled))
  const agent = await openAgent()
  // A spy would take note of the failure, and so count as somebody who has caught it.
  agent.services.operations.agent.load = () => Promise.reject(new Error('A file is missing'))
  await agent.call('/capabilities')
  expect(unhandled).not.toHaveBeenCalled()
})

test('an agent that could not be loaded is loaded for the next question', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { agent, services } = await openAgentWithModel()
  // The load fails before its result is kept, so the next question loads again. It may use the
  // same key, because the turn is stored only after loading.
  vi.spyOn(services.operations.agent.models, 'openServer').mockRejectedValueOnce(new Error('A file is missing'))
  const asked = question({ modelId: BUILT_IN_MODEL_ID })
  expect({ first: await agent.result(asked), next: await agent.result(asked) }).toEqual({
    first: '500 INTERNAL_ERROR',
    next: 'completed',
  })
})

test('a full disk loses no question', async () => {
  const agent = await openAgent()
  const { store } = agent.services.operations.agent
  const full = Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' })
  // The answer is made but can't be stored. `SQLITE_FULL` becomes `CHART_AGENT_UNAVAILABLE`, which
  // frees the key, so the second request is answered in full.
  vi.spyOn(store, 'answer').mockImplementationOnce(() => {
    throw full
  })
  const asked = question()
  expect((await agent.ask(asked)).at(-1)).toMatchObject({ error: { status: 503, code: 'CHART_AGENT_UNAVAILABLE' } })
  expect(await agent.result(asked)).toBe('completed')
})

test('whoever signs out hears no more of an answer, which goes on', async () => {
  const { answerer, writer } = openAnswer()
  const agent = await openAgent(answerer)
  const asked = question()
  const response = await agent.send(asked)
  await writer.write('First.')
  await agent.services.call(OPERATIONS_ROUTES.logout, { method: 'POST', token: agent.token })
  // The stream ends without a closing frame, since the turn itself is still running.
  expect((await readFrames(response)).map(({ type }) => type)).toEqual(['accepted', 'answer_delta'])
  await writer.write('Second.')
  await writer.close()
  await agent.signInAgain()
  // The same key leads back to the same turn. `Second.` was written while nobody was signed in to
  // hear it.
  expect((await agent.answer(asked)).answer.interpretation).toBe('First.Second.')
})

test('a conversation has one running turn, and a user three', async () => {
  const agent = await openAgent()
  const { conversationId } = await agent.answer(question())
  agent.services.surroundings.answerer = NEVER_ENDS
  await agent.services.restart()
  // One turn goes into the existing conversation, and the other two each open a new one, which
  // makes three for this user.
  const running = await Promise.all([{ conversationId }, {}, {}].map((fields) => agent.send(question(fields))))
  expect(running.map(({ status }) => status)).toEqual([200, 200, 200])
  // Both limits are reached here. The conversation is checked before the count, so this question
  // is told that it is busy, and the one without a conversation that there are too many turns.
  expect(await agent.result(question({ conversationId }))).toBe('409 CHART_AGENT_CONVERSATION_BUSY')
  expect(await agent.result(question())).toBe('409 CHART_AGENT_TOO_MANY_ACTIVE_TURNS')
  // Turns are counted by owner, so another user can still ask.
  expect((await (await agent.other()).send(question())).status).toBe(200)
})

test("somebody else's turns and conversations are not found", async () => {
  const agent = await openAgent()
  const { id, conversationId } = await agent.answer(question())
  const other = await agent.other()
  // Turns and conversations are looked up by owner and id together, so an id of somebody else
  // gives the same 404 as one that doesn't exist.
  expect({
    turn: await other.outcome(`/turns/${id}`),
    events: await other.outcome(`/turns/${id}/events`),
    cancel: await other.outcome(`/turns/${id}/cancel`, {}),
    conversation: await other.outcome(`/conversations/${conversationId}`),
    question: await other.result(question({ conversationId })),
  }).toEqual({
    turn: '404 CHART_AGENT_TURN_NOT_FOUND',
    events: '404 CHART_AGENT_TURN_NOT_FOUND',
    cancel: '404 CHART_AGENT_TURN_NOT_FOUND',
    conversation: '404 CHART_AGENT_CONVERSATION_NOT_FOUND',
    question: '404 CHART_AGENT_CONVERSATION_NOT_FOUND',
  })
})

test('a refused request leaves its key free', async () => {
  const agent = await openAgent()
  const asked = question({ context: chartOf(agent.services, 'BTC/USDT') })
  const wrong: [object, string][] = [
    [{ question: ' ' }, '400 CHART_AGENT_INVALID_REQUEST'],
    [{ question: '😀'.repeat(4001) }, '400 CHART_AGENT_INVALID_REQUEST'],
    [{ mode: 'pine_strategy' }, '400 CHART_AGENT_INVALID_REQUEST'],
    [{ context: { ...asked.context, chartId: 'chart-10' } }, '400 CHART_AGENT_INVALID_REQUEST'],
    [{ context: undefined }, '400 CHART_AGENT_INVALID_REQUEST'],
    [{ attachments: [samplePicture(1)] }, '400 CHART_AGENT_IMAGE_UNSUPPORTED'],
    [{ clientResearch: { chartId: 'chart-0' } }, '400 CHART_AGENT_CLIENT_RESEARCH_INVALID'],
    [{ userDrawings: 'x'.repeat(121_024) }, '413 CHART_AGENT_REQUEST_TOO_LARGE'],
  ]
  // All of these share one key. Had one been stored, a later one would get the conflict of a key
  // that returns with another request.
  for (const [fields, refusal] of wrong) expect(await agent.result({ ...asked, ...fields })).toBe(refusal)
  // The limit counts code points: 4000 of these emoji pass, though they take 8000 UTF-16 units,
  // and 4001 are refused above.
  expect((await agent.answer({ ...asked, question: '😀'.repeat(4000) })).status).toBe('completed')
})
