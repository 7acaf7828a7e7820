import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { confirmTrainingExit, isTrainingGuardActive } from '#chart/host/replay/confirmTrainingExit.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useOfficialLobbyBadge } from '#features/training-hub/official/useOfficialLobbyBadge.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { getActiveDrillReview } from '#state/workspace/replay/useDrillReviewStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { shownChartCount, selectActiveTimeframe } from '#state/workspace/symbols/chartSlots.ts'
import type { Face } from '#workbench/places/rows.ts'

const isIntraday = (state: AppState) => selectActiveTimeframe(state) === 'intraday'

/**
 * Starts a replay on the active chart, or training. A plain replay that runs already goes on, wherever it is. Returns
 * false when the request is refused. After a question to the user, the start may follow later.
 */
export function handleReplayRequest(training = false): boolean {
  const refuse = (key: string) => {
    queuedToast.warning(t(key))
    return false
  }
  if (training && shownChartCount(useAppStore.getState()) > 1) {
    return refuse('toolbar.topbar.trainingSingleChartOnly')
  }
  // The review gives the chart back with the user's own instrument, which is the one that is asked about.
  if (getActiveDrillReview()) eventBus.emit('replay:exit-request')
  if (isIntraday(useAppStore.getState())) {
    queuedToast.info(t('chartUi.intraday.noReplay'))
    return false
  }
  // The bars of a question exist only for it.
  if (!training && isExternalFeedChart(chartIdOf(0))) return refuse('drillSessionUi.noReplayDuringDrill')
  if (!training && isTrainingGuardActive()) {
    void confirmTrainingExit('switch-to-replay').then((isConfirmed) => isConfirmed && start(training))
  } else {
    start(training)
  }
  return true
}

function start(training: boolean): void {
  const { replayMode, replayTrainingMode, setReplayMode, setReplayTrainingMode, visitMainChart } =
    useAppStore.getState()
  if (replayMode && replayTrainingMode !== training) setReplayMode(false)
  // Questions stand on the main chart, which a narrow window may not show yet.
  if (training) visitMainChart()
  setReplayMode(true)
  if (training) setReplayTrainingMode(true)
  eventBus.emit('show-chart')
}

export function toggleReplay(): void {
  if (getActiveDrillReview() || isReplaying(useAppStore.getState())) eventBus.emit('replay:exit-request')
  else handleReplayRequest()
}

/** Opens the lobby, where a question is chosen. */
export function toggleTraining(): void {
  if (useAppStore.getState().replayTrainingMode) eventBus.emit('replay:exit-request')
  else handleReplayRequest(true)
}

export function useReplayFace(): Face {
  return useFace(useAppStore(isReplaying), 'chartUi.replay.exit', 'chartUi.replay.buttonTooltip')
}

/** Until training is open, the button also says how the user stands with the day's question. */
export function useTrainingFace(): Face {
  const isOn = useAppStore((state) => state.replayTrainingMode)
  const badge = useOfficialLobbyBadge((official) => official.badge)
  const face = useFace(isOn, 'miscUi.training.dock.leave', 'toolbar.topbar.trainingTooltip')
  if (!badge || isOn || face.isDisabled) return face
  return { ...face, count: badge.text, value: badge.text, tooltip: badge.tip }
}

function isReplaying({ replayMode, replayTrainingMode }: AppState): boolean {
  return replayMode && !replayTrainingMode
}

function useFace(isOn: boolean, onKey: string, offKey: string): Face {
  useI18n()
  const isDisabled = useAppStore(isIntraday) && !isOn
  return { isOn, isDisabled, tooltip: t(isOn ? onKey : isDisabled ? 'chartUi.intraday.noReplay' : offKey) }
}
