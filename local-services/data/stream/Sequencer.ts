import type { Sources } from '#local-services/data/Sources.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { MARKET_STREAM_SHARD_COUNT } from '#packages/core/wire/stream.ts'

/** Leaves room for the events of one millisecond, and stays a safe integer for two more centuries. */
const SEQUENCES_PER_MS = 1000

/**
 * Provides the stream's clock, sequence numbers and cursors. A sequence number is derived from the time of sending, so
 * it rises across connections and restarts with nothing stored. That only works while time runs forward, so setting the
 * clock back starts a new `streamId`.
 */
export class Sequencer {
  private readonly lastByShard = new Float64Array(MARKET_STREAM_SHARD_COUNT)
  private clockEpoch: number
  private setbacks: number
  private latestMs = 0

  constructor(private readonly sources: Sources) {
    this.setbacks = this.clockEpoch = sources.clock.epoch
  }

  get streamId(): string {
    return `${this.sources.market.seed}-${this.setbacks}`
  }

  /**
   * Returns the stream's time, which never decreases within one `streamId`. If the machine's clock is set back by less
   * than a tick, the time stands still until it catches up.
   */
  now(): number {
    const { clock } = this.sources
    const nowMs = clock.now()
    if (clock.epoch !== this.clockEpoch || nowMs < this.latestMs - TICK_MS) {
      this.clockEpoch = clock.epoch
      this.setbacks++
      this.lastByShard.fill(0)
      this.latestMs = 0
    }
    return (this.latestMs = Math.max(this.latestMs, nowMs))
  }

  next(shard: number): number {
    const last = this.lastByShard[shard]!
    const fault = last > 0 && this.sources.faults.strike('sequences')
    if (fault) return fault.mode === 'repeated' ? last : last - 1
    return (this.lastByShard[shard] = Math.max(last + 1, this.latestMs * SEQUENCES_PER_MS))
  }

  cursorAt(timeMs: number): string {
    return `${this.streamId}@${timeMs}`
  }

  /** Nothing for a cursor of another stream, or of a time that is yet to come. */
  timeOf(cursor: string): number | undefined {
    const timeMs = Number(/@(\d+)$/.exec(cursor)?.[1])
    return cursor === this.cursorAt(timeMs) && timeMs <= this.latestMs ? timeMs : undefined
  }
}
