import type { InertiaWindow } from '#chart/engine/time/PanInertia.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

/** The chart's only source of time. Nothing in the engine reads a global clock, so tests can step through frames. */
export interface ChartClock {
  /** Returns monotonic milliseconds, for animation. */
  now(): number
  /** Returns epoch milliseconds, for countdowns. */
  dateNow(): number
  requestFrame(callback: () => void): Release
  setTimer(callback: () => void, delayMs: number): Release
  /** Whether the user's system asks for reduced motion. */
  prefersReducedMotion?(): boolean
}

/** A worker has no media queries. */
const media = globalThis as { matchMedia?(query: string): { matches: boolean } }
const reducedMotion = media.matchMedia?.('(prefers-reduced-motion: reduce)')

export const SYSTEM_CLOCK: ChartClock = {
  prefersReducedMotion: () => reducedMotion?.matches ?? false,
  now: () => performance.now(),
  dateNow: () => Date.now(),
  requestFrame(callback) {
    const id = requestAnimationFrame(() => callback())
    return () => cancelAnimationFrame(id)
  },
  setTimer(callback, delayMs) {
    const id = setTimeout(callback, delayMs)
    return () => clearTimeout(id)
  },
}

/**
 * Adapts the clock to what `PanInertia` needs. It supports one pending frame at a time, which is all that a coast asks
 * for.
 */
export function toInertiaWindow(clock: ChartClock): InertiaWindow {
  let cancel: Release | undefined
  return {
    performance: clock,
    requestAnimationFrame(callback) {
      cancel = clock.requestFrame(callback)
      return 1
    },
    cancelAnimationFrame: () => cancel?.(),
  }
}
