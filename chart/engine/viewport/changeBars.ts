import type { Candle } from '#packages/core/bars/Candle.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { recalcPriceRange } from './price/recalcPriceRange.ts'
import { computeVisiblePriceExtremes } from './price/computeVisiblePriceExtremes.ts'
import { plotHeight } from './projection.ts'
import type { ViewportState } from './ViewportState.ts'
import { computeDefaultCandleWidth, fullWindowSize, windowSize } from './window/geometry.ts'
import { clampWindowToData, placeLatestWindow, placeWindow } from './window/placeWindow.ts'

/** Takes an unrelated series, and shows its latest bars at the default width with an automatic price range. */
export function replaceBarsAfresh(state: ViewportState, candles: readonly Candle[]): void {
  state.inertia.stopInertia()
  state.inertia.resetPanAccumulator()
  takeBars(state, candles)
  state.yAxisMode = 'auto'
  state.minPrice = state.maxPrice = 0
  if (candles.length === 0) return placeWindow(state, 0, -1)
  state.candleWidth = computeDefaultCandleWidth(state)
  placeLatestWindow(state)
}

/** Takes a new series, and keeps the window on the same times. */
export function replaceBarsInPlace(state: ViewportState, candles: readonly Candle[]): void {
  const { startIndex, endIndex } = state
  const oldLast = state.candles.length - 1
  const startTime = state.candles.time[clamp(startIndex, 0, oldLast)]!
  const endTime = state.candles.time[clamp(endIndex, 0, oldLast)]!
  takeBars(state, candles)
  const end = indexOfTime(state, endTime)
  clampWindowToData(state, {
    start: indexOfTime(state, startTime),
    end: endIndex > oldLast ? endIndex + Math.max(0, end - oldLast) : end,
  })
}

/** Takes a replay's series, which may have gained bars in front and may be shorter than before. */
export function replaceReplayBars(state: ViewportState, candles: readonly Candle[]): void {
  const oldLength = state.candles.length
  const oldFirstTime = state.candles.time[0]!
  takeBars(state, candles)
  const added = indexOfTime(state, oldFirstTime)
  shiftIndices(state, added)
  state.replayDataLength = Math.max(state.replayDataLength, oldLength + added, candles.length)
}

/** Adds older bars, and returns how many were new. */
export function prependBars(state: ViewportState, candles: readonly Candle[]): number {
  if (state.candles.length === 0) {
    replaceBarsAfresh(state, candles)
    return state.candles.length
  }
  const added = state.candles.prepend(candles)
  shiftIndices(state, added)
  return added
}

/**
 * Replaces the last bar, and returns whether the price scale changed. It costs at most one pass over the visible bars.
 */
export function updateLastBar(state: ViewportState, candle: Candle): boolean {
  const { candles, minPrice, maxPrice } = state
  const last = candles.length - 1
  // The close of the first visible bar is the percent scale's zero, and what comparison symbols are rebased to.
  const movesBase = last === Math.max(0, state.startIndex) && candle.close !== candles.close[last]
  const mayMoveExtremes = movesBase || candle.high !== candles.high[last] || candle.low !== candles.low[last]
  const before = mayMoveExtremes && last <= state.endIndex ? computeVisiblePriceExtremes(state) : undefined
  candles.updateLast(candle)
  if (!before) return false
  const after = computeVisiblePriceExtremes(state)
  if (after.min !== before.min || after.max !== before.max) recalcPriceRange(state)
  return movesBase || state.minPrice !== minPrice || state.maxPrice !== maxPrice
}

/** A window that shows the last bar follows the new one, unless a replay moves it. Returns whether it did. */
export function appendBar(state: ViewportState, candle: Candle): boolean {
  if (state.candles.length === 0) {
    replaceBarsAfresh(state, [candle])
    return true
  }
  const follows = state.clipIndex < 0 && state.endIndex >= state.candles.length - 1
  state.candles.append(candle)
  if (!follows) return false
  // A short history first grows into the room that it has.
  if (windowSize(state) >= fullWindowSize(state)) state.startIndex++
  state.endIndex++
  return true
}

export function clipBars(state: ViewportState, index: number, freeze: boolean): void {
  const { candles, config } = state
  state.replayDataLength = index < 0 ? 0 : Math.max(state.replayDataLength, candles.length)
  if (freeze && candles.length > 0) {
    state.inertia.stopInertia()
    state.replayClipView = {
      start: state.startIndex,
      end: state.endIndex,
      candleWidth: state.candleWidth,
      min: state.minPrice,
      max: state.maxPrice,
      top: config.padding.top,
      height: plotHeight(config),
    }
  } else if (index !== state.clipIndex || index < 0) {
    state.replayClipView = null
    // A tracked range holds on to the extremes of earlier views, and would give away the bars that are hidden now.
    const hidesBars = index >= 0 && (state.clipIndex < 0 || index < state.clipIndex)
    if (hidesBars && state.yAxisMode === 'tracking') state.yAxisMode = 'auto'
  }
  state.clipIndex = Math.max(-1, index)
}

function takeBars(state: ViewportState, candles: readonly Candle[]): void {
  state.candles.replace(candles)
  state.typicalInterval = state.timeScale.computeTypicalInterval(state.candles)
}

function indexOfTime(state: ViewportState, time: number): number {
  return state.timeScale.timeToIndex(time, state.candles, state.typicalInterval)
}

/** Everything that names a bar by its index follows the bars. */
function shiftIndices(state: ViewportState, added: number): void {
  state.startIndex += added
  state.endIndex += added
  state.priceSources.shift(added)
  if (state.replayDataLength > 0) state.replayDataLength += added
  if (state.clipIndex >= 0) state.clipIndex = Math.max(0, state.clipIndex + added)
  if (state.replayClipView) {
    state.replayClipView.start += added
    state.replayClipView.end += added
  }
}
