/*
 * Gives tests a client that opens a stream, subscribes, moves the service's clock and collects the
 * frames. All its methods pull from one reader and one buffer, so they must be awaited one after
 * another, or they would take each other's frames. The stream has no natural pause to wait for, so
 * a known frame marks the end of each batch.
 */
import { ok } from 'node:assert'
import type { Asking, TestService } from '#local-services/data/dataService.testing.ts'
import { consumeSseBlocks } from '#packages/core/wire/consumeSseBlocks.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import {
  marketStreamShardForInstrument,
  type MarketStreamEnvelope,
  type MarketStreamFrames,
  type MarketSubscribeRequest,
  type SubscribedAck,
} from '#packages/core/wire/stream.ts'

/**
 * A union with one member for each frame name, so that checking `event` also narrows the type of
 * `data`.
 */
export type Frame = {
  [Name in keyof MarketStreamFrames]: { event: Name; data: MarketStreamFrames[Name] }
}[keyof MarketStreamFrames]

export type Subscription = Omit<MarketSubscribeRequest, 'connectionId'>

/** A client of the stream that fails on an envelope which a real one would drop as malformed. */
export async function openStream(service: TestService, asking: Asking = {}) {
  const response = await service.ask(DATA_ROUTES.stream, asking)
  ok(response.ok, `The stream was refused with ${response.status}`)
  const reader = response.body!.pipeThrough(new TextDecoderStream()).getReader()
  const unread: Frame[] = []
  let rest = ''

  /** Undefined once the stream has ended. */
  async function next(): Promise<Frame | undefined> {
    // One read may bring several blocks or only part of one. The unfinished text is kept in `rest`
    // and put before the next chunk.
    while (unread.length === 0) {
      const { done, value } = await reader.read()
      if (done) return undefined
      const blocks = consumeSseBlocks(rest + value)
      rest = blocks.rest
      unread.push(...blocks.frames.map(({ event, data }) => ({ event, data: JSON.parse(data) }) as Frame))
    }
    const frame = unread.shift()!
    if (frame.event === 'data') checkEnvelope(frame.data)
    return frame
  }

  /** Resolves to the frames that arrive before the one that `isEnd` recognises. */
  async function until(isEnd: (frame: Frame) => boolean): Promise<Frame[]> {
    const frames: Frame[] = []
    // The frame that ends the loop is consumed but not returned. If the stream ends first, the
    // frames so far are returned.
    for (let frame = await next(); frame && !isEnd(frame); frame = await next()) frames.push(frame)
    return frames
  }

  /** All that has been sent so far: a marker is sent after it. */
  function drain(): Promise<Frame[]> {
    // The fault comes back as an error frame with this code, behind whatever was put out before
    // it.
    service.faults.add({ kind: 'errorFrame', code: 'marker' })
    return until((frame) => frame.event === 'error' && frame.data.code === 'marker')
  }

  // The first frame must be the greeting, because its connection id is needed to subscribe.
  const connected = await next()
  ok(connected?.event === 'connected' && connected.data.capabilities.exactBarSeries)
  const { connectionId } = connected.data
  return {
    connectionId,
    next,
    drain,
    close: () => reader.cancel(),
    async subscribe(subscription: Subscription) {
      const ack = await service.unwrap<SubscribedAck>(DATA_ROUTES.subscribe, {
        ...asking,
        body: { connectionId, ...subscription },
      })
      // The status frame closes the answer to a subscription and is left out of the result.
      return { ack, frames: await until(({ event }) => event === 'status') }
    },
    /** Sets the clock to a time at which something is sent, and returns those frames. */
    async moveTo(startMs: number): Promise<Frame[]> {
      service.clock.set({ startMs })
      // Waits for one frame before asking for the marker, which could otherwise overtake the tick.
      // If nothing is due at the new time, this keeps waiting.
      return [(await next())!, ...(await drain())]
    },
  }
}

export function envelopesOf(frames: Frame[]): MarketStreamEnvelope[] {
  return frames.flatMap((frame) => (frame.event === 'data' ? [frame.data] : []))
}

function checkEnvelope(envelope: MarketStreamEnvelope): void {
  const { version, streamId, cursor, sequence, serverTime, shard, data } = envelope
  ok(version === 3 && typeof streamId === 'string' && typeof cursor === 'string' && cursor)
  // The shard must be the one computed from the instrument's id, since cursors are kept by shard.
  ok([sequence, serverTime].every(Number.isSafeInteger) && shard === marketStreamShardForInstrument(data.instrumentId))
  if (envelope.type !== 'bar.upsert') return
  const { fact, start } = envelope.data
  // A blank source fails too, because trimming leaves an empty string.
  ok(start === fact.bucketStartMs && start > 0 && fact.bucketEndMs > start && fact.source.trim())
}
