/*
 * Checks over real connections that `replyInPieces` limits the unfinished replies of each account,
 * and that a place comes back when a reply ends or its client leaves. The test holds a response
 * without reading its body, so a long one stays unfinished and keeps its place until it is
 * destroyed.
 */
import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { Hono } from 'hono'
import { expect, onTestFinished, test } from 'vitest'
import { MAX_REPLIES, replyInPieces } from './replyInPieces.ts'
import { serveOnLoopback } from './serveOnLoopback.ts'

/** Far more than the system takes over from the service for a client that doesn't read. */
const LONG = 'text'.repeat(2 ** 23)

/** The path names the account. A reply is read only as far as the test reads it. */
async function start() {
  const app = new Hono()
  app.get('/:user/:text', (context) => {
    const { user, text } = context.req.param()
    return replyInPieces({ context, session: { userId: user } }, ['"', text === 'long' ? LONG : text, '"'])
  })
  const server = await serveOnLoopback(app.fetch, { port: 0 })
  onTestFinished(() => server.close())
  return async (path: string) => {
    // Each request gets a connection of its own, so destroying one reply leaves the others open.
    const request = get(`${server.origin}/${path}`, { agent: false })
    const [reply] = (await once(request, 'response')) as [IncomingMessage]
    return reply
  }
}

const read = async (reply: IncomingMessage) => Buffer.concat(await reply.toArray()).toString()

test('an account with many unread replies waits for its own, and nobody else does', async () => {
  const ask = await start()
  const unread = await Promise.all(Array.from({ length: MAX_REPLIES }, () => ask('ann/long')))
  let isNextRead = false
  const next = ask('ann/short').then(read)
  void next.then(() => (isNextRead = true))

  expect(await read(await ask('bob/short'))).toBe('{"success":true,"data":"short"}')
  expect(isNextRead).toBe(false)
  // The closed connection aborts `hangUp`, which frees the place that Ann's next reply waits for.
  unread[0]!.destroy()
  expect(await next).toBe('{"success":true,"data":"short"}')
  for (const reply of unread) reply.destroy()
})

test('a finished reply gives its place back', async () => {
  const ask = await start()
  // Runs 17 times, one more than there are places, so the last would hang if finished replies kept
  // theirs.
  for (let i = 0; i <= MAX_REPLIES; i++) await read(await ask('ann/short'))
})
