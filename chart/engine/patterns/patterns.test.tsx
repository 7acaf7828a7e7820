/*
 * Checks which texts the chart writes for patterns, Wyckoff ranges, gaps and the visible high and
 * low. Each test opens a marked chart, changes its data or settings and reads back the written
 * texts. Tests of the high and low marks compare the texts with the marks on and off, so other
 * texts cancel out.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { openMarkedChart } from '#chart/engine/marks/openMarkedChart.testing.ts'

beforeEach(() => speak('en'))

test('a superseded structure has no label until it is selected, and then shows its levels', () => {
  const { chart, context, findings, texts } = openMarkedChart({ bars: generateBars({ count: 300, price: 0.00002 }) })
  const old = findings.patterns().structures[0]!
  // The copy differs only in id, state and a later detection, so it supersedes the old structure
  // at the same place.
  const structures = [old, { ...old, id: 'later', state: 'forming' as const, detectedAt: old.detectedAt + 1 }]
  chart.setPatternAnnotations({ structures, candles: [], selectedId: null }, true)
  expect(texts().filter((text) => text.startsWith('Double'))).toEqual(['Double top · Forming'])
  chart.setPatternAnnotations({ structures, candles: [], selectedId: old.id }, true)
  expect(texts()).toEqual(
    expect.arrayContaining(['Double top · Expired', `Breakout ${formatPrice(context, old.levels.breakout)}`]),
  )
})

test.each([
  { labelMode: 'L1', showAllEvents: false, events: ['SC', 'SOS'] },
  { labelMode: 'L2', showAllEvents: false, events: ['Climax', 'Strength'] },
  {
    labelMode: 'L3',
    showAllEvents: true,
    events: ['Selling climax', 'Automatic rally', 'Spring below support', 'Sign of strength'],
  },
] as const)('a Wyckoff range in mode $labelMode', ({ events, ...settings }) => {
  const { chart, findings, texts } = openMarkedChart()
  const overlay = findings.wyckoff(1)
  const range = overlay.structures[0]!
  // The middle two events become minor. The first two cases must drop them, while the third shows
  // all events and so lists all four.
  range.events[1]!.major = range.events[2]!.major = false
  chart.setWyckoffAnnotations(
    { ...overlay, ...settings, structures: [{ ...range, hypothesis: true, state: 'failed' }] },
    true,
  )
  // The range's title is written just before its events, so the last texts are one title and then
  // the events.
  expect(texts().slice(-1 - events.length)).toEqual(['Accumulation · Hypothesis · Phase D · Failed', ...events])
})

test('gaps count from the threshold, and from the bar’s own previous close where it has one', () => {
  // Every other bar opens at the previous close of 100. Bar 10 gaps by 0.5% and is marked, bar 20
  // by 0.4% and is not. Bars 30 and 40 both open at 98, but bar 40 has its own previous close of
  // 98 and so no gap.
  const opens: Record<number, object> = {
    10: { open: 100.5 },
    20: { open: 100.4 },
    30: { open: 98 },
    40: { open: 98, prevClose: 98 },
  }
  const bars = generateBars({ count: 50 }).map((bar, i) => ({
    ...bar,
    open: 100,
    high: 101,
    low: 97,
    close: 100,
    ...opens[i],
  }))
  const { chart, texts } = openMarkedChart({ bars })
  chart.setShowGapMarks(true)
  expect(texts().filter((text) => text.endsWith('%'))).toEqual(['+0.5%', '−2.0%'])
})

test('a high or low whose label would run over the edge of a narrow plot is not marked', () => {
  const { chart, texts } = openMarkedChart({ width: 130, bars: generateBars({ count: 300, price: 100_000 }) })
  const marked = texts()
  chart.setShowHighLowMarks(false)
  expect(marked).toEqual(texts())
})

test.each([
  { chartType: 'candle', volatility: 0.002, count: 2 },
  { chartType: 'candle', volatility: 0, count: 1 },
  { chartType: 'line', volatility: 0.002, count: 0 },
] as const)('high and low: %o', ({ chartType, volatility, count }) => {
  const { chart, context, viewport, texts } = openMarkedChart({
    chartType,
    bars: generateBars({ count: 300, volatility }),
  })
  const { candles, start } = viewport.getVisibleRange()
  // Bars before the first visible one are cut off, since the marks show the extremes of the view.
  const extremes = [Math.max(...candles.high.subarray(start)), Math.min(...candles.low.subarray(start))]
  const marked = texts()
  chart.setShowHighLowMarks(false)
  expect(marked.length - texts().length).toBe(count)
  // With a count of 1, only the high is looked for.
  expect(marked).toEqual(expect.arrayContaining(extremes.slice(0, count).map((price) => formatPrice(context, price))))
})

test.each([false, true])('the lowest price steps aside from bars that are nearly as low (inverted: %s)', (inverted) => {
  const bars = generateBars({ count: 300 }).map((bar, i) => {
    // Bar 280 alone reaches 98.99, just under the lows of 99 around it, so a label right at its
    // tip would lie on the neighbours' wicks.
    const [high, low] = i === 280 ? [110, 98.99] : [101, 99]
    return { ...bar, open: 100, close: 100, high, low }
  })
  const { chart, context, viewport, written } = openMarkedChart({ bars })
  chart.setInvertScale(inverted)
  const label = written().find(({ text }) => text === formatPrice(context, 98.99))!
  const wickEnd = viewport.priceToY(99)
  // Lower prices lie further down, or further up when inverted, so the label must clear the wick
  // ends at 99 on that side.
  expect(inverted ? wickEnd - (label.y + label.height) : label.y - wickEnd).toBeGreaterThan(0)
})
