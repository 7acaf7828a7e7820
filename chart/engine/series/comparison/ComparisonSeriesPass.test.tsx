/*
 * Checks where comparison lines land by finding the pixels of their colour on a rendered test
 * chart. Each test opens a chart with one comparison series, changes the window, scale, replay or
 * type, and compares the box around the line with positions from the viewport.
 */
import { expect, test } from 'vitest'
import { openTestChart } from '#chart/engine/openTestChart.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const COLOR = '#ff00ff'

/** The comparison rises steadily, so its box on screen starts at its anchor's lower left. */
function openCompared(pick = (bars: Candle[]) => bars, hidden = false) {
  const opened = openTestChart()
  // Only the close is replaced, so the times still match the chart's bars.
  const candles = pick(opened.bars.map((bar, i) => ({ ...bar, close: 5000 + i })))
  opened.chart.setComparisonSeries([{ id: 'a', label: 'A', color: COLOR, market: '', code: 'A', candles, hidden }])
  const lineBounds = () => {
    opened.chart.render()
    opened.settle()
    return opened.boundsOf(COLOR)
  }
  return { ...opened, lineBounds }
}

test('the line starts on the first visible close, wherever the window is', () => {
  const { viewport, bars, lineBounds } = openCompared()
  // The second pan acts on the same viewport, so the line has to find a new anchor and not keep
  // its old scale.
  for (const panPx of [0, 400]) {
    viewport.pan(panPx)
    const { y, height } = lineBounds()!
    const { start, end } = viewport.getVisibleRange()
    const { close } = bars[start]!
    expect(Math.abs(y + height - viewport.priceToY(close))).toBeLessThan(6)
    // The top right must show the comparison's own growth. With a window from 100 to 200, that is
    // the chart's first close times 5200 / 5100.
    expect(Math.abs(y - viewport.priceToY((close * (5000 + end)) / (5000 + start)))).toBeLessThan(6)
  }
})

test('one that begins later starts on the close of its bar, or at 0 % on the percent scale', () => {
  const { chart, viewport, bars, lineBounds } = openCompared((all) => all.slice(280))
  for (const scale of ['linear', 'percent'] as const) {
    chart.setScaleType(scale)
    const { x, y, height } = lineBounds()!
    const price = scale === 'percent' ? viewport.getPercentBasePrice()! : bars[280]!.close
    // The lower left corner is the line's first point, and one distance covers its errors in both
    // directions.
    expect(Math.hypot(x - viewport.indexToX(280), y + height - viewport.priceToY(price))).toBeLessThan(4)
  }
})

test('replay ends the line at its bar', () => {
  const { chart, viewport, lineBounds } = openCompared()
  chart.setReplayMode(true)
  chart.setReplayClipIndex(260, true)
  const { x, width } = lineBounds()!
  expect(Math.abs(x + width - viewport.indexToX(260))).toBeLessThan(3)
})

test('no line is drawn when hidden, without a shared bar, or on a derived type', () => {
  expect(openCompared(undefined, true).lineBounds()).toBeUndefined()
  // Shifting each time leaves no bar in common, so there is no anchor.
  expect(openCompared((all) => all.map((bar) => ({ ...bar, time: bar.time + 1e9 }))).lineBounds()).toBeUndefined()
  const { chart, lineBounds } = openCompared()
  chart.setChartType('renko')
  expect(lineBounds()).toBeUndefined()
})
