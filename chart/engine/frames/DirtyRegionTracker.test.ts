/*
 * Checks which rectangles a tracker reports after a series of marks, and what a change of canvas
 * size does to them. Both tests start from the same prepared 800 by 600 tracker.
 */
import { expect, test } from 'vitest'
import { DirtyRegionTracker } from './DirtyRegionTracker.ts'

function trackerWith(marks: number[][]): DirtyRegionTracker {
  const tracker = new DirtyRegionTracker()
  tracker.setCanvasSize(800, 600)
  // A new size makes everything dirty, and marks are ignored in that state, so this has to come
  // after the sizing and before the first mark.
  tracker.clear()
  for (const [x = 0, y = 0, width = 0, height = 0] of marks) tracker.markDirty({ x, y, width, height })
  return tracker
}

// oxfmt-ignore
test.each([
  { name: 'overlapping marks merge', marks: [[10, 10, 100, 100], [105, 20, 50, 50]], regions: [[10, 10, 145, 100]] },
  { name: 'touching marks merge', marks: [[0, 0, 100, 100], [100, 0, 50, 50]], regions: [[0, 0, 150, 100]] },
  { name: 'a cross stays two bars', marks: [[700, 0, 9, 600], [0, 50, 800, 9]], regions: [[700, 0, 9, 600], [0, 50, 800, 9]] },
  { name: 'distant marks stay apart', marks: [[0, 0, 9, 9], [50, 0, 9, 9]], regions: [[0, 0, 9, 9], [50, 0, 9, 9]] },
  { name: 'a mark grows to whole pixels, inside the canvas', marks: [[-5.5, 10.2, 20, 20]], regions: [[0, 10, 15, 21]] },
  { name: 'marks outside or without a place are dropped', marks: [[900, 0, 9, 9], [NaN, 0, 9, 9]], regions: [] },
  { name: 'more than 60 % is everything', marks: [[0, 0, 481, 600]], regions: [[0, 0, 800, 600]] },
])('$name', ({ marks, regions }) => {
  const found = trackerWith(marks).getDirtyRegions()
  // The order counts too. In the last case 481 × 600 = 288,600 just exceeds 60 % of the canvas,
  // 288,000, so the whole canvas comes back.
  expect(found.map(({ x, y, width, height }) => [x, y, width, height])).toEqual(regions)
})

test('the same size keeps the marks, a new one makes everything dirty', () => {
  const tracker = trackerWith([
    [0, 0, 9, 9],
    [50, 20, 10, 10],
  ])
  tracker.setCanvasSize(800, 600)
  expect(tracker.getDirtyRegions()).toEqual([
    { x: 0, y: 0, width: 9, height: 9 },
    { x: 50, y: 20, width: 10, height: 10 },
  ])
  // The old rectangles are dropped, and one of the new size replaces them.
  tracker.setCanvasSize(400, 300)
  expect(tracker.getDirtyRegions()).toEqual([{ x: 0, y: 0, width: 400, height: 300 }])
})
