/*
 * Pins the values in which the global edition's indicator catalogue departs from the A-share one:
 * the MACD histogram's scale and the colours of AO.
 */
import { expect, test } from 'vitest'
import { getIndicatorMeta } from './indicatorMeta.ts'
import { resolveMacdHistogramScale } from './macdHistogramScale.ts'

test('the global edition doubles the MACD histogram only when asked, and rises in green', () => {
  const macd = getIndicatorMeta('MACD')!
  expect(macd.defaultParams.histogramScale).toBe(1)
  expect(macd.presets?.map(({ params }) => params.histogramScale)).toEqual([2, 1, 1, 1])
  // Only 2 doubles; 3 falls back to 1 like a missing value.
  expect([undefined, 1, 2, 3].map(resolveMacdHistogramScale)).toEqual([1, 1, 2, 1])
  expect(getIndicatorMeta('AO')?.defaultColors).toEqual(['#089981', '#f23645'])
})
