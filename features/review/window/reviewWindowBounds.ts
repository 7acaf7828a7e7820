/*
 * Works out where the floating review window lies: its default place, the place after a drag, and
 * the one kept in storage. Drags and stored bounds both end in `clampReviewWindowBounds`, which
 * fits them to the viewport. Callers keep the result themselves through `storeReviewWindowBounds`,
 * since a drag stores nothing.
 */
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

/** In style px, from the top left corner of the page. */
export interface ReviewWindowBounds {
  x: number
  y: number
  width: number
  height: number
}

interface Viewport {
  width: number
  height: number
}

export const RESIZE_EDGES = ['n', 's', 'e', 'w', 'ne', 'nw', 'se', 'sw'] as const
export type ResizeEdge = (typeof RESIZE_EDGES)[number]

const STORAGE_KEY = 'review:floatingWindowBounds:v4'
const MARGIN = 12
const MIN_SIZE = { width: 840, height: 620 }
const MAX_DEFAULT_WIDTH = 1280
const DEFAULT_WIDTH_SHARE = 0.66
const DEFAULT_HEIGHT_GAP = 56
/** In a smaller viewport the window fills it, whatever its bounds were. */
const ROOMY_VIEWPORT = { width: 960, height: 680 }
/**
 * These floors replace `MIN_SIZE` only where the viewport is not roomy.
 */
const MIN_SIZE_WITHOUT_ROOM = { width: 320, height: 420 }

/** At the right edge, so that chart and review can be read together. */
export function defaultReviewWindowBounds(viewport = pageViewport()): ReviewWindowBounds {
  // The share counts between 840 and 1280 px: a page of 1280 gives 845, one of 2560 would give
  // 1690 and gets 1280.
  const width = Math.min(MAX_DEFAULT_WIDTH, Math.max(MIN_SIZE.width, Math.round(viewport.width * DEFAULT_WIDTH_SHARE)))
  const height = Math.min(viewport.height - 2 * MARGIN, Math.max(MIN_SIZE.height, viewport.height - DEFAULT_HEIGHT_GAP))
  return { x: Math.max(MARGIN, viewport.width - width - MARGIN), y: MARGIN, width, height }
}

export function clampReviewWindowBounds(bounds: ReviewWindowBounds, viewport = pageViewport()): ReviewWindowBounds {
  const room = { width: viewport.width - 2 * MARGIN, height: viewport.height - 2 * MARGIN }
  if (viewport.width < ROOMY_VIEWPORT.width || viewport.height < ROOMY_VIEWPORT.height) {
    const width = Math.max(MIN_SIZE_WITHOUT_ROOM.width, room.width)
    const height = Math.max(MIN_SIZE_WITHOUT_ROOM.height, room.height)
    // The smallest window gives up its margin before it leaves the page.
    return {
      x: clamp((viewport.width - width) / 2, 0, MARGIN),
      y: clamp((viewport.height - height) / 2, 0, MARGIN),
      width,
      height,
    }
  }
  // The size comes first, because the limits of x and y depend on it. A roomy viewport leaves at
  // least 936 by 656 px, so the upper limits stay above `MIN_SIZE`.
  const width = clamp(bounds.width, MIN_SIZE.width, room.width)
  const height = clamp(bounds.height, MIN_SIZE.height, room.height)
  return {
    x: clamp(bounds.x, MARGIN, viewport.width - width - MARGIN),
    y: clamp(bounds.y, MARGIN, viewport.height - height - MARGIN),
    width,
    height,
  }
}

/** The bounds after a drag. Without an edge the whole window moves. */
export function draggedBounds(
  start: ReviewWindowBounds,
  travel: Point,
  edge?: ResizeEdge,
  viewport = pageViewport(),
): ReviewWindowBounds {
  if (!edge) return clampReviewWindowBounds({ ...start, x: start.x + travel.x, y: start.y + travel.y }, viewport)
  // A copy, so that `start` stays as it was for the caller.
  const bounds = { ...start }
  if (edge.includes('e')) bounds.width += travel.x
  if (edge.includes('s')) bounds.height += travel.y
  // The opposite edge stands still, also where the window can't become any smaller.
  if (edge.includes('w')) {
    // The width is limited here already, since x is derived from it. If only the clamp below did
    // it, x would go on moving right while the width stood at 840.
    bounds.width = Math.max(MIN_SIZE.width, start.width - travel.x)
    bounds.x = start.x + start.width - bounds.width
  }
  if (edge.includes('n')) {
    bounds.height = Math.max(MIN_SIZE.height, start.height - travel.y)
    bounds.y = start.y + start.height - bounds.height
  }
  return clampReviewWindowBounds(bounds, viewport)
}

export function readReviewWindowBounds(): ReviewWindowBounds {
  const { x, y, width, height } = fieldsOf(readStoredJson(STORAGE_KEY))
  // One missing or non-numeric field discards all four, as a mix of stored and default values
  // could fit neither.
  const isWhole = [x, y, width, height].every(isFiniteNumber)
  return clampReviewWindowBounds(
    isWhole ? ({ x, y, width, height } as ReviewWindowBounds) : defaultReviewWindowBounds(),
  )
}

export function storeReviewWindowBounds(bounds: ReviewWindowBounds): void {
  writeStoredJson(STORAGE_KEY, bounds)
}

function pageViewport(): Viewport {
  const zoom = readZoomFactor()
  // Window sizes are divided by the zoom to get style px, the unit of the bounds: 1920 at a zoom
  // of 1.5 gives 1280.
  return { width: window.innerWidth / zoom, height: window.innerHeight / zoom }
}
