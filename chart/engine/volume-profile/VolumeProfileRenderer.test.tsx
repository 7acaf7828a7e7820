/*
 * Checks the volume profile through an opened chart: the pill texts, the pixels that its rows
 * change, and the result that its renderer caches. A shared helper opens the chart with the
 * profile switched on.
 */
import { expect, test } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { openMarkedChart } from '#chart/engine/marks/openMarkedChart.testing.ts'
import { countDifferences } from '#chart/engine/openTestChart.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'

function openProfile(bars?: Candle[]) {
  const opened = openMarkedChart({ bars })
  opened.chart.setShowVolumeProfile(true)
  const pills = () => opened.texts().filter((text) => /^(POC|VA)/.test(text))
  return { ...opened, pills, renderer: opened.context.renderers.volumeProfileRenderer }
}

// Pills are joined from the top of the screen down, so VAH precedes VAL. Without volume the join
// is empty and matches `/^$/`.
test.each([
  {
    name: 'a very cheap coin',
    bars: generateBars({ count: 99, price: 0.00002 }),
    pills: /^VAH 0.0000\d+,POC,VAL 0.0000\d+$/,
  },
  { name: 'one price', bars: generateBars({ count: 99, volatility: 0 }), pills: /^VAH 100\.\d+,POC,VAL 100.00$/ },
  { name: 'no volume', bars: generateBars({ count: 99 }).map((bar) => ({ ...bar, volume: 0 })), pills: /^$/ },
])('the pills for $name', ({ bars, pills }) => {
  expect(openProfile(bars).pills().join()).toMatch(pills)
})

test('rows keep their height on an inverted scale', () => {
  const { chart, pills, pixels } = openProfile()
  chart.setVolumeProfileParams({ showPOC: false, showValueArea: false })
  const [upright, inverted] = [false, true].map((invert) => {
    chart.setInvertScale(invert)
    // With lines and pills switched off above, the rows alone make the difference between the two
    // pictures.
    const [off, on] = [false, true].map((show) => (chart.setShowVolumeProfile(show), pills(), pixels()))
    return countDifferences(off!, on!)
  })
  // One digit of precision lets the ratio differ from 1 by less than 0.05.
  expect(inverted! / upright!).toBeCloseTo(1, 1)
})

test('the profile follows a pan and its row settings, but is not computed again for a change of its look', () => {
  const { chart, viewport, renderer } = openProfile()
  const first = renderer.calculate()
  chart.setVolumeProfileParams({ opacity: 3, valueAreaLineColor: 'red' })
  // `toBe` demands the same cached object, as the cache key leaves out colours and opacity. This
  // call also adopts the params that `getParams` returns next.
  expect(renderer.calculate()).toBe(first)
  expect(renderer.getParams()).toMatchObject({ opacity: 1, valueAreaLineColor: '#5b8def' })
  viewport.pan(200)
  expect(renderer.calculate().totalVolume).not.toBe(first.totalVolume)
  chart.setVolumeProfileParams({ rowCount: 7.6 })
  expect(renderer.calculate().levels).toHaveLength(10)
})
