import { createStore } from 'zustand'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { replayStepDelayMs } from '#state/workspace/replay/replayBars.ts'
import { registerReplayPlayback, type ReplayPlaybackController, type ReplayStep } from './replayPlaybackSlot.ts'

const workspace = useAppStore.getState

export function hasNextReplayBar({ replaySnapshot, replayIndex }: AppState): boolean {
  return !!replaySnapshot && replayIndex < replaySnapshot.candles.length - 1
}

/** Steps the workspace's replay, by hand or by the clock. It stops at the last bar, and never turns the chart live. */
export class ReplayPlayback implements ReplayPlaybackController {
  readonly view = createStore(() => ({ isPlaying: false }))
  private readonly timer = new Timer()

  get isPlaying(): boolean {
    return this.view.getState().isPlaying
  }

  /** Makes it the registered controller until the release is called. */
  start(): Release {
    return releaseAll(
      registerReplayPlayback(this),
      pageVisibility.onChange(() => pageVisibility.isPageHidden() && this.setPlaying(false)),
      // The next bar is also missing while the timeframe changes.
      useAppStore.subscribe((state) => this.isPlaying && !hasNextReplayBar(state) && this.setPlaying(false)),
      () => this.setPlaying(false),
    )
  }

  setPlaying(on: boolean): boolean {
    if (on && (!hasNextReplayBar(workspace()) || pageVisibility.isPageHidden())) return false
    if (on === this.isPlaying) return true
    this.view.setState({ isPlaying: on })
    if (on) this.waitForNextBar()
    else this.timer.clear()
    return true
  }

  stepForward(steps = 1): ReplayStep | undefined {
    if (!(steps >= 1)) return undefined
    this.setPlaying(false)
    return move(Math.floor(steps))
  }

  stepBack(): ReplayStep | undefined {
    this.setPlaying(false)
    return move(-1)
  }

  private waitForNextBar(): void {
    this.timer.start(replayStepDelayMs(workspace().replaySpeed), () => {
      // The wait begins first, so that the work of a step does not slow the playing down.
      this.waitForNextBar()
      move(1)
    })
  }
}

function move(steps: number): ReplayStep | undefined {
  const { replaySnapshot, replayIndex: from, setReplayIndex } = workspace()
  if (!replaySnapshot) return undefined
  const to = clamp(from + steps, 0, replaySnapshot.candles.length - 1)
  if (to === from) return undefined
  setReplayIndex(to)
  return { from, to }
}
