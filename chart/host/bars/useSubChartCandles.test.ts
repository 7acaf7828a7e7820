/*
 * Checks when the second chart of a grid reads its bars, and that it ends up with the right ones.
 * The tests build a `SubChartLoader` directly, without its hook, then change the workspace or emit
 * a page event and let time pass. After that they compare the bars shown with those of the market,
 * or count the reads that went out.
 */
import { expect, onTestFinished, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { announceStreamBar } from '#market-data/charts/chartEvents.ts'
import { closedBars, itemOf, openCharts, sessionOf, SETTLE_MS } from '#market-data/charts/charts.testing.ts'
import { getDatafeed } from '#market-data/charts/DefaultDatafeedAdapter.ts'
import { beijing, listedStock, pass } from '#market-data/dataService.testing.ts'
import { marketDataErrorMessage } from '#market-data/facade/MarketDataError.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'
import { SubChartLoader } from './useSubChartCandles.ts'

async function openSecondChart() {
  const charts = await openCharts({ timeframe: '1d' })
  const stock = listedStock('000001.SZ')
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartSymbolAt(1, stock)
  const loader = new SubChartLoader('chart-1', getDatafeed())
  onTestFinished(() => loader.dispose())
  // A read counts only if one of its query values is this stock's instrument id, so reads for
  // other instruments don't blur the number.
  const countReads = async (action: () => unknown, durationMs?: number) =>
    (await charts.readsAfter(action, durationMs)).filter((query) => Object.values(query).includes(stock.instrumentId!))
      .length
  return { ...charts, loader, countReads }
}

test('an inactive chart waits while the active one loads, and does not load again when it becomes active', async () => {
  const { network, countReads } = await openSecondChart()
  // An answer takes 600 ms but the count ends after 500, so the active chart is still busy
  // throughout. The loader looks after about 120 ms and then every 80 ms, and has to put its load
  // off each time.
  network.barsDelayMs = 600
  expect(await countReads(() => workspace().triggerForceRefresh(), 500)).toBe(0)
  await pass(2 * SETTLE_MS)
  const { shown, market } = closedBars(20, 'chart-1')
  expect(shown).toEqual(market)
  // The active index is not among the inputs that the loader watches, so the switch alone must not
  // start a load.
  expect(await countReads(() => workspace().setActiveChartIndex(1))).toBe(0)
})

test.each([MINUTE_MS, 2 * SECOND_MS])(
  'charts loaded %i ms before an ex-date opens show none of the old prices after it, although the stream is lively',
  async (leadMs) => {
    const openingMs = beijing('06-15 09:30')
    const { stock } = await openCharts({ nowMs: openingMs - leadMs })
    workspace().setChartLayout({ rows: 1, cols: 2 })
    workspace().setChartSymbolAt(1, stock)
    workspace().setChartTimeframeOverride(1, '1w')
    const loader = new SubChartLoader('chart-1', getDatafeed())
    onTestFinished(() => loader.dispose())
    // Stops one second before the opening: 59 s pass for the lead of a minute, and 1 s for that of
    // two seconds.
    await pass(leadMs - SECOND_MS)
    // Six rounds, from one second before the opening to five seconds after it, with a stream bar
    // for both charts in each.
    for (let passedMs = 0; passedMs <= 5 * SECOND_MS; passedMs += SECOND_MS) {
      for (const chartId of ['chart-0', 'chart-1']) announceStreamBar(itemOf(chartId))
      await pass(SECOND_MS)
    }
    for (const chartId of ['chart-0', 'chart-1']) {
      const { shown, market } = closedBars(100, chartId)
      expect(shown, chartId).toEqual(market)
    }
  },
)

test('two reconnections within half a minute reload it once', async () => {
  const { countReads } = await openSecondChart()
  await pass(40_000)
  const reconnect = () => eventBus.emit('realtime:reconnected', undefined as never)
  // The first reconnection passes because none came before it. The next follows 10 s later, within
  // the cooldown of 30 s, and must cause no read.
  expect(await countReads(reconnect, 10_000)).toBe(1)
  expect(await countReads(reconnect)).toBe(0)
})

test('bars that need an account arrive with the sign-in, for which the chart asks in the current language', async () => {
  await speak('en')
  await openSecondChart()
  // The credentials go before the timeframe changes, so that the load of the new series is the one
  // that is refused.
  clearInMemoryCredentials()
  workspace().setChartTimeframeOverride(1, '5m')
  await pass(2 * SETTLE_MS)
  await speak('ja')
  // The expected text is made after the switch to Japanese, so a message that was kept in English
  // would fail here.
  expect(sessionOf('chart-1')).toMatchObject({ candles: [], error: marketDataErrorMessage('AUTH_REQUIRED') })
  adoptCredentials('ann', 'ann')
  eventBus.emit('auth:login')
  await pass(2 * SETTLE_MS)
  const { shown, market } = closedBars(20, 'chart-1')
  expect(shown).toEqual(market)
})

test('a late answer reaches neither the next instrument nor a chart that has gone', async () => {
  const { network, loader } = await openSecondChart()
  network.barsDelayMs = 600
  // By now the first wait of 120 ms is over, but the answer needs 600 ms more, so the instrument
  // changes while the read is under way.
  await pass(300)
  workspace().setChartSymbolAt(1, listedStock('600519.SH'))
  await pass(2 * SETTLE_MS)
  const { shown, market } = closedBars(20, 'chart-1')
  expect(shown).toEqual(market)

  workspace().setChartTimeframeOverride(1, '1w')
  await pass(300)
  loader.dispose()
  await pass(2 * SETTLE_MS)
  // The answer would have come during the last wait. A session that had turned fresh would show
  // that the disposed loader still wrote to it.
  expect(sessionOf('chart-1').freshness).not.toBe('fresh')
})

test('a replay of the second chart that changes to a shorter timeframe gets bars back to its moment', async () => {
  await openSecondChart()
  workspace().setActiveChartIndex(1)
  await pass(2 * SETTLE_MS)
  workspace().setReplayMode(true)
  workspace().setReplayIndex(sessionOf('chart-1').candles.length - 40)
  const day = sessionOf('chart-1').candles.at(-40)!
  workspace().setChartSessionTimeframe('chart-1', '5m')
  await pass(3 * SETTLE_MS)
  workspace().rebaseReplayToSession('chart-1')
  // The moment is 14 × 60 + 55 = 895 minutes after the day bar's time, which is the five-minute
  // bar of 14:55, the last before the close at 15:00.
  expect(workspace()).toMatchObject({ replayCursorTime: day.time + (14 * 60 + 55) * MINUTE_MS })
})
