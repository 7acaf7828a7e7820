import { plotWidth } from '#chart/engine/viewport/projection.ts'
import type { ViewportState } from '#chart/engine/viewport/ViewportState.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import {
  clampCandleWidth,
  defaultRightOffsetBars,
  fitCandleWidth,
  fullWindowSize,
  highestEnd,
  leftMarginBars,
  rightMarginBars,
  windowSize,
} from './geometry.ts'

/** With fewer bars left of a wanted right edge, stretching them over the plot would look absurd. */
const MIN_RIGHT_EDGE_BARS = 20

export interface SlotWindow {
  readonly start: number
  readonly end: number
}

/** A newly chosen window stands on whole slots. */
export function placeWindow(state: ViewportState, start: number, end: number): void {
  state.startIndex = start
  state.endIndex = end
  state.subpixelShift = 0
}

export function placeLatestWindow(state: ViewportState, dataLength = state.candles.length): void {
  const slots = fullWindowSize(state)
  const end = dataLength - 1 + defaultRightOffsetBars(state)
  placeWindow(state, Math.max(0, end - slots + 1), end)
}

export function placeEarliestWindow(state: ViewportState): void {
  placeWindow(state, 0, Math.min(fullWindowSize(state) - 1, highestEnd(state)))
}

/** Keeps the window's size and subpixel shift. Where the wanted ends lie closer together than that, the end wins. */
export function clampWindowToData(state: ViewportState, wanted: SlotWindow): void {
  const size = windowSize(state)
  const highest = highestEnd(state)
  const lowest = state.startIndex < 0 ? -leftMarginBars(fullWindowSize(state)) : 0
  let end = Math.min(highest, Math.max(lowest, wanted.start) + size - 1)
  if (wanted.end >= lowest) end = Math.min(end, wanted.end)
  state.startIndex = Math.max(lowest, end - size + 1)
  state.endIndex = Math.min(highest, state.startIndex + size - 1)
}

export function placeRange(state: ViewportState, start: number, end: number): void {
  const last = state.candles.length - 1
  const first = clamp(Math.round(start), 0, last)
  placeWindow(state, first, clamp(Math.round(end), first, last + rightMarginBars(fullWindowSize(state))))
}

/** Where even the narrowest candles do not fit, the window keeps its end. */
export function fitWidthToWindow(state: ViewportState): void {
  state.candleWidth = fitCandleWidth(plotWidth(state.config), windowSize(state))
  state.startIndex = Math.max(state.startIndex, state.endIndex - fullWindowSize(state) + 1)
}

/** Returns whether a full window fits left of the edge. */
export function placeRightEdge(state: ViewportState, rightIndex: number, candleWidth: number): boolean {
  if (Number.isFinite(candleWidth) && candleWidth > 0) state.candleWidth = clampCandleWidth(candleWidth)
  const right = Math.min(Math.round(rightIndex), state.candles.length - 1)
  const start = right - fullWindowSize(state) + 1
  if (start >= 0) {
    placeWindow(state, start, right)
  } else if (right + 1 >= MIN_RIGHT_EDGE_BARS) {
    placeWindow(state, 0, right)
    fitWidthToWindow(state)
  } else {
    placeEarliestWindow(state)
  }
  return start >= 0
}

/** Pulls a window without any bar back into the data, except in the part of a replay that is still to come. */
export function restoreVisibleRange(state: ViewportState): boolean {
  const { candles, startIndex, endIndex, clipIndex } = state
  const showsBar = endIndex >= 0 && startIndex < candles.length
  if (candles.length === 0 || showsBar || (clipIndex >= 0 && startIndex > clipIndex)) return false
  clampWindowToData(state, { start: startIndex, end: endIndex })
  return state.startIndex !== startIndex || state.endIndex !== endIndex
}
