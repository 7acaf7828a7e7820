import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import type { Asking, TestAccount, TestClient } from '#local-services/operations/client.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import type { CloudAlertTriggerEvent } from '#packages/core/wire/alerts.ts'
import { MAX_IMAGE_BYTES, OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_SYNCED_VALUE_BYTES, type CloudSyncPushResult } from '#packages/core/wire/storeSync.ts'
import { median } from '#tools/testing/compareSpeed.ts'
import { trial } from './trial.ts'

const MINUTES_ALONE = 2
const MINUTES_BESIDE = 5
const PAUSE_MS = 200
const READERS = 4
const LONG_SCRIPTS = 30
/** One run of a script that is allowed, and some time for everything else. */
const MAX_ALERT_WAIT_MS = 20_000

/** Its orders fill at the start of each minute. */
const SCRIPT_OF_EACH_MINUTE = `//@version=5
strategy("Each minute")
if time % 120000 == 0
    strategy.entry("L", strategy.long, qty = 1)
else
    strategy.close("L")`
/** It runs for seconds, but ends within the time that a script has. */
const LONG_SCRIPT = `//@version=5
strategy("Long")
x = 0
for i = 1 to 100000
    x += i
if x > 0
    strategy.entry("L", strategy.long)`
/** No other JSON text of this length takes as much time and memory to parse. */
const EMPTY_RECORDS = `[${'{},'.repeat(MAX_SYNCED_VALUE_BYTES / '{},'.length - 2)}{}]`

/** How long one account waited for each kind of answer, in milliseconds. */
type Waits = Record<'save' | 'read' | 'alert', number[]>

trial('One account stores and runs all that it can, beside another', async ({ scaled, figures }) => {
  const services = new ServicesProcess()
  onTestFinished(() => services.close())
  const client = operationsClient(await services.start())
  const [quiet, busy] = [await client.register(), await client.register()]
  const rule = ruleOf('each minute', 'script', { timeframe: '1m', scriptCode: SCRIPT_OF_EACH_MINUTE })
  await client.call(ROUTES.alertsSync, { token: quiet.token, body: { alerts: [rule] } })

  const alone = await measureWaits(client, quiet, scaled(MINUTES_ALONE * MINUTE_MS))
  const burden = new Burden(client, busy)
  const working = burden.work()
  const beside = await measureWaits(client, quiet, scaled(MINUTES_BESIDE * MINUTE_MS))
  burden.end()
  await working
  for (const kind of ['save', 'read', 'alert'] as const) {
    for (const [when, { [kind]: waits }] of Object.entries({ alone, beside })) {
      figures[`ms, the median ${kind} ${when}`] = Math.round(median(waits))
      figures[`ms, the longest ${kind} ${when}`] = Math.round(Math.max(...waits))
    }
  }
  Object.assign(figures, burden.outcomes)
  expect(Math.max(...beside.alert)).toBeLessThan(MAX_ALERT_WAIT_MS)
})

/** Saves, reads and looks for new alerts in turns. Any failure ends the trial. */
async function measureWaits(client: TestClient, { token }: TestAccount, durationMs: number): Promise<Waits> {
  const waits: Waits = { save: [], read: [], alert: [] }
  const timed = async (kind: keyof Waits, path: string, asking?: Asking) => {
    const startMs = performance.now()
    await client.call(path, { token, ...asking })
    waits[kind].push(performance.now() - startMs)
  }
  const startMs = Date.now()
  let latestMs = startMs
  for (let count = 0; Date.now() < startMs + durationMs; count++) {
    const body = { drawings: [{ id: count }], baseUpdatedAt: 0 }
    await timed('save', `${ROUTES.drawings}/${startMs}-${count}`, { method: 'PUT', body })
    await timed('read', ROUTES.sync)
    const { data } = await client.call<{ data: CloudAlertTriggerEvent[] }>(ROUTES.alertEvents, { token })
    const times = data.map(({ triggeredAt }) => Date.parse(triggeredAt)).filter((timeMs) => timeMs > latestMs)
    for (const timeMs of times) waits.alert.push(Date.now() - timeMs)
    latestMs = Math.max(latestMs, ...times)
    await wait(PAUSE_MS)
  }
  return waits
}

/** An account that fills its synced keys, drawings and images, reads everything back, and runs long scripts. */
class Burden {
  /** How often each kind of work ended in which way. */
  readonly outcomes: Record<string, number> = {}
  private isOver = false
  private readonly revisions: Record<string, number> = {}

  constructor(
    private readonly client: TestClient,
    private readonly account: TestAccount,
  ) {}

  async work(): Promise<void> {
    const scripts = Array.from({ length: LONG_SCRIPTS }, (_, index) =>
      ruleOf(`long ${index}`, 'script', { timeframe: '1m', scriptCode: LONG_SCRIPT }),
    )
    await this.call(ROUTES.alertsSync, { body: { alerts: scripts } })
    const image = new FormData()
    image.set('file', new Blob([Buffer.alloc(MAX_IMAGE_BYTES).fill('GIF89a', 0, 6)]), 'large.gif')
    await Promise.all([
      this.repeat('pushes', (count) => this.push(count)),
      this.repeat('images', () => this.call(ROUTES.uploadImage, { body: image })),
      this.repeat('drawings', (count) => {
        const body = `{"drawings":${EMPTY_RECORDS},"baseUpdatedAt":0}`
        return this.call(`${ROUTES.drawings}/${count}`, { method: 'PUT', body })
      }),
      this.repeat('exports', () => this.discard(ROUTES.dataExport, { method: 'POST' })),
      ...Array.from({ length: READERS }, () => this.repeat('reads', () => this.discard(ROUTES.sync))),
    ])
  }

  end(): void {
    this.isOver = true
  }

  private async repeat(name: string, work: (count: number) => Promise<unknown>): Promise<void> {
    for (let count = 0; !this.isOver; count++) {
      const outcome = await work(count).then(
        () => name,
        (error: unknown) => `${name} refused: ${/"code":"(\w+)"/.exec(String(error))?.[1] ?? String(error)}`,
      )
      this.outcomes[outcome] = (this.outcomes[outcome] ?? 0) + 1
    }
  }

  private async push(count: number): Promise<void> {
    const keys = [0, 1, 2].map((index) => SYNCABLE_STORE_KEYS[(3 * count + index) % SYNCABLE_STORE_KEYS.length]!)
    const stores = keys.map((key) => {
      const data = EMPTY_RECORDS.replace('{},{},{}', `{"":${count}}`)
      return `"${key}":{"data":${data},"baseServerUpdatedAt":${this.revisions[key] ?? 0}}`
    })
    const body = `{"stores":{${stores.join()}}}`
    Object.assign(this.revisions, (await this.call<CloudSyncPushResult>(ROUTES.sync, { body })).serverUpdatedAt)
  }

  private call<Data>(path: string, asking: Asking): Promise<Data> {
    return this.client.call(path, { token: this.account.token, ...asking })
  }

  private async discard(path: string, asking?: Asking): Promise<void> {
    const reply = await this.client.ask(path, { token: this.account.token, ...asking })
    await reply.body!.pipeTo(new WritableStream())
  }
}
