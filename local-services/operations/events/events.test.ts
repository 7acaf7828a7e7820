/*
 * Drives the event stream over real HTTP against test services and checks what a client receives,
 * in which order and with which cursor. Each test opens streams through `listen`, which hands back
 * readers over the generator `framesOf`; frames are pulled one at a time, so a test decides when
 * its client reads. Expected cursors follow from the log's numbering: an empty log stands at 1, so
 * the first event a test publishes is number 2. Tests move the services' time by hand.
 */
import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ACCESS_TOKEN_LIFETIME_MS, SESSION_LIFETIME_MS } from '#local-services/operations/accounts/Sessions.ts'
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { consumeSseBlocks } from '#packages/core/wire/consumeSseBlocks.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { HEARTBEAT_MS } from './eventRoutes.ts'

failOnLeaks()

/**
 * The data of an "events" frame, as far as the tests look at it. `resyncRequired` is absent rather
 * than false when nothing was lost, because an undefined member vanishes from JSON.
 */
interface Batch {
  events: { type: string; payload: unknown }[]
  nextSince: number
  resyncRequired?: boolean
}

/** Opens a stream and reads its "hello". It reads no further until it is asked to. */
async function listen(services: TestServices, { token }: { token: string }, query = 'after=0') {
  const sent = get(`${services.pageOrigin}${ROUTES.events}?${query}`, { headers: { Authorization: `Bearer ${token}` } })
  // Rejects if the connection fails before any response has arrived.
  const [reply] = (await once(sent, 'response')) as [IncomingMessage]
  const frames = framesOf(reply)
  const next = async () => (await frames.next()).value
  const hello = await next()
  expect(hello?.event).toBe('hello')
  /** On a busy machine heartbeats come between them. */
  async function nextMessage() {
    // Ends on undefined as well, so a finished stream doesn't keep the loop going.
    let frame = await next()
    while (frame?.event === 'heartbeat') frame = await next()
    return frame
  }
  return {
    epoch: (hello!.data as { epoch: string }).epoch,
    next,
    nextMessage,
    // Gives undefined once the stream has ended, in spite of its type; the test with the reader
    // that is cut off relies on that.
    batch: async () => (await nextMessage())?.data as Batch,
  }
}

/** Ends with the stream, also when that is cut off. */
async function* framesOf(reply: IncomingMessage): AsyncGenerator<{ event: string; data: unknown }, undefined> {
  // The unfinished end of the last chunk. A frame may be spread over several chunks, so it's put
  // in front of the next one.
  let rest = ''
  try {
    for await (const chunk of reply.setEncoding('utf8')) {
      const blocks = consumeSseBlocks(rest + chunk)
      rest = blocks.rest
      // A heartbeat is an SSE comment without event or data, so it's looked for in the raw text.
      if (chunk.includes(': heartbeat\n\n')) yield { event: 'heartbeat', data: undefined }
      for (const { event, data } of blocks.frames) yield { event, data: JSON.parse(data) }
    }
  } catch (error) {
    // A reset connection is how a cut-off shows here, and counts as a normal end. Other errors
    // fail the test.
    if ((error as NodeJS.ErrnoException).code !== 'ECONNRESET') throw error
  }
}

async function start() {
  const services = await startTestServices()
  return { services, ann: await services.register() }
}

const payloadsOf = ({ events }: Batch) => events.map(({ payload }) => payload)

test('a client that began on an empty log gets what happened while it was away, and only its own', async () => {
  const { services, ann } = await start()
  const first = await listen(services, ann)
  expect(await first.batch()).toMatchObject({ events: [], nextSince: 1 })

  await services.restart()
  services.publish(ann.id, 'notification', 'missed')
  services.publish('bob', 'notification', 'foreign')
  const second = await listen(services, ann, 'after=1')
  // "missed" is number 2 and bob's event number 3. The cursor still reaches 3, since a stream that
  // has caught up moves to the newest number of any account.
  expect(await second.batch()).toEqual({
    epoch: first.epoch,
    events: [{ type: 'notification', payload: 'missed' }],
    nextSince: 3,
  })
  services.publish('bob', 'notification', 'foreign')
  services.publish(ann.id, 'notification', 'live')
  expect(payloadsOf(await second.batch())).toEqual(['live'])
})

// "old" is number 2. A cursor of 99 is lowered to that, while 0, -1, "soon" and a missing one all
// become the newest number. A limit that isn't a number falls back to the default.
test.each(['after=0', 'after=99', 'after=-1', 'after=soon&limit=none', ''])('"%s" starts from now', async (query) => {
  const { services, ann } = await start()
  services.publish(ann.id, 'notification', 'old')
  expect(await (await listen(services, ann, query)).batch()).toMatchObject({ events: [], nextSince: 2 })
})

test('a stream that asks for news gets each item at its time, and no other stream does', async () => {
  const { services, ann } = await start()
  const itemMs = Date.parse('2026-03-03T15:03:00+08:00')
  // The wire tells only items later than the moment its first listener came, so the streams must
  // open before the item's time.
  services.clock.set({ startMs: itemMs - 1000, speed: 0 })
  const [reader, other] = [await listen(services, ann, 'topics=news'), await listen(services, ann)]
  await Promise.all([reader.batch(), other.batch()])
  services.clock.set({ startMs: itemMs })
  const news = await reader.batch()
  expect(news.events).toMatchObject([{ type: 'news:item', payload: { datetime: '2026-03-03 15:03:00', region: 'cn' } }])
  // Had the news reached the other stream, it would arrive ahead of "next".
  services.publish(ann.id, 'notification', 'next')
  expect(payloadsOf(await other.batch())).toEqual(['next'])
})

test('events published while the stored ones go out come once each, in order, and no more than asked at a time', async () => {
  const { services, ann } = await start()
  let count = 0
  const publish = () => services.publish(ann.id, 'notification', count++)
  // These get the numbers 2 to 101, hence `after=1` below. The other 40 are published one by one
  // between reads, while the backlog is still going out.
  services.operations.database.transaction(() => Array.from({ length: 100 }, publish))
  const stream = await listen(services, ann, 'after=1&limit=3')
  const received: unknown[] = []
  while (received.length < 140) {
    if (count < 140) publish()
    const payloads = payloadsOf(await stream.batch())
    expect(payloads.length).toBeLessThanOrEqual(3)
    received.push(...payloads)
  }
  // A repeated or swapped event would break this list, as each payload is its own position.
  expect(received).toEqual(Array.from({ length: 140 }, (_, i) => i))
})

test.each([
  { topics: '', types: ['sim:fill', 'news:flash', 'history:bars'] },
  { topics: 'history', types: ['history:bars'] },
  { topics: 'sim:*,news:', types: ['sim:fill'] },
  { topics: 'news:flash,app:none', types: ['news:flash'] },
  { topics: '*', types: ['sim:fill', 'news:flash', 'history:bars'] },
])('the topics "$topics" choose $types, and the cursor passes the rest', async ({ topics, types }) => {
  const { services, ann } = await start()
  for (const type of ['app:upgrade', 'sim:fill', 'news:flash', 'history:bars']) services.publish(ann.id, type, {})
  const { events, nextSince } = await (await listen(services, ann, `after=1&topics=${topics}`)).batch()
  // The four events are numbers 2 to 5. "app:upgrade" arrives whatever the topics are, and the
  // cursor ends at 5 even where the last event was left out.
  expect({ types: events.map(({ type }) => type), nextSince }).toEqual({
    types: ['app:upgrade', ...types],
    nextSince: 5,
  })
})

test('after 30 days events are deleted, an older cursor must resynchronise, and no number comes again', async () => {
  const { services, ann } = await start()
  // Each payload equals the number its event gets.
  for (const payload of [2, 3]) services.publish(ann.id, 'notification', payload)
  services.skipTime(31 * DAY_MS)
  await services.restart()
  const session = await services.signIn(ann)
  const firstBatch = async (after: number) => (await listen(services, session, `after=${after}`)).batch()
  // With the log emptied, the oldest number that could still come is 4. A cursor of 2 has lost
  // event 3, because 2 + 1 < 4; a cursor of 3 has lost nothing.
  expect(await firstBatch(2)).toMatchObject({ events: [], nextSince: 3, resyncRequired: true })
  expect(await firstBatch(3)).not.toHaveProperty('resyncRequired')
  services.publish(ann.id, 'notification', 4)
  expect(await firstBatch(1)).toMatchObject({ events: [{ payload: 4 }], nextSince: 4, resyncRequired: true })
})

test('a new password signs out the streams of the other sessions only, and nothing of it is stored', async () => {
  const { services, ann } = await start()
  const [own, other] = [await listen(services, ann), await listen(services, await services.signIn(ann))]
  await Promise.all([own.batch(), other.batch()])
  const body = { currentPassword: ann.password, newPassword: 'second-22' }
  await services.call(ROUTES.password, { method: 'PUT', token: ann.token, body })
  // The closing undefined is the end of the stream, after the reason and the error.
  expect([await other.nextMessage(), await other.nextMessage(), await other.nextMessage()]).toMatchObject([
    { event: 'events', data: { events: [{ type: 'force_logout', payload: { reason: 'PASSWORD_CHANGED' } }] } },
    { event: 'error', data: { code: 'auth_expired' } },
    undefined,
  ])
  // This event gets number 2, the first after the empty log, which shows that the sign-out took no
  // number.
  services.publish(ann.id, 'notification', 'next')
  expect(await own.batch()).toMatchObject({ events: [{ payload: 'next' }], nextSince: 2 })
})

test('a stream beats on past the end of its access token, and ends when its session expires', async () => {
  const { services, ann } = await start()
  // Must come before the stream opens, or its heartbeat would run on a real interval. Only
  // intervals are faked, so sockets and immediates go on working.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const stream = await listen(services, ann)
  await stream.batch()
  services.skipTime(ACCESS_TOKEN_LIFETIME_MS)
  vi.advanceTimersByTime(HEARTBEAT_MS)
  expect((await stream.next())?.event).toBe('heartbeat')
  // The same token no longer opens a stream, though the one already open lives on with its
  // session.
  expect(await services.outcome(ROUTES.events, { token: ann.token })).toBe('401 TOKEN_EXPIRED')
  services.skipTime(SESSION_LIFETIME_MS)
  // Skipping time alone ends nothing: the stream notices the expiry at its next heartbeat.
  vi.advanceTimersByTime(HEARTBEAT_MS)
  expect(payloadsOf(await stream.batch())).toEqual([{ reason: 'SESSION_EXPIRED' }])
})

test('a reader that never reads is cut off, and its cursor brings the rest later', async () => {
  const { services, ann } = await start()
  // 30 MB are well beyond what the buffers of a socket hold.
  const [count, text] = [1000, 'x'.repeat(30_000)]
  let stream = await listen(services, ann)
  // Listeners are called after the commit, so sending starts with all events stored. Each payload
  // has just over 30,000 characters, so a frame is full after three at most.
  services.operations.database.transaction(() => {
    for (let i = 0; i < count; i++) services.publish(ann.id, 'notification', [i, text])
  })
  // The service sends a frame in each turn of the event loop, so by then it has tried to send all.
  for (let turn = 0; turn < count; turn++) await nextTurn()

  const received: number[] = []
  // Starts at 1, the state of the empty log. A cursor of 0 would mean "from now" and skip
  // everything if the first stream broke before a batch arrived.
  let [cursor, cuts] = [1, 0]
  while (received.length < count) {
    const batch: Batch | undefined = await stream.batch()
    if (batch) {
      received.push(...payloadsOf(batch).map((payload) => (payload as [number])[0]))
      // Moves only with a batch that arrived whole, so whatever was lost in the cut is sent again.
      cursor = batch.nextSince
    } else {
      cuts++
      stream = await listen(services, ann, `after=${cursor}`)
    }
  }
  // Without a cut, the test would prove nothing about coming back.
  expect(cuts).toBeGreaterThan(0)
  expect(received).toEqual(Array.from({ length: count }, (_, i) => i))
})

test('an event of a failed transaction never goes out, nor one that the desktop would drop', async () => {
  const { services, ann } = await start()
  const stream = await listen(services, ann)
  await stream.batch()
  const publish = (payload: unknown) => services.publish(ann.id, 'notification', payload)
  // The second payload is refused because `Cookie` matches whatever its case, and the throw takes
  // the first event back with it.
  const undone = () =>
    services.operations.database.transaction(() => [publish('undone'), publish({ a: { Cookie: 1 } })])
  expect(undone).toThrow('credential')
  expect(() => publish([[[[[1]]]]])).toThrow('too deep')
  expect(() => services.publish(ann.id, 'force_logout', {})).toThrow('next sign-in')
  // Four levels are the most that pass; the five above were refused.
  publish([[[[1]]]])
  expect(payloadsOf(await stream.batch())).toEqual([[[[[1]]]]])
})

test('an account has at most 32 streams, and may open another when one has ended', async () => {
  const { services, ann } = await start()
  const ends = Array.from({ length: 32 }, () => new AbortController())
  // Settles with the status and leaves the body open, so an accepted stream keeps its place until
  // its signal aborts.
  const open = (token: string, signal?: AbortSignal) =>
    services.ask(ROUTES.events, { token, signal }).then(({ status }) => status)
  for (const { signal } of ends) expect(await open(ann.token, signal)).toBe(200)
  const bob = await services.register()
  const leaving = new AbortController()
  // The limit counts by account, so bob still gets in while ann is refused.
  expect({ ann: await open(ann.token), bob: await open(bob.token, leaving.signal) }).toEqual({ ann: 429, bob: 200 })
  ends.pop()!.abort()
  // The service learns of the closed connection a little later, so the request is repeated until a
  // place is free.
  await expect.poll(() => open(ann.token, leaving.signal)).toBe(200)
  for (const end of [leaving, ...ends]) end.abort()
})
