/*
 * Opens event streams, ties later subscriptions to them and keeps them supplied. A stream is
 * opened first and gets a connection id; a subscription then names that id, and its writer catches
 * up at once and again at each new tick. Frames for connected clients go through the writer of
 * their connection, whether they come from a tick, a subscription or a fault. All of this shares
 * one sequencer, whose time is read through `now()` so that a clock set back is noticed.
 */
import type { Sources } from '#local-services/data/Sources.ts'
import type { Caller } from '#local-services/http/callerOf.ts'
import { readText } from '#local-services/http/readRequest.ts'
import { Refusal } from '#local-services/http/Refusal.ts'
import { SseOutlet } from '#local-services/http/SseOutlet.ts'
import { every } from '#local-services/http/turns.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import type { MarketStreamFrames, SubscribedAck } from '#packages/core/wire/stream.ts'
import { freshnessOf } from './freshness.ts'
import { inflictFault } from './inflictFault.ts'
import { STREAM_OPTIONS } from './options.ts'
import { planSubscription } from './planSubscription.ts'
import { refuseStream } from './refuseStream.ts'
import { Sequencer } from './Sequencer.ts'
import { StreamConnection, type StreamClient } from './StreamConnection.ts'
import { StreamWriter } from './StreamWriter.ts'

/**
 * Holds the open streams. While there are any, it polls the market's clock, and at each new tick lets every connection
 * send its new bars and quotes.
 */
export class MarketStreams extends Owner {
  /** The writers, by connection id. */
  private readonly writers = new Map<string, StreamWriter>()
  private readonly pulse = this.own(new Slot())
  private readonly sequencer: Sequencer
  private sentTick = 0

  constructor(private readonly sources: Sources) {
    super()
    const { faults } = sources
    this.sequencer = new Sequencer(sources)
    // Closing an outlet also releases its writer from this map, and a Map allows entries to be
    // deleted while it is being walked.
    this.own(() => this.writers.forEach(({ connection }) => connection.outlet.dispose()))
    this.own(
      faults.listen({
        onAdded: (fault) => this.sendToAll((connection) => inflictFault(connection, fault, faults, this.now())),
        onLifted: ({ kind }) => {
          if (kind === 'status') this.sendToAll(({ outlet }) => outlet.put('status', freshnessOf(faults)))
          if (kind === 'silence') this.sendToAll(() => {})
        },
      }),
    )
  }

  open(client: StreamClient, caller: Caller): Response {
    const { faults } = this.sources
    // A fault may replace the usual limit, and the last one listed wins.
    const limit = faults.all('streamLimit').at(-1)?.max ?? STREAM_OPTIONS.streamsPerAccount
    const held = this.connections().filter((other) => other.client.account === client.account)
    // Refusing before anything is created leaves nothing to release. With a limit of 3, the third
    // stream opens and the fourth is refused.
    if (held.length >= limit) return refuseStream(held, limit, this.now())

    const outlet = new SseOutlet<MarketStreamFrames>(caller, STREAM_OPTIONS.maxUnreadBytes)
    const connection = new StreamConnection(this.sources, this.sequencer, outlet, client, this.now())
    const writer = new StreamWriter(connection, faults, () => this.now())
    // The outlet owns the release, so a closed stream no longer counts towards its account's
    // limit.
    outlet.own(this.register(writer))
    outlet.own(every(STREAM_OPTIONS.heartbeatMs, () => writer.beat()))
    writer.write(() => {
      if (faults.strike('noConnectedFrame')) outlet.putHeartbeat()
      else outlet.put('connected', { connectionId: connection.id, capabilities: { exactBarSeries: true } })
    })
    return outlet.toResponse()
  }

  subscribe(account: string, body: Record<string, unknown>): SubscribedAck {
    const { market, faults } = this.sources
    const writer = this.writers.get(readText('connectionId', body['connectionId']))
    // An unknown id and one held by another account get the same answer, so a caller can't learn
    // which ids exist.
    if (writer?.connection.client.account !== account)
      throw new Refusal(404, 'unknown_connection', 'Unknown connection.')
    const { connection } = writer

    // Read before subscribing, because this call may start every connection over.
    const nowMs = this.now()
    const maxInstruments = faults.all('instrumentLimit').at(-1)?.max ?? STREAM_OPTIONS.instrumentsPerStream
    const plan = planSubscription(body, market.catalogueAt(nowMs), maxInstruments)
    const resumeShards = connection.subscribe(plan, nowMs)
    writer.catchUp()
    writer.write(() => connection.outlet.put('status', freshnessOf(faults)))
    return { ...plan.ack, resumeShards }
  }

  private register(writer: StreamWriter): Release {
    this.writers.set(writer.connection.id, writer)
    // One timer serves all streams: the first writer starts it, and the release of the last one
    // stops it.
    if (!this.pulse.current) this.pulse.set(every(STREAM_OPTIONS.pulseMs, () => this.sendTick()))
    return () => {
      this.writers.delete(writer.connection.id)
      if (this.writers.size === 0) this.pulse.clear()
    }
  }

  private now(): number {
    // Must be read before the sequencer's `now()`, which is what moves to a new `streamId` when
    // the clock was set back.
    const { streamId } = this.sequencer
    const nowMs = this.sequencer.now()
    if (this.sequencer.streamId !== streamId) {
      for (const connection of this.connections()) connection.startOver(nowMs)
      // The new time may fall in the tick sent last, which `sendTick` would otherwise skip.
      this.sentTick = 0
    }
    return nowMs
  }

  private sendTick(): void {
    // The pulse may beat several times within a tick. With ticks of 500 ms, 1200 and 1400 both
    // give 2, and only the first is sent.
    const tick = Math.floor(this.now() / TICK_MS)
    if (tick === this.sentTick) return
    this.sentTick = tick
    for (const writer of this.writers.values()) writer.catchUp()
  }

  private sendToAll(put: (connection: StreamConnection) => void): void {
    for (const writer of this.writers.values()) writer.write(() => put(writer.connection))
  }

  private connections(): StreamConnection[] {
    return Array.from(this.writers.values(), ({ connection }) => connection)
  }
}
