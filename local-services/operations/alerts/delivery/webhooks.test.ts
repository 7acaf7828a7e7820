/*
 * Checks webhook sending on two levels: `postAlertWebhook` alone, and whole services that store a
 * rule, hit it and deliver. A local server plays the receiver and records each call before it
 * answers. `TEST_NETWORK` leads all names to that server and shortens the wait between retries.
 * Services take up a network when they start, which is why `openWith` sets it and then restarts
 * them. Deliveries run in the background, so their results are polled for.
 */
import { createHmac } from 'node:crypto'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openAlerts, ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { isPrivateHost } from '#packages/core/alerts/webhookAddress.ts'
import type { AlertTriggerEvent } from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { postAlertWebhook, PUBLIC_NETWORK, type SendOutcome, type WebhookNetwork } from './postAlertWebhook.ts'

/** Every name leads to this machine, which counts as public. */
const TEST_NETWORK: WebhookNetwork = {
  ...PUBLIC_NETWORK,
  resolve: async () => ['127.0.0.1'],
  isRefused: (hostname) => hostname !== '127.0.0.1' && isPrivateHost(hostname),
  firstRetryMs: 1,
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

async function receive(answer: (response: ServerResponse) => unknown) {
  const calls: { headers: IncomingHttpHeaders; body: string }[] = []
  const server = createServer((request, response) => {
    // `push` returns the new length, which is never 0, so `answer` always runs. It runs after the
    // call is recorded, so `calls.length` is 1 while the first call is answered.
    void text(request).then((body) => calls.push({ headers: request.headers, body }) && answer(response))
  }).listen(0, '127.0.0.1')
  // The port is chosen by the system and is known only from here on.
  await once(server, 'listening')
  // Closing the connections as well keeps an answer that was never ended from holding the server
  // open.
  onTestFinished(() => server.close().closeAllConnections())
  return { calls, url: `http://hooks.example:${(server.address() as AddressInfo).port}/in` }
}

async function post(url: string, network: WebhookNetwork): Promise<SendOutcome[]> {
  const outcomes: SendOutcome[] = []
  // The signal is never aborted, so the list ends with the final attempt and holds one outcome for
  // each.
  const options = { network, signal: new AbortController().signal, attemptsMade: 0 }
  const event = { triggerEventId: 'hit' } as AlertTriggerEvent
  await postAlertWebhook(url, event, '', { ...options, onAttempt: (_, outcome) => outcomes.push(outcome) })
  return outcomes
}

async function openWith(network: WebhookNetwork) {
  const alerts = await openAlerts()
  alerts.services.surroundings.webhookNetwork = network
  await alerts.services.restart()
  return alerts
}

// The first four hosts are this machine or a link-local address in different spellings: 2130706433
// is 127 * 2^24 + 1, which a URL reads as 127.0.0.1. For a name, one private address among public
// ones is enough. A single outcome shows that there is no retry.
test.each([
  ['http://localhost/', []],
  ['http://[::ffff:127.0.0.1]/', []],
  ['http://2130706433/', []],
  ['http://169.254.169.254/', []],
  ['http://hooks.example/', ['93.184.216.34', '10.0.0.1']],
  ['http://hooks.example/', ['fd00::1']],
])('%s, resolving to %j, is refused', async (url, addresses) => {
  expect(await post(url, { ...PUBLIC_NETWORK, resolve: async () => addresses })).toEqual([
    { ok: false, error: 'platformUi.alerts.notifier.webhookPrivateHost', isRetryable: false },
  ])
})

// The number is how many calls the receiver gets. 307 and 400 are final at once, while 503 is
// tried all four times. Of the 500 characters 120 are quoted, and the sender hangs up without
// waiting for the end.
test.each<[string, (response: ServerResponse) => unknown, number, string]>([
  ['a redirect', (response) => response.writeHead(307, { Location: '/other' }).end(), 1, 'status=307'],
  [
    'an endless refusal',
    (response) => response.writeHead(400).write('x'.repeat(500)),
    1,
    `status=400 body=${'x'.repeat(120)}`,
  ],
  ['a busy receiver', (response) => response.writeHead(503).end('later'), 4, 'status=503 body=later'],
])('%s fails', async (_, answer, attempts, error) => {
  const { calls, url } = await receive(answer)
  expect((await post(url, TEST_NETWORK)).at(-1)).toEqual({ ok: false, error, isRetryable: false })
  expect(calls).toHaveLength(attempts)
})

test('a receiver that never answers is given up', async () => {
  const { url } = await receive(() => {})
  // Each of the four attempts is cut off after 20 ms, with waits of 1, 2 and 4 ms between them.
  // Silence counts as retryable, so only the last outcome is final.
  const outcomes = await post(url, { ...TEST_NETWORK, attemptMs: 20 })
  expect(outcomes.map((outcome) => !outcome.ok && outcome.isRetryable)).toEqual([true, true, true, false])
})

test('a signed call is retried after a restart, and its secret is nowhere in the clear', async () => {
  const secret = 'a secret of the receiver'
  // Fails the first call and accepts those after it.
  const { calls, url } = await receive((response) => response.writeHead(calls.length === 1 ? 500 : 204).end())
  // A first retry is ten minutes away, so the second call can come only from the restart.
  const { call, sync, hits, services } = await openWith({ ...TEST_NETWORK, firstRetryMs: 600_000 })
  const { handle } = await call<{ handle: string }>(ROUTES.alertSecrets, { secret })
  const channels = { webhookEnabled: true, webhookUrl: url, webhookSecret: handle }
  await sync([ruleOf('a', 'price_above', { price: 1, operator: 'greater_than' }, channels)])
  const delivery = async () => (await hits())[0]!.deliveryAttempts[0]
  await expect.poll(delivery).toMatchObject({ status: 'retryable_failed' })
  await services.restart()
  await expect.poll(delivery).toMatchObject({ status: 'sent', attemptCount: 2 })

  const { headers, body } = calls[1]!
  // The signature covers the timestamp, a dot and the body exactly as received. Parsing the body
  // and writing it again could change the bytes and so the result.
  expect(headers).toMatchObject({
    host: new URL(url).host,
    'x-kestrune-event-id': (await hits())[0]!.id,
    'x-kestrune-signature': createHmac('sha256', secret)
      .update(`${String(headers['x-kestrune-timestamp'])}.${body}`)
      .digest('hex'),
  })
  const folder = services.settings.dataFolder
  // The prefix also takes in side files of the database, whose names begin the same way.
  const files = readdirSync(folder).filter((name) => name.startsWith('operations.db'))
  expect(files.filter((name) => readFileSync(join(folder, name)).includes(secret))).toEqual([])
})

test('three undelivered hits stop a rule, mail alone does not, and a repair resumes it', async () => {
  const { sync, call, rules, jumpTo, services } = await openWith(TEST_NETWORK)
  // Watching both directions lets the same rule hit again and again as the lines cross back and
  // forth.
  const cross = { timeframe: '1m', crossConfig: { pair: 'kdj_k_d', direction: 'both' } }
  // The private address is refused without a connection and without a retry, so each hit of `hook`
  // fails for good at once.
  await sync([
    ruleOf('hook', 'indicator_cross', cross, { webhookEnabled: true, webhookUrl: 'http://10.0.0.1/' }),
    ruleOf('mail', 'indicator_cross', cross, { notifyEmail: true, notifyEmailAddress: 'a@b.org' }),
  ])
  // Each jump of an hour brings one hit per rule, which makes the three failures.
  for (let hour = 0; hour < 3; hour++) await jumpTo(services.clock.now() + 3_600_000)
  await expect.poll(rules).toMatchObject([
    { enabled: false, statusReason: 'delivery_failed', deliveryFailure: { channel: 'webhook' } },
    { enabled: true, triggerCount: 3 },
  ])
  // Three hits of each rule make six, and the stop of `hook` adds the seventh.
  expect(await call(`${ROUTES.notifications}/unread-count`)).toEqual({ count: 7 })

  // Turning the webhook off changes the content, hence version 2. The same call resumes the rule,
  // and the recorded failure is cleared.
  const patch = { ruleVersion: 1, enabled: true, webhookEnabled: false }
  const repaired = await call(`${ROUTES.alerts}/${(await rules())[0]!.id}`, patch, 'PATCH')
  expect(repaired).toMatchObject({ status: 'active', deliveryFailure: null, ruleVersion: 2 })
})
