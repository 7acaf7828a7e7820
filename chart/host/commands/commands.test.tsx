/*
 * Drives mounted charts through the commands that other screens emit, and checks what each chart
 * then shows. A workspace is opened before each test and the charts are unmounted after it. Each
 * test mounts a chart with some of the generated bars, mostly the newest 600, and emits on the
 * event bus or on `window`. Where a command needs older bars, a spy on the bar service serves them
 * in pages, and a gate can hold a page back while something else happens. Commands that need no
 * loading are checked at once, the others by polling.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import type { RegressionTrendDrawing } from '#chart/drawings/channels/RegressionTrendDrawing.ts'
import type { VolumeProfileRegionDrawing } from '#chart/drawings/measures/VolumeProfileRegionDrawing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { COIN, loadBars, mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { CHANLUN_WINDOW_EVENTS, type AiChartLayerCommand, type AiChartLayerResult } from './chartCommands.ts'

/**
 * One bar a day. The charts mostly start with the bars from index 3400 on, so a jump to an older
 * time has to load pages first.
 */
const HISTORY = generateBars({ count: 4000, intervalMs: DAY_MS })
const LOADED = HISTORY.slice(-600)
/**
 * A negative index counts from the newest bar: `timeAt(-900)` is bar 3100, while `timeAt(1500)` is
 * bar 1500 from the oldest.
 */
const timeAt = (index: number) => HISTORY.at(index)!.time

beforeEach(() => openWorkspace())
afterEach(unmountCharts)

/**
 * `end` is read as the index of the last bar shown, so both times belong to visible bars.
 */
function shownTimes({ controller }: HostedChart) {
  const { candles, start, end } = controller.getViewport().getVisibleRange()
  return { from: candles.time[start]!, to: candles.time[end]! }
}

const shows = (chart: HostedChart, time: number) => shownTimes(chart).from <= time && time <= shownTimes(chart).to

/**
 * Answers with the `pageBars` bars just before `beforeMs`, so repeated reads walk back without
 * gaps. With a `gate`, each read waits until that promise resolves, which keeps a jump pending for
 * as long as a test wants.
 */
function serveHistory(pageBars: number, gate?: Promise<void>) {
  return vi
    .spyOn(getKlineService(), 'ensureEarlierHistory')
    .mockImplementation(async (_symbol, _timeframe, beforeMs) => {
      await gate
      return { status: 'ok', pageBars, candles: HISTORY.filter(({ time }) => time < beforeMs).slice(-pageBars) }
    })
}

// Bar 1500 is five pages away: the oldest bar goes from 3400 to 3000, 2600, 2200, 1800 and then
// 1400. The command names chart 0 because chart 1 is the active one.
test('a jump into old history waits for each page, also while another chart is active', async () => {
  serveHistory(400)
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setActiveChartIndex(1)
  const chart = await mountChart(LOADED, { isActive: false })
  eventBus.emit('chart:scrollToBar', { time: timeAt(1500), chartIndex: 0 })
  await expect.poll(() => shows(chart, timeAt(1500))).toBe(true)
})

test.each([
  { name: 'loads back to the time that the other one shows', isMoved: false },
  { name: 'that the user moves meanwhile stays there', isMoved: true },
])('a linked chart $name', async ({ isMoved }) => {
  let answer = () => {}
  // The promise runs its callback at once, so `answer` opens the gate from here on.
  const read = serveHistory(400, new Promise((resolve) => (answer = resolve)))
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartSymbolAt(1, { ...COIN, code: 'ETH/USDT' })
  const leader = await mountChart(HISTORY)
  const follower = await mountChart(LOADED, { chartIndex: 1, isActive: false })
  chartSyncManager.setEnabled(true)
  eventBus.emit('chart:scrollToBar', { time: timeAt(-2000) })
  // The leader holds the whole history and needs no read. The one call is the follower's, held at
  // the gate.
  await expect.poll(() => read.mock.calls.length).toBe(1)
  const page = follower.history.nextPage()
  // The move has to come while the page is held back, since it is meant to end the follower's
  // waiting jump.
  if (isMoved) follower.controller.scrollToIndex(300)
  answer()
  await page
  // The follower shows bar 300 already, so the poll below could pass before a late jump had moved
  // it. One frame gives such a jump time to show.
  if (isMoved) await new Promise(requestAnimationFrame)
  // When the follower is moved, the leader has to go along to the same bar. Otherwise the follower
  // has to reach bar 2000, four pages before its first one.
  const target = isMoved ? LOADED[300]!.time : timeAt(-2000)
  await expect.poll(() => [leader, follower].map((chart) => shows(chart, target))).toEqual([true, true])
})

test('a linked chart that lacks the time of the other one says so each time', async () => {
  // Each read fails without bars, so the follower can't get past its oldest one.
  serveHistory(400).mockResolvedValue({ status: 'error', pageBars: 400, candles: [] })
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartSymbolAt(1, { ...COIN, code: 'ETH/USDT' })
  await mountChart(HISTORY)
  await mountChart(LOADED, { chartIndex: 1, isActive: false })
  chartSyncManager.setEnabled(true)
  const notice = page.getByText('Bars from that time could not be loaded')
  eventBus.emit('chart:scrollToBar', { time: timeAt(-2000) })
  await expect.element(notice).toBeVisible()
  // Bar 3700 is among the follower's loaded bars, so this jump succeeds and the notice has to go.
  eventBus.emit('chart:scrollToBar', { time: timeAt(-300) })
  await expect.element(notice).not.toBeInTheDocument()
})

test.each([
  { name: 'is marked on its bar', isMarked: true },
  { name: 'whose bar can’t be loaded is not marked on another one', isMarked: false },
])('a trade $name', async ({ isMarked }) => {
  const read = serveHistory(400)
  const chart = await mountChart(LOADED)
  // Replaces the served page with a failure before the jump asks for it. In the other case a
  // single page, back to bar 3000, covers bar 3100.
  if (!isMarked) read.mockResolvedValue({ status: 'error', pageBars: 400, candles: [] })
  const flash = vi.spyOn(chart.controller, 'flashArrowAtIndex')
  eventBus.emit('chart:scrollToBar', { time: timeAt(-900), flashDirection: 'bullish' })
  // After a failed load the chart rests on its oldest bar, not on the trade's. That is why an
  // arrow there would be wrong and a notice takes its place.
  await expect.poll(() => shows(chart, isMarked ? timeAt(-900) : LOADED[0]!.time)).toBe(true)
  await new Promise(requestAnimationFrame)
  const says = toastStore.getState().toasts.map(({ title }) => title)
  expect({ marks: flash.mock.calls.length, says }).toEqual(
    isMarked ? { marks: 1, says: [] } : { marks: 0, says: ['Bars from that time could not be loaded'] },
  )
})

// The range runs from bar 2500 to bar 3900, both included, which makes 1401 bars. The chart itself
// starts at bar 3400, so the earlier 900 have to be fetched for the fit without moving the view.
test('a regression counts all bars of its range, also those that a reload leaves out, and the view stays', async () => {
  serveHistory(400)
  const chart = await mountChart(LOADED)
  await expect.poll(() => chart.status.getState().drawings).not.toBeNull()
  const { manager } = chart.status.getState().drawings!
  const before = shownTimes(chart)
  const points = [-1500, -100].map((index) => ({ time: timeAt(index), price: 100 }))
  manager.importDrawings([{ id: 'r', type: 'regressionTrend', points }])
  const [regression] = manager.getDrawings() as [RegressionTrendDrawing]
  await expect.poll(() => regression.fit?.count).toBe(1401)
  expect(shownTimes(chart)).toEqual(before)
})

test('a volume profile from a share’s first day has its figures on a chart with the first hour alone', async () => {
  // The service reports that history ends here, so no earlier bar will come for the hours before
  // the first one.
  serveHistory(400).mockResolvedValue({ status: 'boundary', pageBars: 400, candles: [] })
  const chart = await mountChart(HISTORY.slice(-1))
  await expect.poll(() => chart.status.getState().drawings).not.toBeNull()
  const { manager } = chart.status.getState().drawings!
  // The array index serves as the price: the first point lies nine hours before the bar at price
  // 0, the second on the bar at price 1000. The bar's whole volume is expected inside.
  const points = [-9 * HOUR_MS, 0].map((offsetMs, price) => ({ time: timeAt(-1) + offsetMs, price: 1000 * price }))
  manager.importDrawings([{ id: 'v', type: 'volumeProfileRegion', points }])
  const [profile] = manager.getDrawings() as [VolumeProfileRegionDrawing]
  await expect.poll(() => profile.vpResult?.totalVolume).toBe(HISTORY.at(-1)!.volume)
})

test('a range is fitted into the plot, with the history that it needs', async () => {
  serveHistory(400)
  const chart = await mountChart(LOADED)
  // The range starts at bar 3200, which is 200 bars before the loaded ones, so one page has to
  // arrive first.
  eventBus.emit('chart:set-range', { startTime: timeAt(-800), endTime: timeAt(-450) })
  // The bars checked lie two inside each end, which leaves room for rounding at the edges. The
  // newest bar must be out of view, or the chart would not have been fitted to the range.
  await expect
    .poll(() => [shows(chart, timeAt(-798)), shows(chart, timeAt(-452)), shows(chart, timeAt(-1))])
    .toEqual([true, true, false])
})

// Each case leaves the newest bar in view while the jump to bar 3100 waits for its page. Had the
// old jump gone on, it would have taken the chart away from there.
test.each([
  { name: 'a newer jump', end: () => eventBus.emit('chart:scrollToBar', { time: timeAt(-1) }) },
  {
    name: 'the user, who moves the chart,',
    end: (chart: HostedChart) => chart.controller.scrollToIndex(LOADED.length - 1),
  },
  {
    name: 'another instrument',
    // The new symbol changes the series, which raises the jump count, and the bars loaded next put
    // the chart at its newest ones.
    end() {
      workspace().setCurrentSymbol({ ...COIN, code: 'ETH/USDT' })
      loadBars(HISTORY)
    },
  },
])('$name ends a jump that still waits', async ({ end }) => {
  let answer = () => {}
  serveHistory(400, new Promise((resolve) => (answer = resolve)))
  const chart = await mountChart(LOADED)
  eventBus.emit('chart:scrollToBar', { time: timeAt(-900) })
  const earlier = chart.history.nextPage()
  end(chart)
  answer()
  await earlier
  // A jump that wrongly survived would move the chart after the page has come, so the check waits
  // one more frame.
  await new Promise(requestAnimationFrame)
  expect(shows(chart, timeAt(-1))).toBe(true)
})

test('commands without sense move nothing, and only the active chart answers, or the one that is named', async () => {
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartSymbolAt(1, { ...COIN, code: 'ETH/USDT' })
  const charts = [await mountChart(LOADED), await mountChart(LOADED, { chartIndex: 1, isActive: false })]
  const before = charts.map(shownTimes)
  // An absent payload is read as an empty one. A pan then has no direction and moves by 0 px,
  // while NaN as the step drops the command.
  const payloads = [undefined, { delta: NaN, step: NaN, direction: 'left', time: NaN, startTime: NaN, start: NaN }]
  for (const name of [
    'chart:zoom',
    'chart:pan',
    'chart:scrollToBar',
    'chart:set-range',
    'education:highlightPattern',
  ] as const) {
    for (const payload of payloads) eventBus.emit(name, payload as never)
  }
  expect(charts.map(shownTimes)).toEqual(before)
  eventBus.emit('chart:scrollToBar', { barIndex: 300 })
  // No polling is needed: the bus is synchronous, and with the bars at hand the jump moves before
  // anything is awaited.
  expect(charts.map((chart) => shows(chart, LOADED[300]!.time))).toEqual([true, false])
  eventBus.emit('chart:scrollToBar', { barIndex: 200, chartIndex: 1 })
  expect(charts.map((chart) => shows(chart, LOADED[200]!.time))).toEqual([false, true])
  // A time 900 days after the newest bar is clamped to that bar.
  eventBus.emit('chart:scrollToBar', { time: timeAt(-1) + 900 * DAY_MS })
  expect(shows(charts[0]!, timeAt(-1))).toBe(true)
})

test("a lesson's find is marked and taken off again, and the highlights of others stay", async () => {
  const { controller } = await mountChart(LOADED)
  const highlighted = () => controller.getContext().patternHighlightRange?.name
  eventBus.emit('education:highlightPattern', { start: 500, end: 501, label: 'Engulfing', confidence: 0.876 })
  // 0.876 is 87.6 percent, which is rounded to 88.
  expect(highlighted()).toBe('Engulfing (88%)')
  controller.getContext().host.onHighlightClose?.()
  expect(highlighted()).toBeUndefined()
  // This highlight is not marked as closable, so the clear command has to leave it.
  controller.setPatternHighlightRange({ start: 1, end: 9, color: 'red', name: 'Selection' })
  eventBus.emit('education:clearHighlight', undefined)
  expect(highlighted()).toBe('Selection')
})

test('the ChanLun event adds the analysis and takes it away', async () => {
  await mountChart(LOADED)
  // The event carries no `detail`, so it names neither a chart nor a state. The count is read
  // right after the dispatch: the first call adds one indicator, the second removes it.
  const toggled = () => {
    window.dispatchEvent(new CustomEvent(CHANLUN_WINDOW_EVENTS.TOGGLE))
    return workspace().indicators.length
  }
  expect([toggled(), toggled()]).toEqual([1, 0])
})

test("a layer of the agent changes its own drawings, and nobody else's", async () => {
  await mountChart(LOADED)
  // Each command gets a fresh result, which is filled by the time `emit` returns.
  const send = (command: AiChartLayerCommand) => {
    const result: AiChartLayerResult = { affectedIds: [] }
    eventBus.emit('analysis:ai-chart-layer', { ...command, result })
    return result
  }
  const line = (id: string) => ({
    id,
    type: 'trendLine',
    points: [-30, -10].map((at) => ({ time: timeAt(at), price: 100 })),
  })
  const drawingIds = ['ai-1', 'ai-2', 'mine']
  // `inspectionComplete` stays unset until the chart has its drawings, so this waits for them
  // before any layer is written.
  await expect.poll(() => send({ action: 'inspect', layerId: 'a' }).inspectionComplete).toBe(true)

  // "mine" is refused for lacking the "ai-" prefix. In the next line layer b is refused "ai-1",
  // because layer a owns it by then.
  expect(send({ action: 'upsert', layerId: 'a', drawings: [line('ai-1'), line('mine')] }).affectedIds).toEqual(['ai-1'])
  expect(send({ action: 'upsert', layerId: 'b', drawings: [line('ai-1'), line('ai-2')] }).affectedIds).toEqual(['ai-2'])
  expect(send({ action: 'remove', layerId: 'b', drawingIds }).affectedIds).toEqual(['ai-2'])
  expect(send({ action: 'visibility', layerId: 'a', drawingIds, visible: false }).affectedIds).toEqual(['ai-1'])
  // "mine" is in neither list, since ids without the prefix are dropped before the lookup. The
  // lock comes from the upsert, as the line itself asks for none.
  expect(send({ action: 'inspect', layerId: 'a', drawingIds })).toMatchObject({
    inspectedDrawings: [{ id: 'ai-1', visible: false, locked: true }],
    missingIds: ['ai-2'],
  })
})

test('the guide says which click comes next', async () => {
  const chart = await mountChart(LOADED)
  // The tool is chosen once the chart has its drawings, which have to take the clicks.
  await expect.poll(() => chart.status.getState().drawings).not.toBeNull()
  useDrawingsStore.getState().setCurrentTool('trendLine')
  await expect.element(page.getByText('Click the first of 2 points')).toBeVisible()
  await page.elementLocator(document.querySelector('.chart-container')!).click({ position: { x: 200, y: 200 } })
  await expect.element(page.getByText('Click point 2')).toBeVisible()
})
