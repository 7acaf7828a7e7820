import { createStore } from 'zustand'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'
import {
  registerReplayPlayback,
  type ReplayPlaybackController,
  type ReplayStep,
} from '#chart/host/replay/replayPlaybackSlot.ts'
import { higherDrillViewTimeframe } from '#features/training/feed/drillViews.ts'
import { advanceDrill, isDrillQueueBusy, waitDrillQueueIdle } from '#features/training/session/drillQueue.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { registerShortcut, takeKey } from '#state/shortcuts/shortcutDispatcher.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { replayStepDelayMs } from '#state/workspace/replay/replayBars.ts'
import type { RoundSteps } from './roundRecords.ts'
import type { TrainingDock } from './TrainingDock.ts'

/** A key that is held this long plays until it is let go. */
const HOLD_MS = 300
/** The service is asked this often at most. At higher speeds it moves several bars at once. */
const MIN_DRILL_TICK_MS = 200

/** What keeps the bars still while the user is at it. */
export type PlaybackHold = 'order' | 'line' | 'editor' | 'slider' | 'scale'

/** Moves a question on, by hand or by the clock. The keys and the agent reach it as the replay's playback. */
export class TrainingPlayback extends Owner implements ReplayPlaybackController {
  readonly view = createStore(() => ({ isPlaying: false, isSpaceDown: false, isRightDown: false }))
  private readonly clock = new Timer()
  private readonly keyHold = new Timer()
  private isHeld = false
  /** A press that waits for the answer to the one before, or for an order. */
  private isStepDue = false
  private readonly holds = new Set<PlaybackHold>()
  private resumes = false
  private steps: RoundSteps = { manualSteps: 0, autoSteps: 0 }

  constructor(private readonly dock: TrainingDock) {
    super()
    const pan = (direction: 'left' | 'right') => () => eventBus.emit('chart:pan', { direction })
    this.own(registerReplayPlayback(this))
    this.own(takeKey('ArrowRight', ({ repeat }) => this.press(repeat)))
    this.own(registerShortcut('REPLAY_STEP_FORWARD', pan('right')))
    this.own(registerShortcut('REPLAY_STEP_BACKWARD', pan('left')))
    this.own(listen(window, 'keydown', ({ key }: KeyboardEvent) => key === ' ' && this.lightSpace(true)))
    this.own(
      listen(window, 'keyup', ({ key }: KeyboardEvent) => {
        if (key === 'ArrowRight') this.letGo()
        if (key === ' ') this.lightSpace(false)
      }),
    )
    this.own(
      listen(window, 'blur', () => {
        this.letGo()
        this.lightSpace(false)
      }),
    )
    this.own(pageVisibility.onChange(() => pageVisibility.isPageHidden() && this.setPlaying(false)))
    this.own(() => {
      this.keyHold.clear()
      this.setPlaying(false)
    })
  }

  get isPlaying(): boolean {
    return this.view.getState().isPlaying
  }

  /** The user's own choice, after which a hold resumes nothing. */
  setPlaying(on: boolean): boolean {
    this.resumes = false
    return this.play(on)
  }

  /** Pauses the playing until every hold has been released. */
  hold(reason: PlaybackHold): void {
    this.holds.add(reason)
    if (!this.isPlaying) return
    this.resumes = true
    this.play(false)
  }

  /** After something that was refused, the user wants to look at it before the bars go on. */
  release(reason: PlaybackHold, { resume = true } = {}): void {
    this.holds.delete(reason)
    if (!resume) this.resumes = false
    if (!this.resumes || this.holds.size > 0) return
    this.resumes = false
    this.play(true)
  }

  private play(on: boolean): boolean {
    if (on && (!this.dock.hasNextBar || this.dock.view.getState().isActing || pageVisibility.isPageHidden()))
      return false
    if (on === this.isPlaying) return true
    this.view.setState({ isPlaying: on })
    if (on) this.waitForTick()
    else this.clock.clear()
    return true
  }

  stepForward(): ReplayStep | undefined {
    this.setPlaying(false)
    if (!this.dock.hasNextBar) return undefined
    void this.stepOneBar()
    const { replayIndex: from } = useAppStore.getState()
    return { from, to: from + 1 }
  }

  /** What has been shown cannot be unseen. */
  stepBack(): undefined {
    return undefined
  }

  takeSteps(): RoundSteps {
    const { steps } = this
    this.steps = { manualSteps: 0, autoSteps: 0 }
    return steps
  }

  private async stepOneBar(): Promise<void> {
    if (this.isStepDue) return
    const { dock } = this
    const { isActing } = dock.view.getState()
    if (isActing || (dock.isServerRun && isDrillQueueBusy())) {
      this.isStepDue = true
      // After an order that was refused, the user wants to try again on the same bar.
      const mayGoOn = !isActing || (await dock.orderDone)
      if (mayGoOn && dock.isServerRun) await waitDrillQueueIdle()
      this.isStepDue = false
      if (!mayGoOn) return
    }
    await this.advance(1, 'manualSteps')
  }

  private waitForTick(): void {
    const stepMs = replayStepDelayMs(useAppStore.getState().replaySpeed)
    const tickMs = this.dock.isServerRun ? Math.max(stepMs, MIN_DRILL_TICK_MS) : stepMs
    this.clock.start(tickMs, () => {
      // The wait begins first, so that the work of a step does not slow the playing down.
      this.waitForTick()
      // A slow service slows the playing down: steps that pile up would run on after the user has stopped them.
      if (!isDrillQueueBusy()) void this.advance(Math.round(tickMs / stepMs), 'autoSteps')
    })
  }

  private async advance(count: number, counter: keyof RoundSteps): Promise<void> {
    const { dock } = this
    if (dock.isDisposed || !dock.run || !dock.hasNextBar) return void this.setPlaying(false)
    if (dock.run.status === 'finished' && !(await dock.restartRound())) return void this.setPlaying(false)
    if (dock.isServerRun) await this.advanceAtService(count, counter)
    else {
      dock.runTrainingCommand({ type: 'advance' })
      this.steps[counter]++
      dock.alignReplay()
      dock.reportLastEvent()
    }
    if (dock.run.status === 'finished' && !dock.isServerRun) dock.finalizeRound(dock.run, 'finished')
    if (!dock.hasNextBar) this.setPlaying(false)
    else if (dock.run.status === 'finished') await dock.goOnAfterRound()
  }

  /** On a longer timeframe, a step ends with a bar of that timeframe. */
  private async advanceAtService(count: number, counter: keyof RoundSteps): Promise<void> {
    const heldBars = drillViewStore.getState().bars.length
    const until = higherDrillViewTimeframe(this.dock.chartId)
    const result = await advanceDrill(count, until && { until })
    if (!result || this.dock.isDisposed) return void this.setPlaying(false)
    this.steps[counter] += result.advanced
    this.dock.adoptDrillResult(heldBars, 'finished')
  }

  /**
   * Returns false while a drawing tool is in hand, whose crosshair the key moves, and when the question has no further
   * bar: the key then moves the chart. One that is still held from playing does not.
   */
  private press(isRepeat: boolean): boolean {
    if (!isPointerTool(useDrawingsStore.getState().currentTool)) return false
    if (!this.dock.hasNextBar && !this.view.getState().isRightDown) return false
    if (isRepeat) return true
    this.view.setState({ isRightDown: true })
    this.stepForward()
    this.keyHold.start(HOLD_MS, () => (this.isHeld = this.setPlaying(true)))
    return true
  }

  private lightSpace(isSpaceDown: boolean): void {
    if (isSpaceDown !== this.view.getState().isSpaceDown) this.view.setState({ isSpaceDown })
  }

  private letGo(): void {
    if (this.view.getState().isRightDown) this.view.setState({ isRightDown: false })
    this.keyHold.clear()
    if (this.isHeld) this.setPlaying(false)
    this.isHeld = false
  }
}
