import { clamp } from '#packages/core/math/clamp.ts'

const MAX_SPEED = 100

/** The time of the simulated markets: the real one, unless a test sets another start or speed. */
export class MarketClock {
  /** Rises each time the clock is set back: what was sent before may then be sent again. */
  epoch = 0
  /** Market milliseconds in one real millisecond; 0 stands still. */
  speed = 1
  private realAnchorMs = 0
  private marketAnchorMs = 0

  constructor(private readonly realNow: () => number = Date.now) {}

  now(): number {
    return Math.floor(this.marketAnchorMs + (this.realNow() - this.realAnchorMs) * this.speed)
  }

  set({ startMs, speed = this.speed }: { startMs?: number; speed?: number }): void {
    const nowMs = this.now()
    if (startMs !== undefined && startMs < nowMs) this.epoch++
    this.realAnchorMs = this.realNow()
    this.marketAnchorMs = startMs ?? nowMs
    this.speed = clamp(speed, 0, MAX_SPEED)
  }
}
