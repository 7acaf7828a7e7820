/*
 * Drives replays in a real browser page: charts are mounted from generated bars, the controls are
 * used by role, label and key, and the outcome is read from the workspace, the playback slot, the
 * viewport or the page itself. `replayAt` puts a chart straight into a replay, while the tests
 * about choosing a start mount the chart and choose for themselves. The workspace is shared state,
 * so it is opened before each test and the charts are unmounted after it. The last table needs no
 * chart and calls `barIndexOfDate` directly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { notify } from '#app/kit/toast/notify.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { compareSymbolsStore } from '#chart/host/comparison/compareSymbolsStore.ts'
import { COIN, hoverBar, mountChart, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { getKlineService } from '#market-data/bars/KlineService.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS, HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { useShortcutDispatcher } from '#state/shortcuts/shortcutDispatcher.ts'
import { barAt, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { barIndexOfDate } from './replayDates.ts'
import { getReplayPlayback } from './replayPlaybackSlot.ts'

/**
 * The indexes run from 0 to 299. Several tests count on 299 being the last, and on CURSOR leaving
 * 49 bars after it as the future.
 */
const BARS = generateBars({ count: 300, intervalMs: DAY_MS })
const CURSOR = 250

beforeEach(() => openWorkspace())
afterEach(unmountCharts)

async function replayAt(index: number, bars = BARS) {
  const chart = await mountChart(bars)
  workspace().setReplayMode(true)
  workspace().setReplayIndex(index)
  // The slot fills when a playback is started, which may come after the change of the store.
  // Without this wait, `getReplayPlayback()!` could still be undefined in a test.
  await expect.poll(getReplayPlayback).toBeDefined()
  return chart
}

test('playing stops at the last bar and says so, and the chart stays in the replay', async () => {
  // Only the bars 297 to 299 are left to play, so the end comes soon at 10×.
  await replayAt(296)
  await page.getByRole('button', { name: 'Speed 1×' }).click()
  await page.getByRole('menuitemradio', { name: '10×' }).click()
  expect(workspace().replaySpeed).toBe(10)
  await page.getByRole('button', { name: 'Play', exact: true }).click()
  await expect.element(page.getByText('Last bar reached')).toBeVisible()
  const playback = getReplayPlayback()!
  // The properties are evaluated in order, so `isPlaying` is read before the attempt to restart,
  // which has to be refused because no bar follows.
  expect({
    index: workspace().replayIndex,
    isPlaying: playback.isPlaying,
    restarts: playback.setPlaying(true),
  }).toEqual({
    index: 299,
    isPlaying: false,
    restarts: false,
  })
  // These run in order too. At 299 there is no bar ahead, the step back leads to 298, and nine
  // steps from there would be 307, which is clamped to 299.
  expect([playback.stepForward(), playback.stepBack(), playback.stepForward(9)]).toEqual([
    undefined,
    { from: 299, to: 298 },
    { from: 298, to: 299 },
  ])
})

test('steps bring their bars into the room at the right, and then move the view along', async () => {
  const { controller } = await replayAt(150)
  const view = () => {
    const { candles, start, end } = controller.getViewport().getVisibleRange()
    return { start, end, lastClose: candles.close.at(-1) }
  }
  const stepTo = async (index: number) => {
    // The loop ends only when the cursor arrives, so `index` has to be a bar that the replay has.
    // Awaiting between the steps lets pending microtasks run.
    while (workspace().replayIndex < index) await Promise.resolve(getReplayPlayback()!.stepForward())
  }
  const { start } = view()
  await stepTo(155)
  // Five steps still fit into the empty room at the right, so the left edge has to stay where it
  // was.
  expect(view()).toEqual({ start, end: 155, lastClose: BARS[155]!.close })
  await stepTo(260)
  // `start` is left out here, because by now the view has moved along with the cursor.
  expect(view()).toMatchObject({ end: 260, lastClose: BARS[260]!.close })
})

test('the buttons step, and a date that is typed is the one that the bar then names', async () => {
  // The date in UTC, which has to equal the text on the date button, since `press` looks for the
  // exact name.
  const dateOf = (index: number) => new Date(BARS[index]!.time).toISOString().slice(0, 10)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await replayAt(CURSOR)
  // Two steps back and one forward lead from 250 to 249, so the button has to name the date of
  // CURSOR - 1.
  for (const step of ['Step back', 'Step back', 'Step forward']) await press(step)
  await press(dateOf(CURSOR - 1))
  await page.getByLabelText('Replay date').fill(dateOf(100))
  await press('Go')
  await expect.element(page.getByRole('button', { name: dateOf(100) })).toBeVisible()
  expect(workspace().replayIndex).toBe(100)
})

test.each([
  { name: 'before the chart’s bars', typed: 41 },
  { name: 'in the midst of which they begin', typed: 102 },
  { name: 'typed where only a button for it has room', typed: 41, widthPx: 360 },
])('a date $name is loaded, and the replay begins with it and hears the next key', async ({ typed, widthPx }) => {
  // Four bars of 6 hours make a day. The chart gets the bars from 102 on, so bar 41 has to be
  // loaded, and the date of 102 has earlier bars that the chart lacks as well.
  workspace().setTimeframe('6h')
  const bars = generateBars({ count: 300, intervalMs: 6 * HOUR_MS })
  const dateOf = (index: number) => new Date(bars[index]!.time).toISOString().slice(0, 10)
  // History is served from the newest page to the oldest: bars 60 to 101, then 0 to 59, then an
  // empty page, which the mock reports as the boundary.
  const pages = [bars.slice(60, 102), bars.slice(0, 60), []]
  vi.spyOn(getKlineService(), 'ensureEarlierHistory').mockImplementation(async () => {
    const candles = pages.shift() ?? []
    return { candles, status: candles.length > 0 ? 'ok' : 'boundary', pageBars: 60 }
  })
  const { container } = await mountChart(bars.slice(102))
  workspace().setReplayMode(true)
  if (widthPx) {
    container.closest<HTMLElement>('body > div')!.style.width = `${widthPx}px`
    await page.getByRole('button', { name: 'Go to a date' }).click()
  }
  // Once the button has opened its field, two fields may carry this label. `last` takes the later
  // one, and finds a single one just as well.
  await page.getByLabelText('Replay date').last().fill(dateOf(typed))
  await page.getByRole('button', { name: 'Go', exact: true }).click()
  const firstOfDate = bars.findIndex((_, index) => dateOf(index) === dateOf(typed))
  // Bars loaded in front shift the indexes but not the times, so the wait is for the time of the
  // cursor.
  await expect.poll(() => workspace().replayCursorTime).toBe(bars[firstOfDate]!.time)
  // An index into `bars` fits the chart only when both pages have been put before the bars that it
  // began with.
  expect(workspace().replayIndex).toBe(firstOfDate)
  // `jumpToDate` moves the focus here when the date was given in the field while the start was
  // being chosen. This is also the element on which `armScissors` accepts Enter.
  await expect.poll(() => document.activeElement).toBe(container.parentElement)
})

test('in a small chart of a grid, the time of the bar leaves room for the button that ends the replay', async () => {
  workspace().setTimeframe('1h')
  const { container } = await replayAt(CURSOR, generateBars({ count: 300, intervalMs: HOUR_MS }))
  container.closest<HTMLElement>('body > div')!.style.width = '300px'
  const rightOf = (name: string | RegExp) => page.getByRole('button', { name }).element().getBoundingClientRect().right
  await expect.poll(() => rightOf('Exit replay')).toBeLessThanOrEqual(300)
  // The pattern finds the button that names the moment, as hourly bars give it a time ending in
  // ":00". Its right edge has to lie left of that of the exit button.
  expect(rightOf(/ \d\d:00$/)).toBeLessThan(rightOf('Exit replay'))
})

test('a date before the series begins is refused with the reason, and the replay stays', async () => {
  await replayAt(CURSOR)
  // With the history marked as ended, a date one day before the first bar is out of reach, so the
  // jump has to answer with a text.
  chartSnapshotStore.markNoMoreHistory('chart-0')
  const dateOf = (timeMs: number) => new Date(timeMs).toISOString().slice(0, 10)
  await page.getByRole('button', { name: dateOf(BARS[CURSOR]!.time) }).click()
  await page.getByLabelText('Replay date').fill(dateOf(BARS[0]!.time - DAY_MS))
  const shown = vi.spyOn(notify, 'info')
  await page.getByRole('button', { name: 'Go', exact: true }).click()
  await expect.poll(() => shown.mock.calls).toEqual([['This chart has no bars from that time']])
  expect(workspace().replayIndex).toBe(CURSOR)
})

test('another chart of the instrument is covered for as long as the replay lasts', async () => {
  workspace().setChartLayout({ rows: 1, cols: 2 })
  workspace().setChartSymbolAt(1, COIN)
  // This chart is mounted before the replay begins, so the cover has to appear on a chart that is
  // already there.
  await mountChart(BARS, { chartIndex: 1, isActive: false })
  await replayAt(CURSOR)
  const cover = page.getByText('Hidden during the replay')
  await expect.element(cover).toBeVisible()
  workspace().setReplayMode(false)
  await expect.element(cover).not.toBeInTheDocument()
})

test('the bar lies below the canvases, and Escape leaves the scissors', async () => {
  const chart = await replayAt(CURSOR)
  const { main } = chart.controller.getCanvasElements()
  // Above 0, the strip covers the lower edge of the canvas by that many px; at 0 the two just
  // touch.
  const overlap = () =>
    main.getBoundingClientRect().bottom - document.querySelector('.replay-bar')!.getBoundingClientRect().top
  await expect.poll(overlap).toBeLessThanOrEqual(0)
  await page.getByRole('button', { name: 'Choose another start' }).click()
  // The disabled button belongs to the empty date field, so waiting for it makes sure that the
  // choice of a start is on before Escape is pressed.
  await expect.element(page.getByRole('button', { name: 'Go' })).toBeDisabled()
  await userEvent.keyboard('{Escape}')
  // Outside training, cancelling the choice exits the replay altogether, so the mode is off and
  // the controller has left its slot.
  expect({ isOn: workspace().replayMode, playback: getReplayPlayback() }).toEqual({ isOn: false, playback: undefined })
})

test.each([
  { name: 'as it opened', panPx: 0 },
  { name: 'after a pan', panPx: 30 },
])('a cut in the chart $name fits the price range to the bars that are left', async ({ panPx }) => {
  const cut = 280
  // Only the bars after the cut reach half as high again, so a price range that still counts them
  // shows at the top of the plot.
  const bars = BARS.map((bar, i) => (i > cut ? { ...bar, high: bar.high * 1.5 } : bar))
  const { controller } = await mountChart(bars)
  const viewport = controller.getViewport()
  if (panPx) viewport.pan(panPx)
  const topPrice = () => viewport.yToPrice(viewport.getConfig().padding.top)
  const futureHigh = topPrice()
  workspace().setReplayMode(true)
  await expect.element(page.getByText('Choose the bar to start from')).toBeVisible()
  await page
    .elementLocator(controller.getCanvasElements().container)
    .click({ position: { x: viewport.indexToX(cut), y: 200 } })
  await expect.poll(() => workspace().replayIndex).toBe(cut)
  const afterCut = topPrice()
  // Fitting the range once more must change nothing if the cut has already fitted it. That alone
  // would also hold for a range that never shrank, hence the comparison with `futureHigh`.
  viewport.setAutoScale(true)
  expect(afterCut).toBeCloseTo(topPrice())
  expect(afterCut).toBeLessThan(futureHigh)
})

/**
 * The dispatcher is a hook, so it needs a component to run in, even one that shows nothing.
 */
function Shortcuts() {
  useShortcutDispatcher()
  return null
}

test('the arrows and Enter choose the bar from which a replay starts', async () => {
  await render(<Shortcuts />)
  const { controller } = await mountChart(BARS)
  workspace().setReplayMode(true)
  await expect.element(page.getByText('Choose the bar to start from')).toBeVisible()
  // `>3/` holds the key down for three keydowns and then lets it go.
  await userEvent.keyboard('{ArrowLeft>3/}')
  // Noted before Enter, because the choice removes the crosshair. The one further arrow explains
  // the `index - 1` below.
  const { index } = controller.getContext().mousePosition!
  await userEvent.keyboard('{ArrowLeft}{Enter}')
  await expect.poll(() => workspace().replayIndex).toBe(index - 1)
  expect(controller.getContext().mousePosition, 'the crosshair goes with the choice').toBeNull()
})

test('neither a pixel nor a text depends on the bars after the cursor', async () => {
  // Builds the same chart from the given bars and returns its pictures and its text. The workspace
  // is opened anew for each look, so the second does not inherit the indicators and the comparison
  // of the first.
  const look = async (bars: Candle[]) => {
    await openWorkspace()
    // Bars that are asked of the service come from the same list, so their future differs between
    // the two looks as well.
    vi.spyOn(getKlineService(), 'getCandles').mockResolvedValue(bars.map((bar) => ({ ...bar, close: bar.high * 2 })))
    workspace().updateChartSettings({ showVolume: true })
    for (const type of ['BOLL', 'MACD']) workspace().addIndicator(createIndicatorInstance(type))
    compareSymbolsStore.getState().add(0, { ...COIN, code: 'ETH/USDT' })
    const chart = await replayAt(CURSOR, bars)
    // The legend has to be complete before the pictures are taken, or the looks could differ
    // merely in how much had loaded.
    await expect.poll(() => document.querySelectorAll('.legend-number').length).toBe(10)
    await expect.poll(() => chart.controller.getContext().legendTopInset).toBeGreaterThan(60)
    // The indicators' painters and the switches of the price scale load late, and both pictures need them.
    await expect.poll(() => chart.controller.getContext().renderers.indicatorRenderer).toBeDefined()
    await expect.element(page.getByTestId('price-scale-corner')).toBeInTheDocument()
    // The pointer rests in the room where the next bars would be.
    hoverBar(chart, bars[CURSOR + 3]!.time)
    await new Promise(requestAnimationFrame)
    chart.controller.scrollToIndex(CURSOR)
    // Painting at once and refreshing the legend by force bring both up to date with the scroll,
    // whatever was scheduled before.
    chart.controller.getContext().renderPipeline.renderSync()
    chart.legend.refresh({ force: true })
    await new Promise(requestAnimationFrame)
    const canvases = [...document.querySelectorAll('canvas')].map((canvas) => canvas.toDataURL())
    return { canvases, text: document.querySelector('.chart-container')!.textContent }
  }
  // Prices triple and volumes grow ninefold while the times stay, so a future bar that enters a
  // scale, an indicator or a text would alter the result.
  const scaled = ({ open, high, low, close, volume, ...bar }: Candle) => ({
    ...bar,
    open: open * 3,
    high: high * 3,
    low: low * 3,
    close: close * 3,
    volume: volume * 9,
  })
  const original = await look(BARS)
  const other = await look(BARS.map((bar, i) => (i > CURSOR ? scaled(bar) : bar)))
  expect(other.text).toBe(original.text)
  // Comparing to booleans keeps the long data URLs out of the message when this fails.
  expect(other.canvases.map((picture, i) => picture === original.canvases[i])).not.toContain(false)
})

// `barIndexOfDate` takes the bar after the last one that lies before the date. 7 March 2026 is a
// Saturday, Friday's bar 0 lies before it, so the result is 1. 4 March goes back to its Monday,
// the 2nd; no bar lies before that, so it is 0. 00:30 UTC on the 3rd is still 19:30 on the 2nd in
// New York, so bar 1 opens the 3rd. 30 February is no day and gives undefined.
test.each([
  {
    name: 'a day without trading selects the next bar',
    timeframe: '1d',
    times: ['03-06T00:00', '03-09T00:00'],
    date: '2026-03-07',
    index: 1,
  },
  {
    name: 'a day inside a week selects that week',
    timeframe: '1w',
    times: ['03-02T00:00', '03-09T00:00'],
    date: '2026-03-04',
    index: 0,
  },
  {
    name: "an evening bar belongs to New York's date",
    timeframe: '5m',
    times: ['03-03T00:30', '03-03T14:30'],
    date: '2026-03-03',
    index: 1,
  },
  {
    name: 'a text that is no date selects nothing',
    timeframe: '1d',
    times: ['03-06T00:00'],
    date: '2026-02-30',
    index: undefined,
  },
])('$name', ({ timeframe, times, date, index }) => {
  // The table leaves out the year and the zone, and the "Z" added here makes its times UTC.
  const candles = times.map((time) => barAt(Date.parse(`2026-${time}Z`)))
  expect(barIndexOfDate({ symbol: usStock('AAPL'), timeframe, candles }, date)).toBe(index)
})
