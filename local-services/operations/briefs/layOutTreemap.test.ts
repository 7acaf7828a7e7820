/*
 * Lays out one fixed set of weights and checks the resulting fields for size, bounds, shape and
 * overlap.
 */
import { expect, test } from 'vitest'
import { layOutTreemap } from './layOutTreemap.ts'

test('fields are as large as their weights, cover the area, and stay close to squares', () => {
  const weights = [40, 25, 12, 9, 6, 4, 2, 1, 1]
  const fields = layOutTreemap(weights, (weight) => weight, { x: 10, y: 20, width: 200, height: 100 })
  for (const { item, area } of fields) {
    const { x, y, width, height } = area
    // The weights add up to 100 and the area is 200 × 100 = 20000, so one unit of weight takes
    // 200.
    expect(width * height).toBeCloseTo(item * 200)
    expect([x >= 10, y >= 20, x + width < 210.001, y + height < 120.001]).toEqual([true, true, true, true])
    expect(Math.max(width / height, height / width)).toBeLessThan(3)
  }
  // Neighbours share an edge, so only an overlap above rounding error in both directions counts.
  const overlaps = fields.filter(({ area: a }, i) =>
    fields.some(
      ({ area: b }, j) =>
        i < j &&
        Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x) > 0.001 &&
        Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y) > 0.001,
    ),
  )
  expect(overlaps).toEqual([])
})
