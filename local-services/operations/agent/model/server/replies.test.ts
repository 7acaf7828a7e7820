// Replies and refusals in the forms that real servers write them.
import type { ServerResponse } from 'node:http'
import { expect, test, vi } from 'vitest'
import { question, openAgentWithModel } from '#local-services/operations/agent/agent.testing.ts'
import { modelEvent, type RawReply } from '#local-services/operations/agent/modelServer.testing.ts'

const NAME = 'find_instruments'
/**
 * Arguments stay JSON text here, because the servers imitated below mostly send them as a string
 * inside their own JSON.
 */
const [AAPL, BTC] = ['{"names":["AAPL"]}', '{"names":["BTC/USDT"]}']

/**
 * Answers as an event stream, with one event for each delta and a last one with an empty delta
 * that carries the finish reason. A call in several pieces has to be put together again by whoever
 * reads it.
 */
const streamed =
  (...deltas: object[]): RawReply =>
  (response) => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    response.end(deltas.map((delta) => modelEvent(delta)).join('') + modelEvent({}, { finish_reason: 'stop' }))
  }
/**
 * Answers with one JSON body instead of a stream. The message stands where a stream would have its
 * deltas.
 */
const whole =
  (message: object): RawReply =>
  (response) =>
    response.writeHead(200).end(JSON.stringify({ choices: [{ message, finish_reason: 'stop' }] }))
const piece = (call: object) => ({ tool_calls: [call] })
/**
 * `args` is unknown, because one case passes a record where the others pass JSON text. `rest`
 * holds what differs between servers, such as the index and the id.
 */
const call = (args: unknown, rest: object = {}) => ({ ...rest, function: { name: NAME, arguments: args } })
/**
 * Splits behind each space and leaves the space with the word before it, so "It rose." comes as
 * "It " and "rose.". A mark or a JSON text that contains spaces is thus spread over several deltas
 * and can't be recognised from one alone.
 */
const text = (content: string) => streamed(...content.split(/(?<= )/).map((part) => ({ content: part })))

// Each reply holds the same two calls, AAPL before BTC/USDT. Neither index nor id can be relied on
// to tell calls apart: two calls may share either, while pieces of one call may repeat its name
// and id. An empty record can also come first and must not spoil the arguments that follow it.
test.each([
  {
    name: 'two calls with one index',
    reply: streamed(piece(call(AAPL, { index: 0, id: 'a' })), piece(call(BTC, { index: 0, id: 'b' }))),
  },
  {
    name: 'two calls with one index and no ids',
    reply: streamed(piece(call(AAPL, { index: 0 })), piece(call(BTC, { index: 0 }))),
  },
  { name: 'two calls with one id', reply: whole({ tool_calls: [call(AAPL, { id: 'a' }), call(BTC, { id: 'a' })] }) },
  {
    name: 'pieces that repeat name and id',
    reply: streamed(
      ...['{"na', 'mes":', '["AAPL"]}'].map((args) => piece(call(args, { index: 0, id: 'a' }))),
      piece(call(BTC, { index: 1, id: 'b' })),
    ),
  },
  {
    name: 'an empty record before the arguments',
    reply: streamed(
      piece(call('{}', { index: 0, id: 'a' })),
      piece({ index: 0, function: { arguments: AAPL } }),
      piece(call(BTC, { index: 1, id: 'b' })),
    ),
  },
  {
    name: 'arguments as a record',
    reply: whole({ content: null, tool_calls: [call({ names: ['AAPL'] }), call({ names: ['BTC/USDT'] })] }),
  },
  {
    name: 'calls in the text',
    reply: text(
      `<tool_call>\n{"name": "${NAME}", "arguments": ${AAPL}}\n</tool_call><tool_call>{"name": "${NAME}", "arguments": ${BTC}}`,
    ),
  },
  {
    name: 'names and arguments behind marks',
    reply: text(`[TOOL_CALLS]${NAME}[ARGS]${AAPL}[TOOL_CALLS]${NAME}[ARGS]${BTC}`),
  },
])('a server may write calls as $name', async ({ reply }) => {
  const { model, agent } = await openAgentWithModel()
  // The second reply answers the request that brings the results of the calls. Without it the turn
  // would have no text to end with.
  model.follow(reply, { text: 'Fine.' })
  const turn = await agent.answer(question())
  const results = model.asked.at(-1)!.body.messages.filter(({ role }) => role === 'tool')
  // Takes the symbol from each tool message of the last request. A lost call makes the list
  // shorter, a call without a symbol in its result gives undefined, and two calls merged into one
  // can't give both symbols in order.
  expect({
    found: results.map(({ content }) => /"symbol":"([\w/]+)"/.exec(content)?.[1]),
    answer: turn.answer.interpretation,
  }).toEqual({ found: ['AAPL', 'BTC/USDT'], answer: 'Fine.' })
})

// One call each, written as plain text without any `tool_calls` field of the message. The row with
// one JSON below another begins with a call that has no arguments, and it passes if the result of
// the last call has the symbol.
test.each([
  { name: 'bare JSON', reply: text(`{"name": "${NAME}", "parameters": ${AAPL}}`) },
  { name: 'JSON with the name of a space', reply: text(`{"name": "functions.${NAME}", "arguments": ${AAPL}}`) },
  { name: 'JSON between fences', reply: text('```json\n' + `{"name": "${NAME}", "arguments": ${AAPL}}` + '\n```') },
  { name: 'a list', reply: text(`[TOOL_CALLS][{"name": "${NAME}", "arguments": ${AAPL}}]`) },
  {
    name: 'JSON as the protocol has it',
    reply: text(`{"tool_calls": [{"type": "function", "function": {"name": "${NAME}", "arguments": ${AAPL}}}]}`),
  },
  {
    name: 'JSON before the mark of its end',
    reply: text(`{"name": "${NAME}", "parameters": ${AAPL}}<|eot_id|>`),
  },
  {
    name: 'a tag for each argument',
    reply: text(
      `<tool_call>\n<function=${NAME}>\n<parameter=names>\n["AAPL"]\n</parameter>\n</function>\n</tool_call>`,
    ),
  },
  {
    name: 'tags for names and values',
    reply: text(`<tool_call>${NAME}\n<arg_key>names</arg_key>\n<arg_value>["AAPL"]</arg_value>\n</tool_call>`),
  },
  { name: 'a tag with its name', reply: text(`<function=${NAME}>${AAPL}</function>`) },
  {
    name: 'a channel behind thoughts',
    reply: text(
      `<|channel|>analysis<|message|>Which one?<|end|><|start|>assistant<|channel|>commentary to=functions.${NAME} <|constrain|>json<|message|>${AAPL}<|call|>`,
    ),
  },
  {
    name: 'one JSON below another',
    reply: text(`{"name": "${NAME}", "arguments": {}}\n{"name": "${NAME}", "arguments": ${AAPL}}`),
  },
])('a reply that is nothing but $name is a call', async ({ reply }) => {
  const { model, agent } = await openAgentWithModel()
  model.follow(reply, { text: 'Fine.' })
  await agent.answer(question())
  // The result of a call ends the next request. Had the text been taken for the answer, no request
  // with a result would have followed.
  expect(model.asked.at(-1)!.body.messages.at(-1)!.content).toContain('"symbol":"AAPL"')
})

/**
 * Two channels in one text: the thoughts under `analysis` must vanish, and only what stands under
 * `final` is the answer.
 */
const FORMS =
  '<|start|>assistant<|channel|>analysis<|message|>Let me see.<|end|><|start|>assistant<|channel|>final<|message|>It rose.<|return|>'

// Whatever surrounds it, each reply must come down to "It rose.". Thoughts can stand before or
// behind the answer, and their opening tag can be absent.
test.each([
  {
    name: 'parts',
    reply: whole({
      content: [
        { type: 'thinking', thinking: [{ text: 'Hm.' }] },
        { type: 'text', text: 'It rose.' },
      ],
    }),
  },
  { name: 'thoughts between tags', reply: text('<think>Let me see.</think>\n\nIt rose.') },
  { name: 'thoughts up to a tag', reply: text('Let me see. </think> It rose.') },
  { name: 'thoughts between longer tags', reply: text('<thinking>Let me see.</thinking> It rose.') },
  { name: 'thoughts between brackets', reply: text('[THINK]Let me see.[/THINK]It rose.') },
  { name: 'channels', reply: text(FORMS) },
  { name: 'thoughts behind the answer', reply: text('It rose. <think>Was that all?</think>') },
  { name: 'a text with the mark of its end', reply: text('It rose.<|im_end|>') },
  { name: 'a text with the end of a call that never began', reply: text('It rose.</tool_call>') },
  { name: 'a refusal', reply: streamed({ refusal: 'It ' }, { refusal: 'rose.' }) },
])('an answer may come as $name', async ({ reply }) => {
  const { model, agent } = await openAgentWithModel()
  model.follow(reply)
  // Trimmed, because blanks between the thoughts and the answer don't matter here.
  expect((await agent.answer(question())).answer.interpretation.trim()).toBe('It rose.')
})

// A `name` alone doesn't make a call. The text is compared untrimmed, so it has to reach the user
// exactly as it was written, although it came in several pieces.
test('JSON that calls nothing is the answer', async () => {
  const { model, agent } = await openAgentWithModel()
  model.follow(text('{"name": "Apple", "trend": "up"}'))
  expect((await agent.answer(question())).answer.interpretation).toBe('{"name": "Apple", "trend": "up"}')
})

/**
 * With status 200 this is an error in place of a reply, which `failureOfError` judges by its text.
 * With other statuses `failureOf` looks at the status as well.
 */
const refusal = (status: number, message: string, headers: Record<string, string> = {}): RawReply => {
  return (response) => response.writeHead(status, headers).end(JSON.stringify({ error: { message } }))
}

// The first row mentions an image, yet nothing says that the image is too large, so the context is
// at fault. "Request too large" with 429 is not worth another try, and its words lead to
// `short_context`. The empty 413 has no words to go by, so its status alone decides and no reason
// is given. A used-up quota gives an infinite delay, and the `Retry-After` date asks for about ten
// minutes; both end as busy.
test.each([
  {
    refusal: refusal(
      400,
      'This model’s maximum context length is 4096 tokens. However, your image and text need 20000',
    ),
    code: 'CHART_AGENT_MODEL_INPUT_BUDGET',
    reason: 'short_context',
    logged: 'a context of 32768 tokens',
  },
  {
    // After it has accepted the question.
    refusal: refusal(200, 'The model is loaded with a context length of only 4096 tokens'),
    code: 'CHART_AGENT_MODEL_INPUT_BUDGET',
    reason: 'short_context',
    logged: 'a context of 32768 tokens',
  },
  {
    refusal: refusal(200, 'Overloaded'),
    code: 'CHART_AGENT_RETRY_NEW_KEY',
    reason: 'busy',
    logged: '',
  },
  {
    refusal: refusal(429, 'Request too large on tokens per min: Limit 10000, Requested 18000'),
    code: 'CHART_AGENT_MODEL_INPUT_BUDGET',
    reason: 'short_context',
    logged: 'takes in too little',
  },
  { refusal: refusal(413, ''), code: 'CHART_AGENT_MODEL_INPUT_BUDGET', reason: undefined, logged: '' },
  {
    refusal: refusal(400, 'registry/small does not support tools'),
    code: 'CHART_AGENT_MODEL_UNAVAILABLE',
    reason: undefined,
    logged: 'KESTRUNE_MODEL_NAME',
  },
  {
    refusal: refusal(400, '"auto" tool choice requires --enable-auto-tool-choice to be set'),
    code: 'CHART_AGENT_MODEL_UNAVAILABLE',
    reason: undefined,
    logged: 'refuses tools',
  },
  {
    refusal: refusal(429, 'You exceeded your current quota, please check your plan and billing details'),
    code: 'CHART_AGENT_RETRY_NEW_KEY',
    reason: 'busy',
    logged: 'quota',
  },
  {
    refusal: refusal(503, 'Loading model', { 'Retry-After': new Date(Date.now() + 600_000).toUTCString() }),
    code: 'CHART_AGENT_RETRY_NEW_KEY',
    reason: 'busy',
    logged: '',
  },
])('$code with the reason $reason, and "$logged" in the log', async ({ refusal: reply, code, reason, logged }) => {
  // Keeps the warnings out of the test's output and collects them for the check below.
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  const { model, agent } = await openAgentWithModel()
  model.follow(reply)
  const last = (await agent.ask(question())).at(-1)!
  // If the last frame is no failure, the left side is false and the comparison fails. `toEqual`
  // treats an undefined reason like a missing one.
  expect(last.type === 'failed' && { code: last.error.code, reason: last.error.reason }).toEqual({ code, reason })
  // An empty `logged` is contained in any text, so those rows check nothing about the log.
  expect(warned.mock.calls.join()).toContain(logged)
})

// Both statuses count as busy. `Retry-After: 0` lets `retryDelayMs` return 0 for no earlier tries,
// but with one earlier try its own minimum of 1000 ms holds.
test('a busy server, or one whose model is loading, is asked until it answers', async () => {
  const { model, agent } = await openAgentWithModel()
  const now = { 'Retry-After': '0' }
  model.follow(refusal(503, 'Loading model', now), refusal(429, 'Slow down', now), { text: 'Fine.' })
  expect((await agent.answer(question())).answer.interpretation).toBe('Fine.')
})

test('a model gets no field that its server has refused for it, and the others still do', async () => {
  const { model, agent } = await openAgentWithModel({ KESTRUNE_MODEL_THINKING: '1' })
  model.follow(refusal(400, 'Unrecognized request argument supplied: reasoning_effort'), { text: 'Fine.' })
  for (const modelId of ['small', 'small', 'large']) await agent.answer(question({ modelId }))
  // Three questions make four requests: "small" is asked with the field, refused and asked again
  // without it, then asked without it from the start. "large" still gets it, since a refusal
  // counts for one model only.
  expect(model.asked.map(({ body }) => 'reasoning_effort' in body)).toEqual([true, false, false, true])
})

// The fields are refused one at a time, so the same question has to survive two refusals in a row.
test('a server that refuses what its own model has added gets none of it back', async () => {
  const { model, agent } = await openAgentWithModel({ KESTRUNE_MODEL_THINKING: '1' })
  model.follow(
    streamed({ reasoning: 'Which share is it?' }, piece(call(AAPL, { index: 0, id: 'a', extra_content: 'Signed' }))),
    refusal(422, "'messages.2.reasoning' is unsupported"),
    refusal(422, "'messages.2.tool_calls.0.extra_content' is unsupported"),
    { text: 'Fine.' },
  )
  expect((await agent.answer(question())).answer.interpretation).toBe('Fine.')
  const { messages, reasoning_effort: effort } = model.asked.at(-1)!.body
  // `reasoning_effort` must still be there: the refused `reasoning` is a field of a message, not
  // this setting with a similar name. `exec` gives null when neither added text is left in the
  // messages.
  expect({ effort, added: /Which share|Signed/.exec(JSON.stringify(messages)) }).toEqual({ effort: 'low', added: null })
})

test('questions that are under way together all do without a refused field', async () => {
  const { model, agent } = await openAgentWithModel()
  const refused = refusal(400, 'Unrecognized request argument supplied: stream_options')
  const waiting: ServerResponse[] = []
  // Holds the first response back until the second request is in, as `push` returns the new
  // length. Both were then sent with the field before either was refused, so the later refusal can
  // concern a field that is already known to be refused.
  const together: RawReply = (response) => {
    if (waiting.push(response) === 2) waiting.forEach(refused)
  }
  model.follow(together, together, { text: 'Fine.' })
  const turns = await Promise.all([agent.answer(question()), agent.answer(question())])
  expect(turns.map(({ answer }) => answer.interpretation)).toEqual(['Fine.', 'Fine.'])
})

test('a server that counts far fewer tokens than it was sent has cut the question', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  const { model, services, agent } = await openAgentWithModel()
  const server = await services.operations.agent.models.openServer()
  // Nobody cuts a short question.
  await server.ask(
    { model: 'small', messages: [{ role: 'user', content: 'Hi' }] },
    { signal: new AbortController().signal },
  )
  // The server reports that it read 4096 tokens of a much longer question. Its friendly answer
  // gives no sign of the cut, so this count has to.
  const usage = { prompt_tokens: 4096, completion_tokens: 8 }
  model.follow((response) => {
    response.end(JSON.stringify({ choices: [{ message: { content: 'Hello! How can I help you?' } }], usage }))
  })
  await agent.answer(question())
  expect(warned.mock.calls.join()).toContain('read only 4096 tokens')
})

test('a server gets back what came with its calls, and nobody else does', async () => {
  const { model, agent } = await openAgentWithModel()
  // `extra_content` stands beside `function` in the call, not within it, and has to come back in
  // the same place.
  const signed = { ...call(AAPL, { index: 0, id: 'a' }), extra_content: { signature: 'c2ln' } }
  model.follow(
    { thoughts: 'Which share is it?', calls: [[NAME, AAPL]] },
    streamed({ reasoning_content: 'Which share is it?' }, piece(signed)),
    { text: 'Fine.' },
  )
  const frames = await agent.ask(question())
  // Keeps only the messages in which the model made calls: one from each of the first two replies.
  const called = model.asked.at(-1)!.body.messages.flatMap((message) => (message.tool_calls ? [message] : []))
  expect(called.map((message) => message.reasoning_content)).toEqual(['Which share is it?', 'Which share is it?'])
  expect(called[1]!.tool_calls).toMatchObject([{ extra_content: { signature: 'c2ln' } }])
  // The frames are what the asker receives, and the model's reasoning must not be among them.
  expect(JSON.stringify(frames)).not.toContain('Which share')
})
