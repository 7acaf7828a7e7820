import { expect, test } from 'vitest'
import { crispLineMetrics } from './crispLineMetrics.ts'

const metricsOf = (ratio: number, more = {}) =>
  crispLineMetrics({ getTransform: () => ({ a: ratio, b: 0, c: 0, d: ratio, e: 0, f: 0, ...more }) })

test.each([
  { ratio: 1, asked: 0.5, deviceWidth: 1, alphaScale: 0.5, centre: 10.5 },
  { ratio: 1.5, asked: 1, deviceWidth: 1, alphaScale: 1.5, centre: 15.5 },
  { ratio: 2, asked: 1, deviceWidth: 2, alphaScale: 1, centre: 20 },
  { ratio: 3, asked: 1, deviceWidth: 3, alphaScale: 1, centre: 30.5 },
])(
  'a line of $asked px at a ratio of $ratio covers $deviceWidth whole pixels',
  ({ ratio, asked, centre, ...width }) => {
    const metrics = metricsOf(ratio)
    expect(metrics.lineWidth(asked)).toEqual({ ...width, cssWidth: width.deviceWidth / ratio })
    // At a ratio of 1.5, 10.2 lies at 15.3 device pixels; a one-pixel line there fills pixel 15,
    // so its centre is 15.5.
    expect(metrics.lineY(10.2, width.deviceWidth) * ratio).toBeCloseTo(centre, 9)
  },
)

test('a shifted surface snaps to its own pixels, a turned one not at all', () => {
  // 10.2 lies at 20.9 device pixels, snaps to 21, and maps back as (21 - 0.5) / 2.
  expect(metricsOf(2, { e: 0.5 }).edgeX(10.2)).toBe(10.25)
  expect(metricsOf(2, { b: 1, c: -1 }).edgeX(10.2)).toBe(10.2)
})
