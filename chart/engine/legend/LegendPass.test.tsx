/*
 * Checks the legend by the texts that land on the overlay, joined with `|`. The tests share one
 * ramp of 300 bars, so an expected price follows from the bar's index, and they vary the pointer,
 * the replay and the room for the row.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { openTestChart, type TestChart, type TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import { pointAt, textsDrawn } from '#chart/engine/panels/panels.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()
beforeAll(() => speak('en'))

/** Bar i closes at 100 + i, one above the bar before. */
function openRamp(options: TestChartOptions = {}) {
  const bars = generateBars({ count: 300 }).map(({ time }, i) => {
    return {
      time,
      open: 99.5 + i,
      high: 101 + i,
      low: 99 + i,
      close: 100 + i,
      volume: 1,
      turnover: 2469,
      tradeCount: i === 280 ? 1234 : 0,
    }
  })
  return openTestChart({ bars, showVolume: false, ...options })
}

/**
 * The strings read from left to right, although `TextLine` draws font by font and so separates
 * labels from the bolder values.
 */
const legendOf = (opened: TestChart) =>
  textsDrawn(opened, 'overlay')
    .map(({ text }) => text)
    .join('|')

test('it tells the hovered bar, else the latest, and none that a replay hides', () => {
  const opened = openRamp()
  expect(legendOf(opened)).toBe('O|398.50|H|400.00|L|398.00|C|399.00|▲ +1.00  +0.25%')
  // Bar 280 closes at 380 after 379, and 1 / 379 gives 0.26%. Its average trade is 2469 / 1234,
  // shown as 2.
  pointAt(opened, 280)
  expect(legendOf(opened)).toContain('C|380.00|▲ +1.00  +0.26%|Trades|1,234|Avg/trade|2')
  // An index before the first bar reads bar 0. With no earlier close, its change counts from its
  // own open: 100 − 99.5 = 0.5.
  pointAt(opened, -5)
  expect(legendOf(opened)).toContain('C|100.00|▲ +0.50  +0.50%')

  opened.chart.setReplayMode(true)
  opened.chart.setReplayClipIndex(100)
  // Bar 150 lies beyond the clip at 100, so the legend reads bar 100, which closes at 200.
  pointAt(opened, 150)
  expect(legendOf(opened)).toContain('C|200.00')
})

test('nothing moves while digits change', () => {
  const opened = openRamp()
  // Both bars have three-digit prices and a percentage below one, so their texts differ only in
  // digits, which `TextLine` measures as zeros.
  const places = [11, 288].map((index) => {
    pointAt(opened, index)
    return textsDrawn(opened, 'overlay').map(({ x }) => x)
  })
  expect(places[0]).toEqual(places[1])
})

test('it ends with the last item that fits, and gives up the open before the close', () => {
  const opened = openRamp({ width: 1000 })
  opened.chart.setLegendContext({ conceptName: 'Semiconductor equipment', conceptMoneyFlowWan: -250 })
  expect(legendOf(opened)).toMatch(/Concept\|Semiconduct…\|Concept flow\|−2\.50M$/)
  opened.chart.setLegendRightInset(700)
  expect(legendOf(opened)).toMatch(/^O\|.*C\|399\.00$/)
  // With 70 px less room the four quotes no longer fit together, so `quotesFit` fails and the open
  // is removed.
  opened.chart.setLegendRightInset(770)
  expect(legendOf(opened)).toMatch(/^H\|.*C\|399\.00$/)
})

test('a narrow phone drops the open too, and wraps its comparisons', () => {
  const onComparisonRowsChange = vi.fn()
  const opened = openRamp({ width: 270, mobile: true, onComparisonRowsChange })
  const comparison = (label: string, hidden = false) => ({
    id: label,
    label,
    color: '#53aec6',
    market: '',
    code: label,
    hidden,
    candles: opened.bars,
  })
  opened.chart.setComparisonSeries([
    comparison('A name that is far too long'),
    comparison('hidden', true),
    comparison('Second'),
  ])
  pointAt(opened, opened.viewport.getVisibleRange().start)
  const texts = textsDrawn(opened, 'overlay')
  // Texts that share a y form one row, so the quotes and each visible comparison can be matched
  // separately.
  const rows = [...new Set(texts.map(({ y }) => y))].map((row) =>
    texts
      .filter(({ y }) => y === row)
      .map(({ text }) => text)
      .join('|'),
  )
  expect(rows).toEqual([
    expect.stringMatching(/^H\|.*C\|/),
    expect.stringMatching(/^A name.*…\|0\.00%$/),
    'Second|0.00%',
  ])
  // The hidden comparison takes no row and is not counted.
  expect(onComparisonRowsChange).toHaveBeenLastCalledWith(2)
})
