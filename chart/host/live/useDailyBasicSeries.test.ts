/*
 * Runs startDailyBasics against a test chart and looks at what reaches the controller's
 * setDailyBasicSeries. One test covers renewal once the next day's figures are due, the other an
 * outage followed by recovery. Both depend on a controlled clock: the steps given to pass have to
 * outlast the delays in the code under test.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { openCharts, sessionOf } from '#market-data/charts/charts.testing.ts'
import { beijing, pass } from '#market-data/dataService.testing.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { fetchDataReadiness } from '#services/data/requestMarketData.ts'
import { watchReachability } from '#services/http/reachability.ts'
import { startDailyBasics } from './useDailyBasicSeries.ts'

async function openChart() {
  const charts = await openCharts({ timeframe: '1d' })
  const setDailyBasicSeries = vi.fn()
  const barsChanged = new Listeners<[]>('bars', createLogger('Test'))
  const chart = { chartId: 'chart-0', session: sessionOf(), barsChanged, controller: { setDailyBasicSeries } }
  return { ...charts, setDailyBasicSeries, barsChanged, chart }
}

test("a share that stays on the screen past the close gets the day's statistics, also after the computer slept", async () => {
  const { setDailyBasicSeries, chart } = await openChart()
  onTestFinished(startDailyBasics(chart as unknown as HostedChart))
  // The first read starts 800 ms after the chart opens, so two seconds are enough for the first
  // rows.
  await pass(2000)
  const lastDay = () => (setDailyBasicSeries.mock.lastCall![0] as { tradeDate: string }[]).at(-1)!.tradeDate
  const before = lastDay()
  // While a computer sleeps its timers stand still.
  vi.setSystemTime(beijing('03-03 16:00:00'))
  // The clock has jumped but timers have not advanced, so a renewal that merely waited out its
  // original delay would still be hours away here.
  await pass(3 * 60_000)
  expect([before, lastDay()]).toEqual(['20260302', '20260303'])
})

test('statistics that could not be read are read again when the service is back, and not at each tick', async () => {
  const { network, requestsTo, setDailyBasicSeries, barsChanged, chart } = await openChart()
  const reads = () => requestsTo('/').filter(({ url }) => url.includes('daily_basic')).length

  vi.stubGlobal('window', new EventTarget())
  onTestFinished(watchReachability({ data: fetchDataReadiness, operations: fetchDataReadiness }))
  network.isCut = true
  onTestFinished(startDailyBasics(chart as unknown as HostedChart))
  // The three attempts wait 800 ms, then 3 seconds, then 6 seconds, so they are over after about
  // 10 of these 15 seconds.
  await pass(15_000)
  const failedReads = reads()
  // The first bar is unchanged, so the range is already requested and coverBars returns without a
  // read.
  barsChanged.emit()
  await pass(5000)
  expect({ failedReads, laterReads: reads() - failedReads }).toEqual({ failedReads: 3, laterReads: 0 })

  network.isCut = false
  await pass(12_000)
  expect(setDailyBasicSeries.mock.lastCall![0]).not.toHaveLength(0)
})
