/*
 * Drives open charts against a simulated service and checks where their prices come from. The
 * first three tests count the requests made while time is passed: the stream alone, batch polling
 * while it is down, and one poll per instrument when the page has no stream. The last checks the
 * factor that brings live prices to the scale of backward-adjusted bars. Time must pass between a
 * change and its check, since subscriptions and reads follow later.
 */
import { expect, test } from 'vitest'
import { adjustBackwardBy, closedBars, openCharts, SETTLE_MS } from '#market-data/charts/charts.testing.ts'
import { livePriceFactor, scaleCandle } from '#market-data/charts/livePriceFactor.ts'
import { listedStock, pass } from '#market-data/dataService.testing.ts'
import { haltRealtimeForConnectionLimit } from '#market-data/live/liveStatus.ts'
import { selectQuote } from '#market-data/quotes/quotesStore.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { MarketSubscribeRequest } from '#packages/core/wire/stream.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { workspace } from '#state/workspace/workspace.testing.ts'

test('two charts of one instrument get the bars of both timeframes, and a closed chart’s go', async () => {
  const { stock, requestsTo } = await openCharts()
  // Reads the newest subscribe request, so the wait must come first or an earlier demand would be
  // returned.
  const streamedIntervals = async () => {
    await pass(SETTLE_MS)
    const demand = (await requestsTo(DATA_ROUTES.subscribe).at(-1)!.clone().json()) as MarketSubscribeRequest
    return demand.intervals
  }
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartOverride(1, stock)
  workspace().setChartTimeframeOverride(1, '1d')
  expect(await streamedIntervals()).toEqual(['1d', '1m'])
  // The second chart's overrides stay set; the smaller layout alone must end its demand for daily
  // bars.
  workspace().setChartLayout({ rows: 1, cols: 1 })
  expect(await streamedIntervals()).toEqual(['1m'])
})

test('quotes are polled only while the stream is down', async () => {
  const { stock, faults, requestsTo } = await openCharts()
  const pollsWithin = async (durationMs: number) => {
    const before = requestsTo(DATA_ROUTES.quotes).length
    await pass(durationMs)
    return requestsTo(DATA_ROUTES.quotes).length - before
  }
  expect(await pollsWithin(30_000)).toBe(0)

  const lift = faults.add({ kind: 'route', path: DATA_ROUTES.stream, status: 503 })
  faults.add({ kind: 'cut' })
  // The one-minute chart polls every 5 s: once at the cut, then at 5, 10, 15, 20 and 25 s.
  // Stopping at 29 s keeps out a seventh.
  expect(await pollsWithin(29_000)).toBe(6)
  expect(selectQuote(stock)).toMatchObject({ source: 'http' })
  expect(Date.now() - selectQuote(stock)!.timestamp!).toBeLessThan(10_000)

  lift()
  // Reconnecting can itself cause a read, because no quote has arrived on the new connection yet.
  // This wait keeps it out of the count below.
  await pass(40_000)
  expect(await pollsWithin(30_000)).toBe(0)
})

test('a page without a stream polls each instrument’s quote and bars once a minute', async () => {
  const { stock, readsAfter } = await openCharts({ symbol: 'BTC/USDT' })
  haltRealtimeForConnectionLimit()
  // One is the timed refresh, which leaves a coin's current minute alone.
  expect(await readsAfter(() => {}, 61_000)).toHaveLength(2)
  expect(Date.now() - selectQuote(stock)!.timestamp!).toBeLessThan(5000)
  const { shown, market } = closedBars(10)
  expect(shown).toEqual(market)
})

test('live prices are scaled on a backward-adjusted chart only, also on the day of a dividend', async () => {
  const { stock } = await openCharts({ timeframe: '1w', rewrite: adjustBackwardBy(10) })
  expect(livePriceFactor(stock)).toBe(1)
  useChartPreferencesStore.getState().setKlineAdjust('hfq')
  // The factor is undefined until the adjusted bars have been read, whereas the index has 1 at
  // once.
  expect([livePriceFactor(stock), livePriceFactor(listedStock('000001.SH'))]).toEqual([undefined, 1])
  await pass(SETTLE_MS)
  expect(livePriceFactor(stock)).toBeCloseTo(10)
  const quote = selectQuote(stock)!
  // The factor divides by the quote's previous close, so halving that doubles 10 to 20.
  expect(livePriceFactor(stock, { ...quote, preClose: quote.preClose! / 2 })).toBeCloseTo(20)
  const beforeAllBars = { preClose: 10, timestamp: Date.UTC(2000, 0, 3) }
  // This call only prompts the reading for that day; its result is checked after the wait.
  livePriceFactor(stock, beforeAllBars)
  await pass(SETTLE_MS)
  expect(livePriceFactor(stock, beforeAllBars)).toBe(1)
  const bar = { time: 1, open: 3, high: 5, low: 2, close: 4, prevClose: 1, volume: 7 }
  expect(scaleCandle(bar, 10)).toEqual({
    ...bar,
    open: 30,
    high: 50,
    low: 20,
    close: 40,
    prevClose: 10,
    adjustmentFactor: 10,
  })
})
