import { PRICES, type VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { ValueTween, type MotionClock, type MotionOptions } from './ValueTween.ts'

const UPDATE_MOTION: Partial<MotionOptions> = { durationMs: 160 }
const NEW_BAR_MOTION: Partial<MotionOptions> = { durationMs: 220 }

/** Eases the live bar from tick to tick. A bar that has just opened grows out of its open. */
export class TailMotion {
  /** The time of the bar that is being animated, or NaN for none. */
  private time = NaN
  private readonly tweens: Record<(typeof PRICES)[number], ValueTween>

  constructor(private readonly clock: MotionClock) {
    const tween = () => new ValueTween(clock)
    this.tweens = { open: tween(), high: tween(), low: tween(), close: tween() }
  }

  isActive(): boolean {
    const { open, high, low, close } = this.tweens
    return open.isActive() || high.isActive() || low.isActive() || close.isActive()
  }

  /** Whether the bar is under way, but at the same place as when it was last drawn, once `round` has been applied. */
  isStill(round: (price: number) => number): boolean {
    const nowMs = this.clock.now()
    return this.isActive() && !PRICES.some((price) => this.tweens[price].hasMovedAt(nowMs, round))
  }

  reset(): void {
    this.time = NaN
    for (const price of PRICES) this.tweens[price].reset(NaN)
  }

  /** Replaces the last of `bars`, the live bar of that `time`, by what it looks like at this moment. */
  smooth(bars: VisibleBars, time: number): void {
    const last = bars.length - 1
    const hasJustOpened = time > this.time
    if (time !== this.time) {
      for (const price of PRICES) this.tweens[price].reset(hasJustOpened ? bars.open[last]! : NaN)
      this.time = time
    }

    const { open, high, low, close } = this.tweens
    const motion = hasJustOpened ? NEW_BAR_MOTION : UPDATE_MOTION
    open.setTarget(bars.open[last]!, motion)
    high.setTarget(bars.high[last]!, motion)
    low.setTarget(bars.low[last]!, motion)
    close.setTarget(bars.close[last]!, motion)
    if (!this.isActive()) return

    bars.detachPrices()
    const nowMs = this.clock.now()
    for (const price of PRICES) bars[price][last] = this.tweens[price].valueAt(nowMs)
    bars.high[last] = Math.max(bars.high[last]!, bars.open[last]!, bars.close[last]!)
    bars.low[last] = Math.min(bars.low[last]!, bars.open[last]!, bars.close[last]!)
  }
}
