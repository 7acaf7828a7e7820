import type { Context } from 'hono'
import { Turns } from './turns.ts'

/**
 * Bytes. Smaller pieces are sent together, because each chunk of a reply has its price. Larger ones are cut, because
 * handing megabytes to a socket at once holds up everybody.
 */
const CHUNK_BYTES = 2 ** 18

/** Part of a JSON text. A buffer holds it in UTF-8. */
export type JsonPiece = string | Buffer

/** Between any two steps of working a reply out, others may have their turn. Undefined adds nothing to the reply. */
export type Step = JsonPiece | undefined

type Steps = Iterable<Step> | AsyncIterable<Step>

/**
 * A reply whose `data` is worked out while it is being sent, in turns, and never faster than its client reads it. So the
 * largest reply takes the memory of one piece. An error in the middle breaks the connection off, since the status has
 * been sent by then.
 */
export function replyInPieces(context: Context, data: Steps): Response {
  const turns = Turns.of(context)
  const chunks = cutEvenly(inEnvelope(data), turns)
  const body = new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        const { value, done } = await chunks.next()
        if (done) controller.close()
        else controller.enqueue(value)
      },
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
