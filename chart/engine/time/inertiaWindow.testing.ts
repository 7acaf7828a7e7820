import type { InertiaWindow } from './PanInertia.ts'

/** Time and frames that move only when a test says so. */
export class FakeInertiaWindow implements InertiaWindow {
  nowMs = 0
  readonly performance = { now: () => this.nowMs }
  readonly frames = new Map<number, () => void>()
  private lastId = 0

  requestAnimationFrame(callback: () => void): number {
    this.frames.set(++this.lastId, callback)
    return this.lastId
  }

  cancelAnimationFrame(id: number): void {
    this.frames.delete(id)
  }

  /** Runs frames until none is asked for. */
  runFrames(frameMs = 1000 / 60): void {
    for (const [id, callback] of this.frames) {
      this.frames.delete(id)
      this.nowMs += frameMs
      callback()
    }
  }
}
