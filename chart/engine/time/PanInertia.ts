import { Owner } from '#packages/core/lifetime/Owner.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

/** Only the moves within this time before a release count towards the speed. */
const SAMPLE_LIFETIME_MS = 100
const MIN_SAMPLES = 2
/** Speeds are in px per frame of this length, so that a coast is the same on every screen. */
const FRAME_MS = 1000 / 60
/** Moves that arrive closer together than the frames of a 240 Hz screen were delayed, and did not happen that fast. */
const MIN_MOVE_INTERVAL_MS = FRAME_MS / 4
const MIN_START_SPEED = 2
const STOP_SPEED = 0.5
const FRICTION = 0.92

interface Sample {
  dxPx: number
  atMs: number
}

/** The part of the window that coasting needs. */
export interface InertiaWindow {
  readonly performance: { now(): number }
  requestAnimationFrame(callback: () => void): number
  cancelAnimationFrame(id: number): void
}

/** Turns pixel moves into whole bars, and lets a released drag coast. */
export class PanInertia extends Owner {
  private readonly window: InertiaWindow
  private samples: Sample[] = []
  private frame: number | undefined
  /** The pixels that do not yet add up to a whole bar. */
  private panAccumulator = 0

  constructor(window: InertiaWindow) {
    super()
    this.window = window
    this.own(() => this.stopInertia())
  }

  addPanDelta(dxPx: number): void {
    this.panAccumulator += dxPx
  }

  consumePanSteps(stepPx: number): number {
    const steps = Math.trunc(snapToWhole(this.panAccumulator / stepPx))
    this.panAccumulator -= steps * stepPx
    return steps
  }

  resetPanAccumulator(): void {
    this.panAccumulator = 0
  }

  recordPanVelocity(dxPx: number): void {
    this.dropOldSamples()
    this.samples.push({ dxPx, atMs: this.window.performance.now() })
  }

  /** `onFrame` runs after every step, and once more, no longer active, when the coast has run out. */
  startInertia(step: (dxPx: number) => void, onFrame: () => void): void {
    // Old samples are dropped here too, because a pointer that rested before the release has sent no move.
    this.dropOldSamples()
    let velocity = releaseVelocity(this.samples)
    this.stopInertia()
    if (this.isDisposed || Math.abs(velocity) < MIN_START_SPEED) return

    let lastMs = this.window.performance.now()
    const coast = () => {
      const nowMs = this.window.performance.now()
      const decay = FRICTION ** ((nowMs - lastMs) / FRAME_MS)
      // The sum of the steps that whole frames would have taken in this time.
      const dxPx = (velocity * FRICTION * (1 - decay)) / (1 - FRICTION)
      lastMs = nowMs
      velocity *= decay
      const goesOn = Math.abs(velocity) >= STOP_SPEED
      // The next frame is requested before the callbacks run, so that they can stop the coast.
      this.frame = goesOn ? this.window.requestAnimationFrame(coast) : undefined
      if (goesOn) step(dxPx)
      onFrame()
    }
    this.frame = this.window.requestAnimationFrame(coast)
  }

  stopInertia(): void {
    if (this.frame !== undefined) this.window.cancelAnimationFrame(this.frame)
    this.frame = undefined
    this.samples = []
  }

  isInertiaActive(): boolean {
    return this.frame !== undefined
  }

  private dropOldSamples(): void {
    const oldestMs = this.window.performance.now() - SAMPLE_LIFETIME_MS
    this.samples = this.samples.filter(({ atMs }) => atMs >= oldestMs)
  }
}

/** Returns the speed at the release. It goes by time, because a faster screen reports more moves, and shorter ones. */
function releaseVelocity(samples: readonly Sample[]): number {
  if (samples.length < MIN_SAMPLES) return 0
  const meanPx = samples.reduce((sum, { dxPx }) => sum + dxPx, 0) / samples.length
  const intervalMs = (samples.at(-1)!.atMs - samples[0]!.atMs) / (samples.length - 1)
  return (meanPx * FRAME_MS) / clamp(intervalMs || FRAME_MS, MIN_MOVE_INTERVAL_MS, FRAME_MS)
}
