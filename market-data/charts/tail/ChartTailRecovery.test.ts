/*
 * Opens charts on a controlled clock and network, disturbs them, lets time pass, and then checks
 * two things: which reads the service got and whether the chart shows the market's bars. The
 * disturbances are announced chart events, bars cut out of a session, delayed, failing or
 * rewritten answers, and jumps of the clock. The helper readsAfter ties a step to the queries that
 * follow it, so an empty list proves that nothing was asked. Steps within a test build on each
 * other, because chart sessions and preferences live in shared stores.
 */
import { describe, expect, test, vi } from 'vitest'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import { announceBarGap, announceStreamBar, requestAuthoritativeRefresh } from '#market-data/charts/chartEvents.ts'
import {
  adjustBackwardBy,
  closedBars,
  itemOf,
  openCharts,
  sessionOf,
  SETTLE_MS,
} from '#market-data/charts/charts.testing.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { beijing, listedStock, pass, within } from '#market-data/dataService.testing.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'

/** Takes bars out of a chart, and returns the gap. */
function makeHole(fromEnd: number, count: number, chartId = 'chart-0') {
  // The copy keeps splice away from the session's own list; the chart gets the shortened list
  // through the commit.
  const candles = [...sessionOf(chartId).candles]
  const index = candles.length - fromEnd
  candles.splice(index, count)
  chartSnapshotStore.commitSnapshot(chartId, candles)
  // After the splice, index points at the first bar behind the hole. So count must be smaller than
  // fromEnd, and a bar must precede the hole. With 60 and 3, the hole is followed by 57 bars.
  return {
    reason: 'bar-time',
    previousBarTime: candles[index - 1]!.time,
    receivedBarTime: candles[index]!.time,
  } as const
}

/**
 * The count must reach back past the hole under test, or the comparison would pass without a
 * repair: a hole 60 bars from the end is checked with 100.
 */
function expectMarketBars(count: number, chartId?: string): void {
  const { shown, market } = closedBars(count, chartId)
  expect(shown).toEqual(market)
}

async function addSecondChart(displaySymbol: string): Promise<void> {
  const symbol = listedStock(displaySymbol)
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartOverride(1, symbol)
  chartSnapshotStore.commitSnapshot('chart-1', await within(5000, getKlineService().getCandles(symbol, '1m')))
}

describe('the timed refresh', () => {
  // The timer fires three seconds after each whole minute, so six minutes from 10:00:07 hold six
  // firings, 10:01:03 to 10:06:03. Around the lunch break, reads stop once the chart is no longer
  // live and a refresh has succeeded with the market shut. In the evening no refresh was ever due,
  // so lacksClose is unset and nothing is read.
  test.each([
    { name: 'a morning', symbol: '600519.SH', from: '03-03 10:00:07', reads: 6 },
    { name: 'the lunch break', symbol: '600519.SH', from: '03-03 11:28:07', reads: 4 },
    { name: 'the evening', symbol: '600519.SH', from: '03-03 20:00:07', reads: 0 },
    { name: 'midnight in a night session', symbol: 'AU9999.SHF', from: '03-03 23:57:07', reads: 6 },
    { name: 'a suspension', symbol: '600666.SH', from: '03-03 10:00:07', reads: 0 },
  ])('reads $reads times in six minutes of $name, and keeps the market’s bars', async ({ symbol, from, reads }) => {
    const { readsAfter } = await openCharts({ symbol, nowMs: beijing(from) })
    const queries = await readsAfter(() => {}, 6 * MINUTE_MS)
    expect(queries.map((query) => query['limit'])).toEqual(Array(reads).fill('10'))
    expectMarketBars(50)
  })

  test('spares a chart while its streamed bars arrive, unless one of them was never sealed', async () => {
    const { readsAfter } = await openCharts({ timeframe: '5m' })
    const beat = setInterval(() => announceStreamBar(itemOf()), 3000)
    expect(await readsAfter(() => {}, 5 * MINUTE_MS)).toEqual([])
    const last = sessionOf().candles.at(-1)!
    // Appending a copy makes the old last bar second to last while it is still forming. That alone
    // calls for a timed read, although a streamed bar arrives every 3 seconds, well within the
    // healthy limit of 30. The read seals the bar, so the second minute brings none.
    const next = { ...last, time: last.endTime!, startTime: last.endTime!, endTime: last.endTime! + 5 * MINUTE_MS }
    expect(await readsAfter(() => chartSnapshotStore.patchTail('chart-0', [next]), 2 * MINUTE_MS)).toHaveLength(1)
    expectMarketBars(5)
    clearInterval(beat)
  })

  test('leaves the current minute of a coin to its quotes', async () => {
    await openCharts({ symbol: 'BTC/USDT' })
    await pass(MINUTE_MS)
    expect(sessionOf().candles.at(-1)).toMatchObject({ time: beijing('03-03 10:00:00'), _factState: 'final' })
  })

  test('never touches the replayed chart', async () => {
    const { readsAfter } = await openCharts()
    expect(await readsAfter(() => workspace().setReplayMode(true), 2 * MINUTE_MS)).toEqual([])
  })

  test('does not cut the cached series down to its few bars', async () => {
    const { stock } = await openCharts()
    const beat = setInterval(() => announceStreamBar(itemOf()), 3000)
    // This moves the clock without firing timers, so the chart falls half an hour behind with no
    // timed read in between.
    vi.setSystemTime(Date.now() + 30 * MINUTE_MS)
    chartSnapshotStore.commitSnapshot('chart-0', (await within(5000, fetchCandlesFirstPage(stock, '1m'))).candles)
    requestAuthoritativeRefresh(itemOf(), { reason: 'calendar-reconcile' })
    await pass(SETTLE_MS)
    // The refresh reads just the tail, so its bars must be merged into the cached series, not
    // stored in its place.
    expect(getKlineService().getCachedCandles(stock, '1m')!.length).toBeGreaterThanOrEqual(1000)
    clearInterval(beat)
  })
})

describe('a gap', () => {
  test('of the index 000001 is repaired, over the night before it too', async () => {
    const { readsAfter } = await openCharts({ symbol: '000001.SH' })
    const reads = await readsAfter(() => announceBarGap(itemOf(), makeHole(60, 3)))
    // The read must span the 60 bars from the first missing one to the end, with a few to spare.
    // It counts bars, not the minutes of the night between them.
    expect(reads).toMatchObject([{ limit: '65' }])
    expectMarketBars(100)
  })

  test('of another series is ignored', async () => {
    const { readsAfter } = await openCharts({ symbol: '000001.SH' })
    const gap = makeHole(5, 1)
    // Each event differs from the served chart in one respect: the exchange behind the same code,
    // the timeframe, or the chart id.
    const reads = await readsAfter(() => {
      announceBarGap({ ...itemOf(), symbol: listedStock('000001.SZ') }, gap)
      announceBarGap({ ...itemOf(), timeframe: '5m' }, gap)
      announceBarGap({ ...itemOf(), chartId: 'chart-1' }, gap)
    })
    expect(reads).toEqual([])
  })

  test('outlives a refresh that fails, and one that another takes over', async () => {
    const { faults } = await openCharts()
    faults.add({ kind: 'route', path: DATA_ROUTES.bars, status: 500, times: 1 })
    announceBarGap(itemOf(), makeHole(60, 3))
    // A failed refresh leaves the gap noted on the chart, so the next timed refresh reaches back
    // to the hole again.
    await pass(MINUTE_MS)
    expectMarketBars(100)

    announceBarGap(itemOf(), makeHole(80, 3))
    // This aborts the refresh for the older hole. The noted gap keeps the earlier previousBarTime,
    // so the one remaining read covers both holes, 80 and 5 bars from the end.
    announceBarGap(itemOf(), makeHole(5, 1))
    await pass(SETTLE_MS)
    expectMarketBars(100)
  })

  test('of one chart does not cancel the refresh of another', async () => {
    const { network } = await openCharts()
    await addSecondChart('000001.SZ')
    // The delay keeps the read of chart-1 under way when that of chart-0 starts; an abort
    // controller shared by both would lose it.
    network.barsDelayMs = 300
    announceBarGap(itemOf('chart-1'), makeHole(20, 2, 'chart-1'))
    announceBarGap(itemOf(), makeHole(20, 2))
    await pass(SETTLE_MS)
    expectMarketBars(50, 'chart-1')
    expectMarketBars(50)
  })

  test('of more than a thousand bars loads the series anew', async () => {
    const { readsAfter } = await openCharts({ symbol: 'BTC/USDT' })
    vi.setSystemTime(Date.now() + 1100 * MINUTE_MS)
    const reads = await readsAfter(() => requestAuthoritativeRefresh(itemOf(), { reason: 'calendar-reconcile' }))
    expect(reads).toMatchObject([{ limit: '1000' }])
    // Of 1100 missed minutes the read returns the newest 1000. Joined to the old bars they would
    // leave a hole of about 100, so the old bars must go.
    expect(sessionOf().candles).toHaveLength(1000)
    expectMarketBars(999)
  })
})

test('every chart catches up after the network was gone for five minutes', async () => {
  const { network, faults } = await openCharts()
  await addSecondChart('000001.SZ')
  network.isCut = true
  faults.add({ kind: 'cut' })
  await pass(5 * MINUTE_MS)
  network.isCut = false
  // A minute holds one timed firing, and its ten bars are enough for the five minutes lost.
  await pass(MINUTE_MS)
  expectMarketBars(50)
  expectMarketBars(50, 'chart-1')
})

test('what a chart has missed at the close is made up for, however late', async () => {
  const { network, faults } = await openCharts({ nowMs: beijing('03-03 14:50:07') })
  network.isCut = true
  faults.add({ kind: 'cut' })
  // The cut lasts from 14:50 to 15:20, past the close at 15:00. Refreshes that came due while the
  // market was open set lacksClose, and none succeeded to clear it, so the chart is still read
  // afterwards.
  await pass(30 * MINUTE_MS)
  network.isCut = false
  await pass(MINUTE_MS)
  expectMarketBars(50)
})

test('a chart that got no bars after the close asks until it has them, and then no more', async () => {
  const { network, readsAfter } = await openCharts({ nowMs: beijing('03-03 14:58:07') })
  network.rewrite = (reply) => (reply.bars = [])
  await pass(10 * MINUTE_MS)
  network.rewrite = undefined
  // Empty answers did not count as a refresh, so the chart kept asking. Of the five firings here,
  // the first succeeds and clears lacksClose; the other four read nothing.
  expect(await readsAfter(() => {}, 5 * MINUTE_MS)).toHaveLength(1)
  expectMarketBars(50)
})

test('a correction is fetched after the close too, however far back it lies', async () => {
  const { faults, series, readsAfter } = await openCharts({ nowMs: beijing('03-03 20:00:07') })
  const { time, high } = sessionOf().candles.at(-100)!
  faults.add({ kind: 'correctedBar', ...series, startMs: time, prices: { high: high + 5 } })
  // With the market shut, a calendar check is dropped because the chart is not live, while a
  // correction needs only a chart that is not replayed. Its barTime is noted as a gap, which takes
  // the read back 100 bars.
  expect(await readsAfter(() => requestAuthoritativeRefresh(itemOf(), { reason: 'calendar-reconcile' }))).toEqual([])
  await readsAfter(() => requestAuthoritativeRefresh(itemOf(), { reason: 'provider-correction', barTime: time }))
  expect(sessionOf().candles.at(-100)).toMatchObject({ time, high: high + 5 })
})

test('a fetched bar does not replace a newer live one', async () => {
  const { readsAfter } = await openCharts()
  const last = sessionOf().candles.at(-1)!
  const live = { ...last, close: last.high, _factRevision: last._factRevision! + 1000, _quoteTimestamp: Date.now() }
  chartSnapshotStore.patchTail('chart-0', [live])
  expect(await readsAfter(() => announceBarGap(itemOf(), makeHole(4, 1)))).toHaveLength(1)
  // Identity is checked, not equality: the read that fills the hole also covers this bar, and its
  // lower revision must not replace the live object.
  expect(sessionOf().candles.at(-1)).toBe(live)
  expectMarketBars(10)
})

describe('no false cliff comes from', () => {
  // The minimum exposes a single bar left on the lower price scale, which an average could hide.
  const lowestPrice = () => Math.min(...sessionOf().candles.map(({ low }) => low))

  test('an answer that was asked for before the price adjustment changed', async () => {
    const { network, readsAfter } = await openCharts({ rewrite: adjustBackwardBy(10) })
    const unadjusted = lowestPrice()
    network.barsDelayMs = 2000
    await readsAfter(() => requestAuthoritativeRefresh(itemOf(), { reason: 'provider-correction' }), 100)
    network.barsDelayMs = 0
    // The old read needs 2000 ms and only 100 have passed, so the new, undelayed one overtakes it.
    // The 3000 ms waited here include the moment when the late answer would arrive.
    const reads = await readsAfter(() => useChartPreferencesStore.getState().setKlineAdjust('hfq'), 3000)
    expect(reads).toHaveLength(1)
    expect(lowestPrice()).toBeCloseTo(10 * unadjusted)
  })

  test('a dividend that moves the adjusted prices', async () => {
    const { network } = await openCharts()
    useChartPreferencesStore.getState().setKlineAdjust('hfq')
    await pass(SETTLE_MS)
    const before = lowestPrice()
    network.rewrite = adjustBackwardBy(10)
    await pass(MINUTE_MS)
    // Bars left in the old prices would hold the minimum near its former value, while a full
    // reload raises it about tenfold. Five lies clearly between, with room for prices that move
    // meanwhile.
    expect(lowestPrice()).toBeGreaterThan(5 * before)
  })
})
