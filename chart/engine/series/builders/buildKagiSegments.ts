/*
 * Folds closing prices into kagi segments, one bar at a time. `stepKagi` either extends the
 * current segment or, on a large enough reversal, pushes it and starts the next from its extreme.
 * The current segment exists only in the state, from which `unfinished` derives it, so the pushed
 * list holds reversed segments alone.
 */
import { buildElements, ELEMENT_CAP, type ElementBuilder } from '#chart/engine/series/derived/ElementSeries.ts'
import { normalizeSeriesOptions, type KagiOptions } from '#chart/engine/series/seriesOptions.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

/**
 * Neighbours share their ends: a segment's `endIndex` and `toPrice` are the next one's
 * `startIndex` and `fromPrice`.
 */
export interface KagiSegment {
  direction: 1 | -1
  fromPrice: number
  toPrice: number
  startIndex: number
  endIndex: number
  /** True when the segment passed the highest shoulder or the lowest waist before it. */
  breakthrough: boolean
  /** True for the last segment, which has not reversed yet. */
  provisional: boolean
}

interface KagiState {
  /**
   * It is 0 until the price has first moved by the reversal amount.
   */
  direction: 1 | 0 | -1
  /** The bar at which the current segment started, or -1 before the first close. */
  startIndex: number
  fromPrice: number
  /**
   * The furthest close of the current segment, from which a reversal is measured.
   */
  extreme: number
  highestShoulder: number
  lowestWaist: number
}

export const KAGI_BUILDER: ElementBuilder<KagiOptions, KagiSegment, KagiState, KagiSegment> = {
  cap: ELEMENT_CAP,
  start: () => stateAt(-1, NaN),
  step: stepKagi,
  unfinished: (state, lastIndex) =>
    state.direction === 0 ? undefined : { ...segmentOf(state, lastIndex), provisional: true },
  elementOf: (segment) => segment,
}

/** Returns the newest segments up to the cap, oldest first. */
export function buildKagiSegments(bars: BarColumns, options: Partial<KagiOptions> = {}): KagiSegment[] {
  return buildElements(KAGI_BUILDER, bars, normalizeSeriesOptions('kagi', options))
}

function stateAt(startIndex: number, close: number): KagiState {
  // Shoulder and waist start at the first close, so the first segment is a breakthrough whichever
  // way it goes.
  return { direction: 0, startIndex, fromPrice: close, extreme: close, highestShoulder: close, lowestWaist: close }
}

function stepKagi(
  state: KagiState,
  bars: BarColumns,
  index: number,
  options: KagiOptions,
  segments: KagiSegment[],
): void {
  const close = bars.close[index]!
  if (!Number.isFinite(close)) return
  if (state.startIndex < 0) Object.assign(state, stateAt(index, close))

  const move = close - state.extreme
  // While the direction is 0 the product is 0 too, so the first move has to be as large as a
  // reversal.
  const continues = move * state.direction > 0
  if (!continues && !isReversal(move, state.extreme, options)) return
  if (!continues && state.direction !== 0) {
    // Pushed before its extreme joins the shoulders or waists. Otherwise the segment would be
    // compared with itself and could not be a breakthrough.
    segments.push(segmentOf(state, index))
    if (state.direction === 1) state.highestShoulder = Math.max(state.highestShoulder, state.extreme)
    else state.lowestWaist = Math.min(state.lowestWaist, state.extreme)
    state.startIndex = index
    state.fromPrice = state.extreme
  }
  state.direction = move > 0 ? 1 : -1
  state.extreme = close
}

function isReversal(move: number, price: number, options: KagiOptions): boolean {
  const amount = options.reversalMode === 'percent' ? (price * options.reversalPercent) / 100 : options.reversalAbsolute
  // A move of exactly the amount has to count, though division may fall just short: from 0.3 to
  // 0.2 with an amount of 0.1 gives 0.9999999999999998.
  return snapToWhole(Math.abs(move / amount)) >= 1
}

function segmentOf(state: KagiState, endIndex: number): KagiSegment {
  const { fromPrice, extreme, startIndex } = state
  const rises = state.direction === 1
  const breakthrough = rises ? extreme > state.highestShoulder : extreme < state.lowestWaist
  return {
    direction: rises ? 1 : -1,
    fromPrice,
    toPrice: extreme,
    startIndex,
    endIndex,
    breakthrough,
    provisional: false,
  }
}
