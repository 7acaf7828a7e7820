/*
 * Drives the main chart's loading from outside: the tests change the workspace, send page events
 * or inject faults, let time pass, and then look at the chart's session and at the bar reads that
 * were made. The clock is vitest's fake one, so minutes of retries and cooldowns cost nothing.
 * Several tests depend on the order of their steps, such as adding a fault before the change that
 * causes the read, or starting to watch the session before the action.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import { adjustBackwardBy, closedBars, openCharts, sessionOf, SETTLE_MS } from '#market-data/charts/charts.testing.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { beijing, listedStock, pass, within } from '#market-data/dataService.testing.ts'
import { refreshCurrentSymbolBinding } from '#market-data/instruments/currentSymbolUpkeep.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { IDLE_DISCONNECT_MS, realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { attachExternalFeed } from '#state/workspace/externalFeeds.ts'
import { collectToasts, workspace } from '#state/workspace/workspace.testing.ts'

const EVENING = beijing('03-03 20:00:07')
/**
 * A 500 counts as retryable, so the loader keeps asking. The test of a refusal replaces the status
 * with 403, which ends the asking.
 */
const BARS_FAIL = { kind: 'route', path: DATA_ROUTES.bars, status: 500 } as const

/** Records each state that the user would see. */
function watchSession(): string[] {
  const seen: string[] = []
  // The subscription's return value is its unsubscriber, which is handed to the end of the test.
  onTestFinished(
    useAppStore.subscribe(() => {
      const { candles, freshness, error } = sessionOf()
      const state = `${candles.length > 0 ? 'bars' : 'none'} ${freshness}${error ? ' error' : ''}`
      // Equal states in a row are recorded once, so the list holds changes, however often the
      // store is written. Nothing is recorded before the first write, not even the state at the
      // start.
      if (state !== seen.at(-1)) seen.push(state)
    }),
  )
  return seen
}

/**
 * Leaves the series of the opened chart with its bars in the cache. With a fault added or the
 * credentials cleared beforehand, it is the 5m load that fails instead.
 */
async function visitAndLeave(): Promise<void> {
  workspace().setTimeframe('5m')
  await pass(SETTLE_MS)
}

describe('the first bars', () => {
  test('of several series chosen in a row, only the last is read and shown', async () => {
    const { readsAfter } = await openCharts({ nowMs: EVENING })
    const reads = await readsAfter(() => {
      workspace().setCurrentSymbol(listedStock('000001.SH'))
      workspace().setCurrentSymbol(listedStock('000001.SZ'))
      workspace().setTimeframe('5m')
    })
    expect(reads).toMatchObject([{ instrument_id: 'cn.stock.szse.000001', interval: '5m', limit: '1000' }])
    const { shown, market } = closedBars(999)
    expect(shown).toEqual(market)
    expect(sessionOf()).toMatchObject({ loading: false, freshness: 'fresh', marketState: 'closed' })
    // Loads that were dropped on the way must take back their loading marks too, or a symbol would
    // appear to load forever.
    expect(workspace().loadingSymbols).toEqual({})
  })

  // The workspace ends as it began, so symbol and timeframe show no change. The loader notices by
  // the session, which is left "switching" with no load under way.
  test('a series that is left and chosen again in one go gets its bars back', async () => {
    await openCharts()
    workspace().setTimeframe('5m')
    workspace().setTimeframe('1m')
    await pass(SETTLE_MS)
    expect(sessionOf().candles).toHaveLength(1000)
  })

  test('cached bars show at once as stale, and the service’s follow', async () => {
    await openCharts()
    await visitAndLeave()
    await pass(3 * MINUTE_MS)
    const seen = watchSession()
    workspace().setTimeframe('1m')
    await pass(SETTLE_MS)
    // The switch empties the session first, then the cached copy is stored as stale, and the
    // service's answer replaces it.
    expect(seen.slice(-3)).toEqual(['none switching', 'bars stale', 'bars fresh'])
    const { shown, market } = closedBars(20)
    expect(shown).toEqual(market)
  })

  test.each(['intraday', 'call_auction', '1s'])('%s is not loaded', async (timeframe) => {
    expect((await openCharts({ timeframe })).barReads()).toEqual([])
  })

  // The feed is attached to the chart for this very instrument, so the loader wants no series, and
  // two minutes bring no read.
  test('a chart that a drill feeds is left alone', async () => {
    const { readsAfter } = await openCharts()
    const drilled = listedStock('000001.SZ')
    const reads = await readsAfter(() => {
      attachExternalFeed('chart-0', drilled)
      workspace().setCurrentSymbol(drilled)
    }, 2 * MINUTE_MS)
    expect(reads).toEqual([])
  })

  test('a suspended instrument says so', async () => {
    await openCharts({ symbol: '600666.SH', timeframe: '1d' })
    expect(sessionOf().marketState).toBe('suspended')
  })
})

describe('a failing service', () => {
  // The delays are 2, 4, 8, 16 and 32 seconds, and the sixth would be 64 but is capped at 60. That
  // puts the seventh read at 122 seconds and the eighth at 182, beyond the 150 that are waited.
  test('leaves the cached bars with a steady notice, is asked ever later, and heals by itself', async () => {
    const { faults, readsAfter } = await openCharts({ nowMs: EVENING })
    await visitAndLeave()
    const lift = faults.add(BARS_FAIL)
    const seen = watchSession()
    // After 0, 2, 6, 14, 30, 62 and 122 seconds.
    expect(await readsAfter(() => workspace().setTimeframe('1m'), 150_000)).toHaveLength(7)
    // The next try is due some 32 seconds from here at the latest, so the minute that follows
    // covers it.
    lift()
    await pass(MINUTE_MS)
    // Retries run without the shown flag, so the error stays in place between them and does not
    // flicker.
    expect(seen.slice(-3)).toEqual(['bars stale', 'bars stale error', 'bars fresh'])
  })

  test('a stale answer is shown, and asked for again', async () => {
    const { faults, series } = await openCharts({ nowMs: EVENING })
    // Just one answer is stale, so the retry gets a sound one.
    faults.add({ kind: 'series', condition: 'stale', ...series, times: 1 })
    workspace().triggerForceRefresh()
    await pass(SETTLE_MS)
    expect(sessionOf()).toMatchObject({ freshness: 'stale', error: null })
    // The first retry comes 2000 ms after the stale answer, which arrived while the chart settled.
    await pass(2000)
    expect(sessionOf().freshness).toBe('fresh')
  })

  test('a refusal is not asked for again, and names the instrument in each language', async () => {
    await speak('en')
    const { faults, readsAfter } = await openCharts({ nowMs: EVENING })
    faults.add({ ...BARS_FAIL, status: 403 })
    expect(await readsAfter(() => workspace().setTimeframe('5m'), MINUTE_MS)).toHaveLength(1)
    expect(sessionOf()).toMatchObject({ loading: false, error: expect.stringMatching(/ for Lanchuan Spirits$/) })
    // The session keeps the error as text, so the load must write it again from its error code
    // when the language changes. No read is needed for that.
    await speak('zh-CN')
    expect(sessionOf().error).toContain(instrumentDisplayName(listedStock('600519.SH')))
  })

  test('bars that need an account arrive with the sign-in', async () => {
    await openCharts({ nowMs: EVENING })
    clearInMemoryCredentials()
    await visitAndLeave()
    expect(sessionOf().error).toContain(t('dataUi.errors.authRequired'))
    // The credentials come before the event, because its handler sets off the reload and that read
    // needs them.
    adoptCredentials('ann', 'ann')
    eventBus.emit('auth:login')
    await pass(SETTLE_MS)
    expect(sessionOf()).toMatchObject({ error: null, freshness: 'fresh' })
  })
})

describe('a reload', () => {
  test('keeps the earlier pages and a newer live bar, and never blanks the chart', async () => {
    const { stock } = await openCharts()
    const page = await within(5000, getKlineService().getEarlierCandles(stock, '1m', sessionOf().candles[0]!.time, 500))
    chartSnapshotStore.prependHistory('chart-0', page.candles)
    const last = sessionOf().candles.at(-1)!
    // This bar starts where the last one ends and lasts one minute, so the service's answer does
    // not hold it yet and the reload has to carry it over.
    const live = { ...last, time: last.endTime!, startTime: last.endTime!, endTime: last.endTime! + MINUTE_MS }
    chartSnapshotStore.patchTail('chart-0', [live])
    const seen = watchSession()
    workspace().triggerForceRefresh()
    await pass(SETTLE_MS)
    // The first entry comes from a store write before the load begins. A "none" in the list would
    // mean that the chart went blank.
    expect(seen).toEqual(['bars fresh', 'bars refreshing', 'bars fresh'])
    expect([sessionOf().candles[0], sessionOf().candles.at(-1)]).toEqual([page.candles[0], live])
  })

  // The resolved record is the same instrument but is read differently, so the loader starts a new
  // load and hands it the right to the bars already shown. Without that the list would contain
  // "none".
  test('resolving the record of a watchlist item gives it its hours and empties no chart', async () => {
    await openCharts({ symbol: { code: 'XAG/USD', name: 'Silver', market: 'FX', type: 'futures' } })
    const seen = watchSession()
    await within(5000, refreshCurrentSymbolBinding(new AbortController().signal))
    await pass(SETTLE_MS)
    const { instrumentId, sessionProfile, tickSize } = listedStock('XAG/USD')
    expect(workspace().currentSymbol).toMatchObject({ instrumentId, sessionProfile, tickSize })
    expect(seen).toEqual(['bars fresh', 'bars refreshing', 'bars fresh'])
  })

  // Catch-ups after a reconnect or a return have a cooldown of 30 seconds each, so the second is
  // dropped. A resync is ignored within 5 seconds of a successful load, here the one that the
  // first resync caused. Forced refreshes have no such limit and read twice.
  test.each([
    { name: 'a reconnect', reads: 1, send: () => eventBus.emit('realtime:reconnected', { timestamp: 0 }) },
    { name: 'a return to the page', reads: 1, send: () => eventBus.emit('app:ws-visibility-resume') },
    {
      name: 'a resync',
      reads: 1,
      send: () => eventBus.emit('data:retry-load', { symbol: '600519.SH', timeframe: '1m' }),
    },
    {
      name: 'another series’ resync',
      reads: 0,
      send: () => eventBus.emit('data:retry-load', { symbol: '600519.SH', timeframe: '5m' }),
    },
    { name: 'a forced refresh', reads: 2, send: () => workspace().triggerForceRefresh('600519.SH') },
    { name: 'another symbol’s forced refresh', reads: 0, send: () => workspace().triggerForceRefresh('000001.SZ') },
  ])('$name, sent twice a second apart, causes $reads', async ({ send, reads }) => {
    const { readsAfter } = await openCharts({ nowMs: EVENING })
    // The opening load must be more than 5 seconds old, or the first resync would be ignored as
    // well.
    await pass(31_000)
    expect([...(await readsAfter(send)), ...(await readsAfter(send))]).toHaveLength(reads)
    // The request is cleared even when it names a symbol that the chart does not show.
    expect(workspace().forceRefreshSymbol).toBeNull()
  })

  // The reader shares the bar service's cache, and the load is subscribed to updates of its
  // series. The day's bar is still growing, so its volume tells whether the update arrived.
  test('bars that another reader’s refresh finds reach the chart', async () => {
    const { stock } = await openCharts({ timeframe: '1d' })
    const before = sessionOf().candles.at(-1)!
    await pass(20_000)
    await within(5000, getKlineService().getCandles(stock, '1d'))
    await pass(SETTLE_MS)
    expect(sessionOf().candles.at(-1)!.volume).toBeGreaterThan(before.volume)
  })
})

describe('another price adjustment', () => {
  test('keeps no bar of the old one', async () => {
    const { stock } = await openCharts({ rewrite: adjustBackwardBy(10) })
    const last = sessionOf().candles.at(-1)!
    // The old bar gets a far higher revision than its own, which must not let it survive as the
    // newer one.
    chartSnapshotStore.patchTail('chart-0', [{ ...last, _factRevision: last._factRevision! + 1000 }])
    useChartPreferencesStore.getState().setKlineAdjust('hfq')
    await pass(SETTLE_MS)
    // The rewrite raises adjusted prices about tenfold, so a low under five times the old close
    // would belong to a bar that was left over.
    expect(Math.min(...sessionOf().candles.map(({ low }) => low))).toBeGreaterThan(5 * last.close)
    expect(sessionOf().symbol).toEqual(stock)
  })

  // The new load does not own the bars on the chart, so its failure empties the chart before the
  // error is set.
  test('that fails to load does not leave the old prices under its name', async () => {
    const { faults } = await openCharts()
    faults.add(BARS_FAIL)
    useChartPreferencesStore.getState().setKlineAdjust('hfq')
    await pass(SETTLE_MS)
    expect(sessionOf()).toMatchObject({ candles: [], error: expect.any(String) })
  })
})

describe('a replay that changes to a shorter timeframe', () => {
  // The cursor should land on the day's last bar: the 5m bar that starts at 14:55 and ends at
  // 15:00, or the 1m bar of 23:59 for a market that never closes. Forty days of 48 bars are 1920,
  // more than the first page of 1000, so the loader has to read earlier pages.
  test.each([
    { symbol: '600519.SH', timeframe: '5m', days: 40, lastBar: (14 * 60 + 55) * MINUTE_MS },
    { symbol: 'BTC/USDT', timeframe: '1m', days: 20, lastBar: DAY_MS - MINUTE_MS },
  ])('gets bars of $timeframe from $days days ago', async ({ symbol, timeframe, days, lastBar }) => {
    await openCharts({ symbol, timeframe: '1d' })
    workspace().setReplayMode(true)
    workspace().setReplayIndex(sessionOf().candles.length - days)
    // Counting from the end names the same bar as the replay index above: with 40 days, both are
    // at length minus 40.
    const day = sessionOf().candles.at(-days)!
    workspace().setTimeframe(timeframe)
    await pass(3 * SETTLE_MS)
    workspace().rebaseReplayToSession('chart-0')
    expect(workspace()).toMatchObject({ timeframe, replayCursorTime: day.time + lastBar })
  })

  test('says so when its bars could not be read, and goes on with the old ones', async () => {
    await speak('en')
    const { network } = await openCharts({ timeframe: '1d' })
    const toasts = collectToasts()
    workspace().setReplayMode(true)
    workspace().setReplayIndex(10)
    // The cut comes before the change of timeframe, so the 5m bars cannot be read at all.
    network.isCut = true
    workspace().setTimeframe('5m')
    await pass(30 * SETTLE_MS)
    workspace().rebaseReplayToSession('chart-0')
    expect({ timeframe: workspace().timeframe, toasts }).toEqual({
      timeframe: '1d',
      toasts: ['Bars from that time could not be loaded'],
    })
  })
})

test('a stopped runtime reads nothing more, and leaves no timer and no stream behind', async () => {
  const { stop, faults, readsAfter } = await openCharts()
  faults.add(BARS_FAIL)
  // With the fault in place this leaves a failed load whose retry timer is pending, which is what
  // stopping has to cancel.
  await visitAndLeave()
  // Two minutes exceed the longest retry delay of 60 seconds, and the rest lets the idle stream
  // disconnect.
  expect(await readsAfter(stop, 2 * MINUTE_MS + IDLE_DISCONNECT_MS)).toEqual([])
  expect(realtimeDataManager.state).toBe('disconnected')
  // Both services are shared by the page and outlive the runtime, so they are ended here before
  // the timers are counted.
  realtimeDataManager.destroy()
  getKlineService().destroy()
  await pass(MINUTE_MS)
  expect(vi.getTimerCount()).toBe(0)
})
