// A finished question on the main chart: opened, played, shown in another timeframe and left again.
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import {
  forgetTrainedChartSymbol,
  isTrainedSymbolShown,
  rememberTrainedChart,
  restoreTrainedChartSymbol,
} from '#chart/host/replay/trainedCharts.ts'
import { closeTrainingDock } from '#features/training/dock/trainingDocks.ts'
import {
  appendDrillFeed,
  attachDrillFeed,
  detachDrillFeed,
  resyncDrillFeed,
  setDrillTimeframeProvider,
  type ProvidedBars,
} from '#features/training/feed/externalChartFeed.ts'
import { asDrillTimeframe, prefetchDrillViewBars, withEarlierBars } from '#features/training/feed/drillViews.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { DRILL_TIMEFRAMES, type DrillReview, type DrillTimeframe } from '#packages/core/wire/drills.ts'
import { subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import {
  getActiveDrillReview,
  patchActiveDrillReview,
  useDrillReviewStore,
  type ActiveDrillReview,
  type DrillReviewMode,
} from '#state/workspace/replay/useDrillReviewStore.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { buildReviewTimeline } from './buildReviewTimeline.ts'
import { reviewCursorModel, reviewViewBars } from './reviewCursor.ts'

export const REVIEW_CHART_ID = chartIdOf(0)
const REVIEW_CHART = 0
/** A question of weeks is read by its days. */
const FIRST_TIMEFRAME: DrillTimeframe = '1d'

const workspace = useAppStore.getState
/** Ends the review when something else takes its chart. */
let watch = new Slot()

onStartFresh(() => {
  watch.dispose()
  watch = new Slot()
})

interface ReviewStart {
  review: DrillReview
  mode: DrillReviewMode
  focusRoundNo?: number | null
}

/** Returns false when the chart cannot show it. */
export function startDrillReview({ review, mode, focusRoundNo = null }: ReviewStart): boolean {
  const { items: bars } = review.bars
  if (bars.length === 0) return false
  const before = getActiveDrillReview()
  const symbol = symbolOf(review)
  const active: ActiveDrillReview = {
    sessionId: review.id,
    review,
    timeline: buildReviewTimeline(review),
    bars,
    baseTimeframe: review.timeframe,
    symbol,
    mode,
    playing: mode === 'play',
    cursor: mode === 'static' ? bars.length - 1 : firstCursorOf(review),
    focusRoundNo,
    focusNonce: focusRoundNo === null ? 0 : 1,
    feedNonce: 0,
  }
  const candles = viewBarsOf(active, FIRST_TIMEFRAME)
  if (!candles) return false

  rememberTrainedChart(REVIEW_CHART, symbol)
  // A review before this one would take the new instrument for the end of its own.
  watch.clear()
  // The dock leaves a chart alone that a review holds.
  useDrillReviewStore.setState({ active })
  closeTrainingDock()
  const fed = { symbol, timeframe: FIRST_TIMEFRAME, candles, cursorIndex: candles.length - 1 }
  if (!attachDrillFeed(REVIEW_CHART_ID, fed, { replays: false })) {
    useDrillReviewStore.setState({ active: before })
    if (before) watch.set(watchChart())
    else forgetTrainedChartSymbol(REVIEW_CHART)
    return false
  }
  nameChart(review)
  setDrillTimeframeProvider(switchReviewTimeframe)
  watch.set(watchChart())
  void addHistory(review.id, FIRST_TIMEFRAME)
  return true
}

function firstCursorOf({ bars, timeframe, startIndex }: DrillReview): number {
  return Math.max(reviewCursorModel(bars.items, timeframe, FIRST_TIMEFRAME).minCursor, startIndex)
}

/** Leaves the review. The chart shows again what it showed before the first drill. */
export function exitDrillReview(): void {
  if (!getActiveDrillReview()) return
  release()
  detachDrillFeed(REVIEW_CHART_ID)
  restoreTrainedChartSymbol(REVIEW_CHART)
}

/** Something else has taken the chart: a replay, another drill, or an instrument that the user has opened. */
function abandonDrillReview(): void {
  if (!getActiveDrillReview()) return
  release()
  if (useAppStore.getState().replayMode) forgetTrainedChartSymbol(REVIEW_CHART)
  detachDrillFeed(REVIEW_CHART_ID)
  // Another drill that has taken the chart returns it by itself.
  if (!isTrainedSymbolShown(REVIEW_CHART)) restoreTrainedChartSymbol(REVIEW_CHART)
}

function release(): void {
  useDrillReviewStore.setState({ active: null })
  watch.clear()
  useTrainingBlindStore.getState().clearTrainingBlind()
}

export function focusReviewRound(focusRoundNo: number | null): void {
  const active = getActiveDrillReview()
  if (active) patchActiveDrillReview({ focusRoundNo, focusNonce: active.focusNonce + 1 })
}

export function showReviewStatic(): void {
  const active = getActiveDrillReview()
  if (active) moveTo(active.bars.length - 1, { mode: 'static', playing: false })
}

/** Plays the question from its first bar. */
export function startReviewPlay(): void {
  const active = getActiveDrillReview()
  if (active) moveTo(Math.max(modelOf(active).minCursor, active.timeline.startIndex), { mode: 'play', playing: true })
}

export function pauseReview(): void {
  patchActiveDrillReview({ playing: false })
}

/** Begins anew once the last bar has been reached. */
export function resumeReview(): void {
  const active = getActiveDrillReview()
  if (!active) return
  if (active.cursor >= active.bars.length - 1) startReviewPlay()
  else patchActiveDrillReview({ playing: true })
}

export function stepReview(direction: 1 | -1): void {
  const active = getActiveDrillReview()
  if (!active) return
  const model = modelOf(active)
  const cursor = direction > 0 ? model.next(active.cursor) : model.prev(active.cursor)
  moveTo(cursor, { playing: active.playing && cursor < active.bars.length - 1 })
}

/** `viewIndex` counts the bars that the chart shows of the question. */
export function seekReview(viewIndex: number): void {
  const active = getActiveDrillReview()
  if (active) moveTo(modelOf(active).cursorAt(viewIndex))
}

/** The bars of the question in the timeframe that the chart shows. */
export function modelOf({ bars, baseTimeframe }: ActiveDrillReview) {
  return reviewCursorModel(bars, baseTimeframe, shownTimeframe())
}

export function shownTimeframe(): DrillTimeframe {
  return asDrillTimeframe(workspace().getChartSession(REVIEW_CHART_ID).timeframe) ?? FIRST_TIMEFRAME
}

function moveTo(cursor: number, changes: Partial<ActiveDrillReview> = {}): void {
  const before = getActiveDrillReview()!
  const active = { ...before, cursor, ...changes }
  const candles = viewBarsOf(active, shownTimeframe())
  if (!candles) return
  useDrillReviewStore.setState({ active })
  const held = workspace().getChartSession(REVIEW_CHART_ID).candles
  const isLonger = candles.length > held.length && candles[held.length - 1]?.time === held.at(-1)?.time
  if (isLonger) appendDrillFeed(REVIEW_CHART_ID, candles.slice(held.length), candles.length - 1)
  else if (candles.length !== held.length)
    resyncDrillFeed(REVIEW_CHART_ID, { candles, cursorIndex: candles.length - 1 })
}

function viewBarsOf({ review, bars, baseTimeframe, cursor }: ActiveDrillReview, viewTimeframe: DrillTimeframe) {
  const shown = reviewViewBars({ bars, baseTimeframe, viewTimeframe, cursor })
  return shown && withEarlierBars(review, viewTimeframe, shown)
}

/** Answers the timeframes that the user picks on the review's chart. */
async function switchReviewTimeframe(timeframe: string): Promise<ProvidedBars> {
  const wanted = asDrillTimeframe(timeframe)
  const sessionId = getActiveDrillReview()?.sessionId
  if (wanted) await prefetchDrillViewBars(getActiveDrillReview()!.review, wanted)
  const active = getActiveDrillReview()
  if (!active || active.sessionId !== sessionId) return null
  const candles = wanted && viewBarsOf(backToWholeBar(active, wanted), wanted)
  if (!candles) queuedToast.warning(t('drillReviewUi.toast.noTimeframeData'))
  return candles ? { candles, cursorIndex: candles.length - 1 } : null
}

/** In the middle of a longer bar, playing goes on from the end of the one before. */
function backToWholeBar(active: ActiveDrillReview, timeframe: DrillTimeframe): ActiveDrillReview {
  const { doneAt, cursorAt } = reviewCursorModel(active.bars, active.baseTimeframe, timeframe)
  const done = doneAt(active.cursor)
  const cursor = active.mode === 'play' && done > 0 ? cursorAt(done - 1) : active.cursor
  patchActiveDrillReview({ cursor, feedNonce: active.feedNonce + 1 })
  return { ...active, cursor }
}

/** Puts the time before the question in front of it, once that has been read. */
async function addHistory(sessionId: string, timeframe: DrillTimeframe): Promise<void> {
  await prefetchDrillViewBars(getActiveDrillReview()!.review, timeframe)
  const active = getActiveDrillReview()
  if (active?.sessionId !== sessionId || shownTimeframe() !== timeframe) return
  const candles = viewBarsOf(active, timeframe)
  if (candles && resyncDrillFeed(REVIEW_CHART_ID, { candles, cursorIndex: candles.length - 1 })) {
    patchActiveDrillReview({ feedNonce: active.feedNonce + 1 })
  }
}

function symbolOf({ questionNo, market }: DrillReview): StockInfo {
  return { code: `Q${questionNo}`, name: '', market, type: 'stock', supportedIntervals: [...DRILL_TIMEFRAMES] }
}

/**
 * The chart has the question's own code, and everything that follows it names the instrument. The day's question stays
 * hidden until the day closes, together with its dates, which are not the true ones.
 */
function nameChart({ questionNo, symbol, bars, startIndex }: DrillReview): void {
  const { setTrainingBlind, revealTrainingBlind } = useTrainingBlindStore.getState()
  const anchorTime = bars.items[startIndex]!.time
  setTrainingBlind({ active: true, chartIndex: REVIEW_CHART, questionNo, anchorTime, symbolCode: `Q${questionNo}` })
  if (symbol.name) revealTrainingBlind({ ...symbol, type: 'stock' })
}

function watchChart() {
  const shownKey = canonicalSymbolKey(getActiveDrillReview()!.symbol)
  return releaseAll(
    subscribeAuthIdentityChange(exitDrillReview),
    eventBus.on('replay:exit-request', exitDrillReview),
    useAppStore.subscribe((state) => {
      const isShown = canonicalSymbolKey(state.getChartSession(REVIEW_CHART_ID).symbol) === shownKey
      if (!isShown || state.replayMode) abandonDrillReview()
    }),
  )
}
