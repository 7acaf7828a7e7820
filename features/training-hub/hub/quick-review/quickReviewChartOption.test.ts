/*
 * Checks the time axis of the quick review's chart. One test compares the labels in the options
 * directly, for known and for blind instruments. The other lets ECharts render a narrow chart to
 * SVG text without a DOM and measures where the first date lies.
 */
import { CandlestickChart } from 'echarts/charts'
import { DataZoomInsideComponent, GridComponent, TooltipComponent } from 'echarts/components'
import { init, use } from 'echarts/core'
import { SVGRenderer } from 'echarts/renderers'
import { expect, onTestFinished, test } from 'vitest'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'
import type { ChartColors } from '#features/training-hub/hub/chartTooltip.ts'
import { quickReviewChartOption } from './quickReviewChartOption.ts'

test.each([
  { name: 'their closes', isBlind: false, labels: ['2026-06-18 10:00', '2026-06-18 10:15', '2026-06-18 10:30'] },
  { name: 'no date while they are moved', isBlind: true, labels: ['T−1', 'T', 'T+1'] },
])('the bars of a quick review are labelled with $name', ({ isBlind, labels }) => {
  // These are the times at which the bars begin. The first label expected is 10:00 for the bar of
  // 09:45, as a 15 minute bar is labelled with its close.
  const bars = ['09:45', '10:00', '10:15'].map((time) => ({ time: Date.parse(`2026-06-18T${time}+08:00`) }) as Candle)
  // The question starts at the second bar, which therefore becomes T in the blind case.
  const timeline = { rounds: [], priceScale: 100, startIndex: 1 } as unknown as ReviewTimeline
  const content = { bars, timeframe: '15m', market: 'SH', code: '600519', isBlind, timeline, marks: [] }
  const option = quickReviewChartOption(content, {} as ChartColors, (key) => key)
  expect(option).toMatchObject({ xAxis: { data: labels } })
})

test('the first date under a narrow chart is not cut off at the left edge', () => {
  use([CandlestickChart, GridComponent, DataZoomInsideComponent, TooltipComponent, SVGRenderer])
  const bars = Array.from({ length: 200 }, (_, index) => {
    // 900,000 ms are 15 minutes, the distance between two bars of this timeframe.
    const time = Date.parse('2026-06-18T09:45+08:00') + index * 900_000
    return { time, open: 10, close: 11, low: 9, high: 12 } as Candle
  })
  // With 40 bars of context, the view begins at bar 53, so the left edge lies in the middle of the
  // data.
  const timeline = { rounds: [], priceScale: 100, startIndex: 93 } as unknown as ReviewTimeline
  const content = { bars, timeframe: '15m', market: 'SH', code: '600519', isBlind: false, timeline, marks: [] }
  const { series, ...option } = quickReviewChartOption(content, {} as ChartColors, (key) => key)
  const chart = init(null, null, { renderer: 'svg', ssr: true, width: 320, height: 420 })
  onTestFinished(() => chart.dispose())
  // Only the candlestick series is drawn, since the scatter chart isn't registered above.
  chart.setOption({ ...option, series: (series as object[])[0] })
  // Captures the x position of the first centred label that begins with the year.
  const middlePx = /text-anchor="middle"[^>]* transform="translate\((\S+)[^>]*>2026-/.exec(
    chart.renderToSVGString(),
  )?.[1]
  // A date of 16 characters takes up to 112 px at 7 px each, so its middle needs about 56 px to
  // the left of it.
  expect(Number(middlePx)).toBeGreaterThan(50)
})
