import { clippedEnd, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'

/** One entry for each bar: a column, or a script's list. Whatever is not a finite number is empty. */
export type Series = ArrayLike<number | null | undefined>

/** Both ends count. It may reach past the ends of a series. */
export interface IndexRange {
  readonly startIndex: number
  readonly endIndex: number
}

/** NaN for an empty entry, an index outside the series, or no series. */
export function valueAt(series: Series | undefined, index: number): number {
  if (!series || index < 0 || index >= series.length) return NaN
  const value = series[index]
  return typeof value === 'number' && Number.isFinite(value) ? value : NaN
}

/** The slots that indicators may read and draw: those in view, and in a replay none after its present bar. */
export function drawnRange(viewport: ReadonlyViewport): IndexRange {
  return {
    startIndex: Math.max(0, viewport.getStartIndex()),
    endIndex: clippedEnd(viewport.getEndIndex(), viewport.getClipIndex()),
  }
}

/** NaN when the series has no value in the range. */
export function lastValueIn(series: Series | undefined, { startIndex, endIndex }: IndexRange): number {
  for (let i = Math.min(endIndex, (series?.length ?? 0) - 1); i >= startIndex; i--) {
    const value = valueAt(series, i)
    if (!Number.isNaN(value)) return value
  }
  return NaN
}
