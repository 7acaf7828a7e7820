/*
 * Exercises comparisons from the store's rules up to the drawn lines and the legend's text, in a
 * real browser page. Tests that need a line stub the kline service, mount a chart and add entries
 * to the store, which sets the loaders going. Loading is asynchronous, so these tests poll the
 * chart's context or the legend until the expected value appears. The rules of the store and of
 * `ComparedBars` are also tested without a chart. Each test starts with an opened workspace and
 * ends with its charts unmounted.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { chartOnlyQuery } from '#app/platform/chartOnlyQuery.ts'
import { beginWaitForFirstBars } from '#chart/host/firstBars.ts'
import { COIN, hoverBar, loadBars, mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dayOfDate, DAY_MS } from '#packages/core/markets/zones/days.ts'
import { HABIT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { attachExternalFeed } from '#state/workspace/externalFeeds.ts'
import { ComparedBars } from './ComparedBars.ts'
import { compareUnsupportedReason } from './compareRules.ts'
import { compareSymbolsOf, compareSymbolsStore } from './compareSymbolsStore.ts'

const BARS = generateBars({ count: 300, intervalMs: DAY_MS })
const coin = (name: string) => ({ ...COIN, code: `${name}/USDT`, name })
/**
 * Makes a price tell its bar's position: with 500 as the first price, bar 0 opens and closes at
 * 500 and bar 290 at 790.
 */
const pricedFrom = (first: number) => BARS.map((bar, i) => ({ ...bar, open: first + i, close: first + i }))
const store = compareSymbolsStore.getState
/**
 * Undefined as long as the legend renders no group, which the polls tolerate.
 */
const legendText = () => page.getByRole('group', { name: 'Compared instruments' }).query()?.textContent

beforeEach(() => openWorkspace())
afterEach(unmountCharts)

test('a chart takes four instruments, each once, and a freed colour is used again', () => {
  // The second A is a duplicate and takes no place, so D is the fourth entry and E finds the chart
  // full.
  const results = ['A', 'B', 'A', 'C', 'D', 'E'].map((name) => store().add(0, coin(name)))
  expect(results).toEqual(['added', 'added', 'duplicate', 'added', 'added', 'full'])
  // Position 1 is B, with colour 1. E then joins the end of the list with the lowest free colour,
  // which gives 0, 2, 3, 1.
  store().remove(0, compareSymbolsOf(0)[1]!.id)
  store().add(0, coin('E'))
  expect(compareSymbolsOf(0).map(({ color }) => color)).toEqual([0, 2, 3, 1])
})

test('each user gets their own comparisons back, whatever another tab compares', async () => {
  const names = () => compareSymbolsOf(0).map(({ symbol, color, hidden }) => [symbol.name, color, hidden])
  await persistenceManager.setNamespace('ann').ready
  for (const name of ['A', 'B', 'C']) store().add(0, coin(name))
  // Removing A leaves B and C with the colours they had, 1 and 2. The next line hides B, now the
  // first. Colours and the hidden flag must therefore come back from storage and can't be dealt
  // out anew.
  store().remove(0, compareSymbolsOf(0)[0]!.id)
  store().toggleHidden(0, compareSymbolsOf(0)[0]!.id)
  const before = names()
  // The entries are read only once the namespace is ready, so each switch has to be awaited before
  // looking at them.
  await persistenceManager.setNamespace('other').ready
  const others = names()
  // Empties ann's stored comparisons behind the manager's back, as another tab might. The expected
  // result is still what this tab chose.
  persistenceManager.storage.entries.set(`kestrune_ann:${HABIT_KEYS.comparisons}`, '{}')
  await persistenceManager.setNamespace('ann').ready
  expect({ others, again: names() }).toEqual({ others: [], again: before })
  expect(before).toEqual([
    ['B', 1, true],
    ['C', 2, false],
  ])
})

test('a page with a single chart neither shows nor changes those of the workbench', async () => {
  const namesInPage = async (isChartOnly: boolean) => {
    chartOnlyQuery.isChartOnly = isChartOnly
    // Switching away and back makes the store read its entries again under the flag that was just
    // set.
    for (const namespace of ['other', 'ann']) await persistenceManager.setNamespace(namespace).ready
    return compareSymbolsOf(0).map(({ symbol }) => symbol.name)
  }
  // The flag belongs to a shared module object, so it is reset even if the test fails, or later
  // tests would run as a page with a single chart.
  onTestFinished(() => void (chartOnlyQuery.isChartOnly = false))
  await persistenceManager.setNamespace('ann').ready
  store().add(0, coin('A'))
  const inTab = await namesInPage(true)
  // Added while the flag is still set, so B is never written, and the workbench gets back only A.
  store().add(0, coin('B'))
  expect({ inTab, inWorkbench: await namesInPage(false) }).toEqual({ inTab: [], inWorkbench: ['A'] })
})

test('a line reaches as far back as the chart, and one that fails says so', async () => {
  const other = pricedFrom(500)
  // ETH first gets only its last 50 bars, from bar 250 on, while any other instrument fails to
  // load.
  vi.spyOn(getKlineService(), 'getCandles').mockImplementation(async ({ name }) =>
    name === 'ETH' ? other.slice(250) : Promise.reject(new Error('down')),
  )
  // Pages hold at most 100 bars, so the line grows from bar 250 to 150, to 50 and to 0. The price
  // of 500 at the chart's first bar appears only after three pages, which shows that paging
  // continues by itself.
  vi.spyOn(getKlineService(), 'getEarlierCandles').mockImplementation(async (_symbol, _timeframe, beforeMs) => ({
    status: 'ok',
    candles: other.filter(({ time }) => time < beforeMs).slice(-100),
  }))
  const chart = await mountChart(BARS)
  store().add(0, coin('ETH'))
  store().add(0, coin('SOL'))
  await expect.poll(() => chart.controller.getContext().comparisonSeries[0]?.aligned[0]).toBe(500)
  // Bar 290 of the ETH prices closes at 790, the number expected in the legend. SOL has no bars,
  // but keeps its row and says why.
  hoverBar(chart, BARS[290]!.time)
  await expect.poll(legendText).toMatch(/ETH\/USDT790\.00\+[\d.]+%SOL\/USDTFailed to load/)
  const press = (name: string) => page.getByRole('button', { name }).click()
  const hidden = () => compareSymbolsOf(0).flatMap((entry) => (entry.hidden ? entry.symbol.name : []))
  // SOL is hidden and shown again, so only ETH ends up hidden. Series 0 is ETH, because the failed
  // SOL has no line.
  await press('Hide SOL/USDT')
  await press('Hide ETH/USDT')
  await press('Show SOL/USDT')
  expect({ hidden: hidden(), isLineHidden: chart.controller.getContext().comparisonSeries[0]?.hidden }).toEqual({
    hidden: ['ETH'],
    isLineHidden: true,
  })

  // ETH becomes the main instrument. Its row and line go away, but its entry waits in the store,
  // as the last expectation confirms once SOL is removed.
  workspace().setCurrentSymbol(coin('ETH'))
  loadBars(other)
  await expect.poll(legendText).toBe('SOL/USDTFailed to load')
  expect(chart.controller.hasComparisonSeries()).toBe(false)
  await press('Remove SOL/USDT')
  expect(compareSymbolsOf(0).map(({ symbol }) => symbol.name)).toEqual(['ETH'])
})

test('a replay in Shanghai does not show the close of the coming night in New York', async () => {
  // Takes ten days in a row and keeps the market's trading days. Closes count up from 100, so a
  // close tells which bar it belongs to.
  const barsOf = (market: string) => {
    const schedule = tradingScheduleOf({ market })
    const days = Array.from({ length: 10 }, (_, i) => dayOfDate(2026, 3, 2) + i).filter((day) =>
      schedule.isTradingDay(day),
    )
    return days.map((day, i) => ({ ...BARS[0]!, time: schedule.dailyBarTime(day), close: 100 + i }))
  }
  vi.spyOn(getKlineService(), 'getCandles').mockResolvedValue(barsOf('US'))
  const chart = await mountChart(BARS)
  workspace().setCurrentSymbol({ code: '600519', name: '', market: 'SH', type: 'stock' })
  loadBars(barsOf('SH'))
  store().add(0, { code: 'AAPL', name: '', market: 'US', type: 'stock' })
  // The compared value at the chart's fifth bar, the one on which the replay will stand.
  const lastClose = () => chart.controller.getContext().comparisonSeries[0]?.aligned[4]
  await expect.poll(lastClose).toBe(104)
  workspace().setReplayMode(true)
  workspace().setReplayIndex(4)
  // Before the replay the fifth bar showed 104. New York's bar for that day ends after Shanghai's,
  // so it is cut, and the line still stands at the fourth close, 103.
  await expect.poll(lastClose).toBe(103)
})

test('the first bars leave room for the rows of comparisons that come back', async () => {
  vi.spyOn(getKlineService(), 'getCandles').mockRejectedValue(new Error('down'))
  // Both are added before the wait begins and the chart is mounted, like comparisons restored from
  // storage. Their bars fail to load, so the room can't depend on having values.
  store().add(0, coin('ETH'))
  store().add(0, coin('SOL'))
  beginWaitForFirstBars()
  const chart = await mountChart(BARS)
  const insetPx = () => chart.controller.getContext().legendTopInset
  // Read right after mounting and compared once the rows have appeared. A difference would mean
  // that the candles had moved down.
  const atFirstPx = insetPx()
  await expect.poll(legendText).toContain('SOL')
  expect(insetPx()).toBe(atFirstPx)
})

test('while a chart is fed by a question or its review, it says that it takes no comparisons', async () => {
  await mountChart(BARS)
  const reason = () => compareUnsupportedReason(workspace(), '1d', 0)
  const before = reason()
  // Attaches the feed to the chart that the reason is asked for, whose index is 0. Nothing else
  // changes between the two readings.
  attachExternalFeed('chart-0', COIN)
  expect({ before, during: reason() }).toEqual({ before: null, during: 'training' })
})

test('an answer for the timeframe before is dropped', async () => {
  // Holds the answer of each timeframe back, so that the test decides when and in which order they
  // arrive.
  const answers = new Map<string, (bars: Candle[]) => void>()
  // The stub ignores the abort signal. The old answer does arrive, and it has to be dropped by the
  // disposed loader itself.
  vi.spyOn(getKlineService(), 'getCandles').mockImplementation(
    (_symbol, timeframe) => new Promise((resolve) => answers.set(timeframe, resolve)),
  )
  const chart = await mountChart(BARS)
  store().add(0, coin('ETH'))
  await expect.poll(() => answers.has('1d')).toBe(true)
  workspace().setTimeframe('4h')
  loadBars(BARS)
  await expect.poll(() => answers.has('4h')).toBe(true)
  // The current timeframe answers first and the old one last. If the late answer were taken, the
  // line would begin at 7 and not at 500.
  answers.get('4h')!(pricedFrom(500))
  answers.get('1d')!(pricedFrom(7))
  await expect.poll(() => chart.controller.getContext().comparisonSeries[0]?.aligned[0]).toBe(500)
})

// Each case starts from bars 0 to 199, with opens from 500. Fresh bars from 100 on meet an equal
// open of 600, so 100 kept and 200 fresh make 300. Fresh bars from 250 on find no bar to join, and
// only those 50 remain. With prices from 400, bar 100 opens at 500 and not 600, so the 200 fresh
// bars replace everything. An empty answer keeps the 200.
test.each([
  { name: 'joins bars that overlap', fresh: pricedFrom(500).slice(100), length: 300 },
  { name: 'replaces bars that a gap divides from it', fresh: pricedFrom(500).slice(250), length: 50 },
  { name: 'replaces bars whose adjustment has changed', fresh: pricedFrom(400).slice(100), length: 200 },
  { name: 'ignores an empty answer', fresh: [], length: 200 },
])('a refresh $name', async ({ fresh, length }) => {
  const read = vi.spyOn(getKlineService(), 'getCandles').mockResolvedValueOnce(pricedFrom(500).slice(0, 200))
  const bars = new ComparedBars(coin('ETH'), '1d', () => {})
  // A refresh returns at once while the first load is running, so the test has to wait for 'ready'
  // before it queues the second answer.
  await expect.poll(() => bars.status).toBe('ready')
  read.mockResolvedValueOnce(fresh)
  await bars.refresh()
  expect(bars.candles).toHaveLength(length)
  bars.dispose()
})
