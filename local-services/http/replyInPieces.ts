import type { Context } from 'hono'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { callerOf } from './callerOf.ts'
import { Room } from './Room.ts'
import { Turns } from './turns.ts'

/**
 * Bytes. Smaller pieces are sent together, because each chunk of a reply has its price. Larger ones are cut, because
 * handing megabytes to a socket at once holds up everybody.
 */
const CHUNK_BYTES = 2 ** 18

/**
 * An account may have so many of these replies under way, because each can hold a stored text of several MiB. Further
 * ones wait.
 */
export const MAX_REPLIES = 16

/** Part of a JSON text. A buffer holds it in UTF-8. */
export type JsonPiece = string | Buffer

/** Between any two steps of working a reply out, others may have their turn. Undefined adds nothing to the reply. */
export type Step = JsonPiece | undefined

type Steps = Iterable<Step> | AsyncIterable<Step>

interface Asker {
  context: Context
  session: { userId: string }
}

/** By account. */
const places = new Map<string, Room>()

/**
 * A reply whose `data` is worked out while it is being sent, in turns, and never faster than its client reads it. So the
 * largest reply takes the memory of one piece. An error in the middle breaks the connection off, since the status has
 * been sent by then.
 */
export function replyInPieces({ context, session }: Asker, data: Steps): Response {
  const { hangUp } = callerOf(context)
  const chunks = cutEvenly(inEnvelope(data), Turns.of(context))
  const room = places.get(session.userId) ?? new Room(MAX_REPLIES)
  places.set(session.userId, room)
  let leave: Release | undefined
  const end = () => {
    stopListening()
    leave?.()
    leave = undefined
  }
  const stopListening = listen(hangUp, 'abort', end)
  const body = new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        leave ??= await room.take(1, { hangUp })
        // The client may have left while it waited.
        if (hangUp.aborted) return end()
        const { value, done } = await chunks.next().catch((error: unknown) => {
          end()
          throw error
        })
        if (!done) return controller.enqueue(value)
        end()
        controller.close()
      },
      cancel: end,
    },
    { highWaterMark: 0 },
  )
  return new Response(body, { headers: { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' } })
}

async function* inEnvelope(data: Steps): AsyncGenerator<Step> {
  yield '{"success":true,"data":'
  yield* data
  yield '}'
}

async function* cutEvenly(steps: AsyncIterable<Step>, turns: Turns): AsyncGenerator<Buffer, void> {
  let waiting: Buffer[] = []
  let waitingBytes = 0
  for await (const piece of steps) {
    if (turns.isOver) await turns.next()
    if (piece === undefined) continue
    const bytes = typeof piece === 'string' ? Buffer.from(piece) : piece
    if (waitingBytes + bytes.length > CHUNK_BYTES && waitingBytes > 0) {
      yield Buffer.concat(waiting)
      waiting = []
      waitingBytes = 0
    }
    let start = 0
    for (; bytes.length - start > CHUNK_BYTES; start += CHUNK_BYTES) {
      yield bytes.subarray(start, start + CHUNK_BYTES)
      if (turns.isOver) await turns.next()
    }
    const rest = bytes.subarray(start)
    waiting.push(rest)
    waitingBytes += rest.length
  }
  if (waitingBytes > 0) yield Buffer.concat(waiting)
}
