/*
 * Checks the geometry of the review window as plain numbers: where it opens, how stored bounds are
 * fitted to a page, and what a drag makes of them. Each case passes its own viewport, so the size
 * of the test page has no influence.
 */
import { expect, test } from 'vitest'
import {
  clampReviewWindowBounds,
  defaultReviewWindowBounds,
  draggedBounds,
  type ResizeEdge,
  type ReviewWindowBounds,
} from './reviewWindowBounds.ts'

const bounds = (x: number, y: number, width: number, height: number): ReviewWindowBounds => ({ x, y, width, height })

// For 1920 px: 66% is 1267 after rounding, x is 1920 - 1267 - 12 = 641, and the height is 1080 -
// 56 = 1024.
test.each([
  { viewport: { width: 1920, height: 1080 }, opensAt: bounds(641, 12, 1267, 1024) },
  { viewport: { width: 1280, height: 800 }, opensAt: bounds(423, 12, 845, 744) },
])('in $viewport.width px it opens at the right edge', ({ viewport, opensAt }) => {
  expect(defaultReviewWindowBounds(viewport)).toEqual(opensAt)
})

test.each([
  {
    name: 'what another screen has left comes back into view',
    stored: bounds(5000, -40, 2000, 300),
    viewport: { width: 1440, height: 900 },
    shown: bounds(12, 12, 1416, 620),
  },
  {
    name: 'a small page is filled',
    stored: bounds(100, 100, 840, 620),
    viewport: { width: 900, height: 700 },
    shown: bounds(12, 12, 876, 676),
  },
  {
    name: 'the smallest page is filled without a margin',
    stored: bounds(100, 100, 840, 620),
    viewport: { width: 320, height: 700 },
    shown: bounds(0, 12, 320, 676),
  },
])('$name', ({ stored, viewport, shown }) => {
  expect(clampReviewWindowBounds(stored, viewport)).toEqual(shown)
})

// The start has its right edge at 1100 and its bottom at 800. For 'nw' the width stops at 840 and
// the height at 620, so x is 1100 - 840 = 260 and y is 800 - 620 = 180.
test.each<[edge: ResizeEdge | undefined, x: number, y: number, became: ReviewWindowBounds]>([
  [undefined, 40, -30, bounds(240, 70, 900, 700)],
  ['e', 60, 9, bounds(200, 100, 960, 700)],
  ['s', 9, 50, bounds(200, 100, 900, 750)],
  ['w', -60, 9, bounds(140, 100, 960, 700)],
  ['n', 9, -50, bounds(200, 50, 900, 750)],
  // The corner across stands still, however far the drag goes beyond the least size.
  ['nw', 300, 300, bounds(260, 180, 840, 620)],
  ['se', -300, -300, bounds(200, 100, 840, 620)],
])('a drag of %s by %i and %i px changes nothing else', (edge, x, y, became) => {
  const viewport = { width: 1600, height: 1000 }
  expect(draggedBounds(bounds(200, 100, 900, 700), { x, y }, edge, viewport)).toEqual(became)
})
