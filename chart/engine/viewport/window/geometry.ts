import { WINDOW_OPTIONS } from '#chart/engine/viewport/options.ts'
import { plotWidth } from '#chart/engine/viewport/projection.ts'
import type { ViewportState } from '#chart/engine/viewport/ViewportState.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

const { minCandleWidth, maxCandleWidth, defaultCandleWidth, spacingRatio, minSpacing } = WINDOW_OPTIONS

export function candleSpacing(candleWidth: number): number {
  return Math.max(minSpacing, candleWidth * spacingRatio)
}

export function candleStep(candleWidth: number): number {
  return candleWidth + candleSpacing(candleWidth)
}

export function clampCandleWidth(candleWidth: number): number {
  return clamp(candleWidth, minCandleWidth, maxCandleWidth)
}

/**
 * Returns the candle width at which the slots fill the width. It inverts `candleStep`, including the minimum gap of
 * narrow candles.
 */
export function fitCandleWidth(widthPx: number, slots: number): number {
  const step = widthPx / slots
  return clampCandleWidth(Math.min(step / (1 + spacingRatio), step - minSpacing))
}

export function visibleCandleCount({ config, candleWidth }: ViewportState): number {
  return countSlots(plotWidth(config), candleWidth)
}

/** Returns the number of slots in a full window, which is at least 1. */
export function fullWindowSize(state: ViewportState): number {
  return Math.max(1, visibleCandleCount(state))
}

export function windowSize({ startIndex, endIndex }: ViewportState): number {
  return Math.max(1, endIndex - startIndex + 1)
}

/** In replay the bars still to come can be navigated to as well. */
export function getNavigationDataLength({ candles, replayDataLength }: ViewportState): number {
  return Math.max(candles.length, replayDataLength)
}

export function rightMarginBars(slots: number): number {
  return Math.floor(slots * WINDOW_OPTIONS.rightMarginRatio)
}

export function leftMarginBars(slots: number): number {
  return Math.floor(slots * WINDOW_OPTIONS.leftMarginRatio)
}

/** Returns the empty slots right of the latest bar in a fresh view. */
export function defaultRightOffsetBars(state: ViewportState): number {
  const { minRightOffsetBars, rightOffsetRatio } = WINDOW_OPTIONS
  const slots = fullWindowSize(state)
  const underLabels = Math.ceil(state.rightLabelWidth / candleStep(state.candleWidth))
  return Math.min(
    Math.max(minRightOffsetBars, Math.round(slots * rightOffsetRatio), underLabels),
    rightMarginBars(slots),
  )
}

/** Returns the last slot that the window may reach at the current width. */
export function highestEnd(state: ViewportState): number {
  return getNavigationDataLength(state) - 1 + rightMarginBars(fullWindowSize(state))
}

export function computeDefaultCandleWidth(state: ViewportState): number {
  const atDefault = { ...state, candleWidth: defaultCandleWidth }
  const slots = Math.max(WINDOW_OPTIONS.minInitialSlots, state.candles.length + defaultRightOffsetBars(atDefault))
  return slots >= visibleCandleCount(atDefault) ? defaultCandleWidth : fitCandleWidth(plotWidth(state.config), slots)
}

/**
 * Returns px from the plot's left edge to the first slot. A window of bars that is too short for the plot stands in
 * its middle. A full one does not: it would hop by half its leftover whenever a pan left the margin.
 */
export function windowOffsetPx(state: ViewportState): number {
  const size = windowSize(state)
  const isCentred =
    state.subpixelShift === 0 &&
    size < visibleCandleCount(state) &&
    state.startIndex >= 0 &&
    state.endIndex < getNavigationDataLength(state) &&
    !state.timeScale.isSessionAwareIntraday()
  return isCentred ? (plotWidth(state.config) - size * candleStep(state.candleWidth)) / 2 : state.subpixelShift
}

function countSlots(widthPx: number, candleWidth: number): number {
  return Math.floor(snapToWhole(widthPx / candleStep(candleWidth)))
}
