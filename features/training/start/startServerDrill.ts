/*
 * Gets a question from the service and puts it on the main chart. Two functions only obtain the
 * question, either the user's own or the day's, and a third opens what such a function returns.
 * The opening does all its waiting first, checks the signal after each wait, and then changes the
 * stores and the chart without a further await, so an abort cannot leave it half done. If the
 * chart does not take the bars, the question is cleared away again and a `TrainingStartError` is
 * thrown.
 */
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { drillApi } from '#features/training/session/drillApi.ts'
import { parseOfficialAttempts } from '#features/training/session/attempts.ts'
import { loadOfficialToday } from '#features/training/session/drillFetch.ts'
import { waitForLeftQuestion } from '#features/training/session/drillQueue.ts'
import { applyDrillView, clearDrillView, questionSymbol } from '#features/training/session/drillViewStore.ts'
import { attachDrillFeed } from '#features/training/feed/externalChartFeed.ts'
import {
  drillBarsForTimeframe,
  installDrillTimeframeProvider,
  preferredDrillViewTimeframe,
  prefetchDrillViewBars,
} from '#features/training/feed/drillViews.ts'
import { forgetTrainedChartSymbol, rememberTrainedChart } from '#chart/host/replay/trainedCharts.ts'
import { clearTrainingFuture } from '#market-data/charts/research/useTrainingFutureStore.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { DrillSessionView } from '#packages/core/wire/drills.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { TrainingStartError } from './startFailures.ts'
import type { TrainingBoard } from './trainingSettings.ts'

/**
 * Applies to a newly dealt question only. An unfinished one goes on with the settings it was
 * started with.
 */
export interface ServerStartOptions {
  adjust: string
  questionBars: number
  questionDays: number
  board: TrainingBoard
}

const MAIN_CHART = 0

/** Goes on with the user's unfinished question, which only a reload or a crash leaves over, or has a new one dealt. */
export async function startServerDrill(options: ServerStartOptions, signal: AbortSignal): Promise<DrillSessionView> {
  // Has to be over before the service is asked for an active question, or one that is just being
  // left could come back as unfinished.
  await waitForLeftQuestion()
  const unfinished = await drillApi.active(signal)
  if (unfinished) {
    queuedToast.info(t('drillSessionUi.unfinishedResumed'))
    return unfinished
  }
  // The service's word for any board is "all". The other options are passed on as they are.
  const { board, ...wish } = options
  return drillApi.start({ timeframe: '15m', board: board === 'random' ? 'all' : board, ...wish }, signal)
}

/**
 * Goes on with the day's question that is running, or begins the next one. When all have been played, the first of them
 * can be practised.
 */
export async function startOfficialDrill(signal: AbortSignal): Promise<DrillSessionView> {
  const today = await loadOfficialToday(signal, { fresh: true })
  const me = fieldsOf(today['me'])
  const attempts = parseOfficialAttempts(today)
  const practised = trimmedText(me['replaySessionId'])
  // The list of attempts has the first say. The user's own record counts only when that list names
  // no current session, and then only with the status "active".
  const running = attempts?.currentSessionId ?? (me['status'] === 'active' ? trimmedText(me['sessionId']) : '')
  // A running question goes before one that is being practised.
  if (running || practised) return drillApi.state(running || practised, signal)
  // Attempts are left, but the service names no next question. Without this check the fallback
  // below would take the day's first question in its place.
  const isNextMissing = attempts && attempts.remaining > 0 && !attempts.nextChallengeId
  const challengeId = attempts?.nextChallengeId ?? trimmedText(today['challengeId'])
  if (isNextMissing || !challengeId) {
    throw new TrainingStartError('drillSessionUi.startUnavailable', 'drill_question_unavailable')
  }
  return drillApi.startChallenge(challengeId, signal)
}

/** Puts the question on the main chart. `onStarted` runs just before. Returns false when the start was given up. */
export async function openServerDrillOnChart(
  start: (signal: AbortSignal) => Promise<DrillSessionView>,
  signal: AbortSignal,
  onStarted: () => void,
): Promise<boolean> {
  const view = await start(signal)
  if (signal.aborted) return false
  const { items } = view.bars
  // A start index past the end falls back to the last bar: 100 with 80 bars gives 79. Without bars
  // the index is -1, which finds nothing, and the start fails before the chart is touched.
  const anchor = items[Math.min(view.startIndex, items.length - 1)]
  if (!anchor) throw new TrainingStartError('drillSessionUi.startUnavailable', 'drill_empty_sample')
  const timeframe = preferredDrillViewTimeframe()
  // Fetched while the old chart is still in place, because everything after `onStarted` has to run
  // without waiting.
  await prefetchDrillViewBars(view, timeframe)
  if (signal.aborted) return false

  onStarted()
  // What an earlier question left goes first, including the future bars of one that the page dealt
  // by itself.
  clearDrillView()
  clearTrainingFuture()
  const symbol = questionSymbol(view)
  const { setTrainingBlind, clearTrainingBlind } = useTrainingBlindStore.getState()
  const hidden = { questionNo: view.questionNo, anchorTime: anchor.time, symbolCode: symbol.code }
  // Comes before the feed brings the symbol to the chart, so that it is hidden from the start.
  setTrainingBlind({ active: true, chartIndex: MAIN_CHART, ...hidden })
  rememberTrainedChart(MAIN_CHART, symbol)
  const run = applyDrillView(chartIdOf(MAIN_CHART), view, { fresh: true })
  // When the view could not be applied or has no bars for this timeframe, the list is empty and
  // the cursor index below is -1.
  const candles = (run && drillBarsForTimeframe(timeframe)) ?? []
  if (!attachDrillFeed(chartIdOf(MAIN_CHART), { symbol, timeframe, candles, cursorIndex: candles.length - 1 })) {
    // Takes back the view, the blind state and the remembered symbol, so that the chart is not
    // left hidden without a question.
    clearDrillView()
    clearTrainingBlind()
    forgetTrainedChartSymbol(MAIN_CHART)
    throw new TrainingStartError('drillSessionUi.startUnavailable', 'drill_feed_failed')
  }
  // Only once the feed is attached, so a failed start leaves no provider to remove.
  installDrillTimeframeProvider()
  return true
}
