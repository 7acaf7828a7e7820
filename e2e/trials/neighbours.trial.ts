import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import type { TestClient } from '#local-services/operations/client.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import type { CloudAlertTriggerEvent } from '#packages/core/wire/alerts.ts'
import { MAX_IMAGE_BYTES, OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_SYNCED_VALUE_BYTES, type CloudSyncPushResult } from '#packages/core/wire/storeSync.ts'
import { median } from '#tools/testing/compareSpeed.ts'
import { trial } from './trial.ts'

const QUIET_MINUTES = 2
const BUSY_MINUTES = 5
const PAUSE_MS = 200
const LONG_SCRIPTS = 30

/** What one account does again and again, and how long it waited each time. */
type Waits = Record<'save' | 'read' | 'alert', number[]>

/** Its orders fill at the start of each minute. */
const SCRIPT = `//@version=5
strategy("Each minute")
if time % 120000 == 0
    strategy.entry("L", strategy.long, qty = 1)
else
    strategy.close("L")`
/** It runs for several seconds, and ends within a script's time. */
const LONG_SCRIPT = `//@version=5
strategy("Long")
x = 0
for i = 1 to 4000
    x += i
if x > 0
    strategy.entry("L", strategy.long)`

trial('One account stores and runs all that it can, beside another', async ({ scaled, figures }) => {
  const services = new ServicesProcess()
  onTestFinished(() => services.close())
  const client = operationsClient(await services.start())
  const [quiet, busy] = [await client.register(), await client.register()]
  const rule = ruleOf('each minute', 'script', { timeframe: '1m', scriptCode: SCRIPT })
  await client.call(ROUTES.alertsSync, { token: quiet.token, body: { alerts: [rule] } })

  const alone = await measureWaits(client, quiet.token, scaled(QUIET_MINUTES * MINUTE_MS))
  const isOver = new AbortController()
  const outcomes = new Map<string, number>()
  const working = burden(client, busy.token, isOver.signal, outcomes)
  const beside = await measureWaits(client, quiet.token, scaled(BUSY_MINUTES * MINUTE_MS))
  isOver.abort()
  await working
  for (const kind of ['save', 'read', 'alert'] as const) {
    for (const [when, waits] of Object.entries({ alone, beside })) {
      figures[`ms, median ${kind} ${when}`] = Math.round(median(waits[kind]))
      figures[`ms, longest ${kind} ${when}`] = Math.round(Math.max(...waits[kind]))
    }
  }
  for (const [outcome, count] of outcomes) figures[outcome] = count
  expect(true).toBe(true)
})

async function measureWaits(client: TestClient, token: string, durationMs: number): Promise<Waits> {
  const waits: Waits = { save: [], read: [], alert: [] }
  const endMs = Date.now() + durationMs
  const timed = async (kind: keyof Waits, work: () => Promise<unknown>) => {
    const startMs = performance.now()
    await work()
    waits[kind].push(performance.now() - startMs)
  }
  const seen = new Set<string>()
  const listHits = async () =>
    (await client.call<{ data: CloudAlertTriggerEvent[] }>(ROUTES.alertEvents, { token })).data
  for (const { id } of await listHits()) seen.add(id)
  for (let count = 0; Date.now() < endMs; count++) {
    const data = { count, at: endMs }
    await timed('save', () =>
      client.call(`${ROUTES.drawings}/${endMs}-${count}`, {
        token,
        method: 'PUT',
        body: { drawings: [data], baseUpdatedAt: 0 },
      }),
    )
    await timed('read', () => client.call(ROUTES.sync, { token }))
    for (const { id, triggeredAt } of await listHits()) {
      if (!seen.has(id)) waits.alert.push(Date.now() - Date.parse(triggeredAt))
      seen.add(id)
    }
    await wait(PAUSE_MS)
  }
  return waits
}

async function burden(client: TestClient, token: string, signal: AbortSignal, outcomes: Map<string, number>) {
  const again = async (name: string, work: () => Promise<unknown>) => {
    while (!signal.aborted) {
      const outcome = await work().then(
        () => 'ok',
        (error) => /[A-Z]+_[A-Z_]+/.exec(String(error))?.[0] ?? String(error).slice(0, 40),
      )
      outcomes.set(`${name}: ${outcome}`, (outcomes.get(`${name}: ${outcome}`) ?? 0) + 1)
    }
  }
  const empty = `[${'{},'.repeat(MAX_SYNCED_VALUE_BYTES / 3 - 2)}{}]`
  const revisions: Record<string, number> = {}
  let pushed = 0
  const push = async () => {
    const keys = Array.from({ length: 3 }, () => SYNCABLE_STORE_KEYS[pushed++ % SYNCABLE_STORE_KEYS.length]!)
    const stores = keys.map(
      (key) =>
        `"${key}":{"data":${empty.replace('{}', `{"a":${pushed}}`).replace(',{}', '')},"baseServerUpdatedAt":${revisions[key] ?? 0}}`,
    )
    const reply = await client.call<CloudSyncPushResult>(ROUTES.sync, {
      token,
      method: 'POST',
      body: `{"stores":{${stores.join()}}}`,
    })
    Object.assign(revisions, reply.serverUpdatedAt)
  }
  const discard = async (path: string, method?: string) => {
    const reply = await client.ask(path, { token, method })
    for await (const _ of reply.body!);
  }
  const image = new FormData()
  image.set('file', new Blob([Buffer.alloc(MAX_IMAGE_BYTES).fill('GIF89a', 0, 6)]), 'large.gif')
  const alerts = Array.from({ length: LONG_SCRIPTS }, (_, i) =>
    ruleOf(`long ${i}`, 'script', { timeframe: '1m', scriptCode: LONG_SCRIPT }),
  )
  await client.call(ROUTES.alertsSync, { token, body: { alerts } })
  let drawn = 0
  await Promise.all([
    again('push', push),
    ...[1, 2, 3, 4].map(() => again('read all', () => discard(ROUTES.sync))),
    again('export', () => discard(ROUTES.dataExport, 'POST')),
    again('image', () => client.call(ROUTES.uploadImage, { token, body: image })),
    again('drawings', () =>
      client.call(`${ROUTES.drawings}/S${drawn++}`, {
        token,
        method: 'PUT',
        body: `{"drawings":${empty},"baseUpdatedAt":0}`,
      }),
    ),
  ])
}
