import { expect, onTestFinished } from 'vitest'
import { operationsClient } from '#e2e/harness/accounts.ts'
import { ServicesProcess, type ServicesAddress } from '#e2e/harness/ServicesProcess.ts'
import { WorkThread } from '#local-services/http/WorkThread.ts'
import { COIN, SHARE } from '#local-services/data/dataService.testing.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import type { TestAccount, TestClient } from '#local-services/operations/client.testing.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES as DATA } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { QuoteSnapshotResponseV3 } from '#packages/core/wire/quotes.ts'
import { median } from '#tools/testing/compareSpeed.ts'
import { Attacker } from './neighbours/Attacker.ts'
import { ATTACKS, type Attack } from './neighbours/attacks.ts'
import type { Neighbour, Waits } from './neighbours/measureWaits.ts'
import { trial } from './trial.ts'

const DURATION_MS = 40 * SECOND_MS
/** The price crosses some of these levels at most ticks. */
const LEVELS = 400
const LEVEL_DISTANCE = 10

trial('An account works beside a program that does all that it can', async ({ scaled, figures }) => {
  const services = new ServicesProcess()
  onTestFinished(() => services.close())
  const address = await services.start()
  const client = operationsClient(address)
  const account = await client.register()
  await watchPrice(client, account, address)
  // The neighbour has a thread of its own, which the attacks don't hold up.
  const thread = new WorkThread<Neighbour, Waits>({
    name: 'neighbour.thread',
    beside: new URL('neighbours/', import.meta.url).href,
    deadlineMs: 10 * MINUTE_MS,
  })
  onTestFinished(() => thread.dispose())
  const failures: string[] = []

  /** Returns the median and the longest wait of each kind, in milliseconds, and the memory of the services. */
  const measure = async (beside: string) => {
    let mib = 0
    const timer = setInterval(() => (mib = Math.max(mib, services.memoryMib())), SECOND_MS)
    const waits = await thread.run('', {
      ...address,
      account,
      instrumentIds: [COIN, SHARE],
      durationMs: scaled(DURATION_MS),
    })
    clearInterval(timer)
    if ('error' in waits) throw new Error(waits.error)
    failures.push(...waits.failures.map((failure) => `${beside}: ${failure}`))
    const cells = Object.entries(waits.of).map(([kind, times]) => {
      return `${kind} ${Math.round(median(times))}/${Math.round(Math.max(...times))}`.padEnd(20)
    })
    return `${cells.join('')}${String(mib).padStart(5)} MiB`
  }

  // All register first: after a minute without a request, the service may end the connection just as the next one is sent.
  const attacks: { name: string; attack: Attack; token: string }[] = []
  for (const [name, attack] of Object.entries(ATTACKS)) {
    attacks.push({ name, attack, token: (await client.register()).token })
  }
  figures['alone'] = await measure('alone')
  for (const { name, attack, token } of attacks) {
    const attacker = new Attacker(attack, address, token)
    const row = await measure(name)
    attacker.end()
    const outcomes = Object.entries(attacker.outcomes).map(([outcome, count]) => `${outcome} ×${count}`)
    figures[`${name} (${outcomes.join(', ')})`] = row
  }
  expect(failures).toEqual([])
})

/** Alerts on levels around the price of a coin, which moves at any time. */
async function watchPrice(client: TestClient, { token }: TestAccount, { dataOrigin }: ServicesAddress): Promise<void> {
  const reply = await fetch(dataOrigin + DATA.quotes, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}` },
    body: JSON.stringify({ instrumentIds: [COIN] }),
  })
  const { quotes } = (await reply.json()) as QuoteSnapshotResponseV3
  const alerts = Array.from({ length: LEVELS }, (_, index) => {
    return ruleOf(`level ${index}`, 'price_cross', { price: quotes[0]!.last! + (index - LEVELS / 2) * LEVEL_DISTANCE })
  })
  await client.call(ROUTES.alertsSync, { token, body: { alerts } })
}
