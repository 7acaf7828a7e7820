import type { ViewportState } from '#chart/engine/viewport/ViewportState.ts'
import {
  computeDefaultCandleWidth,
  defaultRightOffsetBars,
  fullWindowSize,
  getNavigationDataLength,
  highestEnd,
  leftMarginBars,
  rightMarginBars,
} from './geometry.ts'
import { placeLatestWindow, placeWindow } from './placeWindow.ts'

/** Adapts the window to a new size. The candle width stays, so a wider chart shows more bars on the left. */
export function resizeWindow(
  state: ViewportState,
  width: number,
  height: number,
  axisWidth = state.config.padding.right,
): void {
  const { config } = state
  const oldWidth = config.width
  const isOtherWidth = width !== oldWidth || axisWidth !== config.padding.right
  const oldSlots = fullWindowSize(state)
  const oldOffset = defaultRightOffsetBars(state)
  // This is judged by the old size, so that a chart does not lose its place only because its margins shrank with it.
  const wasLost = state.startIndex < -leftMarginBars(oldSlots) || state.endIndex > highestEnd(state)
  config.width = width
  config.height = height
  config.padding.right = axisWidth
  if (state.candles.length === 0) return

  const isFirstSize = oldWidth <= 0
  if (isFirstSize) state.candleWidth = computeDefaultCandleWidth(state)
  const isCollapsed = state.startIndex >= state.endIndex && fullWindowSize(state) > 1
  if (isFirstSize || wasLost || isCollapsed) {
    placeLatestWindow(state, getNavigationDataLength(state))
    if (state.yAxisMode !== 'manual') state.yAxisMode = 'auto'
  } else if (isOtherWidth && !state.replayClipView) {
    anchorRightEdge(state, oldOffset)
  }
}

/** Moves the latest bar clear of labels that are wider now. A window that does not show that bar stays where it is. */
export function changeRightLabelWidth(state: ViewportState, widthPx: number): void {
  const oldOffset = defaultRightOffsetBars(state)
  state.rightLabelWidth = widthPx
  const showsLatest = state.candles.length > 0 && state.endIndex >= getNavigationDataLength(state) - 1
  if (showsLatest && !state.replayClipView && defaultRightOffsetBars(state) !== oldOffset)
    anchorRightEdge(state, oldOffset)
}

/** Keeps the window's right edge. One with the latest bar, and no more room after it than usual, gets the usual room. */
function anchorRightEdge(state: ViewportState, oldOffset: number): void {
  const slots = fullWindowSize(state)
  const last = getNavigationDataLength(state) - 1
  const margin = rightMarginBars(slots)
  const offset = state.endIndex - last
  let end = state.endIndex
  if (offset >= 0) {
    end = last + Math.min(margin, offset > oldOffset ? offset : defaultRightOffsetBars(state))
  }
  const start = Math.max(state.startIndex < 0 ? -leftMarginBars(slots) : 0, end - slots + 1)
  placeWindow(state, start, Math.min(last + margin, start + slots - 1))
}
