import { overlapArea, overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { LABEL } from './drawLabels.ts'
import type { LabelSide } from './LabelBoard.ts'

/** The lanes' distances in CSS px. `last` is the number of the last lane. */
const LANES = { anchorGap: 10, step: LABEL.height + 2, last: 4, shiftGap: 4 }
/** A label that is moved aside further than this many of its widths no longer seems to belong to its anchor. */
const MAX_SHIFT_WIDTHS = 1.5

export interface LaneLabel {
  /** The x of the label's centre. */
  x: number
  width: number
  anchorY: number
  side: LabelSide
  rowCount: number
}

interface LaneBounds {
  left: number
  right: number
  top: number
  bottom: number
}

interface LanePlace {
  x: number
  lane: number
  box: Rect
  /** False when there was no free place, and this is the one with the least overlap. */
  isFree: boolean
}

/**
 * Places labels from left to right, each in the nearest free lane on its side of its anchor, or else beside a label
 * that is in the way. Returns the places in the order of the labels. `isAllowed` tells of obstacles besides them.
 */
export function layoutLabelLanes(
  labels: readonly LaneLabel[],
  bounds: LaneBounds,
  isAllowed: (box: Rect) => boolean = () => true,
): LanePlace[] {
  const placed: Rect[] = []
  const places: LanePlace[] = []
  const isFree = (box: Rect) => isWithin(box, bounds) && !placed.some((other) => overlaps(box, other)) && isAllowed(box)

  for (const [index, label] of [...labels.entries()].sort(([, a], [, b]) => a.x - b.x)) {
    const place =
      findLane(label, [label.x], isFree) ??
      findLane(label, shiftedCentres(label, placed), isFree) ??
      leastCovering(label, placed)
    if (place.isFree) placed.push(place.box)
    places[index] = place
  }
  return places
}

function findLane(label: LaneLabel, centres: number[], isFree: (box: Rect) => boolean): LanePlace | undefined {
  for (let lane = 0; lane <= LANES.last; lane++) {
    for (const x of centres) {
      const box = boxAt(label, x, lane)
      if (isFree(box)) return { x, lane, box, isFree: true }
    }
  }
  return undefined
}

function shiftedCentres({ x, width }: LaneLabel, placed: readonly Rect[]): number[] {
  const reach = LANES.shiftGap + width / 2
  return placed
    .flatMap((box) => [box.x + box.width + reach, box.x - reach])
    .filter((centre) => Math.abs(centre - x) <= MAX_SHIFT_WIDTHS * width)
    .sort((a, b) => Math.abs(a - x) - Math.abs(b - x))
}

function leastCovering(label: LaneLabel, placed: readonly Rect[]): LanePlace {
  const boxes = Array.from({ length: LANES.last + 1 }, (_, lane) => boxAt(label, label.x, lane))
  const areas = boxes.map((box) => overlapArea(box, placed))
  const lane = Math.max(0, areas.indexOf(Math.min(...areas)))
  return { x: label.x, lane, box: boxes[lane]!, isFree: false }
}

function boxAt({ width, anchorY, side, rowCount }: LaneLabel, x: number, lane: number): Rect {
  const height = Math.max(1, rowCount) * LABEL.height
  const distance = LANES.anchorGap + lane * LANES.step
  return { x: x - width / 2, y: side === 'above' ? anchorY - distance - height : anchorY + distance, width, height }
}

function isWithin({ x, y, width, height }: Rect, { left, right, top, bottom }: LaneBounds): boolean {
  return x >= left - 0.5 && x + width <= right + 0.5 && y >= top && y + height <= bottom
}
