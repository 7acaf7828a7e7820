/*
 * Runs the studio's script run against a mounted chart, with the browser's worker replaced by a
 * fake that the test answers by hand. A helper brings a run to the point where its worker has been
 * asked, and the tests then answer it, interrupt it or rename its script, and read the outcome,
 * the chart and the stores. The later tests start no run: they compare a captured request and its
 * window with changed settings, or ask how far a replay lets a backtest see.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { mountChart } from '#chart/host/mountChart.testing.tsx'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { ChartScriptFeed } from '#scripts/chart/ChartScriptFeed.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { FakeScriptWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { setStudioCode } from '#scripts/studio/studioCommands.ts'
import { BusyWorkRegistry } from '#services/BusyWorkRegistry.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { captureRunRequest, isBacktestCurrent, windowOf } from './RunRequest.ts'
import { waitForChartBars } from './studioChart.ts'
import { runEditorScript, stopRun } from './studioRun.ts'
import { keepRunsOfRenamedScript, useStudioRunStore } from './studioRunStore.ts'

/**
 * The replay test reads the bars at 49 and 50, so there must be at least 51.
 */
const BARS = generateBars({ count: 100, intervalMs: DAY_MS })
/**
 * The getter and not a state: each `store()` reads afresh, where a kept state would miss later
 * changes.
 */
const store = useScriptStore.getState

/**
 * The UTC date that many days back. A negative count lies ahead: `dateAgo(-3)` is three days from
 * now.
 */
const dateAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString().slice(0, 10)

let workers: FakeScriptWorker[]

beforeEach(() => {
  // Emptied for each test, or `startRun` could find a worker that an earlier test has asked.
  workers = []
  vi.stubGlobal(
    'Worker',
    class extends FakeScriptWorker {
      /**
       * The run constructs its worker itself, so recording it here is how a test gets hold of it.
       */
      constructor() {
        super()
        workers.push(this)
      }
    },
  )
})
afterEach(() => void vi.unstubAllGlobals())

/** Starts a run of an indicator, and resolves once a worker has been asked. */
async function startRun() {
  const chart = await mountChart(BARS, { useWorker: false })
  chart.own(new ChartScriptFeed(chart))
  setStudioCode('indicator("Own", overlay=true)\nplot(close, "Line")')
  // Not awaited, since the outcome comes only after the worker's answer or an interruption, which
  // the test has yet to bring about. The run counts as active as soon as this call returns.
  const outcome = runEditorScript()
  const findAsked = () => workers.find(({ isAsked }) => isAsked)
  await expect.poll(findAsked).toBeDefined()
  const worker = findAsked()!
  // The outcome is awaited first and the other values are read after it. By then the run has
  // drawn, stored its result and given up its busy work, so the order of these properties matters.
  const look = async () => ({
    state: (await outcome).status,
    plots: chart.controller.getContext().scriptPlotOverlays.map(({ title }) => title),
    hasResult: !!useStudioRunStore.getState().lastIndicatorRun,
    isBusy: store().isRunning || BusyWorkRegistry.hasAny(),
  })
  return { worker, look }
}

test('a run is busy work, refuses a second one, and draws its result', async () => {
  const { worker, look } = await startRun()
  // The refusal comes first and the registry is read after it, which shows that a refused run
  // leaves the first one's busy work registered.
  expect({ second: await runEditorScript(), isBusy: BusyWorkRegistry.hasAny() }).toEqual({
    second: { status: 'busy' },
    isBusy: true,
  })
  worker.answer()
  expect(await look()).toEqual({ state: 'succeeded', plots: ['Line'], hasResult: true, isBusy: false })
})

test('a run goes on when its new script is saved under a name meanwhile', async () => {
  const { worker, look } = await startRun()
  const [code, renamed] = [store().currentCode, { code: 'indicator("Named")\nplot(close)', scriptId: 'saved' }]
  // This must precede `openInEditor`. The editor's change makes the run compare its request with
  // the editor at once, and a request that still held the old text would end as stale.
  keepRunsOfRenamedScript(code, renamed)
  store().openInEditor(renamed)
  worker.answer()
  expect(await look()).toMatchObject({ state: 'succeeded', hasResult: true })
  // The result holds the very request that was renamed in place, so it carries the new text and id
  // although the run began with the old ones.
  expect(useStudioRunStore.getState().lastIndicatorRun?.request).toMatchObject(renamed)
})

test.each([
  { name: 'Stop', interrupt: stopRun, state: 'cancelled' },
  { name: 'an edit', interrupt: () => setStudioCode('plot(open)'), state: 'stale' },
  { name: 'another timeframe', interrupt: () => useAppStore.setState({ timeframe: '1w' }), state: 'stale' },
  {
    name: 'another instrument',
    // Any change of the stores makes the run compare its request again, so setting the state is
    // enough, with no call to the run itself.
    interrupt: () => useAppStore.setState({ currentSymbol: { code: 'MSFT', name: '', market: 'US', type: 'stock' } }),
    state: 'stale',
  },
])(
  '$name ends the run and its worker, no result appears, and a notice tells what the user may not know',
  async (end) => {
    const { interrupt, state } = end
    const warn = vi.spyOn(notify, 'warning')
    // Registered before anything can fail, so the spy is removed after a failed expectation too.
    onTestFinished(() => warn.mockRestore())
    const { worker, look } = await startRun()
    interrupt()
    // Ending the run only aborts its signal, so the worker's end is polled for and not expected at
    // once.
    await expect.poll(() => worker.isTerminated).toBe(true)
    expect(await look()).toEqual({ state, plots: [], hasResult: false, isBusy: false })
    // The user knows of their own Stop, which is only logged. A stale run warns once, however many
    // changes follow, because a run that has ended is no longer active and ends no second time.
    expect(warn).toHaveBeenCalledTimes(state === 'stale' ? 1 : 0)
  },
)

test.each([
  { name: 'narrower dates', change: () => store().setBacktestWindow('1y'), isCurrent: true },
  { name: 'saving the script', change: () => useScriptStore.setState({ currentScriptId: 'saved' }), isCurrent: true },
  { name: 'wider dates', change: () => store().setBacktestWindow('all'), isCurrent: false },
  {
    name: 'dates that end later',
    // The start, 300 days ago, lies within the three years, but the end is three days past today.
    // One side outside the computed window is enough to make the backtest outdated.
    change: () => store().setBacktestWindow('custom', { start: dateAgo(300), end: dateAgo(-3) }),
    isCurrent: false,
  },
  {
    name: 'another direction',
    change: () => store().setBacktestSettings({ tradeDirection: 'long_only' }),
    isCurrent: false,
  },
])('after $name a backtest of three years is current: $isCurrent', ({ change, isCurrent }) => {
  // The ranges on offer depend on the timeframe, so it is set before the window.
  useAppStore.setState({ timeframe: '1d' })
  store().setBacktestWindow('3y')
  // Both are taken before the change, and stand for what the backtest has really computed.
  const request = captureRunRequest()
  const window = windowOf(request)
  change()
  expect(isBacktestCurrent(request, window)).toBe(isCurrent)
})

test("a repeated backtest stays current whatever the user's settings are, until more than its bars is asked for", () => {
  useAppStore.setState({ timeframe: '1d', currentSymbol: { code: 'AAPL', name: '', market: 'US', type: 'stock' } })
  const day = (date: string) => Date.parse(`${date}T00:00Z`)
  const exactWindow = { startMs: day('2024-01-02'), endMs: day('2024-06-28') }
  const request = {
    ...captureRunRequest(),
    settings: { backtestConfig: {}, tradeDirection: 'both' as const },
    exactWindow,
  }
  const window = windowOf(request)
  expect(window).toMatchObject({ startDate: '2024-01-02', endDate: '2024-06-28' })
  // Either change would outdate a backtest that follows the stored settings, as the cases above
  // show. This request brings its own, so neither counts.
  store().setBacktestSettings({ tradeDirection: 'long_only' })
  store().setBacktestWindow('all')
  expect(isBacktestCurrent(request, window)).toBe(true)
  // The third argument is the window that the report is to show. All history reaches beyond the
  // half year that was computed.
  expect(isBacktestCurrent(request, window, { range: 'all', startDate: '', endDate: '' })).toBe(false)
})

test('in a replay, a backtest may have no bar that is still forming there', async () => {
  await mountChart(BARS, { useWorker: false })
  useAppStore.getState().setReplayMode(true)
  const replayedUntil = async (phase: number) => {
    // Set again at each poll, as the chart may not be ready at the first. Until there are bars,
    // the result is undefined and the poll goes on.
    useAppStore.getState().setReplayIndex(50, phase)
    return (await waitForChartBars(captureRunRequest(), new AbortController().signal))?.replayedUntil
  }
  // At phase 1 the bar at 50 is still forming, so the last usable one is at 49. At phase 3 the bar
  // at 50 counts as well.
  await expect.poll(() => replayedUntil(1)).toBe(BARS[49]!.time)
  await expect.poll(() => replayedUntil(3)).toBe(BARS[50]!.time)
})
