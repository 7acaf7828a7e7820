/*
 * Fills a grid of ten by eight cells, 80 px a side, and compares the coarse lookup by cell with
 * the exact ones.
 */
import { expect, test } from 'vitest'
import { SpatialGrid } from './SpatialGrid.ts'

test('finds what lies at a point, across cells and never outside the grid', () => {
  const grid = new SpatialGrid<string>()
  grid.reset(800, 600)
  grid.insert({ data: 'wide', x: 70, y: 70, width: 100, height: 30 })
  grid.insertCircle('round', 160, 90, 10)
  grid.insert({ data: 'outside', x: 900, y: 0, width: 10, height: 10 })
  expect(grid.totalItems).toBe(2)
  // The wide item ends at x 170, in column 2, so 230 still finds it.
  expect([10, 100, 230, 250].map((x) => grid.queryPoint(x, 10).length)).toEqual([1, 1, 1, 0])
  // Numbered without a check, column 10 would be the first cell of the next row.
  expect(grid.queryPoint(810, 10)).toEqual([])
  expect(grid.queryPointExact(170, 100)).toEqual(['wide', 'round'])
  // The first point is a corner of the round item's rectangle, 14 px from a centre with radius 10.
  expect([grid.queryPointCircle(170, 100), grid.queryPointCircle(170, 90)]).toEqual([[], ['round']])
  grid.clear()
  expect(grid.totalItems).toBe(0)
})
