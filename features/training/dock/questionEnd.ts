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
  timeframe: string
  /** When the last bar ended that was seen before the question. A longer bar may hold both sides of that moment. */
  startTime: number
  /** When it ends. Of its chart's longer bars, the last may end earlier. */
  endTime: number
  /** Up to where a reveal shows what followed. */
  revealEndTime: number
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
  const revealed = question.candles.slice(0, lastBarUntil(question.revealEndTime, question) + 1)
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
  const { startTime, endTime } = question
  const candles = question.candles.slice(0, lastBarUntil(endTime, question) + 1)
  if (!practise(dock, { ...question, candles }, startTime)) return dock.say('miscUi.training.dock.revealNoData')
  dock.beginLocalRound('practice', { endTime })
  dock.say('miscUi.training.dock.redoQuestionStarted')
}

/** Trades on, on the bars that followed the question. */
export async function continueQuestion(dock: TrainingDock): Promise<void> {
  const question = await readWholeQuestion(dock)
  const reachedTime = replayReachedTime(workspace())
  if (!question || reachedTime === undefined) return
  const hasLater = lastBarUntil(reachedTime, question) < question.candles.length - 1
  if (!hasLater || !practise(dock, question, reachedTime)) return dock.say('miscUi.training.dock.revealNoData')
  dock.beginLocalRound('practice', { goesOn: true })
}

/** Whether bars are known that follow the one which the user has reached. */
export function hasLaterBars({ run, view }: TrainingDock): boolean {
  if (!run) return false
  const { future } = useTrainingFutureStore.getState()
  const { source, cursor } = run
  // Of a question that the page plays, nothing may be known beyond its own last bar.
  const lastOwn = future?.candles.at(-1) ?? source.candles.at(-1)!
  const lastTime = drillViewStore.getState().view ? view.getState().lastKnownTime : lastOwn.time
  return lastTime !== undefined && bucketStartTime(lastTime, source.timeframe) > source.candles[cursor]!.time
}

/** Puts the chart at the last bar that had ended by `reachedTime`. Returns false when there is none. */
function practise(dock: TrainingDock, question: WholeQuestion, reachedTime: number): boolean {
  const { replaySnapshot } = workspace()
  const { candles, startTime } = question
  const cursorIndex = lastBarUntil(reachedTime, question)
  if (!replaySnapshot?.symbol || cursorIndex < 0) return false
  hideFuture()
  dock.view.setState({ startTime })
  if (isExternalFeedChart(dock.chartId)) {
    setDrillTimeframeProvider((timeframe) => practisedBars(dock, timeframe))
    resyncDrillFeed(dock.chartId, { candles, cursorIndex, reachedTime })
  } else {
    const { symbol, timeframe, marketAuthority: authority, noMoreHistory } = replaySnapshot
    const { chartId } = dock
    const facts = { chartId, symbol, timeframe, authority, noMoreHistory }
    setReplaySnapshotFromTraining({ ...facts, candles, cursorIndex, reachedTime })
  }
  return true
}

/** Returns the index of the last bar that has ended by then, or -1. */
function lastBarUntil(timeMs: number, { candles, instrument, timeframe }: WholeQuestion): number {
  return candles.findLastIndex((bar) => barEndTime({ symbol: instrument, timeframe }, bar) <= timeMs)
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
  const cursorIndex = lastBarUntil(reachedTime, question)
  const cursor = question.candles[cursorIndex]
  if (!cursor) return refuse('chartUi.replay.shell.timeframeNoHistory')
  const isBeforeTrade =
    replayRebaseFloorTime !== null && barEndTime({ ...replaySnapshot, timeframe }, cursor) <= replayRebaseFloorTime
  if (isBeforeTrade) return refuse('chartUi.replay.shell.timeframeTrainingUnfinished')
  return { candles: question.candles, cursorIndex, reachedTime }
}

async function readWholeQuestion(dock: TrainingDock, timeframe?: string): Promise<WholeQuestion | null> {
  dock.view.setState({ isReading: true })
  try {
    const { view } = drillViewStore.getState()
    const shown = timeframe ?? workspace().getChartSession(dock.chartId).timeframe
    return await (view ? readReview(view, shown) : readLocalQuestion(dock))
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
  await prefetchDrillViewBars(review, timeframe)
  if (drillViewStore.getState().view?.id !== view.id) return null
  const { items } = review.bars
  const bars = aggregateBarsToTimeframe(items.concat(review.futureBars), timeframe)
  return {
    candles: withEarlierBars(review, timeframe, bars),
    timeframe,
    startTime: items[review.startIndex]!.endTime!,
    endTime: items.at(-1)!.endTime!,
    revealEndTime: Infinity,
    instrument: { ...review.symbol, type: view.assetType },
  }
}

function readLocalQuestion(dock: TrainingDock): WholeQuestion | null {
  const { replaySnapshot } = workspace()
  const { startTime } = dock.view.getState()
  if (!replaySnapshot?.symbol || startTime === null) return null
  const { future } = useTrainingFutureStore.getState()
  const { candles, symbol, timeframe } = replaySnapshot
  const sample = future ? candles.filter(({ time }) => time <= future.endTime) : candles
  const { questionEndTime: endTime, revealEndTime } = dock
  return {
    candles: sample.concat(future?.candles ?? []),
    timeframe,
    startTime,
    endTime,
    revealEndTime,
    instrument: symbol,
  }
}
