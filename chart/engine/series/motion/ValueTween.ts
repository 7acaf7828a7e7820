export interface MotionClock {
  /** Returns monotonic milliseconds. */
  now(): number
  prefersReducedMotion?(): boolean
}

export interface MotionOptions {
  durationMs: number
  /** A change by a larger share of the value is shown at once, because it is a gap or new data rather than a tick. */
  maxJumpRatio: number
}

const DEFAULT_MOTION: MotionOptions = { durationMs: 160, maxJumpRatio: 0.05 }
const SMALLEST_MOVE = 1e-10

/** One number that eases towards its target. */
export class ValueTween {
  private from = NaN
  private target = NaN
  private current = NaN
  private startMs = 0
  private durationMs = 0
  private active = false

  constructor(private readonly clock: MotionClock) {}

  /** Returns true until a reading has shown the target, so that the last frame of a motion is drawn too. */
  isActive(): boolean {
    return this.active
  }

  reset(value: number): number {
    this.from = this.target = this.current = value
    this.active = false
    return value
  }

  /** Sets a new target, and returns the value to show now. */
  setTarget(value: number, options?: Partial<MotionOptions>): number {
    if (!Number.isFinite(value) || !Number.isFinite(this.target)) return this.reset(value)
    if (value === this.target) return this.current

    const { durationMs, maxJumpRatio } = { ...DEFAULT_MOTION, ...options }
    const nowMs = this.clock.now()
    const shown = this.valueAt(nowMs)
    const distance = Math.abs(value - shown)
    const worthEasing = distance >= SMALLEST_MOVE && distance <= Math.abs(shown) * maxJumpRatio
    if (!worthEasing || durationMs <= 0 || this.clock.prefersReducedMotion?.()) return this.reset(value)

    this.from = shown
    this.target = value
    this.startMs = nowMs
    this.durationMs = durationMs
    this.active = true
    return shown
  }

  valueAt(nowMs: number): number {
    if (!this.active) return this.current
    if (this.hasEndedAt(nowMs)) return this.reset(this.target)
    this.current = this.easedAt(nowMs)
    return this.current
  }

  /** Whether a reading would end the motion, or differ from the last reading once `round` has been applied to both. */
  hasMovedAt(nowMs: number, round: (value: number) => number): boolean {
    return this.active && (this.hasEndedAt(nowMs) || round(this.easedAt(nowMs)) !== round(this.current))
  }

  private hasEndedAt(nowMs: number): boolean {
    return nowMs - this.startMs >= this.durationMs
  }

  private easedAt(nowMs: number): number {
    const progress = Math.max(0, (nowMs - this.startMs) / this.durationMs)
    return this.from + (this.target - this.from) * (1 - (1 - progress) ** 3)
  }
}
