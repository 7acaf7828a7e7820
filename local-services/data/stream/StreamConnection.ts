import { randomUUID } from 'node:crypto'
import { readSeries, type Series } from '#local-services/data/bars/Series.ts'
import { isOfSeries, type SeriesName } from '#local-services/data/faults/Fault.ts'
import type { Sources } from '#local-services/data/Sources.ts'
import type { SseOutlet } from '#local-services/http/SseOutlet.ts'
import {
  ADJUSTMENT_CHANGED,
  WS_PROTOCOL_VERSION,
  type MarketEvent,
  type MarketResyncRequest,
  type MarketStreamFrames,
} from '#packages/core/wire/stream.ts'
import { InstrumentFeed, toBarEvent } from './InstrumentFeed.ts'
import type { Interest, SubscriptionPlan } from './planSubscription.ts'
import type { Sequencer } from './Sequencer.ts'

export interface StreamClient {
  account: string
  /** The client's kind of window. It is listed when a further stream of the account is refused. */
  surface: string | undefined
  userAgent: string | undefined
}

interface Shard {
  number: number
  feeds: InstrumentFeed[]
  /** Every event of the shard up to this time has been sent. */
  sentUntilMs: number
}

/** One client's stream and its subscription. It lasts as long as its outlet. */
export class StreamConnection {
  readonly id = randomUUID()
  /** True until the subscription has caught up once, which takes far longer than a tick. */
  isSubscriptionNew = false
  private shards = new Map<number, Shard>()

  constructor(
    private readonly sources: Sources,
    private readonly sequencer: Sequencer,
    readonly outlet: SseOutlet<MarketStreamFrames>,
    readonly client: StreamClient,
    readonly connectedAtMs: number,
  ) {}

  /** Replaces the whole subscription, and returns how many shards resume from the client's cursors. */
  subscribe({ interests, cursors }: SubscriptionPlan, nowMs: number): number {
    const resumeTimes = new Map([...cursors].map(([shard, cursor]) => [shard, this.sequencer.timeOf(cursor)]))
    const foreign = [...cursors.keys()].filter((shard) => resumeTimes.get(shard) === undefined)
    if (foreign.length > 0) this.askForReload({ reason: 'foreign_cursor', shards: foreign })
    this.follow(interests, (shard) => resumeTimes.get(shard) ?? this.shards.get(shard)?.sentUntilMs ?? nowMs)
    return cursors.size - foreign.length
  }

  /** Tells the client to reload after the clock was set back, because it holds bars that now lie in the future. */
  startOver(nowMs: number): void {
    const interests = this.feeds().map(({ interest }) => interest)
    if (interests.length > 0) this.askForReload({ reason: 'clock_set_back' })
    this.follow(interests, () => nowMs)
  }

  /** Puts out what has happened up to a time, pausing after each series. A new subscription ends it at its next step. */
  *catchUp(nowMs: number): Iterable<void> {
    const { shards } = this
    for (const shard of shards.values()) {
      // Only the last event advances the cursor, so that a client cut off before it receives the whole batch again.
      let held: MarketEvent | undefined
      for (const feed of shard.feeds) {
        const { instrumentId } = feed.interest
        if (feed.hasPaidOutSince(shard.sentUntilMs, nowMs))
          this.askForReload({ reason: ADJUSTMENT_CHANGED, instrumentId, shards: [shard.number] })
        let isTooFarBehind = false
        for (const news of feed.newsSince(shard.sentUntilMs, nowMs)) {
          if (news.isTooFarBehind && !isTooFarBehind) {
            this.askForReload({ reason: 'cursor_too_old', instrumentId, shards: [shard.number] })
            isTooFarBehind = true
          }
          for (const event of news.events) {
            if (held) this.put(shard, held, nowMs)
            held = event
          }
          yield
          if (this.shards !== shards) return
        }
      }
      shard.sentUntilMs = nowMs
      if (held) this.put(shard, held, nowMs)
    }
    this.isSubscriptionNew = false
  }

  repeatBar(name: SeriesName, startMs: number, nowMs: number): void {
    this.putForSeries(name, nowMs, (series) => {
      const [bar] = readSeries(this.sources, series, { nowMs, beforeMs: startMs + 1, limit: 1 }).bars
      return bar?.startMs === startMs ? toBarEvent(series, bar) : undefined
    })
  }

  invalidateBar(name: SeriesName, start: number, nowMs: number): void {
    this.putForSeries(name, nowMs, ({ instrumentId, interval }) => ({
      type: 'bar.invalidate',
      data: { instrumentId, interval, start },
    }))
  }

  private follow(interests: Interest[], sentUntilMsOf: (shard: number) => number): void {
    const shards = new Map<number, Shard>()
    for (const interest of interests) {
      const number = interest.shard
      if (!shards.has(number)) shards.set(number, { number, feeds: [], sentUntilMs: sentUntilMsOf(number) })
      shards.get(number)!.feeds.push(new InstrumentFeed(this.sources, interest))
    }
    this.shards = shards
    this.isSubscriptionNew = true
  }

  private feeds(): InstrumentFeed[] {
    return [...this.shards.values()].flatMap(({ feeds }) => feeds)
  }

  private askForReload(request: Omit<MarketResyncRequest, 'action'>): void {
    this.outlet.put('resync_required', { ...request, channel: 'bar', action: 'reload_kline' })
  }

  private putForSeries(name: SeriesName, nowMs: number, eventOf: (series: Series) => MarketEvent | undefined): void {
    for (const { series, interest } of this.feeds()) {
      const found = series.find(isOfSeries(name))
      const event = found && eventOf(found)
      if (event) this.put(this.shards.get(interest.shard)!, event, nowMs)
    }
  }

  private put(shard: Shard, event: MarketEvent, nowMs: number): void {
    const { sequencer } = this
    this.outlet.put('data', {
      version: WS_PROTOCOL_VERSION,
      streamId: sequencer.streamId,
      sequence: sequencer.next(shard.number),
      serverTime: nowMs,
      shard: shard.number,
      cursor: sequencer.cursorAt(shard.sentUntilMs),
      ...event,
    })
  }
}
