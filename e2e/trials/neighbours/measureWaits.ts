import { setTimeout as wait } from 'node:timers/promises'
import type { ServicesAddress } from '#e2e/harness/ServicesProcess.ts'
import { TestClient, type Asking, type TestAccount } from '#local-services/operations/client.testing.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { SessionTokens } from '#packages/core/wire/accounts.ts'
import type { AlertTriggerEvent } from '#packages/core/wire/alerts.ts'
import { consumeSseBlocks } from '#packages/core/wire/consumeSseBlocks.ts'
import { DATA_ROUTES as DATA } from '#packages/core/wire/dataRoutes.ts'
import type { OperationsEventsBatch } from '#packages/core/wire/events.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const PAUSE_MS = 200

/** Somebody who works calmly: saves, reads, looks at quotes, signs in on further devices and gets alerts. */
export interface Neighbour extends ServicesAddress {
  account: TestAccount
  instrumentIds: string[]
  durationMs: number
}

/** How long the neighbour waited for each kind of answer, in milliseconds, and what failed. */
export interface Waits {
  of: Record<string, number[]>
  failures: string[]
}

export async function measureWaits({ account, instrumentIds, durationMs, ...services }: Neighbour): Promise<Waits> {
  const operations = new TestClient(services.productOrigin, () => '')
  const market = new TestClient(services.dataOrigin, () => '')
  const waits: Waits = { of: { alert: [] }, failures: [] }
  const endMs = Date.now() + durationMs
  let { token, refreshToken } = await operations.signIn(account)

  const repeat = async (kind: string, request: (count: number) => Promise<unknown>) => {
    const own: number[] = (waits.of[kind] = [])
    for (let count = 0; Date.now() < endMs; count++) {
      const startMs = performance.now()
      await request(count).catch((error: unknown) => waits.failures.push(`${kind}: ${messageOf(error)}`))
      own.push(performance.now() - startMs)
      await wait(PAUSE_MS)
    }
  }
  const ask = async (client: TestClient, path: string, asking?: Asking) => {
    const reply = await client.ask(path, { token, ...asking })
    const text = await reply.text()
    if (!reply.ok) throw new Error(text)
  }
  const leaving = new AbortController()
  const alerts = followAlerts(operations, token, leaving.signal, (timeMs) =>
    waits.of['alert']!.push(Date.now() - timeMs),
  )
  await Promise.all([
    repeat('save', (count) => {
      const body = { drawings: [{ id: count }], baseUpdatedAt: 0 }
      return ask(operations, `${ROUTES.drawings}/${endMs}-${count}`, { method: 'PUT', body })
    }),
    repeat('read', () => ask(operations, ROUTES.sync)),
    repeat('quotes', () => ask(market, DATA.quotes, { body: { instrumentIds } })),
    repeat('sign-in', () => operations.signIn(account)),
    repeat('renewal', async () => {
      const renewed = await operations.call<SessionTokens>(ROUTES.refresh, { body: { refreshToken } })
      ;({ token, refreshToken } = renewed)
    }),
  ])
  leaving.abort()
  await alerts
  return waits
}

/** Calls back with the time of each alert as it arrives. */
async function followAlerts(
  client: TestClient,
  token: string,
  signal: AbortSignal,
  onAlert: (timeMs: number) => void,
): Promise<void> {
  const reply = await client.ask(ROUTES.events, { token, signal })
  const decoder = new TextDecoder()
  let rest = ''
  try {
    for await (const chunk of reply.body!) {
      const blocks = consumeSseBlocks(rest + decoder.decode(chunk, { stream: true }))
      rest = blocks.rest
      for (const { event, data } of blocks.frames) {
        if (event !== 'events') continue
        const { events } = JSON.parse(data) as OperationsEventsBatch
        for (const { payload } of events) {
          const { event: what, timestamp } = payload as AlertTriggerEvent
          if (what === 'alert_triggered') onAlert(timestamp)
        }
      }
    }
  } catch (error) {
    if (!signal.aborted) throw error
  }
}
