import { WINDOW_OPTIONS } from '#chart/engine/viewport/options.ts'
import { plotWidth } from '#chart/engine/viewport/projection.ts'
import type { ViewportState } from '#chart/engine/viewport/ViewportState.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'
import {
  candleStep,
  clampCandleWidth,
  fullWindowSize,
  getNavigationDataLength,
  highestEnd,
  leftMarginBars,
  windowOffsetPx,
} from './geometry.ts'

/** Bounds of the logical start: the fractional slot at the plot's left edge. */
interface StartBounds {
  lowest: number
  highest: number
}

/** Moves by whole bars and keeps the rest for the next call. Returns whether the window moved. */
export function panWindow(state: ViewportState, dxPx: number): boolean {
  const { candles, inertia } = state
  const showsAllBars =
    candles.length <= fullWindowSize(state) && state.startIndex >= 0 && state.endIndex < candles.length
  if (showsAllBars || !Number.isFinite(dxPx)) {
    inertia.resetPanAccumulator()
    return false
  }
  inertia.addPanDelta(dxPx)
  const wanted = inertia.consumePanSteps(candleStep(state.candleWidth))
  if (wanted === 0) return false

  const start = logicalStart(state)
  const { lowest, highest } = panBounds(state)
  // A window that a zoom or a call left outside the bounds may stay there; only moving further out is refused.
  const steps = clamp(wanted, Math.min(0, Math.ceil(start - highest)), Math.max(0, Math.floor(start - lowest)))
  if (steps !== wanted) inertia.resetPanAccumulator()
  if (steps === 0) return false
  placeLogicalWindow(state, start - steps)
  return true
}

/** Zooms around `anchorX`, or else the plot's right edge. Returns whether the candle width changed. */
export function zoomWindow(state: ViewportState, steps: number, anchorX?: number): boolean {
  const widthPx = plotWidth(state.config)
  const oldWidth = state.candleWidth
  const newWidth = clampCandleWidth(oldWidth * WINDOW_OPTIONS.zoomStepFactor ** steps)
  if (state.candles.length === 0 || widthPx === 0 || newWidth === oldWidth || Number.isNaN(newWidth)) return false

  // Slots from the left edge to the anchor. Under the pointer they count to a bar's centre, as `xToIndex` does.
  const slotsToAnchor = (width: number) =>
    (anchorX === undefined ? widthPx : anchorX - state.config.padding.left - width / 2) / candleStep(width)
  const start = logicalStart(state) + slotsToAnchor(oldWidth) - slotsToAnchor(newWidth)
  state.candleWidth = newWidth
  state.centerLockWhilePanning = false
  const { lowest, highest } = marginBounds(state)
  placeLogicalWindow(state, clamp(start, lowest, highest))
  return true
}

function logicalStart(state: ViewportState): number {
  return state.startIndex - windowOffsetPx(state) / candleStep(state.candleWidth)
}

function placeLogicalWindow(state: ViewportState, logical: number): void {
  // The start is snapped, so that zooming in and out again ends on the same slots.
  const start = snapToWhole(logical) + 0
  const step = candleStep(state.candleWidth)
  const end = Math.floor(snapToWhole(start + plotWidth(state.config) / step - 1))
  state.startIndex = Math.floor(start)
  state.endIndex = clamp(end, state.startIndex, highestEnd(state))
  state.subpixelShift = (state.startIndex - start) * step
}

/** The first bar may always stand at the left edge, however few follow it. */
function marginBounds(state: ViewportState): StartBounds {
  const slots = fullWindowSize(state)
  return { lowest: -leftMarginBars(slots), highest: Math.max(0, highestEnd(state) - slots + 1) }
}

function panBounds(state: ViewportState): StartBounds {
  const slots = fullWindowSize(state)
  const length = getNavigationDataLength(state)
  const bounds = marginBounds(state)
  if (!state.centerLockWhilePanning) bounds.lowest = Math.max(bounds.lowest, -Math.floor((slots - 1) / 2))
  if (length <= slots) {
    const keptInView = Math.ceil(length / 2)
    bounds.lowest = Math.max(bounds.lowest, keptInView - slots)
    bounds.highest = Math.min(bounds.highest, length - keptInView)
  }
  return bounds
}
