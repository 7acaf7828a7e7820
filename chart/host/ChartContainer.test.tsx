/*
 * Mounts the chart container in a browser page and checks what its engine ends up drawing when
 * bars, settings, the instrument or the timeframe change. Bars take the path of the app: `load`
 * commits them to the snapshot store under the workspace's current symbol and timeframe, and the
 * mounted chart picks them up from there. `Probe` hands the hosted chart to the shared `chart`
 * variable, so the helpers that read the viewport work only after a mount. Much of this arrives
 * after a delay, which is why many expectations poll.
 */
import { useEffect, useRef } from 'react'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartState } from '#chart/engine/context/ChartState.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { getKlineService, type KlineService } from '#market-data/bars/KlineService.ts'
import { BAR_GAP_EVENT } from '#market-data/charts/chartEvents.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { livePriceFactor, scaleCandle } from '#market-data/charts/livePriceFactor.ts'
import { useTrainingFutureStore } from '#market-data/charts/research/useTrainingFutureStore.ts'
import { REALTIME_BAR_EVENT } from '#market-data/live/liveEvents.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { CHART_SETTINGS_DEFAULTS } from '#packages/core/chart/ChartSettings.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { selectChartSymbol, setChartOnlySymbol } from '#state/workspace/symbols/openSymbol.ts'
import { barAt, openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { ChartContainer } from './ChartContainer.tsx'
import { useHostedChart, type HostedChart } from './HostedChart.ts'
import { lazyLayer, provideChartLayers } from './layers/ChartLayer.ts'
import { ChartLegendStore } from './legend/ChartLegendStore.ts'
import { useLegendRightInset, useLegendTopInset } from './legend/legendInsets.ts'
import { chartSyncManager } from './linking/ChartSyncManager.ts'

// With `spy` the module keeps its real behaviour while its functions can be overridden.
// `scaleCandle` therefore computes as usual, and one test below can still dictate the factor.
vi.mock(import('#market-data/charts/livePriceFactor.ts'), { spy: true })

/**
 * The snapshot slot that `load` fills. The container is mounted without an id, so this has to be
 * the slot it reads by default.
 */
const CHART_ID = 'chart-0'
const STOCK: StockInfo = { code: '600519', name: 'Stock', market: 'SH', type: 'stock' }
const OTHER_STOCK: StockInfo = { ...STOCK, code: '600000' }
const COIN: StockInfo = { code: 'BTC/USDT', name: 'Coin', market: 'FX', type: 'crypto' }
/**
 * A default mount shows bars 200 to 499. That leaves 200 older bars to serve as earlier pages and
 * 100 newer ones to serve as ticks or revealed bars.
 */
const DAYS = generateBars({ count: 600, intervalMs: DAY_MS })

type EarlierPage = Awaited<ReturnType<KlineService['ensureEarlierHistory']>>

/**
 * `Probe` replaces this whenever the container hosts another chart, so a test that needs the old
 * one must keep its own reference.
 */
let chart: HostedChart

// The tests find messages by their English text, and the daily timeframe matches `DAYS`. A test
// that wants another symbol or timeframe sets it after this and before it loads bars.
beforeEach(async () => {
  await openWorkspace()
  await speak('en')
  workspace().setCurrentSymbol(STOCK)
  workspace().setTimeframe('1d')
})

function Probe() {
  const hosted = useHostedChart()
  // Without `void` the effect would return the assigned chart, and React would take that for a
  // cleanup function.
  useEffect(() => void (chart = hosted), [hosted])
  return null
}

/**
 * An empty list skips `load`, so the store holds no snapshot and the chart stays in its loading
 * state. Otherwise the bars are committed before the first render. The fixed size gives the chart
 * a known area for clicks and insets, and the engine runs on the page unless a test asks for the
 * worker.
 */
async function mount(bars: Candle[] = DAYS.slice(200, 500), { useWorker = false } = {}) {
  if (bars.length > 0) load(bars)
  return render(
    <div style={{ width: 800, height: 500 }}>
      <ChartContainer useWorker={useWorker}>
        <Probe />
      </ChartContainer>
    </div>,
  )
}

/**
 * The bars are tagged with whatever symbol and timeframe the workspace has at this moment. Change
 * those first, or the bars are filed under the old ones.
 */
function load(bars: Candle[]): void {
  const { currentSymbol: symbol, timeframe } = workspace()
  const requestId = chartSnapshotStore.beginRequest(CHART_ID, symbol, timeframe)
  chartSnapshotStore.commitSnapshot(CHART_ID, bars, { requestId, symbol, timeframe, freshness: 'fresh' })
}

const viewport = () => chart.controller.getViewport()
const closesOf = (bars: Candle[]) => bars.map(({ close }) => close)
/**
 * The column is copied into a plain array so that `toEqual` can compare it with the closes of a
 * bar list.
 */
const drawnCloses = () => [...viewport().getAllCandles().close]
/**
 * The edge is identified by its time, not its index, because earlier bars put in front shift the
 * indexes without moving the view.
 */
const rightEdgeTime = () => viewport().getAllCandles().time[viewport().getVisibleRange().end]
/**
 * Undefined until an overlay has a result, so a poll can read it from the start.
 */
const overlayLine = () => Object.values(chart.controller.getContext().overlayIndicators[0]?.result.values ?? {})[0]

/**
 * Replaces the service's read of earlier bars with one promise that the test settles itself, which
 * leaves time to change something while the request is pending. Call it before the chart asks.
 * Repeated requests share the promise, so one answer serves them all. The returned function fills
 * in an ok status and no candles where the test gives none, and it returns the promise for the
 * test to await.
 */
function holdEarlierPage() {
  let answer: (page: EarlierPage) => void
  const page = new Promise<EarlierPage>((resolve) => (answer = resolve))
  const read = vi.spyOn(getKlineService(), 'ensureEarlierHistory').mockReturnValue(page)
  onTestFinished(() => read.mockRestore())
  return (result: Partial<EarlierPage>) => {
    answer({ status: 'ok', candles: [], ...result } as EarlierPage)
    return page
  }
}

// The same stock is opened in each row, so the result can depend only on the way it was opened.
test.each([
  {
    name: 'the first instrument of a new user',
    open: () => void selectChartSymbol(STOCK, { trusted: 'startup' }),
    hides: false,
  },
  { name: 'that of a chart window', open: () => setChartOnlySymbol(STOCK), hides: false },
  {
    name: 'one opened in passing',
    open: () => void selectChartSymbol(STOCK, { trusted: 'catalog', transient: true }),
    hides: true,
  },
])('the countdown of $name is hidden: $hides', async ({ open, hides }) => {
  open()
  await mount()
  expect(chart.controller.getContext().hideBarCountdown).toBe(hides)
})

test('the skeleton and the failure show only while there is nothing to draw', async () => {
  // Nothing is loaded here, so the skeleton shows first and then the failure takes its place.
  const screen = await mount([])
  const skeleton = screen.getByRole('status', { name: 'Loading the chart' })
  await expect.element(skeleton).toBeInTheDocument()
  chartSnapshotStore.setError(CHART_ID, 'The service is down')
  await expect.element(screen.getByText('Failed to load the chart')).toBeVisible()

  load(DAYS)
  // The second request fails while bars are already drawn. The failure may then offer a reload,
  // but it must not lay its overlay over them.
  chartSnapshotStore.beginRequest(CHART_ID, STOCK, '1d')
  chartSnapshotStore.setError(CHART_ID, 'Down again')
  await screen.getByRole('button', { name: 'Reload' }).click()
  expect(workspace().forceRefreshSymbol).toBe('600519.SH')
  expect(screen.container.querySelector('.chart-load-overlay')).toBeNull()
  expect(drawnCloses()).toEqual(closesOf(DAYS))
})

test.each([
  { name: 'several new bars', earlier: [] },
  { name: 'an earlier page and new bars', earlier: DAYS.slice(100, 200) },
])('$name between two looks all reach the engine, and the view stays', async ({ earlier }) => {
  await mount()
  // Away from the newest bar, so that a view which jumps to the tail when bars arrive would be
  // noticed.
  chart.controller.scrollToIndex(150)
  const edge = rightEdgeTime()
  const closed = { ...DAYS[499]!, close: DAYS[499]!.high }
  if (earlier.length > 0) chartSnapshotStore.prependHistory(CHART_ID, earlier)
  // The patches run in one go, with no pause in which the chart could look at the store. The first
  // corrects the last known bar and the next three append, so handling just the latest patch would
  // lose the correction and two bars.
  for (const bar of [closed, ...DAYS.slice(500, 503)]) chartSnapshotStore.patchTail(CHART_ID, [bar])

  await expect
    .poll(drawnCloses)
    .toEqual(closesOf([...earlier, ...DAYS.slice(200, 499), closed, ...DAYS.slice(500, 503)]))
  expect(rightEdgeTime()).toBe(edge)
})

test.each([
  { name: 'nothing', change: () => undefined, barCount: 400 },
  {
    name: 'the price adjustment',
    change: () => useChartPreferencesStore.setState({ klineAdjust: 'hfq' }),
    barCount: 300,
  },
  {
    name: 'the instrument',
    // The symbol changes before the load, since `load` files the bars under the current one.
    change: () => (workspace().setCurrentSymbol(OTHER_STOCK), load(DAYS.slice(200, 450))),
    barCount: 250,
  },
  { name: 'the first bar', change: () => load(DAYS.slice(300, 500)), barCount: 200 },
])('an earlier page is taken only if it still fits, after $name has changed', async ({ change, barCount }) => {
  await mount()
  const answer = holdEarlierPage()
  chart.history.loadMore()
  // The change falls between the request and its answer. An accepted page makes 300 + 100 = 400
  // bars. In the other rows the count stays that of the bars now loaded, such as 200 when the
  // series starts at bar 300 and the page, which ends at bar 199, no longer joins it.
  change()
  await answer({ candles: DAYS.slice(100, 200) })
  expect(chart.session.candles).toHaveLength(barCount)
})

test('bars of another adjustment stay at their time, and fill a price axis that was set by hand', async () => {
  await mount()
  const { controller } = chart
  const edge = rightEdgeTime()
  // With automatic scaling off, the axis would keep its old range and bars at five times the price
  // would lie outside it. A lowest price above twice the old last close shows that the range was
  // fitted again.
  controller.setPriceAutoScale(false)
  useChartPreferencesStore.setState({ klineAdjust: 'hfq' })
  load(DAYS.slice(200, 500).map((bar) => scaleCandle(bar, 5)))
  await expect.poll(() => viewport().getRange().minPrice).toBeGreaterThan(2 * DAYS[499]!.close)
  expect(rightEdgeTime()).toBe(edge)
})

test('a page that fails says so, and leaves the chart as it was', async () => {
  const screen = await mount()
  const answer = holdEarlierPage()
  chart.history.loadMore()
  await answer({ status: 'error' })
  await expect.element(screen.getByText('Failed to load earlier bars')).toBeInTheDocument()
  // A failure is no proof that the series has ended, so the chart must remain able to ask again.
  expect(chart.controller.hasNoMoreHistory()).toBe(false)
})

test("the notice of a series' beginning dates its first bar as the market does", async () => {
  workspace().setCurrentSymbol({ code: '000300', name: 'Index', market: 'SH', type: 'index' })
  // Midnight at +08:00 is still 16:00 on 2 March in UTC. The notice has to say 3 March, so a date
  // formed in UTC would fail.
  const screen = await mount([barAt(Date.parse('2026-03-03T00:00+08:00'))])
  const answer = holdEarlierPage()
  chart.history.loadMore()
  await answer({ status: 'boundary' })
  await expect.element(screen.getByText('History begins 2026-03-03')).toBeInTheDocument()
})

test('a chart that has all of a series still knows it after a refresh', async () => {
  await mount()
  const answer = holdEarlierPage()
  chart.history.loadMore()
  await answer({ status: 'boundary' })
  await expect.poll(() => chart.controller.hasNoMoreHistory()).toBe(true)
  // One close differs from the bars already drawn, so the poll below passes only once the refresh
  // has reached the engine. Its bar 50 is `DAYS[250]`, since the series starts at 200.
  const corrected = DAYS.slice(200, 500).with(50, { ...DAYS[250]!, close: DAYS[250]!.high })
  chartSnapshotStore.commitSnapshot(CHART_ID, corrected, { preserveEarlierHistory: true })
  await expect.poll(drawnCloses).toEqual(closesOf(corrected))
  expect(chart.controller.hasNoMoreHistory()).toBe(true)
})

test.each([
  { name: 'the active chart', activeChartIndex: 0 },
  { name: 'another chart', activeChartIndex: 1 },
])('a moment before the first page of the new timeframe is fetched under the frozen picture, on $name', async (row) => {
  // Two columns give the second row's active index 1 a chart to point to, while the mounted chart
  // stays the first.
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setTimeframe('1w')
  const screen = await mount(generateBars({ count: 400, intervalMs: 7 * DAY_MS }))
  // This moment lies before `DAYS[400]`, where the first daily bars will begin, so it can be shown
  // only after an earlier page has come.
  chart.controller.restoreRightEdgeByTime(DAYS[250]!.time, viewport().getCandleWidth())
  const week = rightEdgeTime()!
  workspace().setActiveChartIndex(row.activeChartIndex)
  // Holding the page keeps the chart in the state between the two timeframes long enough to see
  // the frozen picture.
  const answer = holdEarlierPage()
  workspace().setTimeframe('1d')
  load(DAYS.slice(400))
  const frozen = () => screen.container.querySelector('[data-chart-freeze]')
  await expect.poll(frozen).not.toBeNull()

  await answer({ candles: DAYS.slice(0, 400) })
  await expect.poll(frozen).toBeNull()
  // A weekly bar carries the time of its first day, and its seventh day is six days later. The
  // daily view must therefore end with the last day of that week, not with its first.
  expect(rightEdgeTime()).toBe(week + 6 * DAY_MS)
})

test('a moment that stays out of reach in the new timeframe gives way to the newest bars', async () => {
  const screen = await mount()
  const frozen = () => screen.container.querySelector('[data-chart-freeze]')
  chart.controller.scrollToIndex(50)
  const answer = holdEarlierPage()
  workspace().setTimeframe('1h')
  await expect.poll(frozen).not.toBeNull()
  // These 300 hours reach back twelve and a half days, while index 50 of the daily bars lies 249
  // days before their last. The first page thus cannot contain the moment that was being looked
  // at.
  const hours = generateBars({ count: 300, intervalMs: 60 * MINUTE_MS })
  load(hours)
  await answer({ status: 'error' })
  await expect.poll(frozen).toBeNull()
  // It would also go after eighty attempts, which take eight seconds.
  expect(vi.mocked(getKlineService()).ensureEarlierHistory.mock.calls).toHaveLength(1)
  expect(rightEdgeTime()).toBe(hours.at(-1)!.time)
})

test('linked charts follow a zoom when it has ended, not while the wheel turns', async () => {
  await mount()
  const wasZooming: boolean[] = []
  chartSyncManager.setEnabled(true)
  // Notes at each notice whether the gesture was still going on. The test waits for at least one
  // notice, as an empty list would also contain no `true`.
  chartSyncManager.onViewportChange('follower', () => wasZooming.push(viewport().isZoomGesture()))
  onTestFinished(() => chartSyncManager.removeSubscriber('follower'))
  const { main } = chart.controller.getCanvasElements()
  await userEvent.wheel(main, { delta: { y: -100 }, times: 3 })
  await expect.poll(() => wasZooming.length).toBeGreaterThan(0)
  expect(wasZooming).not.toContain(true)
})

test('a replay shows no bar after its cursor, follows a change of timeframe, and gives the live bars back', async () => {
  workspace().setCurrentSymbol(COIN)
  workspace().setTimeframe('5m')
  const fiveMinutes = generateBars({ count: 300, intervalMs: 5 * MINUTE_MS })
  const quarters = generateBars({ count: 300, intervalMs: 15 * MINUTE_MS })
  await mount(fiveMinutes)
  workspace().setReplayMode(true)
  // The cursor's own bar is shown, so index 100 leaves 101 bars.
  workspace().setReplayIndex(100)
  await expect.poll(drawnCloses).toEqual(closesOf(fiveMinutes.slice(0, 101)))

  workspace().setTimeframe('15m')
  // Until bars of the new timeframe arrive the chart is empty, rather than showing some from the
  // old one.
  await expect.poll(drawnCloses).toEqual([])
  load(quarters)
  await expect.poll(() => drawnCloses().length).toBeGreaterThan(0)
  // The last quarter may not open after the cursor's bar, and must open less than half an hour
  // before it. For a cursor at 10:10, the quarters of 10:00 and 09:45 pass, and 10:15 would reveal
  // the future.
  expect(fiveMinutes[100]!.time - viewport().getAllCandles().time.at(-1)!).toSatisfy(
    (ms: number) => ms >= 0 && ms < 30 * MINUTE_MS,
  )

  eventBus.emit('replay:exit-request', undefined)
  // Leaving the replay restores the bars of the timeframe now chosen, not of the one in which the
  // replay began.
  await expect.poll(drawnCloses).toEqual(closesOf(quarters))
})

test('the scissors cut at a click, and another instrument ends the replay', async () => {
  await mount()
  workspace().setReplayMode(true)
  // Replay mode is on but has no cursor yet, so the click chooses it. The bar under the click
  // stays visible, hence the count of index plus one.
  await userEvent.click(chart.controller.getCanvasElements().main, { position: { x: 300, y: 200 } })
  expect(workspace().replayIndex).toBeGreaterThan(0)
  await expect.poll(() => drawnCloses().length).toBe(workspace().replayIndex + 1)
  workspace().setCurrentSymbol(OTHER_STOCK)
  await expect.poll(() => workspace().replayMode).toBe(false)
})

test.each([
  { where: 'on the page', count: 300 },
  { where: 'in the workers', count: 6000 },
])('an indicator that is computed $where follows ticks, and keeps to its timeframes', async ({ count }) => {
  const bars = generateBars({ count, intervalMs: DAY_MS })
  await mount(bars)
  // A period of 2 makes the last value the mean of the last two closes, which the test can compute
  // itself.
  workspace().addIndicator(createIndicatorInstance('MA', { params: { periods: [2] }, visibleTimeframes: ['1d'] }))
  const [previous, last] = bars.slice(-2) as [Candle, Candle]
  await expect.poll(() => overlayLine()?.at(-1)).toBeCloseTo((previous.close + last.close) / 2, 6)
  // The new close lies above the old high, so the high is raised with it to keep the bar
  // consistent.
  chartSnapshotStore.patchTail(CHART_ID, [{ ...last, close: last.high + 1, high: last.high + 1 }])
  await expect.poll(() => overlayLine()?.at(-1)).toBeCloseTo((previous.close + last.high + 1) / 2, 6)

  // The indicator is limited to the daily timeframe, so on the hourly one it must leave the
  // engine's overlays altogether.
  workspace().setTimeframe('1h')
  await expect.poll(() => chart.controller.getContext().overlayIndicators).toEqual([])
})

test('each display setting reaches the engine as itself', async () => {
  await mount()
  const state = new ChartState()
  // Collects the boolean settings that the engine's state has under the same name, so a setting
  // added later is tested without a change here.
  const settings = Object.entries(CHART_SETTINGS_DEFAULTS).flatMap(([name, value]) =>
    typeof value === 'boolean' && name in state ? [name as keyof ChartState] : [],
  )
  const drawn = () => Object.fromEntries(settings.map((name) => [name, chart.controller.getContext()[name]]))
  for (const name of settings) {
    const before = drawn()
    workspace().updateChartSettings({ [name]: !before[name] })
    // The whole set is compared, not just the flipped value. A setting wired to another one's
    // field would otherwise pass whenever its own field changed too.
    await expect.poll(drawn).toEqual({ ...before, [name]: !before[name] })
  }
})

test('a failed worker is replaced by a chart on the page with the same bars, and unmounting leaves nothing', async () => {
  const screen = await mount(DAYS, { useWorker: true })
  const failed = chart
  // Calls the host's callback directly in place of a real worker failure. `Probe` then delivers
  // the replacement, which is why the failed chart was kept in its own variable.
  failed.controller.getContext().host.onWorkerFallback?.()
  await expect.poll(() => chart !== failed).toBe(true)
  expect({
    isDisposed: failed.isDisposed,
    closes: drawnCloses(),
    ...chart.controller.getRenderDiagnostics(),
  }).toMatchObject({
    isDisposed: true,
    closes: closesOf(DAYS),
    workerMode: false,
  })
  // The legend's store outlives the component, so entries left for an unmounted chart would stay
  // in it.
  await screen.unmount()
  const { snapshots, subPanelLayouts } = ChartLegendStore.getState()
  expect({ snapshots, subPanelLayouts }).toEqual({ snapshots: {}, subPanelLayouts: {} })
})

test("the engine keeps clear of the page's legend and header for as long as these show", async () => {
  const insets = () => {
    const { legendTopInset: top, legendRightInset: right } = chart.controller.getContext()
    return { top, right }
  }
  function Cover({ isShown }: { isShown: boolean }) {
    const ref = useRef<HTMLDivElement>(null)
    useLegendTopInset(useHostedChart(), ref, isShown)
    useLegendRightInset(useHostedChart(), ref, isShown)
    // One box serves both insets. It ends 60 below the top of the chart, and its left edge is 70 +
    // 100 = 170 from the right.
    return <div ref={ref} style={{ position: 'absolute', top: 0, right: 70, width: 100, height: 60 }} />
  }
  const covered = (isShown: boolean) => (
    <div style={{ width: 800, height: 500 }}>
      <ChartContainer>
        <Probe />
        <Cover isShown={isShown} />
      </ChartContainer>
    </div>
  )
  // These indicators give the legend rows to keep room for, which matters once the cover no longer
  // counts.
  for (const type of ['BOLL', 'MACD', 'SAR']) workspace().addIndicator(createIndicatorInstance(type))
  const screen = await render(covered(true))
  const { padding } = viewport().getConfig()
  // The top inset is counted from the engine's own padding, so that space is not reserved twice.
  expect(insets()).toEqual({ top: 60 - padding.top, right: 170 })
  await screen.rerender(covered(false))
  // The legend that is still to load has the room of its rows.
  expect(insets()).toEqual({ top: 72 - padding.top, right: 0 })
})

test('the chart has the wheel of what lies over it, except where that scrolls itself', async () => {
  load(DAYS.slice(200, 500))
  await render(
    <div style={{ width: 800, height: 500 }}>
      <ChartContainer>
        <Probe />
        <span data-testid="name">RSI</span>
        <div data-testid="list" style={{ height: 20, overflow: 'auto' }}>
          <div style={{ height: 50 }} />
        </div>
      </ChartContainer>
    </div>,
  )
  // `dispatchEvent` returns false when a listener has prevented the default of a cancelable event.
  // The negation therefore reads as true when the chart has claimed the wheel.
  const isTaken = (id: string, init: WheelEventInit) =>
    !page
      .getByTestId(id)
      .element()
      .dispatchEvent(new WheelEvent('wheel', { deltaY: -100, bubbles: true, cancelable: true, ...init }))
  const shownBars = () => viewport().getEndIndex() - viewport().getStartIndex()
  const before = shownBars()
  // The list has 50 px of content in a height of 20, so a plain wheel belongs to it, even when the
  // movement is mostly sideways. A wheel with `ctrlKey` is how browsers report a pinch, and that
  // goes to the chart. The name cannot scroll, so its wheel passes through as well.
  expect({
    list: isTaken('list', {}),
    slantingSwipe: isTaken('list', { deltaX: 200 }),
    pinch: isTaken('list', { ctrlKey: true }),
    name: isTaken('name', {}),
  }).toEqual({ list: false, slantingSwipe: false, pinch: true, name: true })
  // Fewer bars in view means that the chart zoomed in, so the wheel was used and not merely
  // blocked.
  await expect.poll(shownBars).toBeLessThan(before)
})

test('Escape withdraws the request for a menu whose code is still loading', async () => {
  const cancel = vi.fn()
  // The import never settles, so the menu is still loading when Escape is pressed.
  const Layer = lazyLayer(() => new Promise<{ Menu: () => null }>(() => {}), 'Menu', 'chartUi.contextMenu.label')
  provideChartLayers([{ id: 'late-menu', Layer, cancel }])
  onTestFinished(() => provideChartLayers([]))
  await mount()
  await userEvent.keyboard('{Escape}')
  expect(cancel).toHaveBeenCalledOnce()
})

test("a drill's revealed bars follow its question, and go again", async () => {
  await mount()
  workspace().setReplayMode(true)
  workspace().setReplayTrainingMode(true)
  // Index 299 is the last of the 300 loaded bars, `DAYS[499]`, whose time is also the boundary
  // given below. The five revealed bars then continue the series without a gap.
  workspace().setReplayIndex(299)
  const { setTrainingRevealed } = useTrainingFutureStore.getState()
  setTrainingRevealed({
    chartId: CHART_ID,
    timeframe: '1d',
    boundaryTime: DAYS[499]!.time,
    candles: DAYS.slice(500, 505),
  })
  await expect.poll(drawnCloses).toEqual(closesOf(DAYS.slice(200, 505)))
  setTrainingRevealed(null)
  await expect.poll(drawnCloses).toEqual(closesOf(DAYS.slice(200, 500)))
})

test.each([
  { name: 'the next bar is taken', minute: 1, adjust: 'qfq', added: 1, gaps: 0 },
  { name: 'a later bar is taken, and the hole before it reported', minute: 3, adjust: 'qfq', added: 1, gaps: 1 },
  { name: 'a raw bar waits for the factor of a backward-adjusted chart', minute: 1, adjust: 'hfq', added: 0, gaps: 0 },
] as const)('of the stream, $name', async ({ minute, adjust, added, gaps }) => {
  // In Shanghai this is the middle of a weekday morning session, so no trading break explains a
  // missing minute.
  const lastTime = Date.parse('2026-03-03T10:30:00+08:00')
  useChartPreferencesStore.setState({ klineAdjust: adjust })
  workspace().setTimeframe('1m')
  await mount(generateBars({ count: 50, lastTime }))
  const onGap = vi.fn()
  onTestFinished(listen(window, BAR_GAP_EVENT, onGap))

  // The event is dispatched synchronously, so the counts can be read at once. A bar three minutes
  // on leaves 10:31 and 10:32 empty, and that hole is reported as one gap.
  streamBar(lastTime + minute * MINUTE_MS)
  expect({ added: chart.session.candles.length - 50, gaps: onGap.mock.calls.length }).toEqual({ added, gaps })
})

test('the live bar of a backward-adjusted chart is scaled like its other bars', async () => {
  const lastTime = Date.parse('2026-03-03T10:30:00+08:00')
  vi.mocked(livePriceFactor).mockReturnValue(3)
  onTestFinished(() => void vi.mocked(livePriceFactor).mockReset())
  workspace().setTimeframe('1m')
  await mount(generateBars({ count: 50, lastTime }))
  // The helper returns the bar as it was streamed, so the expected prices are the raw ones times
  // the factor of 3.
  const { open, high, low, close } = streamBar(lastTime + MINUTE_MS)
  const scaled = { open: 3 * open, high: 3 * high, low: 3 * low, close: 3 * close }
  expect(chart.session.candles.at(-1)).toMatchObject(scaled)
})

/**
 * Sends a bar of `STOCK` on the one-minute timeframe as the live stream would. It suits only a
 * chart set to both, and `time` is the bar's opening time.
 */
function streamBar(time: number): Candle {
  const bar = { ...barAt(time), startTime: time, endTime: time + MINUTE_MS, timeLabel: 'open' as const }
  const fact = { state: 'forming', factState: 'forming', factOrigin: 'test', revision: 1, serverTime: time }
  const detail = { ...fact, symbol: symbolCodeKey(STOCK), timeframe: '1m', bar }
  window.dispatchEvent(new CustomEvent(REALTIME_BAR_EVENT, { detail }))
  return bar
}

test('the count of earlier bars shows once ChanLun has taken them in', async () => {
  // In place before the mount, so no request for earlier bars can reach the real service.
  const answer = holdEarlierPage()
  await mount()
  workspace().addIndicator(createIndicatorInstance('CHANLUN'))
  await expect.poll(() => chart.controller.getChanLunResult()).toBeTruthy()
  // The first computation has to be finished before the subscription begins, so that the reports
  // collected stem from the earlier page.
  await expect.poll(() => chart.status.getState().chanLunRecalc).toBeNull()
  const reports: unknown[] = []
  onTestFinished(chart.status.subscribe(({ chanLunRecalc }) => reports.push(chanLunRecalc)))
  chart.history.loadMore()
  await answer({ candles: DAYS.slice(100, 200) })
  // The count is that of the bars added in front, 200 - 100 = 100, not of the whole series. It has
  // to be the last report, with the start of the recalculation somewhere before it.
  await expect.poll(() => reports.at(-1)).toEqual({ phase: 'applied', count: 100 })
  expect(reports).toContainEqual({ phase: 'recalc-start' })
})
