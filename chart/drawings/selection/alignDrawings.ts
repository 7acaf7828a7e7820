/*
 * Moves drawings along one axis until their boxes share a line or their centres are evenly spaced.
 * Each box is reduced to a start and an end on that axis, `align` or `distribute` turns these
 * spans into a pixel offset per drawing, and `moveAlong` converts the offset into bars or prices
 * inside a single `board.edit`.
 */
import { step } from '#chart/drawings/history/UndoRecorder.ts'
import type { DrawingBoard } from '#chart/drawings/manager/DrawingBoard.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { DrawingBounds } from '#chart/drawings/model/geometry.ts'

/** Less than this is rounding, and moves nothing. */
const MIN_MOVE_PX = 1e-6

/** `share` says which line of a box is aligned: 0 is its start, 1 its end. */
const MODES = {
  left: { axis: 'x', share: 0 },
  centerX: { axis: 'x', share: 0.5 },
  right: { axis: 'x', share: 1 },
  top: { axis: 'y', share: 0 },
  centerY: { axis: 'y', share: 0.5 },
  bottom: { axis: 'y', share: 1 },
  distributeX: { axis: 'x', share: 'even' },
  distributeY: { axis: 'y', share: 'even' },
} as const

export type AlignMode = keyof typeof MODES

interface Span {
  drawing: DrawingObject
  start: number
  end: number
}

/**
 * Aligns or spreads the selected drawings that are neither locked nor hidden, or only those of them with these ids.
 * Sideways they move by whole bars.
 */
export function alignSelected(board: DrawingBoard, mode: AlignMode, ids?: readonly string[]): boolean {
  const { axis, share } = MODES[mode]
  const spans = board.changeableSelection.flatMap((drawing) => {
    const bounds = (ids?.includes(drawing.id) ?? true) && drawing.getVisualBounds()
    return bounds ? [spanOf(drawing, bounds, axis)] : []
  })
  // One box has nothing to line up with, and `distribute` would divide by zero.
  if (spans.length < 2) return false
  const offsets = share === 'even' ? distribute(spans) : align(spans, share)
  // Drawings already in place are kept out of the edit.
  const moved = [...offsets.keys()].filter((drawing) => Math.abs(offsets.get(drawing)!) > MIN_MOVE_PX)
  return board.edit(moved, step('alignDrawings'), (drawing) => moveAlong(drawing, axis, offsets.get(drawing)!)) > 0
}

function spanOf(drawing: DrawingObject, { minX, maxX, minY, maxY }: DrawingBounds, axis: 'x' | 'y'): Span {
  return axis === 'x' ? { drawing, start: minX, end: maxX } : { drawing, start: minY, end: maxY }
}

function align(spans: Span[], share: number): Map<DrawingObject, number> {
  const all = { start: Math.min(...spans.map(({ start }) => start)), end: Math.max(...spans.map(({ end }) => end)) }
  // With spans 10–30 and 50–90 and share 0.5, the common line is 50 and the centres are 20 and 70,
  // so the offsets are +30 and -20.
  return new Map(spans.map((span) => [span.drawing, lineOf(all, share) - lineOf(span, share)]))
}

function distribute(spans: Span[]): Map<DrawingObject, number> {
  const sorted = spans.toSorted((a, b) => lineOf(a, 0.5) - lineOf(b, 0.5))
  const centres = { start: lineOf(sorted[0]!, 0.5), end: lineOf(sorted.at(-1)!, 0.5) }
  // The outermost centres stay and those between are spread evenly, whatever the gaps between the
  // edges. Centres at 0, 10 and 100 give the middle one a target of 50, an offset of +40.
  return new Map(sorted.map((span, i) => [span.drawing, lineOf(centres, i / (spans.length - 1)) - lineOf(span, 0.5)]))
}

function lineOf({ start, end }: Omit<Span, 'drawing'>, share: number): number {
  return start + (end - start) * share
}

function moveAlong(drawing: DrawingObject, axis: 'x' | 'y', offsetPx: number): void {
  const { scene } = drawing
  const from = drawing.points[0]!
  // Only the first anchor is converted from pixels; the shift found for it then moves the whole
  // drawing.
  const to = scene.pointUnder({ ...from, [axis]: from[axis] + offsetPx })
  const bars = axis === 'x' ? scene.barsBetween(from.time, to.time) : 0
  // A sideways move keeps the anchor's own price, so the trip through pixels cannot alter it.
  const price = axis === 'y' ? to.price : from.price
  drawing.moveBy(0, 0, scene.shiftByBars(bars), scene.shiftByPrices(from.price, price))
}
