/*
 * Checks the plan by which pictures are cut: a height above three times the width gives slices of
 * one size, and any other picture gives a single whole one.
 */
import { expect, test } from 'vitest'
import { planImageSlices } from './imageSegments.ts'

test('a tall picture becomes slices that overlap and end at its bottom', () => {
  const slices = planImageSlices(2600, 20_000)
  expect(slices.at(-1)!.sy + slices.at(-1)!.sh).toBeCloseTo(20_000)
  const overlaps = slices.slice(1).map(({ sy }, index) => slices[index]!.sy + slices[index]!.sh - sy)
  // A row of a phone's list is about a sixth of its width high.
  expect(Math.min(...overlaps)).toBeGreaterThan(2600 / 6)
  // Width 2600 is halved to 1300, and 1300 × 2.4 = 3120. The set has one entry because the last
  // slice moves up and isn't cut short.
  expect(new Set(slices.map(({ width, height }) => `${width} x ${height}`))).toEqual(new Set(['1300 x 3120']))
})

test.each([
  { size: [1170, 2532], drawn: [1170, 2532] },
  { size: [8192, 4096], drawn: [4096, 2048] },
  { size: [0, 10], drawn: [1, 1] },
])('a picture of $size px stays whole', ({ size: [width = 0, height = 0], drawn }) => {
  expect(planImageSlices(width, height).map((slice) => [slice.width, slice.height])).toEqual([drawn])
})
