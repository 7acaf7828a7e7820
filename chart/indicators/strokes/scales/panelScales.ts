import { ZONE_RANGE_PADDING } from '#chart/engine/panels/indicators/SubIndicatorPainter.ts'
import type { IndexRange, Series } from '#chart/indicators/strokes/seriesValues.ts'

const DATA_RANGE_PADDING = 0.1
const AMPLITUDE_HEADROOM = 1.1

export interface ValueSpan {
  readonly min: number
  readonly max: number
}

/** The plot of a panel, in CSS px. */
export interface PanelBand {
  readonly top: number
  readonly height: number
}

export type ValueToY = (value: number) => number

type SeriesList = readonly (Series | undefined)[]

const NO_VALUES: ValueSpan = { min: Infinity, max: -Infinity }

/** `span`, widened to every value in the range. Without any, and without a `span`, its `min` is above its `max`. */
export function extremesOf(seriesList: SeriesList, range: IndexRange, span = NO_VALUES): ValueSpan {
  let { min, max } = span
  for (const series of seriesList) {
    if (!series) continue
    const last = Math.min(range.endIndex, series.length - 1)
    for (let i = Math.max(0, range.startIndex); i <= last; i++) {
      const value = series[i] ?? NaN
      if (value < min && value > -Infinity) min = value
      if (value > max && value < Infinity) max = value
    }
  }
  return { min, max }
}

/** Widens both ends by a share of the span; an empty span counts as 1. */
export function padSpan({ min, max }: ValueSpan, share: number): ValueSpan {
  const padding = (max - min || 1) * share
  return { min: min - padding, max: max + padding }
}

/** An oscillator's usual range, widened where values leave it, with a margin. */
export function autoExtendedRange(seriesList: SeriesList, range: IndexRange, usual: ValueSpan): ValueSpan {
  return padSpan(extremesOf(seriesList, range, usual), ZONE_RANGE_PADDING)
}

/** The values in view with a margin; null when there are none. */
export function dataRange(seriesList: SeriesList, range: IndexRange): ValueSpan | null {
  const extremes = extremesOf(seriesList, range)
  return extremes.min <= extremes.max ? padSpan(extremes, DATA_RANGE_PADDING) : null
}

/** Has zero in its middle; null when the view holds nothing but zeros. */
export function centredRange(
  seriesList: SeriesList,
  range: IndexRange,
  headroom = AMPLITUDE_HEADROOM,
): ValueSpan | null {
  return aroundZero(extremesOf(seriesList, range, { min: 0, max: 0 }), headroom)
}

/** The span, made to reach equally far on both sides of zero; null when it reaches nowhere. */
export function aroundZero({ min, max }: ValueSpan, headroom = AMPLITUDE_HEADROOM): ValueSpan | null {
  const amplitude = Math.max(-min, max) * headroom
  return amplitude > 0 ? { min: -amplitude, max: amplitude } : null
}

/** Puts `max` on the band's top and `min` on its bottom. On an inverted scale the caller mirrors. */
export function panelScale({ min, max }: ValueSpan, { top, height }: PanelBand): ValueToY {
  const pxPerUnit = height / (max - min || 1)
  return (value) => top + (max - value) * pxPerUnit
}
