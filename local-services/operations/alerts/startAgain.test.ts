import { expect, test } from 'vitest'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { AgentClient, question } from '#local-services/operations/agent/agent.testing.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { openAlerts, priceAt, ruleOf, START_MS } from './alerts.testing.ts'

const END_MS = START_MS + 40 * MINUTE_MS
const LEVEL = priceAt('BTC/USDT', START_MS + 10 * MINUTE_MS)
const atLevel = (more = {}) =>
  ruleOf('a', 'price_cross', { price: LEVEL, threshold: LEVEL, frequency: 'once', cooldownMs: DAY_MS }, more)

type Alerts = Awaited<ReturnType<typeof openAlerts>>

/** Has the agent do something, and returns the way back. */
async function ask({ services, account }: Alerts, text: string): Promise<() => Promise<unknown>> {
  const agent = new AgentClient(services, account)
  const { id, action, contextHash } = await agent.answer(question({ question: text, origin: 'typed' }))
  const body = { actionId: action!.id, contextHash }
  await agent.call(`/turns/${id}/actions/execute`, body)
  return () => agent.call(`/turns/${id}/actions/undo`, body)
}

/** The price crosses the level again and again, and each alert waits a day between two hits. */
test.each<{ by: string; change: (alerts: Alerts, rule: CloudAlertRule) => Promise<unknown>; hits: number }>([
  {
    by: 'an edit',
    change: ({ sync }) => sync([atLevel({ ruleVersion: 2, name: 'b', enablementIntent: 'user_resume' })]),
    hits: 2,
  },
  {
    by: 'the switch in the list',
    change: ({ sync }) => sync([atLevel({ ruleVersion: 2, enablementIntent: 'user_resume' })]),
    hits: 2,
  },
  {
    by: '"Resume" under "Manage"',
    change: ({ call }, { id }) => call(`${ROUTES.alerts}/${id}`, { ruleVersion: 2, enabled: true }, 'PATCH'),
    hits: 2,
  },
  {
    by: 'an older version',
    change: ({ call }, { id }) => call(`${ROUTES.alerts}/${id}/snapshots/1/activate`, { ruleVersion: 2 }),
    hits: 2,
  },
  { by: 'the agent', change: (alerts) => ask(alerts, `Move the alert to ${LEVEL}`), hits: 2 },
  { by: 'the agent, undone', change: async (alerts) => (await ask(alerts, `Move the alert to ${LEVEL}`))(), hits: 1 },
  { by: 'a deletion, undone', change: async (alerts) => (await ask(alerts, 'Delete the alert'))(), hits: 1 },
  { by: 'an upload without an intent', change: ({ sync }) => sync([atLevel({ ruleVersion: 2, name: 'b' })]), hits: 1 },
])('an alert that has fired, then $by: $hits hits', async ({ change, hits }) => {
  const alerts = await openAlerts()
  await alerts.sync([atLevel({ name: 'first' })])
  await alerts.sync([atLevel({ ruleVersion: 1 })])
  const find = async () => (await alerts.rules())[0]!
  const tick = () => alerts.jumpTo(alerts.services.clock.now() + TICK_MS)
  while ((await find()).enabled) await tick()
  await change(alerts, await find())
  await alerts.tickUntil(END_MS)
  const { statusReason, triggerCount } = await find()
  expect({ statusReason, triggerCount }).toEqual({ statusReason: 'triggered', triggerCount: hits })
})
