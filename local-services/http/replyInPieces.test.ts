import { Socket } from 'node:net'
import { Hono } from 'hono'
import { expect, onTestFinished, test, vi } from 'vitest'
import { MAX_REPLIES, MAX_SILENCE_MS, replyInPieces } from './replyInPieces.ts'

/** Each request has a connection of its own, and its reply is read only as far as the test reads it. */
function start() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const app = new Hono()
  app.get('/:user', (context) =>
    replyInPieces({ context, session: { userId: context.req.param('user') } }, ['"', 'text'.repeat(2 ** 17), '"']),
  )
  return async (user: string) => {
    const socket = new Socket()
    const response = await app.request(`/${user}`, {}, { incoming: { socket } })
    const reader = response.body!.getReader()
    return { socket, read: () => reader.read() }
  }
}

test('an account with many unread replies waits for its own, and for nobody longer than their silence', async () => {
  const ask = start()
  const unread = await Promise.all(Array.from({ length: MAX_REPLIES }, () => ask('ann')))
  for (const reply of unread) await reply.read()

  const [next, other] = [await ask('ann'), await ask('bob')]
  let hasBegun = false
  const first = next.read().then(({ done }) => (hasBegun = !done))
  expect((await other.read()).done).toBe(false)
  expect(hasBegun).toBe(false)

  vi.advanceTimersByTime(MAX_SILENCE_MS)
  expect(unread.every(({ socket }) => socket.destroyed)).toBe(true)
  await first
  expect(hasBegun).toBe(true)
})

test('a finished reply gives its place back', async () => {
  const ask = start()
  for (let i = 0; i <= MAX_REPLIES; i++) {
    const reply = await ask('ann')
    while (!(await reply.read()).done);
  }
})
