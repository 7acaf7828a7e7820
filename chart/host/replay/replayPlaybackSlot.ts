import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** Indices of the replayed series. */
export interface ReplayStep {
  from: number
  to: number
}

/** How the keys and the agent drive a replay. */
export interface ReplayPlaybackController {
  readonly isPlaying: boolean
  /** Returns whether it took. Playing does not start at the last bar, or in a hidden page. */
  setPlaying(on: boolean): boolean
  /** Both end the playing, and return nothing when there is no bar to step to. */
  stepForward(steps?: number): ReplayStep | undefined
  stepBack(): ReplayStep | undefined
}

let current: ReplayPlaybackController | undefined

onStartFresh(() => (current = undefined))

/** The release leaves a later registration alone. */
export function registerReplayPlayback(controller: ReplayPlaybackController): Release {
  current = controller
  return () => {
    if (current === controller) current = undefined
  }
}

export function getReplayPlayback(): ReplayPlaybackController | undefined {
  return current
}
