/*
 * Measures what the agent adds to a turn beyond the work that the turn can't do without. The setup
 * runs one real turn and records the two requests that the model received and a line from the end
 * of the reply. The bare run then sends the same requests, makes the same tool calls and stores
 * the same text, without the agent's own loop around them. Both sides share one server, one
 * scripted model and one HTTP agent, and both start by scripting the model anew.
 */
import { Agent as HttpAgent, request, type IncomingMessage } from 'node:http'
import { once } from 'node:events'
import { text as readText } from 'node:stream/consumers'
import { chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { TestModelServer, type ScriptedReply } from '#local-services/operations/agent/modelServer.testing.ts'
import { AGENT_TOOLS } from '#local-services/operations/agent/tools/agentTools.ts'
import { MarketMoment } from '#local-services/operations/agent/tools/MarketMoment.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { readModelSettings } from './server/ModelSettings.ts'

/**
 * The model server has to be open first, because its address goes into the settings of the
 * services.
 */
const model = await TestModelServer.open()
const services = await TestServices.open({
  model: readModelSettings({ KESTRUNE_MODEL_URL: model.url.href, KESTRUNE_MODEL_NAME: 'small' }),
})
const { token, id } = await services.register()
const [BITCOIN, ETHER] = ['BTC/USDT', 'ETH/USDT'].map((symbol) => {
  return services.operations.catalogue().findBySymbol(symbol)!.instrumentId
})
const CALLS: [name: string, args: object][] = [
  ['read_report', {}],
  ['read_indicator', { indicatorId: 'MACD' }],
  ['compare_instruments', { instrumentIds: [BITCOIN, ETHER] }],
]
const ANSWER: ScriptedReply = { text: 'Bitcoin has risen.' }

const context = chartOf(services, 'BTC/USDT')
/**
 * Connections are kept open and shared by both sides, so that setting one up doesn't count in each
 * run.
 */
const agent = new HttpAgent({ keepAlive: true })
await services.operations.agent.load()

/** What the model is sent in a turn. The bench of the tools and requests alone sends the same. */
const answer = JSON.stringify((await ask()).split('\n').at(-3))
/**
 * Turned into text at once: the list of requests is emptied before each later run, and the bare
 * run still needs these two.
 */
const bodies = model.asked.map(({ body }) => JSON.stringify(body))
/**
 * The last request carries the results of the tools back to the model, so a call that failed shows
 * up there.
 */
const failed = model.asked.at(-1)!.body.messages.filter(({ content }) => String(content).startsWith('{"error"'))
// One request is answered with the calls and one with the text. Any other number, or a failed
// call, would mean that the two sides do different work, and the comparison would be worthless.
if (bodies.length !== 2 || failed.length > 0) throw new Error(`The tools did not run: ${JSON.stringify(failed)}`)

await compareSpeed({
  name: 'a turn with three tool calls, against the same tools, requests and writes one after the other',
  goal: 1.5,
  subject: ask,
  baseline: runBare,
})
agent.destroy()
model.close()
await services.close()

/**
 * The setup calls it before the measuring starts, so the constants it reads must be set above that
 * call. It resolves once the whole stream has been read, not with its first frame.
 */
async function ask(): Promise<string> {
  followScript()
  const reply = await send(
    `${services.pageOrigin}${CHART_AGENT_ROOT}/turns/stream`,
    JSON.stringify(question({ context })),
  )
  if (!reply.includes('"completed"')) throw new Error(reply)
  return reply
}

/** What the server has been asked before would only fill the memory. */
function followScript(): void {
  // Empties the list in place, as it belongs to the model server, which goes on adding to it.
  model.asked.length = 0
  model.follow({ calls: CALLS }, ANSWER)
}

/**
 * Stores, asks the model, runs the tools one by one, asks again with their results, and stores the
 * answer.
 */
async function runBare(): Promise<void> {
  const { operations, surroundings, clock } = services
  followScript()
  const answering = new Answering(
    {
      request: question({ context }),
      turnId: id,
      owner: id,
      // The lookups from here on that return nothing stand for a user without earlier turns or
      // pictures.
      sourceTurn: () => undefined,
      draftTurn: () => undefined,
      language: 'en',
      markets: new MarketMoment(surroundings.market!, clock.now()),
      earlierTurns: () => [],
      spokenOfIn: () => undefined,
      docs: operations.documentsOf(id),
      pictures: async () => [],
      community: operations.community,
      hasModel: true,
      nameOfUser: (userId) => userId,
      backtests: { run: () => Promise.reject(new Error('No backtest is asked for.')) },
      screener: { run: () => Promise.reject(new Error('Nothing is searched for.')) },
      retrievedAt: new Date().toISOString(),
    },
    AGENT_TOOLS,
    { emit: () => {}, signal: new AbortController().signal },
  )
  const address = `${model.url.href}/chat/completions`
  // A turn is written when it begins and when it ends, so there are two writes here as well.
  store('null')
  await send(address, bodies[0]!)
  // The calls come from the script, not from the reply just received, which is read but not
  // parsed.
  for (const [name, args] of CALLS) await answering.call(name, args)
  await send(address, bodies[1]!)
  store(answer)
}

/** Waiting for the disk takes more time than all else, and a turn must be there after a crash. */
function store(text: string): void {
  const { database, documentsOf } = services.operations
  database.transaction(() => documentsOf(id).putText('bench', crypto.randomUUID(), text))
}

/**
 * Reading the body to its end matters for both sides: it is part of the time measured, and it
 * frees the connection for the next request.
 */
async function send(address: string, body: string): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
  const [reply] = (await once(request(address, { agent, method: 'POST', headers }).end(body), 'response')) as [
    IncomingMessage,
  ]
  return readText(reply)
}
