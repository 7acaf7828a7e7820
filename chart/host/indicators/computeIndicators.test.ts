/*
 * Computes a moving average of five rising closes beside various other entries, and compares the
 * last value of each line of the first entry. Five bars are too few for the workers, so the
 * results are there at once and the pooled promise is not needed.
 */
import { expect, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { computeIndicators } from './computeIndicators.ts'

/**
 * The last two closes average (40 + 50) / 2 = 45. The hl2 price lies 2 above each close, which
 * gives 47.
 */
const bars = toBarColumns(
  [10, 20, 30, 40, 50].map((close, time) => ({ time, open: close, high: close + 4, low: close, close, volume: 1 })),
)

const average = (more: Partial<IndicatorConfig> = {}) =>
  createIndicatorInstance('MA', { params: { periods: [2] }, ...more })
/**
 * The newer bar weighs double: (30 + 2 × 40) / 3 = 110/3, then (40 + 2 × 50) / 3 = 140/3. Their
 * average is the expected 125/3.
 */
const weighted = (more: Partial<IndicatorConfig>) => createIndicatorInstance('WMA', { params: { period: 2 }, ...more })

test.each([
  { name: 'the close', entries: [average()], last: [45] },
  { name: 'another price', entries: [average({ source: 'hl2' })], last: [47] },
  {
    name: 'a hidden indicator listed after it',
    entries: [average({ source: 'WMA' }), weighted({ visible: false })],
    last: [125 / 3],
  },
  { name: 'the close when its input is not on the chart', entries: [average({ source: 'WMA' })], last: [45] },
  { name: 'the close when it is its own input', entries: [average({ source: 'MA' })], last: [45] },
  {
    name: 'the periods of an older version',
    entries: [average({ params: { period2: 4, period1: 2 } })],
    last: [45, 35],
  },
  {
    name: "its own periods beside a layer's",
    entries: [average(), average({ params: { periods: [4] }, origin: { layerId: 'a' } })],
    last: [45],
  },
])('a moving average is computed on $name', ({ entries, last }) => {
  const { results } = computeIndicators({ entries, bars, symbolKey: 'test', signal: new AbortController().signal })
  const { type, values } = results.get(entries[0]!)!
  expect({ type, last: Object.values(values).map((line) => line.at(-1)) }).toEqual({
    type: 'MA',
    last: last.map((value) => expect.closeTo(value, 6)),
  })
})
