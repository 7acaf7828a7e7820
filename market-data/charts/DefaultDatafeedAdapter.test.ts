/*
 * Checks the datafeed adapter, the snapshot store and the classification of live bars. The
 * datafeed tests read through `readBars` and the shared adapter, with the data service connected
 * first, so they see pages, error texts and subscriptions as a chart does. The snapshot test
 * follows both the boolean answers and the event that a commit emits. The last test calls the
 * classifier alone, on bars made by hand.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { beijing, connectDataService, listedStock, pass, within } from '#market-data/dataService.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { attachExternalFeed } from '#state/workspace/externalFeeds.ts'
import { barAt, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { chartSnapshotStore } from './chartSnapshotStore.ts'
import { getDatafeed, readBars, type PeriodParams } from './DefaultDatafeedAdapter.ts'
import { classifyLiveBarUpdate } from './seriesStatus.ts'

function silenceWarnings(): void {
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  onTestFinished(() => warned.mockRestore())
}

describe('the datafeed', () => {
  const read = (period: Partial<PeriodParams>, timeframe = '1d') => {
    const series = { symbol: listedStock('600519.SH'), timeframe }
    return within(10_000, readBars(getDatafeed(), series, { firstDataRequest: true, countBack: 100, ...period }))
  }

  test('serves the newest bars, and the pages before them to the end of history', async () => {
    connectDataService()
    // Serves as the yardstick: the two pages read below must join up to exactly this list.
    const all = await read({ countBack: 1000 }, '1mo')
    const newest = await read({ countBack: 12 }, '1mo')
    expect({ bars: newest.bars.length, presentationState: newest.meta.presentationState }).toEqual({
      bars: 12,
      presentationState: 'ready',
    })
    // `toMs` is the time of the oldest bar already held, and the page ends before it. Were that
    // bar served again, the joined list would hold it twice and differ from `all`.
    const earlier = await read({ firstDataRequest: false, countBack: 1000, toMs: newest.bars[0]!.time }, '1mo')
    expect([...earlier.bars, ...newest.bars]).toEqual(all.bars)
    const beyond = await read({ firstDataRequest: false, toMs: earlier.bars[0]!.time }, '1mo')
    expect(beyond).toMatchObject({ bars: [], meta: { noData: true } })
  })

  test('tells a failure, a cancellation and a drill’s symbol apart', async () => {
    const { faults } = connectDataService()
    silenceWarnings()
    faults.add({ kind: 'route', path: DATA_ROUTES.bars, status: 403 })
    await expect(read({})).rejects.toThrow(/^PERMISSION_DENIED: /)
    await expect(read({ signal: AbortSignal.abort() })).rejects.toThrow(/^AbortError$/)
    attachExternalFeed('chart-0', listedStock('600519.SH'))
    // `getBars` turns a drill's symbol away before it asks the data service, so the 403 set up
    // above plays no part.
    await expect(read({})).rejects.toThrow('external-feed')
  })

  test('passes the bars of a background refresh to the subscribers of that series', async () => {
    connectDataService()
    const datafeed = getDatafeed()
    const share = listedStock('600519.SH')
    const [onTick, onSeries, onOther] = [vi.fn<(bar: Candle) => void>(), vi.fn<(bars: Candle[]) => void>(), vi.fn()]
    datafeed.subscribeBars(share, '5m', onTick, 'a')
    datafeed.subscribeSeriesUpdates(share, '5m', onSeries, 'a')
    datafeed.subscribeBars(share, '1m', onOther, 'b')
    datafeed.subscribeBars(share, '5m', onOther, 'c')
    // `c` had the right series but has left, and `b` stays with the wrong timeframe, so `onOther`
    // must keep silent for two separate reasons.
    datafeed.unsubscribeBars('c')
    await read({}, '5m')
    vi.setSystemTime(Date.now() + MINUTE_MS)
    await read({}, '5m')
    await pass(1000)
    expect(onTick.mock.calls).toEqual([[onSeries.mock.lastCall![0].at(-1)]])
    expect(onOther).not.toHaveBeenCalled()
  })
})

test('the snapshot store refuses a batch with one unusable bar, and an answer to an older request', () => {
  silenceWarnings()
  workspace().setCurrentSymbol(usStock('AAPL'))
  const older = chartSnapshotStore.beginRequest('chart-0', usStock('AAPL'), '1d')
  const requestId = chartSnapshotStore.beginRequest('chart-0', usStock('AAPL'), '1d')
  // The id is current, so the NaN bar alone causes this refusal. In the next check the bar is good
  // and only the id is out of date.
  expect(chartSnapshotStore.commitSnapshot('chart-0', [barAt(1), barAt(2, NaN)], { requestId })).toBe(false)
  expect(chartSnapshotStore.commitSnapshot('chart-0', [barAt(1)], { requestId: older })).toBe(false)
  expect(eventBus.getLastEvent('market:data-visible')).toBeUndefined()

  expect(chartSnapshotStore.commitSnapshot('chart-0', [barAt(1)], { requestId })).toBe(true)
  // The rejected bar 3 takes the good bar 2 down with it, so the session still holds bar 1 alone.
  expect(chartSnapshotStore.patchTail('chart-0', [barAt(2), barAt(3, 10, { _factState: 'rejected' })])).toBe(false)
  expect(chartSnapshotStore.getCandles('chart-0')).toEqual([barAt(1)])
  expect(eventBus.getLastEvent('market:data-visible')).toMatchObject({ source: 'kline', itemCount: 1 })
})

// A futures trading day begins with the night session of the evening before, so a quote may
// precede the midnight that stamps its bar: 03-02 21:30 is two and a half hours before 03-03 00:00
// and still belongs to that bar.
test.each([
  { name: 'forming without a quote', state: 'forming', kind: 'new_bar' },
  { name: 'quoted in the night before its midnight', state: 'forming', quoted: '03-02 21:30:00', kind: 'new_bar' },
  { name: 'quoted in the next night', state: 'provisional', quoted: '03-03 21:30:00', kind: null },
  { name: 'final', state: 'final', quoted: '03-03 10:00:00', kind: null },
] as const)('a futures day bar that is $name is classified as $kind', ({ state, quoted, kind }) => {
  const time = beijing('03-03 00:00:00')
  const bar = barAt(time, 10, { timeLabel: 'open', _factState: state, _quoteTimestamp: quoted ? beijing(quoted) : 0 })
  const series = { symbol: { code: 'AU9999.SHF', market: 'FUTURES' }, timeframe: '1d' }
  expect(classifyLiveBarUpdate(barAt(time - DAY_MS), bar, series)).toBe(kind)
})
