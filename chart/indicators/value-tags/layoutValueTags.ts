import type { VerticalSpan } from '#chart/engine/parts.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** The height of a tag in CSS px. */
export const VALUE_TAG_HEIGHT = 16.5
/** CSS px between two tags, and around an obstacle. */
export const VALUE_TAG_GAP = 1

const HALF_HEIGHT = VALUE_TAG_HEIGHT / 2
const STEP = VALUE_TAG_HEIGHT + VALUE_TAG_GAP

/** Tags that touch, and so move as one. */
interface Cluster {
  count: number
  /** The sum of the tags' preferred centres. */
  sum: number
  top: number
}

/**
 * Moves each tag as little as it takes to keep clear of the others and of the obstacles; their order from top to bottom
 * stays. Returns the centres in the order given, and null for the last tags when the column is full. Which tags are
 * left out must not depend on the prices, or tags would come and go with every tick.
 */
export function layoutValueTags(
  centres: readonly number[],
  bounds: VerticalSpan,
  obstacles: readonly VerticalSpan[],
): (number | null)[] {
  const intervals = findFreeTagIntervals(bounds, obstacles)
  const capacities = intervals.map(({ top, bottom }) => Math.floor((bottom - top + VALUE_TAG_GAP) / STEP))
  let roomBelow = capacities.reduce((sum, capacity) => sum + capacity, 0)
  const waiting = centres
    .slice(0, roomBelow)
    .map((centre, position) => ({ centre, position, nearest: nearestInterval(centre, intervals) }))
    .toSorted((a, b) => a.centre - b.centre)

  const placed = centres.map((): number | null => null)
  intervals.forEach((interval, index) => {
    const capacity = capacities[index]!
    roomBelow -= capacity
    const wanting = waiting.filter(({ nearest }) => nearest <= index).length
    // A full interval passes tags on downwards, and takes those for which there is no room further down.
    const tags = waiting.splice(0, clamp(wanting, waiting.length - roomBelow, capacity))
    const stacked = stackTags(
      tags.map(({ centre }) => centre),
      interval,
    )
    tags.forEach(({ position }, k) => (placed[position] = stacked[k]!))
  })
  return placed
}

/** The stretches of the column that have room for a tag, from top to bottom. */
export function findFreeTagIntervals(bounds: VerticalSpan, obstacles: readonly VerticalSpan[]): VerticalSpan[] {
  const inside = obstacles.filter(({ top, bottom }) => bottom > bounds.top && top < bounds.bottom)
  const intervals: VerticalSpan[] = []
  let cursor = bounds.top
  for (const { top, bottom } of inside.toSorted((a, b) => a.top - b.top)) {
    intervals.push({ top: cursor, bottom: top - VALUE_TAG_GAP })
    cursor = Math.max(cursor, bottom + VALUE_TAG_GAP)
  }
  intervals.push({ top: cursor, bottom: bounds.bottom })
  return intervals.filter(({ top, bottom }) => bottom - top >= VALUE_TAG_HEIGHT)
}

/** Returns the nearest interval. Of two that are equally near, it is the upper one. */
function nearestInterval(centre: number, intervals: readonly VerticalSpan[]): number {
  const distances = intervals.map(({ top, bottom }) =>
    Math.abs(clamp(centre, top + HALF_HEIGHT, bottom - HALF_HEIGHT) - centre),
  )
  return distances.indexOf(Math.min(...distances))
}

/** `centres` ascend, and all of them fit. */
function stackTags(centres: readonly number[], interval: VerticalSpan): number[] {
  const clusters: Cluster[] = []
  for (const centre of centres) {
    let cluster = placeCluster(1, centre, interval)
    for (let above = clusters.at(-1); above && above.top + above.count * STEP > cluster.top; above = clusters.at(-1)) {
      cluster = placeCluster(above.count + cluster.count, above.sum + cluster.sum, interval)
      clusters.pop()
    }
    clusters.push(cluster)
  }
  return clusters.flatMap(({ count, top }) => Array.from({ length: count }, (_, k) => top + k * STEP + HALF_HEIGHT))
}

function placeCluster(count: number, sum: number, interval: VerticalSpan): Cluster {
  const height = stackHeight(count)
  return { count, sum, top: clamp(sum / count - height / 2, interval.top, interval.bottom - height) }
}

function stackHeight(count: number): number {
  return count * STEP - VALUE_TAG_GAP
}
