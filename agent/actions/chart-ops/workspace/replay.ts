// The replay of one chart. While somebody trains on a chart, nothing here acts.
import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { mountedChart } from '#chart/host/linking/mountedCharts.ts'
import { getReplayPlayback, type ReplayPlaybackController } from '#chart/host/replay/replayPlaybackSlot.ts'
import { BAR_SIZES } from '#market-data/bars/options.ts'
import { MAX_REPLAY_STEPS, type ReplayOp } from '#packages/core/agent/actions/ChartOp.ts'
import { isReplaySpeed } from '#packages/core/chart/replaySpeed.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { loadEarlierBars } from './chartView.ts'

/**
 * Taken back by undoReplayOp, which tells three cases apart by two fields. A fresh start has
 * `started` true, a jump back within a running replay has `started` false and a `cursorMs`, and an
 * exit has `started` false and `cursorMs` null.
 */
interface ReplayRunUndo {
  chartIndex: number
  /** Where a replay stood on this chart before, if one did. */
  previousCursorMs: number | null
  previousActiveChartIndex: number
  /** The operation began a replay. */
  started: boolean
  /** Where the replay stood afterwards. Null after its end. */
  cursorMs: number | null
}

/**
 * The `mode` key tells these from a ReplayRunUndo. Each variant keeps both the old and the new
 * value where the undo has to check that the user hasn't changed it since.
 */
type ReplayControlUndo = { chartIndex: number } & (
  | { mode: 'speed'; previousSpeed: number; speed: number }
  | { mode: 'step'; fromIndex: number; toIndex: number }
  | { mode: 'pause' }
  | { mode: 'play'; started: boolean; previousSpeed?: number; speed?: number }
)

export type ReplayUndo = ReplayRunUndo | ReplayControlUndo

type Control = Exclude<ReplayOp, { op: 'start' | 'exit' }>

/**
 * With a check each 50 ms this comes to about 100 checks before the wait gives up.
 */
const CONTROLS_WAIT_MS = 5000
const CONTROLS_CHECK_MS = 50

/**
 * Call it again after a setter. A state taken earlier is a snapshot and doesn't show what the
 * setter did.
 */
const workspace = useAppStore.getState

/** Waits only when earlier bars have to be loaded for the start. */
export function applyReplayOp(chartIndex: number, op: ReplayOp): ReplayUndo | Promise<ReplayUndo> {
  // Comes before anything else, so a training also refuses an exit.
  if (workspace().replayTrainingMode) throw new ChartOpError('replay_unavailable')
  const isActive = isReplayOn(chartIndex)
  if (op.op !== 'start' && op.op !== 'exit') {
    if (!isActive) throw new ChartOpError('replay_not_active')
    return applyReplayControl(chartIndex, op)
  }
  // Filled before the first change, since startReplay may switch the active chart and move the
  // cursor.
  const undo: ReplayRunUndo = {
    chartIndex,
    previousCursorMs: isActive ? workspace().replayCursorTime : null,
    previousActiveChartIndex: workspace().activeChartIndex,
    started: false,
    cursorMs: null,
  }
  if (op.op === 'start') return startReplay(op.barMs, undo, isActive)
  if (!isActive) throw new ChartOpError('view_no_change')
  workspace().setReplayMode(false)
  // The setter reports nothing, so the state is read again to see whether the replay has ended.
  if (workspace().replayMode) throw new ChartOpError('replay_unavailable')
  return undo
}

/**
 * Doesn't check that a replay runs on the chart. applyReplayOp does so before it calls this.
 */
export function applyReplayControl(chartIndex: number, op: Control): ReplayControlUndo {
  const { replaySpeed: previousSpeed } = workspace()
  // Handled before the playback is looked up, since the speed lives in the store and can be set
  // without the controls.
  if (op.op === 'set_speed') {
    if (!isReplaySpeed(op.speed)) throw new ChartOpError('invalid_params')
    if (op.speed === previousSpeed) throw new ChartOpError('view_no_change')
    setSpeed(op.speed)
    return { chartIndex, mode: 'speed', previousSpeed, speed: op.speed }
  }
  const playback = getReplayPlayback()
  if (!playback) throw new ChartOpError('chart_unavailable')
  if (op.op === 'step') {
    // Written as a negation so that NaN is refused too, as it fails both comparisons.
    if (!(op.steps >= 1 && op.steps <= MAX_REPLAY_STEPS)) throw new ChartOpError('invalid_params')
    const step = playback.stepForward(op.steps)
    if (!step) throw new ChartOpError('view_no_change')
    return { chartIndex, mode: 'step', fromIndex: step.from, toIndex: step.to }
  }
  // Without a speed of its own, `play` keeps the current one.
  if (op.op === 'play') return play(chartIndex, op.speed ?? previousSpeed, playback)
  if (!playback.isPlaying) throw new ChartOpError('view_no_change')
  demandTaken(playback.setPlaying(false))
  return { chartIndex, mode: 'pause' }
}

/**
 * Covers starting, changing the speed, or both. Paused at speed 1 and asked for 2, it returns
 * `started: true, previousSpeed: 1, speed: 2`. Already playing at 2 and asked for 2, it throws
 * `view_no_change`.
 */
function play(chartIndex: number, speed: number, playback: ReplayPlaybackController): ReplayControlUndo {
  const { replaySpeed: previousSpeed } = workspace()
  const started = !playback.isPlaying
  const isNewSpeed = speed !== previousSpeed
  if (!started && !isNewSpeed) throw new ChartOpError('view_no_change')
  if (isNewSpeed) setSpeed(speed)
  if (started && !playback.setPlaying(true)) {
    // The speed was set first, so it has to go back when playing is refused. Otherwise a failed
    // operation would leave a change without an undo.
    if (isNewSpeed) workspace().setReplaySpeed(previousSpeed)
    throw new ChartOpError('replay_unavailable')
  }
  return { chartIndex, mode: 'play', started, ...(isNewSpeed && { previousSpeed, speed }) }
}

/** `force` leaves the user's changes out of account, for an operation that takes back its own half. */
export function undoReplayOp(undo: ReplayUndo, { force = false } = {}): void {
  if ('mode' in undo) return undoReplayControl(undo)
  const { chartIndex, previousCursorMs, previousActiveChartIndex, started, cursorMs } = undo
  // An exit is the case that leaves no cursor and has begun nothing.
  const isExit = cursorMs === null && !started
  // The user has ended the replay, or an earlier undo was interrupted after it.
  if (started && !workspace().replayMode) return
  // After an exit, any running replay counts as the user's change. In the other cases the replay
  // must still be on this chart, outside a training.
  const isAsLeft = isExit ? !workspace().replayMode : isReplayOn(chartIndex) && !workspace().replayTrainingMode
  if (!isAsLeft && !force) throw new ChartOpError('chart_changed')
  if (started) {
    workspace().setReplayMode(false)
    workspace().setActiveChartIndex(previousActiveChartIndex)
  } else if (previousCursorMs !== null) {
    // The replay has to run before the bar is looked up, because barsOf then reads the replay's
    // own bars, and the index must fit those.
    if (isExit) beginReplayOn(chartIndex)
    const index = barIndexAt(chartIndex, previousCursorMs)
    // Ends the replay that was just begun again, so that a failed undo of an exit doesn't leave
    // one running.
    if (index < 0 && isExit) workspace().setReplayMode(false)
    if (index < 0) throw new ChartOpError('anchor_out_of_range')
    workspace().setReplayIndex(index)
  }
}

/** After the end of the replay there is nothing left to take back. */
export function undoReplayControl(undo: ReplayControlUndo): void {
  const { replayMode, replayTrainingMode, replayIndex, replaySpeed, setReplaySpeed, setReplayIndex } = workspace()
  if (!replayMode) return
  if (!isReplayOn(undo.chartIndex) || replayTrainingMode) throw new ChartOpError('chart_changed')
  if (undo.mode === 'speed') {
    // Another speed by now is the user's choice and isn't overwritten.
    if (replaySpeed !== undo.speed) throw new ChartOpError('chart_changed')
    return setReplaySpeed(undo.previousSpeed)
  }
  if (undo.mode === 'step') {
    if (replayIndex !== undo.toIndex) throw new ChartOpError('chart_changed')
    // The index moves before the tick goes out, so a listener that reads the store finds the bar
    // it is told of.
    setReplayIndex(undo.fromIndex)
    return eventBus.emit('replay:tick', { index: undo.fromIndex, phase: -1 })
  }
  const playback = getReplayPlayback()
  if (!playback) throw new ChartOpError('chart_changed')
  if (undo.mode === 'pause') {
    // If the user is already playing again, there is nothing to do and no error.
    if (!playback.isPlaying) demandTaken(playback.setPlaying(true))
    return
  }
  // The two halves are taken back separately. If `play` went from speed 1 to 2 and the user then
  // chose another, that speed stays, but playing still stops.
  if (undo.previousSpeed !== undefined && replaySpeed === undo.speed) setReplaySpeed(undo.previousSpeed)
  if (undo.started && playback.isPlaying) demandTaken(playback.setPlaying(false))
}

/** Begins at the bar that holds the time. */
function startReplay(barMs: number, before: ReplayRunUndo, isActive: boolean): ReplayRunUndo | Promise<ReplayRunUndo> {
  const { chartIndex, previousCursorMs } = before
  // Also refuses NaN, infinite and fractional times.
  if (!Number.isSafeInteger(barMs) || barMs <= 0) throw new ChartOpError('invalid_params')
  if (chartTimeframeOf(workspace(), chartIndex) === 'intraday') throw new ChartOpError('replay_not_in_intraday')
  // A chart without bars has no first bar and is refused like one that isn't mounted.
  const [chart, firstBar] = [mountedChart(chartIndex), barsOf(chartIndex)[0]]
  if (!chart || !firstBar) throw new ChartOpError('chart_unavailable')
  // The bars of a review exist only for it.
  if (isExternalFeedChart(chartIdOf(0))) throw new ChartOpError('replay_unavailable')
  // Runs at once or after loading, so it reads the bars anew. Pages loaded in front shift the
  // indexes.
  const begin = () => {
    // Takes the last bar that begins at or before the time. With bars at 100, 200 and 300, a
    // `barMs` of 250 gives index 1 and a cursor of 200. Before the first bar the index is -1 and
    // the cursor undefined.
    const index = barsOf(chartIndex).findLastIndex(({ time }) => time <= barMs)
    const cursorMs = barsOf(chartIndex)[index]?.time
    if (cursorMs === undefined) throw new ChartOpError('anchor_out_of_range')
    // Going forward would show what the replay still hides.
    if (previousCursorMs !== null && cursorMs > previousCursorMs) throw new ChartOpError('replay_unavailable')
    if (previousCursorMs === cursorMs) throw new ChartOpError('view_no_change')
    const undo = { ...before, started: !isActive, cursorMs }
    if (!isActive) beginReplayOn(chartIndex)
    workspace().setReplayIndex(index)
    // Reads back whether the store has taken both the replay and the cursor.
    if (isReplayOn(chartIndex) && workspace().replayCursorTime === cursorMs) return undo
    // Needs `force`, since the state isn't as the undo expects and would otherwise raise
    // `chart_changed` before anything was taken back.
    undoReplayOp(undo, { force: true })
    throw new ChartOpError('replay_unavailable')
  }
  // Enough bars are there, so the caller gets its undo without a promise.
  if (firstBar.time <= barMs) return begin()
  // Only the active chart gets earlier pages.
  workspace().setActiveChartIndex(chartIndex)
  // The indicators need the past of the first bar that shows.
  return loadEarlierBars(chart, barMs, BAR_SIZES.firstPage).then(begin)
}

/** A replay on another chart ends. */
function beginReplayOn(chartIndex: number): void {
  // setReplayMode is given no chart, so the right one has to be active before the replay is
  // switched on.
  workspace().setActiveChartIndex(chartIndex)
  workspace().setReplayMode(false)
  workspace().setReplayMode(true)
}

function isReplayOn(chartIndex: number): boolean {
  const { replayMode, replayChartIndex } = workspace()
  // The chart index counts only while the replay mode is on.
  return replayMode && replayChartIndex === chartIndex
}

/** A running replay has bars of its own. */
function barsOf(chartIndex: number) {
  const { replaySnapshot, chartSessions } = workspace()
  // The snapshot is used only for the chart that is replayed. Other charts fall back to the bars
  // of their session, or to an empty list.
  const own = isReplayOn(chartIndex) ? replaySnapshot?.candles : undefined
  return own ?? chartSessions[chartIdOf(chartIndex)]?.candles ?? []
}

function barIndexAt(chartIndex: number, timeMs: number): number {
  // Wants the exact bar, unlike the start, and gives -1 if it isn't there.
  return barsOf(chartIndex).findIndex(({ time }) => time === timeMs)
}

function setSpeed(speed: number): void {
  workspace().setReplaySpeed(speed)
  // Shows whether the store has accepted the speed, as the setter itself doesn't tell.
  demandTaken(workspace().replaySpeed === speed)
}

function demandTaken(hasTaken: boolean): void {
  if (!hasTaken) throw new ChartOpError('replay_unavailable')
}

/** The controls load with the first replay, and have nothing to step through until its bars are cut. */
export async function waitForReplayControls(signal: AbortSignal | undefined): Promise<void> {
  const deadline = Date.now() + CONTROLS_WAIT_MS
  // Neither a timeout nor an abort throws. The caller learns of missing controls when
  // applyReplayControl raises `chart_unavailable`.
  while (!getReplayPlayback() && Date.now() < deadline && !signal?.aborted) await delay(CONTROLS_CHECK_MS)
}
