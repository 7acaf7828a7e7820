/*
 * Follows a server analysis on a daily chart across the close of a trading day, with a simulated
 * clock. The feed gets a minimal chart object whose session is looked up on each access, so that
 * it sees the workspace change.
 */
import { expect, onTestFinished, test } from 'vitest'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { openCharts } from '#market-data/charts/charts.testing.ts'
import { beijing, pass } from '#market-data/dataService.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'
import { followServerAnalysis } from './useRecognition.ts'

test('a daily chart that stays open is analysed up to the day itself once that has closed', async () => {
  await openCharts({ nowMs: beijing('03-03 14:58:30'), timeframe: '1d' })
  useAuthStore.setState({ isLoggedIn: true })
  const chart = { chartIndex: 0, chartId: 'chart-0', session: workspace().chartSessions['chart-0'] }
  Object.defineProperty(chart, 'session', { get: () => workspace().chartSessions['chart-0'] })
  let asOf: number | undefined
  const follow = followServerAnalysis<{ asOf: number }>(DATA_ROUTES.patterns)
  onTestFinished(follow(chart as HostedChart, ({ result }) => (asOf = result?.asOf)))
  // It is now 14:59:30. The day's bar is still forming, so the analysis reaches the day before.
  await pass(MINUTE_MS)
  expect(asOf).toBe(beijing('03-02 00:00:00'))
  // At 15:00:30 the market has closed. No new bar has begun, yet the same last bar now counts.
  await pass(MINUTE_MS)
  expect(asOf).toBe(beijing('03-03 00:00:00'))
})
