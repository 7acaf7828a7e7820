// What a question offers once it has ended: how it went on, and the same bars to trade on again.
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import {
  resyncDrillFeed,
  setDrillTimeframeProvider,
  type ProvidedBars,
} from '#features/training/feed/externalChartFeed.ts'
import { asDrillTimeframe, prefetchDrillViewBars, withEarlierBars } from '#features/training/feed/drillViews.ts'
import { aggregateBarsToTimeframe, bucketStartTime } from '#features/training/session/barBuckets.ts'
import { loadDrillReview, loadDrillReviewWithRetry } from '#features/training/session/drillFetch.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { setReplaySnapshotFromTraining } from '#features/training/start/setReplaySnapshotFromTraining.ts'
import { useTrainingFutureStore } from '#market-data/charts/research/useTrainingFutureStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { DrillSessionView } from '#packages/core/wire/drills.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { barEndTime } from '#state/workspace/replay/replayBars.ts'
import { replayReachedTime } from '#state/workspace/replay/replaySlice.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import type { TrainingDock } from './TrainingDock.ts'

/** The question with what came before and after it, in the timeframe of its chart and with its true dates. */
interface WholeQuestion {
  candles: readonly Candle[]
  anchorTime: number
  /** The time of its last bar. */
  endTime: number
  /** How many of the bars after it a reveal shows. */
  revealCount: number
  instrument: StockInfo
}

const log = createLogger('questionEnd')
const workspace = useAppStore.getState

/**
 * Names the instrument, and shows the bars after the one that the user has reached. To be called again when the chart
 * changes its timeframe.
 */
export async function revealDrillFuture(dock: TrainingDock): Promise<void> {
  const question = await readWholeQuestion(dock)
  const { replaySnapshot, replayIndex } = workspace()
  const boundaryTime = replaySnapshot?.candles[replayIndex]?.time
  if (!question || !replaySnapshot || boundaryTime === undefined) return
  const endIndex = question.candles.findLastIndex(({ time }) => time <= question.endTime)
  const revealed = question.candles.slice(0, endIndex + 1 + question.revealCount)
  const candles = revealed.filter(({ time }) => time > boundaryTime)
  const { revealed: before, setTrainingRevealed } = useTrainingFutureStore.getState()
  // A longer bar may hold all that follows. A shorter one shows it again.
  if (candles.length === 0 && !before) return dock.say('miscUi.training.dock.revealNoData')
  useTrainingBlindStore.getState().revealTrainingBlind(question.instrument)
  const { chartId, timeframe } = replaySnapshot
  setTrainingRevealed({ chartId, timeframe, boundaryTime, candles })
  eventBus.emit('chart:scrollToBar', { time: boundaryTime })
  dock.say(null)
}

export function hideFuture(): void {
  useTrainingFutureStore.getState().setTrainingRevealed(null)
  useTrainingBlindStore.getState().concealTrainingBlind()
}

/** Trades on the question once more, from its beginning. Such rounds are practice. */
export async function redoQuestion(dock: TrainingDock): Promise<void> {
  const question = await readWholeQuestion(dock)
  if (!question) return
  const candles = question.candles.filter(({ time }) => time <= question.endTime)
  practise(dock, candles, question.anchorTime)
  dock.beginLocalRound('practice')
  dock.say('miscUi.training.dock.redoQuestionStarted')
}

/** Trades on, on the bars that followed the question. */
export async function continueQuestion(dock: TrainingDock): Promise<void> {
  const question = await readWholeQuestion(dock)
  const cursorTime = workspace().replayCursorTime!
  if (!question) return
  if (question.candles.at(-1)!.time <= cursorTime) return dock.say('miscUi.training.dock.revealNoData')
  practise(dock, question.candles, cursorTime, replayReachedTime(workspace()))
  dock.beginLocalRound('practice', { goesOn: true })
}

/** Whether bars are known that follow the one which the user has reached. */
export function hasLaterBars({ run, view }: TrainingDock): boolean {
  if (!run) return false
  const { future } = useTrainingFutureStore.getState()
  const lastTime = drillViewStore.getState().view ? view.getState().lastKnownTime : future?.candles.at(-1)?.time
  const { source, cursor } = run
  return lastTime !== undefined && bucketStartTime(lastTime, source.timeframe) > source.candles[cursor]!.time
}

function practise(dock: TrainingDock, candles: readonly Candle[], cursorTime: number, reachedTime?: number): void {
  const { replaySnapshot } = workspace()
  const cursorIndex = candles.findLastIndex(({ time }) => time <= cursorTime)
  if (!replaySnapshot?.symbol || cursorIndex < 0) return
  hideFuture()
  if (isExternalFeedChart(dock.chartId)) {
    setDrillTimeframeProvider((timeframe) => practisedBars(dock, timeframe))
    resyncDrillFeed(dock.chartId, { candles, cursorIndex, reachedTime })
  } else {
    const { symbol, timeframe, marketAuthority: authority, noMoreHistory } = replaySnapshot
    const { chartId } = dock
    const facts = { chartId, symbol, timeframe, authority, noMoreHistory }
    setReplaySnapshotFromTraining({ ...facts, candles, cursorIndex, reachedTime })
  }
}

/** What is practised in another timeframe, up to the moment that the user has reached. */
async function practisedBars(dock: TrainingDock, timeframe: string): Promise<ProvidedBars> {
  const refuse = (key: string) => {
    queuedToast.warning(t(key))
    return null
  }
  if (!asDrillTimeframe(timeframe)) return refuse('drillSessionUi.timeframeOutOfRange')
  const question = await readWholeQuestion(dock, timeframe)
  const { replaySnapshot, replayRebaseFloorTime } = workspace()
  const reachedTime = replayReachedTime(workspace())
  if (!question || !replaySnapshot || !reachedTime) return refuse('drillSessionUi.noTimeframeData')
  const endOf = (bar: Candle) => barEndTime({ ...replaySnapshot, timeframe }, bar)
  const cursorIndex = question.candles.findLastIndex((bar) => endOf(bar) <= reachedTime)
  const cursor = question.candles[cursorIndex]
  if (!cursor) return refuse('chartUi.replay.shell.timeframeNoHistory')
  const isBeforeTrade = replayRebaseFloorTime !== null && endOf(cursor) <= replayRebaseFloorTime
  if (isBeforeTrade) return refuse('chartUi.replay.shell.timeframeTrainingUnfinished')
  return { candles: question.candles, cursorIndex, reachedTime }
}

async function readWholeQuestion(dock: TrainingDock, timeframe?: string): Promise<WholeQuestion | null> {
  dock.view.setState({ isReading: true })
  try {
    const { view } = drillViewStore.getState()
    const shown = timeframe ?? workspace().getChartSession(dock.chartId).timeframe
    return await (view ? readReview(view, shown) : readLocalQuestion())
  } catch (failure) {
    log.warn('The question could not be read.', failure)
    dock.say('miscUi.training.dock.revealFailed')
    return null
  } finally {
    dock.view.setState({ isReading: false })
  }
}

async function readReview(view: DrillSessionView, shown: string): Promise<WholeQuestion | null> {
  // A question that has just ended may not be written down yet.
  const review = await loadDrillReview(view.id).catch(() => loadDrillReviewWithRetry(view.id))
  const timeframe = asDrillTimeframe(shown) ?? review.timeframe
  await prefetchDrillViewBars(view, timeframe)
  if (drillViewStore.getState().view?.id !== view.id) return null
  const { items } = review.bars
  const bars = aggregateBarsToTimeframe(items.concat(review.futureBars), timeframe)
  return {
    candles: withEarlierBars(view, timeframe, bars),
    anchorTime: items[review.startIndex]!.time,
    endTime: items.at(-1)!.time,
    revealCount: review.futureBars.length,
    instrument: { ...review.symbol, type: view.assetType },
  }
}

function readLocalQuestion(): WholeQuestion | null {
  const { replaySnapshot } = workspace()
  const { trainingBlind, revealedBlind } = useTrainingBlindStore.getState()
  const anchorTime = (trainingBlind ?? revealedBlind)?.anchorTime
  if (!replaySnapshot?.symbol || typeof anchorTime !== 'number') return null
  const { future } = useTrainingFutureStore.getState()
  const { candles, symbol } = replaySnapshot
  const endTime = future?.endTime ?? candles.at(-1)!.time
  const sample = candles.filter(({ time }) => time <= endTime)
  const { candles: later = [], revealCount = 0 } = future ?? {}
  return { candles: sample.concat(later), anchorTime, endTime, revealCount, instrument: symbol }
}
