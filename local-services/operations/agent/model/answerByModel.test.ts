/*
 * Runs the agent over HTTP against a scripted model server and checks what becomes of a model's
 * replies: which text, sources and remarks reach the user, and how faults of the server end a
 * turn. Most tests follow one path: script the replies, ask a question, then look at the finished
 * turn and at the requests that the model received. A reply is either a plain description or a
 * function that writes the response itself, which lets it use the tool results it was just sent or
 * leave the connection open. The replies have to be scripted before the question is sent. Later
 * tests cover the choice of a model, the stored data, the settings and pictures.
 */
import { readdirSync, readFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import {
  openAgentWithModel,
  chartOf,
  question,
  readFrames,
  type AgentClient,
} from '#local-services/operations/agent/agent.testing.ts'
import { modelEvent, type RawReply, type ScriptedReply } from '#local-services/operations/agent/modelServer.testing.ts'
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'
import { CHART_AGENT_ROOT, TURN_PRESETS } from '#packages/core/agent/contract.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES, type UploadedImage } from '#packages/core/wire/operationsRoutes.ts'
import { readModelSettings } from './server/ModelSettings.ts'

/**
 * Long enough to be masked: ReplyText ignores a key of fewer than 8 characters, and this one has
 * 11.
 */
const KEY = 'secret-7f3a'

/**
 * The settings of a test come last, so they win over the key given here.
 */
const openWithModel = (settings: Record<string, string> = {}) =>
  openAgentWithModel({ KESTRUNE_MODEL_KEY: KEY, ...settings })

/**
 * Writes a reply exactly as given, for servers that don't keep to the usual form. Whatever is
 * passed besides status and type becomes a header, such as the Location of a redirect. The status
 * goes through Number because its type also allows text.
 */
const raw =
  (
    text: string,
    { status = 200, type = 'text/event-stream', ...headers }: Record<string, string | number> = {},
  ): RawReply =>
  (response) =>
    response.writeHead(Number(status), { 'Content-Type': type, ...headers }).end(text)

// The close comes from a tool and gets a source, while 987,654 was never read and is reported. The
// model's own mark, ref-7, refers to nothing and must not survive: the answer ends with ref-1, the
// id of the evidence that the turn really has.
test('a model reads through the tools, and its figures get the sources that hold them', async () => {
  const { model, services, agent } = await openWithModel()
  const context = chartOf(services, '600519.SH')
  // The second reply is a function because the figure isn't known beforehand. By the time it runs,
  // the last message of the latest request is the tool's result, and the first number with two
  // decimals in it is taken as the close.
  model.follow({ text: 'Let me look.', calls: [['calculate_summary', {}]] }, (response) => {
    const { content } = model.asked.at(-1)!.body.messages.at(-1)!
    const [close] = /[\d,]+\.\d\d/.exec(content)!
    const text = `It closed at ${close}, and 987,654 is next [ref-7].`
    raw(modelEvent({ content: text }, { finish_reason: 'stop' }))(response)
  })
  const frames = await agent.ask(question({ context }))
  const resets = frames.filter((frame) => frame.type === 'answer_delta' && frame.reset)
  const last = frames.at(-1)!
  // Narrows the type for the lines below, and shows the whole frame when the turn has failed.
  if (last.type !== 'completed') throw new Error(JSON.stringify(last))
  const { answer, toolSteps, usage, researchResults } = last.turn
  expect(answer.interpretation).toMatch(/^It closed at [\d,.]+\d, and 987,654 is next \[ref-1\]\.$/)
  // The one reset takes back "Let me look.", which was streamed before the model called its tool
  // and is no part of the answer.
  expect({ resets: resets.length, steps: toolSteps, unknowns: answer.unknowns, model: usage['model'] }).toEqual({
    resets: 1,
    steps: [{ name: 'calculate_summary', state: 'succeeded' }],
    unknowns: ['No data was read for: 987,654'],
    model: 'small',
  })
  expect(researchResults?.[0]?.evidence?.id).toBe('ref-1')
  expect(model.asked[0]).toMatchObject({ path: '/v1/chat/completions', authorization: `Bearer ${KEY}` })
})

// The first reply holds three faulty calls: an argument out of range, an unknown tool and broken
// JSON. Each comes back to the model as a result, so the turn goes on. From then on the model
// makes a valid call every time it is asked, and the agent has to end that by itself.
test('a call with wrong arguments comes back with what is wrong, and calls that never end are cut off', async () => {
  const { model, agent } = await openWithModel()
  model.follow(
    {
      calls: [
        ['calculate_summary', { bars: 0 }],
        ['unknown_tool', {}],
        ['find_instruments', '{"names":'],
      ],
    },
    { calls: [['find_instruments', { names: ['AAPL'] }]] },
  )
  await agent.ask(question())
  // The last two of the ten requests show the two steps of cutting off: first the model is told to
  // call nothing, and then, as it calls again, it gets no tools at all.
  const [due, last] = model.asked.slice(-2).map(({ body }) => body)
  const results = last!.messages.filter(({ role }) => role === 'tool').map(({ content }) => content)
  expect(results[0]).toContain('bars: ')
  // The two results are joined, so the check doesn't depend on which of them comes first.
  expect(results.slice(1, 3).join()).toContain('There is no tool')
  expect(results.slice(1, 3).join()).toContain('no JSON object')
  expect(results[3]).toContain('"symbol":"AAPL"')
  // The call made against that instruction still gets a result, and the result tells the model to
  // answer.
  expect(results.at(-1)).toContain('Answer the question now')
  // Not every server lets a model be told to call nothing.
  expect({ rounds: model.asked.length, choice: due!.tool_choice, tools: last!.tools }).toEqual({
    rounds: 10,
    choice: 'none',
    tools: undefined,
  })
})

// What the user picked in the interface is read before the model is asked, so its first request
// already holds the result. The timeframes are chosen as 1w and 1d but appear as 1d, 1w, and the
// group "g" has no instruments, which is told in words instead of failing the turn.
test.each([
  {
    name: 'the timeframes of a structure analysis',
    fields: {
      preset: TURN_PRESETS.structure,
      structure: { selected: ['1w', '1d'], primary: '1w' },
    },
    tool: 'analyze_structure',
    result: '  selected: 1d, 1w\n  primary: 1w',
  },
  {
    name: 'the group of a watchlist',
    fields: { preset: TURN_PRESETS.checkup, checkupGroupId: 'g' },
    tool: 'watchlist_snapshot',
    result: 'The user has no instruments there.',
  },
  {
    name: 'the conditions of a search',
    fields: { screenSpec: { market: 'CN' as const, where: { field: 'pctChg', op: '>' as const, value: 3 } } },
    tool: 'screen_stocks',
    result: 'topic: stock_screen',
  },
])('a model begins with what the user has chosen: $name', async ({ fields, tool, result }) => {
  const { model, services, agent } = await openWithModel()
  // No reply is scripted, as only the first request to the model matters here.
  await agent.answer(question({ ...fields, context: chartOf(services, 'AAPL') }))
  // The first message is skipped, the second is the user's, and nothing may follow it.
  const [, asked, ...others] = model.asked[0]!.body.messages
  expect(asked!.content).toContain(`(The result of ${tool}:)`)
  expect(asked!.content).toContain(result)
  // The model has called nothing, and some servers would refuse it as its own call.
  expect(others).toEqual([])
})

/**
 * Goes along with the questions whose model draws on the chart or opens an indicator.
 */
const CHART_DISPLAY: TurnRequest['chartDisplay'] = {
  chartType: 'candle',
  scale: 'linear',
  volumePane: false,
  magnet: 'off',
  switches: {},
  panels: [],
}

// The figure stands in the arguments of the model's own call. If those counted as data, a model
// could vouch for any price by drawing it first.
test('a price that the model only draws is not one that it has read', async () => {
  const { model, services, agent } = await openWithModel()
  const shapes = [{ type: 'horizontalLine', points: [{ price: 987.65 }] }]
  model.follow({ calls: [['draw_on_chart', { shapes }]] }, { text: 'Support lies at 987.65.' })
  const turn = await agent.answer(question({ context: chartOf(services, 'AAPL'), chartDisplay: CHART_DISPLAY }))
  expect({ steps: turn.toolSteps, unknowns: turn.answer.unknowns }).toEqual({
    steps: [{ name: 'draw_on_chart', state: 'pending_action' }],
    unknowns: ['No data was read for: 987.65'],
  })
})

// The first stop fails while the answer is being stored, the second must still find the text
// written so far. The answer gets its source and its remarks although the model never finished.
test('a stop that could not be stored can come again, and the answer is the same', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { model, services, agent } = await openWithModel()
  // The reply is written but not ended, so the turn is still running when the stop arrives. Its
  // last word, "And", is there to show that an unfinished sentence is kept.
  model.follow({ calls: [['calculate_summary', {}]] }, (response) => {
    const [close] = /[\d,]+\.\d\d/.exec(model.asked.at(-1)!.body.messages.at(-1)!.content)!
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    response.write(modelEvent({ content: `It closed at ${close}, and 987,654 is next. And` }))
  })
  const asked = question({ context: chartOf(services, '600519.SH') })
  const { idempotencyKey } = asked
  const response = await agent.send(asked)
  // Waits until the figure has reached the client, because a stop sent earlier could find less
  // text. Leaving the loop also cancels the reading of the stream.
  for await (const bytes of response.body!) if (Buffer.from(bytes).includes('987,654')) break
  // Fails once. The second stop reaches the real method again.
  vi.spyOn(services.operations.agent.store, 'answer').mockImplementationOnce(() => {
    throw new Error('A fault')
  })
  expect(await agent.outcome('/turns/stop', { idempotencyKey })).toContain('500')
  // The same key names the same turn, so the repeated stop returns what the first could not store.
  const { turn } = await agent.call<{ turn: Turn }>('/turns/stop', { idempotencyKey })
  expect(turn.answer.interpretation).toMatch(/^It closed at [\d,.]+\d, and 987,654 is next \[ref-1\]\. And$/)
  expect(turn.answer.unknowns).toEqual([
    'No data was read for: 987,654',
    'The answer was stopped before it was finished',
  ])
})

// An empty text is accepted here because the opened indicator is the result. After a mere reading,
// as in the next test, silence makes the agent ask again.
test('a change of the chart needs no words', async () => {
  const { model, services, agent } = await openWithModel()
  const args = { op: 'open', indicatorId: 'MACD', quote: 'Add MACD' }
  model.follow({ calls: [['set_chart_indicator', args]] }, { text: '' })
  const context = chartOf(services, 'AAPL')
  const turn = await agent.answer(
    question({ question: 'Add MACD', origin: 'typed', context, chartDisplay: CHART_DISPLAY }),
  )
  expect({ waits: turn.action?.requiresConfirmation, text: turn.answer.interpretation }).toEqual({
    waits: false,
    text: '',
  })
})

// Three requests: the model reads, says nothing, and answers when asked once more. "Let me see."
// must not be taken for the answer, though it is the only text until then.
test('a model that has read and says nothing is asked for its answer once more', async () => {
  const { model, agent } = await openWithModel()
  const read = { text: 'Let me see.', calls: [['find_instruments', { names: ['AAPL'] }]] } satisfies ScriptedReply
  model.follow(read, { text: '' }, { text: 'Fine.' })
  expect((await agent.answer(question())).answer.interpretation).toBe('Fine.')
  expect(model.asked.at(-1)!.body.messages.at(-1)!.content).toContain('Answer the question now')
})

// Text beside a tool call may be an answer or an announcement. "Let me look at its bars first."
// goes, while the sentence with the close stays although it comes with a call too. What the model
// writes afterwards is added as further paragraphs.
test('an answer stays when the model reads one thing more, and what only announces a reading goes', async () => {
  const { model, services, agent } = await openWithModel()
  const context = chartOf(services, '600519.SH')
  // Writes the answer and a further call in one reply, so the agent can't yet know that the answer
  // is complete.
  const writeClose: RawReply = (response) => {
    const { content } = model.asked.at(-1)!.body.messages.at(-1)!
    const text = `It closed at ${/[\d,]+\.\d\d/.exec(content)![0]}, and that is all there is to tell of it.`
    const call = { id: 'b', function: { name: 'read_watchlist', arguments: '{}' } }
    raw(modelEvent({ content: text, tool_calls: [call] }, { finish_reason: 'tool_calls' }))(response)
  }
  const read = { text: 'Let me look at its bars first.', calls: [['calculate_summary', {}]] } satisfies ScriptedReply
  const shapes = [{ type: 'horizontalLine', points: [{ price: 987 }] }]
  // Three ways to go on: plain text, text with an addition to the answer, and text with a drawing
  // followed by more text. The third has two texts, so two paragraphs must follow the answer.
  for (const rest of [
    [{ text: 'That is all.' }],
    [{ text: 'That is all.', calls: [['add_to_answer', { followUps: ['Why?'] }]] }],
    [{ text: 'I have drawn a line.', calls: [['draw_on_chart', { shapes }]] }, { text: 'That is all.' }],
  ] satisfies ScriptedReply[][]) {
    model.follow(read, writeClose, ...rest)
    const turn = await agent.answer(question({ context, chartDisplay: CHART_DISPLAY }))
    // Paragraphs are parted by blank lines. The first must be the sentence with the close, which
    // also proves that the announcement before it is gone.
    const [answer, ...ends] = turn.answer.interpretation.split('\n\n')
    expect(answer).toMatch(/^It closed at [\d,.]+, and .* tell of it \[ref-1\]\.$/)
    expect(ends).toEqual(rest.map(({ text }) => text))
  }
})

// The reply is the same in all four cases, so the question or its mode decides. When a script was
// asked for, it moves out of the text into the draft. When the question is only how scripts are
// written, it stays in the answer as an example.
test.each([
  { asked: { mode: 'pine_strategy', question: 'Buy rising bars' }, kind: 'strategy' },
  { asked: { question: 'Write a strategy that buys rising bars' }, kind: 'strategy' },
  { asked: { question: '幫我寫一個策略', responseLanguage: 'zh-TW' }, kind: 'strategy' },
  { asked: { question: 'How is a script written?' }, kind: undefined },
] as const)('a script between fences gets a card after $asked.question: $kind', async ({ asked, kind }) => {
  const { model, services, agent } = await openWithModel()
  const code = '//@version=5\nstrategy("Long")\nif close > open\n    strategy.entry("L", strategy.long)\n'
  model.follow({ text: `It buys rising bars.\n\n\`\`\`pine\n${code}\`\`\`\n\nTry it.` })
  const { pineDraft, answer } = await agent.answer(question({ ...asked, context: chartOf(services, 'AAPL') }))
  // The source must match to the last line break. Without a kind, the expected source is undefined
  // as well, and the code must still be in the text.
  expect({ kind: pineDraft?.kind, source: pineDraft?.source, hasCode: answer.interpretation.includes(code) }).toEqual({
    kind,
    source: kind && code,
    hasCode: !kind,
  })
})

// 40 pieces of 1,300 characters make 52,000. The limit of 32,000 falls within the 25th piece, as
// 24 pieces make 31,200, so the cut must go through a piece and not just drop whole ones.
test('an answer without end is cut, and says so', async () => {
  const { model, agent } = await openWithModel()
  model.follow({ text: Array.from({ length: 40 }, () => 'Up and down. '.repeat(100)) })
  const { answer } = await agent.answer(question())
  expect({ length: answer.interpretation.length, remarks: answer.unknowns }).toEqual({
    length: 32_000,
    remarks: ['The answer is incomplete: it had reached its greatest length'],
  })
})

// The levels arrive as JSON within JSON, with a price as text and a kind with a capital. Of the
// three, the one at the close remains: 1.23 was never read, and the last has no price.
test('key levels count only at prices that were read, in whatever form the model gives them', async () => {
  const { model, services, agent } = await openWithModel()
  model.follow({ calls: [['calculate_summary', {}]] }, (response) => {
    const [close] = /[\d,]+\.\d\d/.exec(model.asked.at(-1)!.body.messages.at(-1)!.content)!
    const keyLevels = [
      { price: close, label: 'Level', kind: 'Support' },
      { price: 1.23, label: 'Level' },
      { label: 'None' },
    ]
    // A single text is given where a list is expected, with a mark that must be removed, and the
    // list of questions holds a null that must be dropped.
    const others = { risks: 'It fell by 87.65% once.[[block:b1]]', followUps: ['Why?', null], confidence: 0.9 }
    const call = {
      name: 'add_to_answer',
      arguments: JSON.stringify({ keyLevels: JSON.stringify(keyLevels), ...others }),
    }
    raw(modelEvent({ content: 'Fine.', tool_calls: [{ id: 'a', function: call }] }))(response)
  })
  const turn = await agent.answer(question({ context: chartOf(services, 'AAPL') }))
  const { keyLevels, risks } = turn.answerSections!
  // Two requests are enough: the reply that adds to the answer already has its text, so the model
  // isn't asked for more.
  expect({ levels: keyLevels.map(({ kind }) => kind), risks, next: turn.followUps, asked: model.asked.length }).toEqual(
    {
      levels: ['support'],
      risks: ['It fell by 87.65% once.'],
      next: ['Why?'],
      asked: 2,
    },
  )
  // Figures in the added parts are checked like those in the text itself.
  expect(turn.answer.unknowns.join()).toContain('87.65%')
})

// Each form carries the same word, so the cases differ in nothing but how the server frames it.
// The last one ends without the blank line that normally closes an event, so what is left at the
// end of the stream has to be read too.
test.each([
  { name: 'no space after the colon, CR LF, no end', text: 'data:{"choices":[{"delta":{"content":"Fine."}}]}\r\n\r\n' },
  { name: 'no stream', text: '{"choices":[{"message":{"content":"Fine."}}]}', type: 'application/json' },
  {
    name: 'a comment and a last event without its blank line',
    text: `: hi\n\n${modelEvent({ content: 'Fine.' }).trim()}`,
  },
])('a server may write $name', async ({ text, type = 'text/event-stream' }) => {
  const { model, agent } = await openWithModel()
  model.follow(raw(text, { type }))
  expect((await agent.answer(question())).answer.interpretation).toBe('Fine.')
})

// The response is never ended. An agent that waited for the connection to close, instead of the
// final event, would leave this test hanging.
test('a server has answered with its last event, though it leaves the connection open', async () => {
  const { model, agent } = await openWithModel()
  model.follow((response) => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    response.write(`${modelEvent({ content: 'Fine.' })}data: [DONE]\n\n`)
  })
  expect((await agent.answer(question())).answer.interpretation).toBe('Fine.')
})

// Without an index, a piece with an id begins a new call and one without continues the last:
// '{"na' and 'mes":["AAPL"]}' become one set of arguments. With an index, the number joins the
// pieces, and it may be 4 though only two calls came before.
test('calls may come in pieces and without an index', async () => {
  const { model, agent } = await openWithModel()
  const piece = (call: object) => modelEvent({ tool_calls: [call] })
  const pieces = [
    { id: 'a', function: { name: 'find_instruments', arguments: '{"na' } },
    { function: { arguments: 'mes":["AAPL"]}' } },
    { id: 'b', function: { name: 'find_instruments', arguments: '{"names":["600519.SH"]}' } },
    { index: 4, id: 'c', function: { name: 'find_instruments', arguments: '{"names":' } },
    { index: 4, function: { arguments: '["000001.SZ"]}' } },
  ]
  model.follow(raw(pieces.map(piece).join('')), { text: 'Fine.' })
  await agent.answer(question())
  const results = model.asked.at(-1)!.body.messages.filter(({ role }) => role === 'tool')
  // The results must come in the order of the calls, each with the symbol that its joined
  // arguments asked for.
  expect(results.map(({ content }) => /"symbol":"([\w.]+)"/.exec(content)?.[1])).toEqual([
    'AAPL',
    '600519.SH',
    '000001.SZ',
  ])
})

// The key is split after five characters, so no single piece holds it. ReplyText passes on
// "Invalid key ", holds back the five because the key may begin with them, and replaces the key
// once the rest has come. The "<" in "3 < 4" shows that a sign which could begin a tag isn't lost.
test('a key that a gateway writes into its answer is not passed on', async () => {
  const { model, agent } = await openWithModel()
  model.follow({ text: ['Invalid key ', KEY.slice(0, 5), KEY.slice(5), '. Less than 3 < 4.'] })
  const frames = await agent.ask(question())
  expect(JSON.stringify(frames)).toContain('Invalid key ***. Less than 3 < 4.')
  // The pieces are joined first, since a key spread over two frames wouldn't be found in either of
  // them.
  expect(frames.map((frame) => (frame.type === 'answer_delta' ? frame.text : '')).join('')).not.toContain(KEY)
})

// Any fault of the server becomes one of a few codes. Too long a question is told by the code in
// the error's body, and the case after it shows that the mere word "context" in a message isn't
// enough. A blank reply and one held back by a filter ask for a retry with a new key. The call
// without end adds up to three times 2 ** 19 characters of arguments.
test.each([
  { name: 'refuses', reply: raw(`No ${KEY}`, { status: 401 }), becomes: 'CHART_AGENT_MODEL_UNAVAILABLE' },
  {
    name: 'sends a page',
    reply: raw('<!doctype html>', { type: 'text/html' }),
    becomes: 'CHART_AGENT_MODEL_UNAVAILABLE',
  },
  {
    name: 'answers with an error',
    reply: raw(`data: {"error":{"message":"bad key ${KEY}"}}\n\n`),
    becomes: 'CHART_AGENT_MODEL_UNAVAILABLE',
  },
  { name: 'sends endless lines', reply: raw(`data: ${'x'.repeat(10 ** 7)}`), becomes: 'CHART_AGENT_MODEL_UNAVAILABLE' },
  {
    name: 'writes a call without end',
    reply: raw(
      modelEvent({ tool_calls: [{ function: { name: 'read_report', arguments: 'x'.repeat(2 ** 19) } }] }) +
        modelEvent({ tool_calls: [{ function: { arguments: 'x'.repeat(2 ** 19) } }] }).repeat(2),
    ),
    becomes: 'CHART_AGENT_MODEL_UNAVAILABLE',
  },
  {
    name: 'points elsewhere',
    reply: raw('', { status: 307, Location: 'http://127.0.0.1:1/' }),
    becomes: 'CHART_AGENT_MODEL_UNAVAILABLE',
  },
  {
    name: 'finds the question too long',
    reply: raw('{"error":{"code":"context_length_exceeded"}}', { status: 400 }),
    becomes: 'CHART_AGENT_MODEL_INPUT_BUDGET',
  },
  {
    name: 'refuses a tool, and names the context of the fault',
    reply: raw(`{"error":{"message":"Invalid schema: In context=('properties', 'where')"}}`, { status: 400 }),
    becomes: 'CHART_AGENT_MODEL_UNAVAILABLE',
  },
  { name: 'says nothing', reply: { text: ' ' }, becomes: 'CHART_AGENT_RETRY_NEW_KEY' },
  { name: 'holds the answer back', reply: { finish: 'content_filter' }, becomes: 'CHART_AGENT_RETRY_NEW_KEY' },
])('a server that $name ends the turn with a clear error', async ({ reply, becomes }) => {
  // Keeps the output quiet and also records the warnings, which are searched for the key below.
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  const { model, agent } = await openWithModel()
  model.follow(reply)
  const frames = await agent.ask(question())
  expect(frames.at(-1)).toMatchObject({ type: 'failed', error: { code: becomes } })
  // Some of these servers repeat the key in their error. It may appear neither in what the user
  // gets nor in what is logged.
  expect(JSON.stringify([frames, warned.mock.calls])).not.toContain(KEY)
})

/**
 * The price is cut in two, so breaking off after the first piece leaves "1,7" at the end of the
 * text.
 */
const PIECES = ['It closed at 1,7', '44.80', ' today.']

// Four ways to break off, each tried after one, two and three pieces, which makes twelve turns.
// The user has already seen the text, so it must not vanish or turn into an error.
test.each([
  {
    name: 'a limit of length',
    end: (response: ServerResponse) => response.end(modelEvent({}, { finish_reason: 'length' }) + 'data: [DONE]\n\n'),
  },
  { name: 'an end without a word', end: (response: ServerResponse) => response.end() },
  { name: 'a broken line', end: (response: ServerResponse) => response.destroy() },
  { name: 'an error', end: (response: ServerResponse) => response.end('data: {"error":{"message":"Overloaded"}}\n\n') },
])('what was written before $name stays, and is marked as incomplete', async ({ end }) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { model, services, agent } = await openWithModel()
  const context = chartOf(services, '600519.SH')
  // The keys are 0, 1 and 2, so the slices hold one, two and three pieces.
  for (const count of PIECES.keys()) {
    const written = PIECES.slice(0, count + 1)
    let writing: ServerResponse | undefined
    // Writes the pieces and keeps the response open, so that the loop below can choose the moment
    // of the break.
    model.follow({ calls: [['calculate_summary', {}]] }, (response) => {
      writing = response.writeHead(200, { 'Content-Type': 'text/event-stream' })
      writing.write(written.map((content) => modelEvent({ content })).join(''))
    })
    let frames = ''
    for await (const bytes of (await agent.send(question({ context }))).body!) {
      frames += Buffer.from(bytes).toString()
      // The user reads the last piece now.
      if (writing && frames.includes(JSON.stringify(written.at(-1)))) {
        // Breaking off earlier could lose pieces that are still on their way, and the test would
        // then depend on timing. Clearing the variable makes sure that the response is ended once.
        end(writing)
        writing = undefined
      }
    }
    // The stream has been consumed by the loop, so its text is wrapped in a new response for the
    // helper to read.
    const last = (await readFrames(new Response(frames))).at(-1)!
    if (last.type !== 'completed') throw new Error(JSON.stringify(last))
    const { answer, researchResults, usage } = last.turn
    // Only the remark about the break is compared, because a figure cut in two may bring remarks
    // of its own. The source must be there after any number of pieces.
    expect({
      text: answer.interpretation,
      remarks: answer.unknowns.filter((text) => text.includes('incomplete')),
      sources: researchResults?.length,
      model: usage['model'],
    }).toEqual({
      text: written.join(''),
      remarks: ['The answer is incomplete: the language model broke off'],
      sources: 1,
      model: 'small',
    })
  }
})

// The first turn runs on real timers. For the second, time is moved forward by 180,000 ms instead
// of being waited for.
test('a server that says nothing for three minutes ends the turn', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { model, agent } = await openWithModel()
  await agent.answer(question())
  // Resolves when the request has arrived at the model, and sends nothing back.
  const asked = new Promise<void>((resolve) => model.follow(() => resolve()))
  // Only these two functions are replaced. Other timers and the date go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const frames = agent.ask(question())
  // Time may be moved only after the request has arrived. Moved earlier, it could pass before the
  // limit has begun to run.
  await asked
  vi.advanceTimersByTime(3 * MINUTE_MS)
  expect((await frames).at(-1)).toMatchObject({ type: 'failed', error: { code: 'CHART_AGENT_MODEL_UNAVAILABLE' } })
})

// A saved choice holds for questions that name no model, and a question may override it. An
// unknown model can't be saved.
test('a user chooses who answers, and the built-in rules are always there', async () => {
  const { model, services, agent } = await openWithModel({ KESTRUNE_MODEL_THINKING: '1' })
  const { models, selectedModelId, thinking } = await agent.call<AgentCapabilities>('/capabilities')
  expect({ ids: models!.map(({ id }) => id), selectedModelId, thinking }).toEqual({
    ids: ['small', 'large', 'built-in'],
    selectedModelId: 'small',
    thinking: { toggle: true },
  })
  const save = (body: object) =>
    services.outcome('/api/v1/chart-agent/preferences', { method: 'PUT', token: agent.token, body })
  expect(await save({ modelId: 'gone', thinking: 'off' })).toContain('model_unavailable')
  expect(await save({ modelId: 'large', thinking: 'on' })).toBe('ok')
  await agent.answer(question({ thinking: 'on' }))
  // The question names no model, so "large" can only come from the saved preference.
  expect(model.asked[0]!.body).toMatchObject({ model: 'large', reasoning_effort: 'high' })
  const turn = await agent.answer(question({ question: 'Tell me a joke', modelId: 'built-in' }))
  // The count stays at 1, so the built-in rules answered without asking the model at all.
  expect({ asked: model.asked.length, model: turn.usage['model'] }).toEqual({ asked: 1, model: undefined })
  expect(turn.answer.interpretation).toMatch(/^The built-in rules are answering, so/)
})

// Each long answer has about 30,000 characters. When "Six?" is asked, four of them lie behind it,
// some 120,000 characters, and the first question has to make way.
test('earlier turns go along, and the oldest stay away when the model cannot take in all', async () => {
  const { model, agent } = await openWithModel()
  model.follow({ text: 'first answer' }, { text: `second ${'long '.repeat(6000)}` }, { text: 'third' })
  const { conversationId } = await agent.answer(question({ question: 'One?' }))
  await agent.answer(question({ question: 'Two?', conversationId }))
  // The system message is followed by the earlier question, its answer and the new question, so
  // roles alternate as in the conversation.
  expect(model.asked.at(-1)!.body.messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'user'])
  for (const name of ['Three?', 'Four?', 'Five?', 'Six?']) {
    model.follow({ text: `${name} ${'long '.repeat(6000)}` })
    await agent.answer(question({ question: name, conversationId }))
  }
  const asked = model.asked
    .at(-1)!
    .body.messages.filter(({ role }) => role === 'user')
    .map(({ content }) => content)
  // The last message holds more than the question, so only its end is compared.
  expect({ last: asked.at(-1), hasFirst: asked.includes('One?') }).toEqual({
    last: expect.stringMatching(/\n\nSix\?$/) as string,
    hasFirst: false,
  })
})

// Takes in every file below the folder, whatever it is for, so a new kind of file is covered
// without a change here.
test('the key is in no file of the data folder', async () => {
  const { services, agent } = await openWithModel()
  await agent.answer(question())
  const { dataFolder } = services.settings
  // The services are stopped first, so that nothing is still being written while the files are
  // read.
  await services.stop()
  for (const file of readdirSync(dataFolder, { recursive: true, withFileTypes: true }))
    if (file.isFile()) expect(readFileSync(join(file.parentPath, file.name)).includes(KEY), file.name).toBe(false)
})

// Each message must name the setting to correct. The third case also lacks a model name, but the
// login within the address has to be reported first. In the last, pictures are allowed for "b",
// which is not among the models.
test.each([
  { settings: { KESTRUNE_MODEL_NAME: 'a' }, message: 'KESTRUNE_MODEL_URL' },
  { settings: { KESTRUNE_MODEL_URL: 'ftp://x', KESTRUNE_MODEL_NAME: 'a' }, message: 'http' },
  { settings: { KESTRUNE_MODEL_URL: 'http://me:pw@x' }, message: 'KESTRUNE_MODEL_KEY' },
  { settings: { KESTRUNE_MODEL_URL: 'http://x' }, message: 'KESTRUNE_MODEL_NAME' },
  {
    settings: { KESTRUNE_MODEL_URL: 'http://x', KESTRUNE_MODEL_NAME: 'a', KESTRUNE_MODEL_IMAGES: 'b' },
    message: 'KESTRUNE_MODEL_IMAGES',
  },
])('a broken setting ends the start: $message', ({ settings, message }) => {
  expect(() => readModelSettings(settings)).toThrow(message)
})

/**
 * The picture test below expects exactly these bytes as base64, so the two have to be changed
 * together.
 */
const PNG = new Blob([Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)])

/**
 * The picture belongs to the user whose token is sent, and the returned key is what a question
 * lists as its attachment.
 */
async function upload({ services, token }: AgentClient): Promise<string> {
  const body = new FormData()
  body.set('file', PNG)
  return (await services.call<UploadedImage>(OPERATIONS_ROUTES.uploadImage, { token, body })).objectKey
}

// A figure may stand in the picture, where it can't be checked, so it gets a remark of its own
// instead of being called unread.
test('a picture goes along, and counts as what others wrote', async () => {
  const { model, services, agent } = await openWithModel({ KESTRUNE_MODEL_IMAGES: 'small' })
  const attachments = [{ objectKey: await upload(agent) }]
  model.follow({ text: 'It shows 987.65.' }, { text: 'Fine.' })
  const turn = await agent.answer(question({ question: 'What is this?', attachments }))
  expect(turn.answer.unknowns).toEqual(['Not checked, as they may come from the picture: 987.65'])
  // With a picture, the content is a list of parts and not a text as in the other tests, hence the
  // cast.
  const [, { content }] = model.asked[0]!.body.messages as unknown as [object, { content: object[] }]
  expect(content).toEqual([
    { type: 'text', text: expect.stringMatching(/\n\nWhat is this\?$/) as string },
    { type: 'image_url', image_url: { url: 'data:image/png;base64,iVBORw0KGgo=' } },
  ])
  expect(turn.attachments).toEqual(attachments)
  await agent.answer(question({ conversationId: turn.conversationId }))
  // The next question in the conversation still tells the model that a picture was there.
  expect(JSON.stringify(model.asked[1]!.body.messages)).toContain('It came with 1 picture')

  const access = `/images/access?objectKey=${attachments[0]!.objectKey}`
  const { url } = await agent.call<{ url: string }>(access)
  expect((await services.ask(url)).status).toBe(200)
  // Another user gets the same answer as for a picture that doesn't exist, and so doesn't learn
  // that there is one.
  expect(await (await agent.other()).outcome(access)).toBe('404 NOT_FOUND')
})

// Four pictures, each with another fate: one in a conversation that stays, one in a deleted
// conversation but also in a ticket, one in the deleted conversation alone, and one never sent.
test('a picture stays while a question or a support ticket has it, and one that was never sent goes after 30 days', async () => {
  const { services, agent } = await openWithModel({ KESTRUNE_MODEL_IMAGES: 'small' })
  const [asked, unsent] = [{ objectKey: await upload(agent) }, { objectKey: await upload(agent) }]
  await agent.answer(question({ attachments: [asked] }))
  const [kept, gone] = [{ objectKey: await upload(agent) }, { objectKey: await upload(agent) }]
  const { conversationId } = await agent.answer(question({ attachments: [kept, gone] }))
  const ticket = { subject: 'Chart', content: 'It is empty.', category: 'bug', attachments: [kept] }
  await services.call(OPERATIONS_ROUTES.tickets, { token: agent.token, body: ticket })
  await services.call(`${CHART_AGENT_ROOT}/conversations/${conversationId}`, { method: 'DELETE', token: agent.token })
  // One day more than the 30 that an unsent picture is kept. The erasing is then started by hand
  // instead of waiting for its time.
  services.skipTime(31 * DAY_MS)
  await services.operations.agent.expiry.erase()
  await agent.signInAgain()
  const outcomeOf = ({ objectKey }: { objectKey: string }) => agent.outcome(`/images/access?objectKey=${objectKey}`)
  const outcomes = [await outcomeOf(asked), await outcomeOf(kept), await outcomeOf(gone), await outcomeOf(unsent)]
  // The order is that of the lines above: asked, kept, gone, unsent. The ticket alone keeps the
  // second one.
  expect(outcomes).toEqual(['ok', 'ok', '404 NOT_FOUND', '404 NOT_FOUND'])
})

// The first three are refused before a turn begins: "large" isn't set up for pictures, another
// user doesn't own the key, and a path isn't a valid key. The last two come from the model's
// server, after the turn has started.
test('a picture is refused when nobody can read it, or when it is not the user’s', async () => {
  const { model, agent } = await openWithModel({ KESTRUNE_MODEL_IMAGES: 'small' })
  const attachments = [{ objectKey: await upload(agent) }]
  expect(await agent.result(question({ attachments, modelId: 'large' }))).toBe('400 CHART_AGENT_IMAGE_UNSUPPORTED')
  expect(await (await agent.other()).result(question({ attachments }))).toBe('400 CHART_AGENT_IMAGE_INVALID')
  expect(await agent.result(question({ attachments: [{ objectKey: '../signing.key' }] }))).toContain('INVALID_REQUEST')
  // Both replies have status 400 and no code, so only the wording tells a model without eyes from
  // a picture that is too large.
  const refusals = {
    'This model has no image input': 'CHART_AGENT_IMAGE_UNSUPPORTED',
    'image exceeds 5 MB maximum': 'CHART_AGENT_IMAGE_INVALID',
  }
  for (const [message, code] of Object.entries(refusals)) {
    model.follow(raw(JSON.stringify({ error: { message } }), { status: 400 }))
    const frames = await agent.ask(question({ attachments }))
    expect(frames.at(-1)).toMatchObject({ type: 'failed', error: { code } })
  }
})
