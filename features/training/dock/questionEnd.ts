// What a question offers once it has ended: how it went on, and the same bars to trade on again.
import { resyncDrillFeed, setDrillTimeframeProvider } from '#features/training/feed/externalChartFeed.ts'
import { asDrillTimeframe, prefetchDrillViewBars, withEarlierBars } from '#features/training/feed/drillViews.ts'
import { aggregateBarsToTimeframe } from '#features/training/session/barBuckets.ts'
import { loadDrillReviewWithRetry } from '#features/training/session/drillFetch.ts'
import { drillViewStore } from '#features/training/session/drillViewStore.ts'
import { setReplaySnapshotFromTraining } from '#features/training/start/setReplaySnapshotFromTraining.ts'
import { useTrainingFutureStore } from '#market-data/charts/research/useTrainingFutureStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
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

/** Names the instrument, and shows the bars after the one that the user has reached. */
export async function revealDrillFuture(dock: TrainingDock): Promise<void> {
  const question = await readWholeQuestion(dock)
  const { replaySnapshot, replayIndex } = workspace()
  const boundaryTime = replaySnapshot?.candles[replayIndex]?.time
  if (!question || !replaySnapshot || boundaryTime === undefined) return
  const endIndex = question.candles.findLastIndex(({ time }) => time <= question.endTime)
  const revealed = question.candles.slice(0, endIndex + 1 + question.revealCount)
  const candles = revealed.filter(({ time }) => time > boundaryTime)
  if (candles.length === 0) return dock.say('miscUi.training.dock.revealNoData')
  useTrainingBlindStore.getState().revealTrainingBlind(question.instrument)
  const { chartId, timeframe } = replaySnapshot
  useTrainingFutureStore.getState().setTrainingRevealed({ chartId, timeframe, boundaryTime, candles })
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
  dock.say('miscUi.training.dock.redoQuestionStarted')
}

/** Trades on, on the bars that followed the question. */
export async function continueQuestion(dock: TrainingDock): Promise<void> {
  const question = await readWholeQuestion(dock)
  if (question) practise(dock, question.candles, workspace().replayCursorTime!)
}

function practise(dock: TrainingDock, candles: readonly Candle[], cursorTime: number): void {
  const { replaySnapshot } = workspace()
  const cursorIndex = candles.findLastIndex(({ time }) => time <= cursorTime)
  if (!replaySnapshot?.symbol || cursorIndex < 0) return
  hideFuture()
  if (isExternalFeedChart(dock.chartId)) {
    // The page has these bars in one timeframe only.
    setDrillTimeframeProvider(null)
    resyncDrillFeed(dock.chartId, { candles, cursorIndex })
  } else {
    const { symbol, timeframe, marketAuthority: authority, noMoreHistory } = replaySnapshot
    const { chartId } = dock
    setReplaySnapshotFromTraining({ chartId, symbol, timeframe, candles, authority, noMoreHistory, cursorIndex })
  }
  dock.beginLocalRound('practice')
}

async function readWholeQuestion(dock: TrainingDock): Promise<WholeQuestion | null> {
  dock.view.setState({ isReading: true })
  try {
    return await (drillViewStore.getState().view ? readReview(dock) : readLocalQuestion())
  } catch (failure) {
    log.warn('The question could not be read.', failure)
    dock.say('miscUi.training.dock.revealFailed')
    return null
  } finally {
    dock.view.setState({ isReading: false })
  }
}

async function readReview({ chartId }: TrainingDock): Promise<WholeQuestion | null> {
  const { view } = drillViewStore.getState()
  const review = await loadDrillReviewWithRetry(view!.id)
  const timeframe = asDrillTimeframe(workspace().getChartSession(chartId).timeframe) ?? review.timeframe
  await prefetchDrillViewBars(view!, timeframe)
  if (drillViewStore.getState().view?.id !== view!.id) return null
  const { items } = review.bars
  const bars = aggregateBarsToTimeframe(items.concat(review.futureBars), timeframe)
  return {
    candles: withEarlierBars(view!, timeframe, bars),
    anchorTime: items[review.startIndex]!.time,
    endTime: items.at(-1)!.time,
    revealCount: review.futureBars.length,
    instrument: { ...review.symbol, type: view!.assetType },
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
