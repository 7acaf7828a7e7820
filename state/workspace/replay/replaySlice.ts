import { t } from '#app/i18n/i18n.ts'
import { countBefore } from '#market-data/bars/candleFacts.ts'
import { DEFAULT_REPLAY_SPEED, isReplaySpeed } from '#packages/core/chart/replaySpeed.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import type { AppState, SliceAccess } from '#state/workspace/AppState.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { chartIdOf, isChartSessionReady, type ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { showsSymbol, showsTimeframe } from '#state/workspace/sessions/sessionSeries.ts'
import { shownChartCount } from '#state/workspace/symbols/chartSlots.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { barEndTime, replayCutoffTime, toReplayPhase, type ReplayPhase } from './replayBars.ts'
import { blindQuestionOf } from './useTrainingBlindStore.ts'

interface ReplayPosition {
  /** A copy of the replayed chart's session, which live prices no longer reach. */
  replaySnapshot: ChartSession | null
  /** The current bar in the snapshot, or -1. */
  replayIndex: number
  /** The time of that bar. It outlasts the snapshot while the timeframe changes. */
  replayCursorTime: number | null
  replayPhase: ReplayPhase
  /**
   * From a change of the timeframe until the user moves: the time that they had reached. No bar of the new series that
   * ends after it may be shown.
   */
  replayRebaseCutoffTime: number | null
}

interface TrainingGuard {
  active: boolean
  /** Never true while `active` is false. */
  hasPosition: boolean
}

interface ReplayState extends ReplayPosition {
  replayMode: boolean
  replayChartIndex: number | null
  replayTrainingMode: boolean
  /** In training: the user is choosing the bar at which to begin on the chart's own instrument. */
  isChoosingTrainingStart: boolean
  replayTrainingGuard: TrainingGuard
  /** A change of timeframe is refused when it would land on a bar that ends at or before this time. */
  replayRebaseFloorTime: number | null
  /** While the timeframe changes: the position to return to if the new series has no bar for it. */
  positionBeforeRebase: ReplayPosition | null
}

/** Bar replay on one chart. */
export interface ReplaySlice extends ReplayState {
  replaySpeed: number

  /** Starts on the active chart, without a position. */
  setReplayMode: (isOn: boolean) => void
  /** Training needs replay, and a grid of one chart. */
  setReplayTrainingMode: (isOn: boolean) => void
  chooseTrainingStart: (isChoosing: boolean) => void
  setReplayTrainingGuard: (guard: Partial<TrainingGuard>) => void
  setReplayRebaseFloorTime: (timeMs: number | null) => void
  setReplayPhase: (phase: number) => void
  /** The first position freezes the snapshot. A negative index clears the position. */
  setReplayIndex: (index: number, phase?: number) => void
  setReplaySpeed: (speed: number) => void
  /** Puts the earlier bars that the chart has loaded since in front of the snapshot. */
  extendReplayHistory: () => void
  /** When only the timeframe changes, it drops the snapshot and keeps the moment for `rebaseReplayToSession`. */
  prepareReplaySeriesChange: (chartId: string, symbol: StockInfo | null, timeframe: string) => void
  /** Finds that moment in the newly loaded series, or else returns to the old timeframe with a warning. */
  rebaseReplayToSession: (chartId: string) => void
}

const NO_GUARD: TrainingGuard = { active: false, hasPosition: false }

const NO_POSITION: ReplayPosition = {
  replaySnapshot: null,
  replayIndex: -1,
  replayCursorTime: null,
  replayPhase: -1,
  replayRebaseCutoffTime: null,
}

const REPLAY_OFF: ReplayState = {
  ...NO_POSITION,
  replayMode: false,
  replayChartIndex: null,
  replayTrainingMode: false,
  isChoosingTrainingStart: false,
  replayTrainingGuard: NO_GUARD,
  replayRebaseFloorTime: null,
  positionBeforeRebase: null,
}

export function createReplaySlice({ get, set, save }: SliceAccess): ReplaySlice {
  function replayedSession(): ChartSession | undefined {
    const { replayChartIndex, chartSessions } = get()
    return replayChartIndex === null ? undefined : chartSessions[chartIdOf(replayChartIndex)]
  }

  function returnToOldTimeframe(chartId: string, messageKey: string): void {
    const position = get().positionBeforeRebase
    if (!position?.replaySnapshot) return
    set({ ...position, positionBeforeRebase: null })
    get().setChartSessionTimeframe(chartId, position.replaySnapshot.timeframe)
    eventBus.emit('store:toast', { type: 'warning', message: t(messageKey) })
  }

  return {
    ...REPLAY_OFF,
    replaySpeed: DEFAULT_REPLAY_SPEED,

    setReplayMode(isOn) {
      if (isOn === get().replayMode) return
      if (!isOn) return set(REPLAY_OFF)
      countFeatureUse('replay')
      set({
        ...REPLAY_OFF,
        replayMode: true,
        replayChartIndex: get().activeChartIndex,
        replaySpeed: DEFAULT_REPLAY_SPEED,
      })
    },

    setReplayTrainingMode(isOn) {
      const { replayMode, replayTrainingMode, replaySpeed } = get()
      if (isOn && replayMode && shownChartCount(get()) === 1) {
        set({
          replayTrainingMode: true,
          replayPhase: -1,
          replaySpeed: replayTrainingMode ? replaySpeed : DEFAULT_REPLAY_SPEED,
        })
      } else {
        set({ replayTrainingMode: false, replayPhase: -1, replayTrainingGuard: NO_GUARD })
      }
    },

    chooseTrainingStart: (isChoosingTrainingStart) => set({ isChoosingTrainingStart }),

    setReplayTrainingGuard(guard) {
      const current = get().replayTrainingGuard
      const active = guard.active ?? current.active
      const hasPosition = active && (guard.hasPosition ?? current.hasPosition)
      if (active !== current.active || hasPosition !== current.hasPosition)
        set({ replayTrainingGuard: { active, hasPosition } })
    },

    setReplayRebaseFloorTime: (timeMs) => set({ replayRebaseFloorTime: isFiniteNumber(timeMs) ? timeMs : null }),

    setReplayPhase(phase) {
      if (get().replayMode) set({ replayPhase: toReplayPhase(phase) })
    },

    setReplayIndex(index, phase = -1) {
      if (!Number.isInteger(index)) return
      if (index < 0) return set(NO_POSITION)
      const session = replayedSession()
      const snapshot = get().replaySnapshot ?? (isChartSessionReady(session) ? freeze(session) : null)
      if (!snapshot || !get().replayMode) return
      // A question that began with the newest bar would be over at once.
      const last = Math.max(0, snapshot.candles.length - (get().isChoosingTrainingStart ? 2 : 1))
      const position = positionAt(snapshot, clamp(index, 0, last), toReplayPhase(phase))
      set({ ...position, isChoosingTrainingStart: false })
      recordFirstRunAction('use-replay')
    },

    setReplaySpeed(replaySpeed) {
      if (isReplaySpeed(replaySpeed)) save({ replaySpeed })
    },

    extendReplayHistory() {
      const { replaySnapshot: snapshot, replayIndex } = get()
      const session = replayedSession()
      const first = snapshot?.candles[0]
      if (!snapshot || !first || !session || isExternalFeedChart(session.chartId)) return
      if (!showsSymbol(session, snapshot.symbol) || session.seriesTimeframe !== snapshot.seriesTimeframe) return
      const count = countBefore(session.candles, first.time)
      if (count === 0) return
      const candles = session.candles.slice(0, count).concat(snapshot.candles)
      set({ replaySnapshot: { ...snapshot, candles }, replayIndex: replayIndex + count })
    },

    prepareReplaySeriesChange(chartId, symbol, timeframe) {
      const { replaySnapshot: snapshot, replayIndex, replayPhase, replayCursorTime, replayRebaseCutoffTime } = get()
      if (!snapshot || replayedSession()?.chartId !== chartId || isExternalFeedChart(chartId)) return
      if (!showsSymbol(snapshot, symbol) || showsTimeframe(snapshot, timeframe)) return
      set({
        ...NO_POSITION,
        replayCursorTime,
        replayRebaseCutoffTime: replayReachedTime(get()) ?? replayCursorTime,
        positionBeforeRebase: { ...positionAt(snapshot, replayIndex, replayPhase), replayRebaseCutoffTime },
      })
    },

    rebaseReplayToSession(chartId) {
      const { replaySnapshot, replayCursorTime, replayRebaseCutoffTime, replayRebaseFloorTime } = get()
      const session = replayedSession()
      if (replaySnapshot || replayCursorTime === null || session?.chartId !== chartId) return
      if (session.loading || session.freshness === 'switching') return

      const { candles } = session
      const cutoff = replayRebaseCutoffTime ?? replayCursorTime
      const index = lastIndexWhere(candles.length, (at) => barEndTime(session, candles[at]!) <= cutoff)
      const bar = candles[index]
      if (!bar) {
        const mayHaveOne = session.error !== null || (candles.length > 0 && !session.noMoreHistory)
        return returnToOldTimeframe(
          chartId,
          mayHaveOne ? 'chartUi.chartShell.barsFromThenNotLoaded' : 'chartUi.replay.shell.timeframeNoHistory',
        )
      }
      if (replayRebaseFloorTime !== null && barEndTime(session, bar) <= replayRebaseFloorTime) {
        return returnToOldTimeframe(chartId, 'chartUi.replay.shell.timeframeTrainingUnfinished')
      }
      set({ ...positionAt(freeze(session), index, -1), replayRebaseCutoffTime: cutoff, positionBeforeRebase: null })
    },
  }
}

/**
 * Whether a replay has begun that shows this instrument. Its price of today would give away how the replay ends, so
 * every other place hides it. While the user is choosing the start, the chart itself still shows all bars.
 *
 * A blind question hides every instrument: a single price that is missing would tell which one it is about.
 */
export function isReplayed(
  { replayCursorTime, replayChartIndex, replaySnapshot, chartSessions }: AppState,
  stock: StockInfo | null,
): boolean {
  if (replayCursorTime === null || replayChartIndex === null) return false
  if (blindQuestionOf(replayChartIndex)) return true
  return isSameInstrument(replaySnapshot?.symbol ?? chartSessions[chartIdOf(replayChartIndex)]?.symbol, stock)
}

/** Whether the chart is covered because another one replays its instrument. */
export function isCoveredByReplay(chartIndex: number, state: AppState): boolean {
  return state.replayChartIndex !== chartIndex && isReplayed(state, state.getChartSession(chartIdOf(chartIndex)).symbol)
}

/** Returns the key of the text that says why a replayed instrument's prices are hidden. */
export function hiddenReasonKey({ replayTrainingMode }: AppState): string {
  return replayTrainingMode ? 'rightPanel.row.hiddenInTraining' : 'rightPanel.row.hiddenInReplay'
}

/**
 * Returns the time that the user has reached. After a change to a longer timeframe, the last bar that is shown may end
 * before it, and another change must not take the user back to there.
 */
export function replayReachedTime(position: ReplayPosition): number | undefined {
  const { replaySnapshot, replayIndex, replayPhase, replayRebaseCutoffTime } = position
  if (replayRebaseCutoffTime !== null) return replayRebaseCutoffTime
  return replaySnapshot ? replayCutoffTime(replaySnapshot, replayIndex, replayPhase) : undefined
}

function freeze(session: ChartSession): ChartSession {
  return { ...session, candles: [...session.candles], lastMutation: null }
}

function positionAt(replaySnapshot: ChartSession, replayIndex: number, replayPhase: ReplayPhase): ReplayPosition {
  const replayCursorTime = replaySnapshot.candles[replayIndex]?.time ?? null
  return { replaySnapshot, replayIndex, replayCursorTime, replayPhase, replayRebaseCutoffTime: null }
}
