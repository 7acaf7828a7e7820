/*
 * Gives tests a clock they move by hand. One counter of elapsed milliseconds feeds both `now` and
 * `dateNow`, while pending frames and timers wait in sets. A frame first advances the time by 16
 * ms, so timers that fall due run before the frame callbacks.
 */
import type { Release } from '#packages/core/lifetime/Owner.ts'
import type { ChartClock } from './ChartClock.ts'

const FRAME_MS = 16

/** Time that moves only when a test says so. */
export class ManualClock implements ChartClock {
  readonly frames = new Set<{ callback: () => void }>()
  readonly timers = new Set<{ callback: () => void; atMs: number }>()
  private elapsedMs = 0

  constructor(private readonly startDateMs = Date.UTC(2026, 5, 12)) {}

  now(): number {
    return this.elapsedMs
  }

  dateNow(): number {
    return this.startDateMs + this.elapsedMs
  }

  requestFrame(callback: () => void): Release {
    const frame = { callback }
    this.frames.add(frame)
    return () => this.frames.delete(frame)
  }

  setTimer(callback: () => void, delayMs: number): Release {
    const timer = { callback, atMs: this.elapsedMs + delayMs }
    this.timers.add(timer)
    return () => this.timers.delete(timer)
  }

  /** Runs the timers that fall due, and no frame. */
  advance(ms: number): void {
    const untilMs = this.elapsedMs + ms
    for (;;) {
      // The timers are sorted anew each round, because a callback may add or cancel some. One that
      // sets itself again every 10 ms fires twice in `advance(25)`, at 10 and 20.
      const next = [...this.timers].toSorted((a, b) => a.atMs - b.atMs)[0]
      if (!next || next.atMs > untilMs) break
      this.timers.delete(next)
      this.elapsedMs = next.atMs
      next.callback()
    }
    this.elapsedMs = untilMs
  }

  frame(): void {
    this.advance(FRAME_MS)
    // The copy leaves frames requested meanwhile for the next call, and `delete` returns false for
    // one that an earlier callback cancelled.
    for (const frame of Array.from(this.frames)) if (this.frames.delete(frame)) frame.callback()
  }

  /** Runs frames until nobody asks for another. */
  settle(): void {
    for (let count = 0; this.frames.size > 0; count++) {
      // An animation that keeps asking for frames would otherwise loop forever.
      if (count === 1000) throw new Error('The frames never end')
      this.frame()
    }
  }
}
