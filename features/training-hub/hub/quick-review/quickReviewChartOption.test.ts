import { expect, test } from 'vitest'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'
import type { ChartColors } from '#features/training-hub/hub/chartTooltip.ts'
import { quickReviewChartOption } from './quickReviewChartOption.ts'

test.each([
  { name: 'its true times', isBlind: false, labels: ['2026-06-18 09:45', '2026-06-18 10:00', '2026-06-18 10:15'] },
  { name: 'no date while they are moved', isBlind: true, labels: ['T−1', 'T', 'T+1'] },
])('the bars of a quick review are labelled with $name', ({ isBlind, labels }) => {
  const bars = ['09:45', '10:00', '10:15'].map((time) => ({ time: Date.parse(`2026-06-18T${time}+08:00`) }) as Candle)
  const timeline = { rounds: [], priceScale: 100, startIndex: 1 } as unknown as ReviewTimeline
  const content = { bars, timeframe: '15m', market: 'SH', isBlind, timeline, marks: [] }
  const option = quickReviewChartOption(content, {} as ChartColors, (key) => key)
  expect(option).toMatchObject({ xAxis: { data: labels } })
})
