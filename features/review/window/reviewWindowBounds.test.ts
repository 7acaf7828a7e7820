import { expect, test } from 'vitest'
import { clampReviewWindowBounds, defaultReviewWindowBounds, type ReviewWindowBounds } from './reviewWindowBounds.ts'

const bounds = (x: number, y: number, width: number, height: number): ReviewWindowBounds => ({ x, y, width, height })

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
