/*
 * Sends real HTTP requests through `openDoor` on a loopback server and checks who gets a place,
 * who waits and who is refused. Two of the tests share a rig whose route parks each request in a
 * list until the test lets it go, so those at work can be counted. The others build an app of
 * their own, for large replies, request bodies or lines within a party. The tests poll for a state
 * before they go on, since requests sent together arrive in no fixed order.
 */
import { connect } from 'node:net'
import { Hono } from 'hono'
import { expect, onTestFinished, test } from 'vitest'
import { openDoor } from './openDoor.ts'
import { serveOnLoopback } from './serveOnLoopback.ts'

/** The path names the party. Each request is answered when the test lets it go. */
async function start() {
  const app = new Hono()
  const atWork: { party: string; answer: () => void }[] = []
  let arrivals = 0
  const findParty = ({ req }: { req: { path: string } }) => {
    // Counted before a place is asked for, so requests that wait are included, unlike in `atWork`.
    arrivals++
    return req.path.slice(1)
  }
  app.use(openDoor({ findParty, refuse: (context) => context.text('', 429) }))
  app.get('/:party', async (context) => {
    await new Promise<void>((answer) => atWork.push({ party: context.req.param('party'), answer }))
    return context.text('')
  })
  // Of those that have left.
  app.onError((_, context) => context.body(null))
  const server = await serveOnLoopback(app.fetch, { port: 0 })
  onTestFinished(() => server.close())
  // A request that is given up resolves to 'left' instead of rejecting, so a whole group can be
  // awaited with `Promise.all`.
  const ask = (party: string, signal?: AbortSignal) =>
    fetch(`${server.origin}/${party}`, { signal: signal ?? null }).then(
      ({ status }) => status,
      () => 'left',
    )
  /** Lets go what is at work, and what gets its place, until these are answered. */
  const finish = async (requests: ReturnType<typeof ask>[]) => {
    const answers: unknown[] = []
    for (const request of requests) void request.then((answer) => answers.push(answer))
    // Emptying the list calls each `answer` once. Requests that move up into a freed place join
    // the list later, so every poll has to let go again.
    const letGo = () => atWork.splice(0).forEach(({ answer }) => answer())
    await expect.poll(() => (letGo(), answers.length)).toBe(requests.length)
    return new Set(answers)
  }
  return { ask, atWork, finish, arrivals: () => arrivals, partiesAtWork: () => atWork.map(({ party }) => party) }
}

const many = <Item>(length: number, make: () => Item) => Array.from({ length }, make)

test('an account has 32 requests at work while others are served, and those that have left free their places', async () => {
  const { ask, atWork, finish, partiesAtWork } = await start()
  const leaving = new AbortController()
  const left = many(8, () => ask('ann', leaving.signal))
  await expect.poll(() => atWork.length).toBe(8)
  // With the 8 before them, 24 of these fill the 32 places, and 16 wait.
  const asked = many(40, () => ask('ann'))
  await expect.poll(() => atWork.length).toBe(32)

  const other = ask('bob')
  await expect.poll(partiesAtWork).toEqual([...many(32, () => 'ann'), 'bob'])
  // Bob's request came last, so it is the one at the end of the list. All of Ann's stay at work.
  atWork.pop()!.answer()
  expect(await other).toBe(200)

  leaving.abort()
  expect(new Set(await Promise.all(left))).toEqual(new Set(['left']))
  expect(await finish(asked)).toEqual(new Set([200]))
})

test('of more than a thousand waiting requests, the oldest are refused', async () => {
  const { ask, atWork, finish, arrivals } = await start()
  const working = many(32, () => ask('ann'))
  await expect.poll(() => atWork.length).toBe(32)
  const oldest = ask('ann')
  // The oldest has to arrive before the flood does. With 1000 more behind it, 1001 wait, one
  // beyond `MAX_WAITING`.
  await expect.poll(arrivals).toBe(33)
  const leaving = new AbortController()
  const flood = many(1000, () => ask('ann', leaving.signal))
  expect(await oldest).toBe(429)
  leaving.abort()
  await Promise.all(flood)
  expect(await finish(working)).toEqual(new Set([200]))
})

test('replies that nobody reads give their places to those who wait', async () => {
  const app = new Hono()
  app.use(openDoor({ findParty: () => 'pages', refuse: (context) => context.text('', 429) }))
  let answered = 0
  app.get('/large', (context) => {
    answered++
    return context.text('x'.repeat(20e6))
  })
  app.get('/small', (context) => context.text('small'))
  const server = await serveOnLoopback(app.fetch, { port: 0 })
  onTestFinished(() => server.close())
  // Each reply takes ten of the 64 places.
  const sockets = many(7, () => {
    // Paused, the socket leaves its reply unread. The door may break the connection off, and an
    // 'error' event without a listener would throw.
    const socket = connect(server.port, '127.0.0.1')
      .on('error', () => {})
      .pause()
    socket.write('GET /large HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n')
    return socket
  })
  onTestFinished(() => sockets.forEach((socket) => socket.destroy()))
  // 20,000,000 bytes are 9.54 times 2 MiB, rounded up to ten places, so seven replies ask for 70.
  await expect.poll(() => answered).toBe(7)
  const startedMs = performance.now()
  const reply = await fetch(`${server.origin}/small`)
  expect(await reply.text()).toBe('small')
  // Otherwise they would be cut off after half a minute.
  expect(performance.now() - startedMs).toBeLessThan(20_000)
})

test('of a party, those who name somebody else don’t wait behind a crowd', async () => {
  const app = new Hono()
  const served: string[] = []
  let open = () => {}
  const opened = new Promise<void>((resolve) => (open = resolve))
  let arrivals = 0
  const findLine = (_: unknown, __: string, body: Buffer | undefined) => {
    arrivals++
    // `body` is set because these texts are far below `SHORT_BODY_BYTES`. Each text is the name of
    // its line.
    return body!.toString()
  }
  app.use(openDoor({ findParty: () => 'ann', findLine, refuse: (context) => context.text('', 429) }))
  app.post('/', async (context) => {
    const name = await context.req.text()
    await opened
    served.push(name)
    return context.text('')
  })
  const server = await serveOnLoopback(app.fetch, { port: 0 })
  onTestFinished(() => server.close())
  const ask = (body: string) => fetch(server.origin, { method: 'POST', body })
  const crowd = many(200, () => ask('crowd'))
  await expect.poll(() => arrivals).toBe(200)
  const other = ask('other')
  await expect.poll(() => arrivals).toBe(201)
  open()
  await Promise.all([...crowd, other])
  // When `open` is called, 32 of the crowd are at work and 168 wait. As lines take turns, the
  // other soon gets a freed place. In one common line it would come near the end, at about index
  // 200.
  expect(served.indexOf('other')).toBeLessThan(100)
})

test('what a client has sent before it left is still stored', async () => {
  const app = new Hono()
  const stored: string[] = []
  app.use(openDoor({ findParty: () => 'ann', refuse: (context) => context.text('', 429) }))
  app.post('/', async (context) => {
    stored.push(await context.req.text())
    return context.text('')
  })
  const server = await serveOnLoopback(app.fetch, { port: 0 })
  onTestFinished(() => server.close())
  // One body is short, the other is above `SHORT_BODY_BYTES` (16,384) and so must also take room
  // among the party's bodies.
  for (const text of ['a', 'b'.repeat(100_000)]) {
    const socket = connect(server.port, '127.0.0.1')
    const head = `POST / HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Length: ${text.length}\r\n\r\n`
    socket.write(head + text, () => socket.destroy())
    await expect.poll(() => stored.pop()).toBe(text)
  }
})
