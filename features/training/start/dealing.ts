import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { confirmTrainingExit } from '#chart/host/replay/confirmTrainingExit.ts'
import { focusActiveChart } from '#chart/host/useChartStop.ts'
import { closeTrainingDock, openTrainingDock, useTrainingDock } from '#features/training/dock/trainingDocks.ts'
import { refreshOfficialStatus } from '#features/training-hub/official/OfficialWatch.ts'
import { parseOfficialAttempts, rechallengeOffer } from '#features/training/session/attempts.ts'
import { loadOfficialToday } from '#features/training/session/drillFetch.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { askRechallenge } from './askRechallenge.ts'
import { trainingStartFailureMessage } from './startFailures.ts'
import { startLocalQuestion } from './startLocalQuestion.ts'
import { openServerDrillOnChart, startOfficialDrill, startServerDrill } from './startServerDrill.ts'
import { loadTrainingQuestionPrefs } from './trainingSettings.ts'

const PATIENCE_MS = 45 * SECOND_MS
const FIRST_PROGRESS = 0.08

const IDLE = { isAsking: false, busy: false, floor: 0 }

/**
 * Whether a question is being dealt, and how far that is at least, from 0 to 1. Before one of the day's questions, the
 * day is read, and the user may be asked (`isAsking`).
 */
export const useDealing = create(() => IDLE)

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Brings training onto the chart, unless the chart can't have it, which the user is told. */
    'open-training': undefined
  }
}

const log = createLogger('dealing')

storeStartsFresh(useDealing)

interface QuestionRequest {
  /** One of the day's questions, in place of one of the user's own. */
  official?: boolean
  /** The number of the further attempt that the user has been asked about. */
  confirmedNo?: number
}

/**
 * Deals a question by what the user last chose, or the day's. Returns whether one has begun; why none has is told here.
 * A second request while one is under way does nothing, and a question of the kind that is being traded on goes on.
 */
export async function requestTrainingQuestion({
  official = false,
  confirmedNo,
}: QuestionRequest = {}): Promise<boolean> {
  const { busy, isAsking } = useDealing.getState()
  if (busy || isAsking) return false
  const { dock } = useTrainingDock.getState()
  // Practice on a question that has ended is no reason to begin none.
  const isTradedOn = dock?.mode === 'random' && !dock.isOver && dock.run?.mode !== 'practice'
  if (isTradedOn && official === (drillViewStore.getState().kind === 'official')) return true
  if (official && !(await mayReplaceResult(confirmedNo))) return false
  if (!(await confirmTrainingExit('switch-question'))) return false
  const wasTraining = useAppStore.getState().replayTrainingMode
  if (!wasTraining) eventBus.emit('open-training')
  if (!useAppStore.getState().replayTrainingMode) return false
  useDealing.setState({ busy: true, floor: FIRST_PROGRESS })
  const giveUp = new AbortController()
  const timer = setTimeout(() => {
    queuedToast.error(t('chartUi.replay.randomStartNetworkFailed'))
    giveUp.abort()
  }, PATIENCE_MS)
  const stopWatching = useAppStore.subscribe(({ replayTrainingMode }) => !replayTrainingMode && giveUp.abort())
  try {
    const hasStarted = await startQuestion(official, giveUp.signal, () => {
      // The question before this one leaves the chart, which ends its replay.
      stopWatching()
      closeTrainingDock()
    })
    if (!hasStarted) return false
    openTrainingDock('random')
    // The button that had the focus has gone with the lobby.
    focusActiveChart()
    return true
  } catch (failure) {
    if (giveUp.signal.aborted) return false
    log.warn('No question has begun.', failure)
    queuedToast.error(t(trainingStartFailureMessage(failure)))
    // Whoever asked from elsewhere is left where they were.
    if (!wasTraining) useAppStore.getState().setReplayMode(false)
    return false
  } finally {
    stopWatching()
    clearTimeout(timer)
    useDealing.setState({ busy: false, floor: 0 })
  }
}

/** Another device may have played on, so that the next attempt is not the one that this page knows of. */
async function mayReplaceResult(confirmedNo?: number): Promise<boolean> {
  useDealing.setState({ isAsking: true })
  try {
    const offer = rechallengeOffer(parseOfficialAttempts(await loadOfficialToday(null, { fresh: true })))
    if (!offer || offer.nextNo === confirmedNo) return true
    // Who refuses goes on with what is shown.
    refreshOfficialStatus()
    return await askRechallenge(offer)
  } catch {
    // The start reads the day itself, and tells why it can't.
    return true
  } finally {
    useDealing.setState({ isAsking: false })
  }
}

/** Whoever is signed in plays at the service, which keeps the future to itself. */
function startQuestion(official: boolean, signal: AbortSignal, onStarted: () => void): Promise<boolean> {
  if (official) return openServerDrillOnChart(startOfficialDrill, signal, onStarted)
  const { board, days: questionDays, bars: questionBars } = loadTrainingQuestionPrefs()
  if (currentUserId() !== null) {
    const { klineAdjust: adjust } = useChartPreferencesStore.getState()
    const options = { adjust, questionBars, questionDays, board }
    return openServerDrillOnChart((starting) => startServerDrill(options, starting), signal, onStarted)
  }
  const onProgress = (floor: number) => useDealing.setState({ floor })
  return startLocalQuestion({ board, questionBars, onProgress }, signal, onStarted)
}
