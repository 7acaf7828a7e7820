/*
 * Exercises which instrument and timeframe the charts end up with when symbols are opened,
 * borrowed from the watchlist, completed from the catalogue or fed from outside. The tests act
 * through the shared workspace store and read the result back from it, often as the short strings
 * that `grid` builds. Calling `openWorkspace` again with the device it returned stands for a
 * reload, which shows what was stored. Where waiting matters, a fake clock and resolvers with set
 * delays decide the order in which answers arrive.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { connectDataService, listedStock, listedStocks, within } from '#market-data/dataService.testing.ts'
import { refreshCurrentSymbolBinding } from '#market-data/instruments/currentSymbolUpkeep.ts'
import { searchUniverse } from '#market-data/instruments/searchUniverse.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { fakeClock } from '#state/persistence/storage.testing.ts'
import { DEFAULT_WATCHLIST_SYMBOLS } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import {
  attachExternalFeed,
  detachExternalFeed,
  isExternalFeedSymbol,
  setExternalFeedHandler,
} from '#state/workspace/externalFeeds.ts'
import {
  collectToasts,
  deviceWith,
  listUsStock,
  openWorkspace,
  usStock,
  workspace,
} from '#state/workspace/workspace.testing.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { assignChartSlotSymbols } from './chartSlots.ts'
import { coerceWorkspaceTimeframes } from './coerceWorkspaceTimeframes.ts'
import { openSymbolFromAddress, selectChartSymbol, updateChartSymbol, useOpenIndicatorStore } from './openSymbol.ts'

const [A, B, C, D] = [usStock('A'), usStock('B'), usStock('C'), usStock('D')]

/**
 * Gives one string per chart session, such as "A 1d", so that one comparison covers symbol and
 * timeframe together. A chart without a symbol reads "undefined" in place of the code.
 */
const grid = () =>
  Object.values(workspace().chartSessions).map(({ symbol, timeframe }) => `${symbol?.code} ${timeframe}`)

/** A resolver that takes its time, and ignores aborts. */
function resolverOf(code: string, delayMs: number, status = 'active') {
  // The stock is listed as soon as `resolverOf` is called, not when the resolver runs. The
  // returned function takes no signal, so a superseded open still gets its answer and has to be
  // discarded by the code under test.
  const instrumentId = listUsStock(code, status)
  return () => new Promise<string>((resolve) => setTimeout(resolve, delayMs, instrumentId))
}

describe('the grid', () => {
  // In `slots`, "-" is a chart left empty. With D already on chart 1, the preference of chart 2
  // for D fails and it borrows B, giving "A D B C". When chart 2 prefers B, chart 1 passes over B
  // and takes C, and nothing remains for chart 3. An override at index 4 lies outside the four
  // slots, so B stays free to borrow.
  test.each([
    { name: 'borrow from the watchlist', overrides: {}, options: {}, slots: 'A B C -' },
    {
      name: 'skip a preferred symbol that is taken',
      overrides: { 1: D },
      options: { preferredSymbols: { 2: D } },
      slots: 'A D B C',
    },
    { name: 'may repeat the main symbol', overrides: { 1: A }, options: {}, slots: 'A A B C' },
    {
      name: 'leave a neighbour what it prefers',
      overrides: {},
      options: { preferredSymbols: { 2: B } },
      slots: 'A C B -',
    },
    { name: 'leave out what a hidden chart holds', overrides: { 4: B }, options: {}, slots: 'A B C -' },
    { name: 'need not', overrides: { 1: A }, options: { ignoreMainDuplicateOverrides: true }, slots: 'A B C -' },
  ])('charts $name', ({ overrides, options, slots }) => {
    const state = {
      currentSymbol: A,
      watchlist: [A, B, C],
      chartOverrides: overrides as never,
      chartTransientOverrides: {},
    }
    expect(
      assignChartSlotSymbols(state, 4, options as never)
        .map((symbol) => symbol?.code ?? '-')
        .join(' '),
    ).toBe(slots)
  })

  test('further charts stay put when the main symbol changes, and come back with the layout', async () => {
    const device = await openWorkspace(deviceWith({ watchlist: [A, B, C] }))
    workspace().setCurrentSymbol(A)
    workspace().setChartLayout({ rows: 1, cols: 3 })
    // Only the third chart gets a timeframe of its own. The later `setTimeframe('1w')` therefore
    // reaches the first two charts and leaves this one at 5m.
    workspace().setChartSessionTimeframe('chart-2', '5m')
    workspace().setActiveChartIndex(2)
    // The third chart is active here, yet `setCurrentSymbol` changes the main chart: D appears in
    // the first place of the grid.
    workspace().setCurrentSymbol(D)
    workspace().setTimeframe('1w')
    expect(grid()).toEqual(['D 1w', 'B 1w', 'C 5m'])
    workspace().setChartLayout({ rows: 1, cols: 1 })
    expect({ grid: grid(), active: workspace().activeChartIndex }).toEqual({ grid: ['D 1w'], active: 0 })
    // Borrowing afresh in this order would put C on the second chart. The expectation after the
    // reload still wants B there and C on the third.
    useAppStore.setState({ watchlist: [C, B] })
    await openWorkspace(device)
    workspace().setChartLayout({ rows: 1, cols: 3 })
    expect(grid()).toEqual(['D 1w', 'B 1w', 'C 5m'])
    // B was on the second chart. Once the main chart takes it, the second moves on to A instead of
    // repeating it, while the third keeps C.
    workspace().setCurrentSymbol(B)
    expect(grid()).toEqual(['B 1w', 'A 1w', 'C 5m'])
  })

  test('a question shows the main chart, and the one that was left comes back after it', async () => {
    const device = await openWorkspace()
    workspace().setChartLayout({ rows: 1, cols: 3 })
    workspace().setActiveChartIndex(2)
    // The comma runs the step first and then reads the active chart, so the mapped list records
    // the index after each call in turn.
    const activeAfter = (step: () => void) => (step(), workspace().activeChartIndex)
    const { visitMainChart, leaveMainChart, bringChartIntoView } = workspace()
    // A second visit must not overwrite the remembered chart 2 with 0, and a second leave has
    // nothing left to go back to, hence 0, 0, 2, 2.
    expect([visitMainChart, visitMainChart, leaveMainChart, leaveMainChart].map(activeAfter)).toEqual([0, 0, 2, 2])
    visitMainChart()
    useAppStore.setState({ showsOneChart: true })
    const openOnSecond = () => bringChartIntoView(1)
    // Bringing chart 1 into view during a visit ends it, so leaving stays on 1 and does not jump
    // back to 2. The last visit is still going on at the reload, which must restore chart 1, not
    // the visited 0.
    expect([openOnSecond, leaveMainChart, visitMainChart].map(activeAfter)).toEqual([1, 1, 0])
    await openWorkspace(device)
    expect(workspace().activeChartIndex).toBe(1)
  })

  test('only timeframes that the instrument lacks are replaced', () => {
    workspace().setCurrentSymbol({ code: '600519', name: '', market: 'SH', type: 'stock' })
    workspace().setChartLayout({ rows: 1, cols: 3 })
    workspace().setChartOverride(1, A)
    workspace().setChartOverride(2, { code: '000001', name: '', market: 'SZ', type: 'stock' })
    for (const chartIndex of [1, 2]) workspace().setChartTimeframeOverride(chartIndex, 'custom_90m')
    workspace().setTimeframe('12h')
    // The first call replaces 12h on the main chart and custom_90m on the US stock by 1d. The
    // second finds nothing more to replace and returns null. 000001 supports custom_90m and keeps
    // it.
    expect([coerceWorkspaceTimeframes(), coerceWorkspaceTimeframes()]).toEqual(['1d', null])
    expect(grid()).toEqual(['600519 1d', 'A 1d', '000001 custom_90m'])
  })
})

describe('opening a symbol', () => {
  beforeEach(async () => {
    await speak('en')
    fakeClock()
  })

  test('of ten opens whose answers arrive in reverse, the last stays', async () => {
    // The delays fall from 1300 ms for A to 400 ms for J. Each call begins its open before it
    // first waits, so all ten have begun, and nine are aborted, before the clock moves.
    const opens = 'ABCDEFGHIJ'
      .split('')
      .map((code, index) => selectChartSymbol(usStock(code), { resolver: resolverOf(code, 1300 - 100 * index) }))
    const openingAfter = async (ms: number) => (
      await vi.advanceTimersByTimeAsync(ms),
      useOpenIndicatorStore.getState().opening?.code
    )
    // The advances add up to 100, 300 and 2300 ms. At 100 the indicator's delay of 200 ms has not
    // passed, at 300 J is still being resolved, and by 2300 it has opened and the indicator is
    // cleared.
    expect([await openingAfter(100), await openingAfter(200), await openingAfter(2000)]).toEqual([
      undefined,
      'J',
      undefined,
    ])
    expect(await Promise.all(opens)).toEqual([...Array(9).fill('superseded'), 'opened'])
    // The stored record carries the `instrumentId` that the resolver returned, which the picked
    // one lacked.
    expect(workspace().currentSymbol).toEqual(usStock('J', { instrumentId: 'global.us-stock.j' }))
  })

  test('a trusted symbol shows at once, and a slower open does not replace it', async () => {
    const slow = selectChartSymbol(A, { resolver: resolverOf('A', 50) })
    // A trusted open reaches the store before its first wait, which is why the grid can be checked
    // without awaiting the call. It also aborts the open of A, whose answer comes 50 ms later.
    void selectChartSymbol(B, { trusted: 'restore' })
    expect(grid()).toEqual(['B 1d'])
    await vi.runAllTimersAsync()
    expect({ slow: await slow, grid: grid() }).toEqual({ slow: 'superseded', grid: ['B 1d'] })
  })

  // The label has to appear in the warning, `notify: false` silences it but not the refusal, and
  // `checkOnly` reports success without touching the chart.
  test.each([
    { status: 'inactive', options: { label: 'Acme' }, result: 'unresolved', toasts: [expect.stringContaining('Acme')] },
    { status: 'inactive', options: { notify: false }, result: 'unresolved', toasts: [] },
    { status: 'active', options: { checkOnly: true }, result: 'opened', toasts: [] },
  ])('an $status instrument with $options changes no chart', async ({ status, options, result, toasts }) => {
    const shown = collectToasts()
    const open = selectChartSymbol(A, { ...options, resolver: resolverOf('A', 0, status) })
    await vi.runAllTimersAsync()
    expect({ result: await open, toasts: shown, symbol: workspace().currentSymbol }).toEqual({
      result,
      toasts,
      symbol: null,
    })
  })

  test('what the edition has no data for is neither offered nor opened', async () => {
    connectDataService()
    const share = listedStock('7203.JP')
    const offered = await within(5000, searchUniverse({ keyword: '7203', limit: 20, pickerOnly: true }))
    const ofTaiwansFirstDigit = await within(5000, searchUniverse({ keyword: '2', limit: 12, pickerOnly: true }))
    // A is put on the chart first, so that the check can tell a refused open from one that
    // replaced or cleared the symbol.
    workspace().setCurrentSymbol(A)
    expect({
      isListed: share.market,
      offered: offered.items.filter(({ market }) => market === 'JP'),
      others: ofTaiwansFirstDigit.items.length,
      result: await selectChartSymbol(share),
      shown: workspace().currentSymbol?.code,
    }).toEqual({ isListed: 'JP', offered: [], others: 12, result: 'unresolved', shown: 'A' })
  })

  test('the catalogue knows every item of the default watchlist, and refuses what it does not know', async () => {
    connectDataService()
    for (const symbol of DEFAULT_WATCHLIST_SYMBOLS) {
      // Each open is awaited before the next begins, because a newer one would turn it into
      // "superseded".
      expect(await within(5000, selectChartSymbol(symbol))).toBe('opened')
      const listed = listedStock(toQualifiedCode(symbol))
      expect({ id: workspace().currentSymbol?.instrumentId, type: symbol.type, name: symbol.name }).toEqual({
        id: listed.instrumentId,
        type: listed.type,
        name: listed.name,
      })
    }
    expect(await within(5000, selectChartSymbol(usStock('NOSUCH')))).toBe('unresolved')
  })
})

test('a name that came with the address gives way to that of the catalogue', async () => {
  await openWorkspace()
  connectDataService()
  const listed = listedStock('AAPL')
  // Opening adds only the `instrumentId` and keeps the given name. It is the refresh on the next
  // line that has to replace it.
  await openSymbolFromAddress({ ...listed, name: 'Another company' })
  await refreshCurrentSymbolBinding(new AbortController().signal)
  expect(workspace().currentSymbol?.name).toBe(listed.name)
})

test('every chart learns the lot of its instrument, also of one that it has only borrowed from the watchlist', async () => {
  await openWorkspace()
  connectDataService()
  const listed = listedStocks(({ displaySymbol }) => displaySymbol.endsWith('.HK')).slice(0, 2)
  // The records are rebuilt without `lotSize`, so a lot found on a chart later can only have come
  // from the refresh.
  const [own, borrowed] = listed.map(({ code, name, market, type }) => ({ code, name, market, type, tickSize: 0.1 }))
  useAppStore.setState({ watchlist: [own!, borrowed!] })
  workspace().setChartLayout({ rows: 1, cols: 3 })
  // Only chart 1 is given a symbol. As that one is taken, chart 2 borrows the other from the
  // watchlist.
  workspace().setChartSymbolAt(1, own!)
  for (const chartIndex of [1, 2])
    await within(5000, refreshCurrentSymbolBinding(new AbortController().signal, chartIndex))
  const lotOf = ({ code, lotSize }: Partial<StockInfo>) => ({ code, lotSize })
  const shown = [1, 2].map((index) => workspace().getChartSession(chartIdOf(index)).symbol!)
  expect(shown.map(lotOf)).toEqual(listed.map(lotOf))
})

test('details reach a symbol only while its chart shows it, and a transient one stays transient', async () => {
  const device = await openWorkspace(deviceWith({ chartLayout: { rows: 1, cols: 2 }, chartOverrides: { 1: A } }))
  workspace().setChartSymbolAt(1, B, { transient: true })
  const update = (symbol: typeof A) => updateChartSymbol(1, canonicalSymbolKey(symbol), { tickSize: 0.05 })
  // A is refused because the chart shows B by now. The first update of B adds the tick size, and
  // the second brings nothing new, so it returns false.
  expect([update(A), update(B), update(B)]).toEqual([false, true, false])
  expect(workspace().getChartSession('chart-1').symbol).toEqual({ ...B, tickSize: 0.05 })
  await openWorkspace(device)
  // Had the update dropped the transient mark, B would have been stored and would come back here
  // instead of A.
  expect(workspace().getChartSession('chart-1').symbol).toEqual(A)
})

describe('a chart that is fed from outside', () => {
  test('leaves its timeframe to the feed, and its symbol is never stored', async () => {
    const device = await openWorkspace()
    const handler = vi.fn()
    setExternalFeedHandler(handler)
    attachExternalFeed('chart-0', A)
    workspace().setCurrentSymbol(A)
    workspace().setTimeframe('5m')
    // The handler is told of 5m, but the chart stays at 1d.
    expect({ calls: handler.mock.calls, grid: grid() }).toEqual({ calls: [['chart-0', '5m']], grid: ['A 1d'] })
    expect(device.textOf('__web__', 'currentSymbol')).toBeNull()
  })

  test('its symbol is remembered after the feed has ended, until newer ones push it out', () => {
    attachExternalFeed('chart-0', A)
    detachExternalFeed('chart-0')
    expect(isExternalFeedSymbol({ ...A, instrumentId: 'global.us-stock.a' })).toBe(true)
    // Attaches 32 other symbols, 600000 to 600031, to the same chart, enough to push A out of what
    // is remembered.
    for (let count = 0; count < 32; count++) attachExternalFeed('chart-0', { code: `${600_000 + count}`, market: 'SH' })
    expect(isExternalFeedSymbol(A)).toBe(false)
  })
})

test('the intraday view is chosen and left for all charts, except one whose instrument lacks it', async () => {
  await openWorkspace()
  const share = (code: string) => ({ code, name: code, market: 'SH', type: 'stock' }) as const
  workspace().setChartLayout({ rows: 1, cols: 3 })
  for (const [index, symbol] of [share('600519'), share('600000'), A].entries())
    workspace().setChartSymbolAt(index, symbol)
  workspace().setChartTimeframeOverride(1, '1h')
  const choose = (chartId: string, timeframe: string) => {
    workspace().setChartSessionTimeframe(chartId, timeframe)
    return Object.values(workspace().chartSessions).map((session) => session.timeframe)
  }
  // Choosing intraday on one chart moves the others along, even past the 1h set for chart 1. A
  // lacks that view and stays at 1d.
  expect(choose('chart-1', 'intraday')).toEqual(['intraday', 'intraday', '1d'])
  expect(choose('chart-2', '1h')).toEqual(['intraday', 'intraday', '1h'])
  // Leaving intraday on chart 1 takes the main chart with it. Chart 2 was not on intraday, so it
  // keeps its 1h.
  expect(choose('chart-1', '5m')).toEqual(['5m', '5m', '1h'])
})
