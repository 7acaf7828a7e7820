/*
 * Runs the operations events client against a prepared service under a fake clock and checks what
 * it reports, stores and asks for. `openClient` starts a client, lets its first stream open and
 * returns the recordings: the queries with their times, and one list of callbacks in the order
 * they came. A test then sends frames on `service.stream` or sets `service.refusal`, moves the
 * clock with `pass`, and compares.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { memoryStore, PreparedStream, useSteadyClock } from '#packages/core/stream/stream.testing.ts'
import type { OperationsEventsQuery } from '#packages/core/wire/events.ts'
import { OperationsEventsSSE, type OperationsEventsOptions } from './OperationsEventsSSE.ts'

const CURSOR_KEY = 'kestrune.operations.events.since:ann'

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(useSteadyClock)

async function openClient(options: Partial<OperationsEventsOptions> = {}) {
  const service = {
    stream: new PreparedStream(),
    queries: [] as OperationsEventsQuery[],
    askedAt: [] as number[],
    refusal: undefined as Error | undefined,
  }
  const told: string[] = []
  const client = new OperationsEventsSSE({
    namespace: 'ann',
    async openStream(query) {
      service.queries.push(query)
      service.askedAt.push(Date.now())
      if (service.refusal) throw service.refusal
      // Each opening replaces `service.stream`, so a test that sends a frame after a reconnect
      // reaches the newest stream.
      return (service.stream = new PreparedStream())
    },
    onMessage: ({ type }) => told.push(type),
    onForceLogout: () => told.push('signed out'),
    onResyncRequired: (reason) => told.push(reason),
    onAuthFailure: (reason) => told.push(reason),
    onConnectionLimit: ({ detail }) => told.push(`limit: ${detail}`),
    onCursorAdvanced: (since, epoch) => told.push(`${epoch}@${since}`),
    ...options,
  })
  onTestFinished(() => client.destroy())
  client.start()
  await pass(0)
  return { client, service, told }
}

test('events come before the cursor moves, and the next stream and the next page go on from it', async () => {
  const store = memoryStore()
  const { client, service, told } = await openClient({ store })
  await service.stream.send('hello', { epoch: 'e1' })
  const events = [{ type: 'trade' }, { payload: 1 }, { type: 'force_logout' }]
  await service.stream.send('events', { events, nextSince: '7', resyncRequired: true })
  // None of these moves the cursor from 7: an equal or lower number, a fraction, a text that is no
  // number, and a list.
  for (const nextSince of [7, 3, 8.5, 'x', [9]]) await service.stream.send('events', { nextSince })
  // Changes nothing, because 2 is behind 7 and an epoch is already known.
  client.seedCursor(2, 'e0')
  await service.stream.end()
  await pass(1000)
  expect(told).toEqual(['trade', 'force_logout', 'signed out', 'e1@7', 'resync_required'])
  expect(service.queries).toEqual([0, 7].map((after) => ({ after, limit: 200 })))
  expect((await openClient({ store })).service.queries[0]!.after).toBe(7)
})

test('a new epoch starts the count again before its events are handed over', async () => {
  const store = memoryStore({ [CURSOR_KEY]: '900', [`${CURSOR_KEY}:epoch`]: 'e1' })
  const { service, told } = await openClient({ store })
  // The stored 900 belongs to e1. Were it kept, the 3 of e2 would count as a step back and be
  // ignored.
  await service.stream.send('events', { epoch: 'e2', events: [{ type: 'trade' }], nextSince: 3 })
  expect(told).toEqual(['epoch_changed', 'e2@0', 'trade', 'e2@3'])
  expect(store.entries).toEqual({ [CURSOR_KEY]: '3', [`${CURSOR_KEY}:epoch`]: 'e2' })
})

test('an event that makes its listener throw is not sent again', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => logged.mockRestore())
  const { client, service } = await openClient({ onMessage: () => expect.unreachable() })
  await service.stream.send('events', { events: [{ type: 'a' }, { type: 'b' }], nextSince: 2 })
  await service.stream.idle(60_000)
  expect(client.getDiagnostics()).toMatchObject({ since: 2, requestCount: 1 })
  expect(logged).toHaveBeenCalledTimes(2)
})

test('topics are counted, and changes within a second restart the stream once, or not at all when they cancel out', async () => {
  const { client, service } = await openClient({ topics: ['news'] })
  client.setTopics(['sim', ' '])
  client.subscribeTopics(['market:history', 'market:history'])
  // One of two references goes, so the topic stays wanted; it is requested as `history`.
  client.unsubscribeTopics(['market:history', 'unknown'])
  await pass(1000)
  client.setTopics([])
  // The stream already asks for this set, so the timer that the change started ends without a
  // restart.
  client.setTopics(['sim'])
  await pass(1000)
  expect(service.queries.map(({ topics }) => topics)).toEqual(['news', 'history,news,sim'])
})

test('it backs off up to a minute, rests, and starts the count again', async () => {
  const { client, service } = await openClient()
  service.refusal = new TypeError('fetch failed')
  // 30 s of silence end the first stream, the waits of 1 to 32 s add up to 63 s, and nine of 60 s
  // follow. The opening after these fifteen waits fails as well, and the rest begins.
  await pass(30_000 + 63_000 + 9 * 60_000)
  expect(client.getDiagnostics().dormant).toBe(true)
  await pass(61_000)
  const waitsInSeconds = service.askedAt.slice(1).map((at, i) => (at - service.askedAt[i]!) / 1000)
  // The first gap is the 30 s of silence plus the first wait of 1 s. The tenth 60 is the rest,
  // after which the waits begin again at 1 s.
  expect(waitsInSeconds).toEqual([31, 2, 4, 8, 16, 32, ...Array<number>(10).fill(60), 1])
})

test('each expired token is reported, but not a second refusal without a stream in between', async () => {
  const { client, service, told } = await openClient()
  const restart = async (refusal?: Error) => {
    service.refusal = refusal
    client.start()
    await pass(0)
  }
  await service.stream.send('error', { code: 'auth_expired' })
  // Not reported, since no stream has opened after the first report; the next opening clears that
  // mark.
  await restart(new HttpError('', { status: 401 }))
  await restart()
  client.stop()
  await restart(new HttpError('', { status: 401 }))
  expect(told).toEqual(['auth_expired', 'unauthorized'])
  expect({ isPolling: client.isPolling, timers: vi.getTimerCount() }).toEqual({ isPolling: false, timers: 0 })
})

test('a 429 ends it for good, unless it is about too many requests', async () => {
  const { client, service, told } = await openClient()
  // This code marks a passing refusal: the client tries again after 1 s and then after 2 s.
  service.refusal = new HttpError('Busy', { status: 429, body: { error: { code: 'TOO_MANY_REQUESTS' } } })
  await service.stream.end()
  await pass(1000)
  expect(told).toEqual([])
  service.refusal = undefined
  await pass(10_000)
  expect(service.queries).toHaveLength(3)

  service.refusal = new HttpError('Too many', { status: 429 })
  await service.stream.end()
  await pass(1000)
  client.start()
  await pass(600_000)
  expect({ told, queries: service.queries.length }).toEqual({ told: ['limit: Too many'], queries: 4 })
})
