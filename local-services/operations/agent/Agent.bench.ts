/*
 * Times questions to the agent over HTTP, from the request to the end of the streamed answer,
 * against a test service with one registered user. The first figure sets a question against two
 * stored preferences, the second sets the first question of a day against the next one. Both go
 * through `send`, which shares one token and one pool of kept connections.
 */
import { once } from 'node:events'
import { Agent as HttpAgent, request, type IncomingMessage } from 'node:http'
import { TestServices } from '#local-services/services.testing.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { compareSpeed, median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { chartOf, question } from './agent.testing.ts'

const DAYS = 15

const services = await TestServices.open()
const { token } = await services.register()
const agent = new HttpAgent({ keepAlive: true })
const context = chartOf(services, 'BTC/USDT')
// The agent loads its tools on demand and keeps them. Done here, that doesn't count towards a
// measured question.
await services.operations.agent.load()

/** Both store something first, which takes most of the time. */
await compareSpeed({
  name: 'a question up to its whole answer, against storing two preferences',
  goal: 2,
  subject: () => send('POST', `${CHART_AGENT_ROOT}/turns/stream`, question({ context })),
  baseline: async () => {
    await send('PUT', OPERATIONS_ROUTES.notificationPreference, { pushEnabled: true })
    await send('PUT', OPERATIONS_ROUTES.notificationPreference, { pushEnabled: false })
  },
})

/** Each day has a catalogue of its own, and whatever is looked up in it is made anew. */
const ratios = []
for (let day = 1; day <= DAYS; day++) {
  services.clock.set({ startMs: Date.now() + day * DAY_MS, speed: 0 })
  // The elements are awaited in order, so the second question starts after the first answer has
  // ended.
  const [firstMs, nextMs] = [await timeQuestion(), await timeQuestion()]
  ratios.push(firstMs / nextMs)
}
// One slow day hardly moves a median: of 15 ratios it is the eighth.
reportFigure({ name: 'the first answer of a day, against the next one', value: median(ratios), goal: 6, unit: '×' })
agent.destroy()
await services.close()

async function timeQuestion(): Promise<number> {
  const startMs = performance.now()
  await send('POST', `${CHART_AGENT_ROOT}/turns/stream`, question({ context }))
  return performance.now() - startMs
}

async function send(method: string, path: string, body: object): Promise<void> {
  const sent = request(services.pageOrigin + path, { agent, method, headers: { Authorization: `Bearer ${token}` } })
  const [reply] = (await once(sent.end(JSON.stringify(body)), 'response')) as [IncomingMessage]
  if (reply.statusCode !== 200) throw new Error(`${path} gave ${reply.statusCode}`)
  // `response` comes with the headers. The answer is whole only at `end`, which needs the body to
  // be read.
  await once(reply.resume(), 'end')
}
