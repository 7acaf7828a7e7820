/*
 * Checks on a mounted chart how script results appear, follow the bars and disappear, with
 * `AnsweringWorker` in place of the browser's worker. `openChart` builds the chart, attaches a
 * `ChartScriptFeed` and returns probes that read the chart's plots, tables and problems. Results
 * of the studio come in separately, as `script:result` events made by `studioResult`. Most
 * outcomes arrive asynchronously and are polled, so an assertion without a poll states that
 * something holds at once.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { loadBars, mountChart } from '#chart/host/mountChart.testing.tsx'
import { registerChartScriptTarget } from '#chart/host/scripts/chartScriptRunner.ts'
import { chartSeriesKnowledge } from '#chart/host/scripts/chartSeriesKnowledge.ts'
import type { ScriptApplyReceipt, ScriptApplyRequest, ScriptResultCommand } from '#chart/host/scripts/scriptCommands.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { failedScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { RUN_WARNINGS } from '#pine/reading/findings.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { libraryIdOf } from '#scripts/library/store/librarySlice.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { ChartBridge } from '#scripts/runtime/ChartBridge.ts'
import {
  convertScriptResultToChartOutput,
  createEmptyScriptChartOutput,
} from '#scripts/runtime/output/convertScriptResultToChartOutput.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { BUILTIN_TEMPLATES } from '#scripts/templates/builtinTemplates.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useMousePositionStore } from '#state/workspace/useMousePositionStore.ts'
import { addScriptCompanionIndicators } from './addScriptCompanionIndicators.ts'
import { ChartScriptFeed } from './ChartScriptFeed.ts'
import { activeScriptsOf } from './activeScripts.ts'

/**
 * The tests cut this array to stage changes: `slice(0, 200)` steps back in time, `slice(100)`
 * lacks older history, and `slice(0, -1)` lacks the newest bar.
 */
const BARS = generateBars({ count: 300, intervalMs: DAY_MS })
/**
 * The table's cell holds `bar_index + 1` of the last bar, which is the number of bars the script
 * ran on. A run over all of `BARS` therefore shows "300".
 */
const COUNTER = `indicator("Counter", overlay=true)
plot(close, "Active")
var board = table.new(position.top_right, 1, 1)
table.cell(board, 0, 0, str.tostring(bar_index + 1))`

beforeEach(() => void vi.stubGlobal('Worker', AnsweringWorker))
afterEach(() => void vi.unstubAllGlobals())

async function openChart(bars = BARS) {
  const chart = await mountChart(bars, { useWorker: false })
  const context = chart.controller.getContext()
  // The bars must be in the viewport before the feed exists, so that its first snapshot already
  // holds them.
  await expect.poll(() => context.viewport.getAllCandles().length).toBe(bars.length)
  const feed = chart.own(new ChartScriptFeed(chart))
  // Stands in for the component that passes active scripts to the runner. The catalog does not
  // reach the runner by itself here, so a test calls this after it has changed a script. Unlike
  // the component, it does not filter out hidden scripts.
  const follow = () => feed.runner.setScripts(activeScriptsOf(StrategyCatalog.query(), useScriptStore.getState()))
  function activate(code: string): string {
    const id = StrategyCatalog.addScript({ title: 'Own', code, kind: 'indicator' })
    StrategyCatalog.activate(id)
    follow()
    return id
  }
  const plots = () => context.scriptPlotOverlays.map(({ title }) => title)
  // Undefined while no table is shown, which the tests use as the sign that a table is hidden.
  const counted = () => context.scriptTables[0]?.cells[0]?.text
  // The status has entries only for scripts that have a finished run. The list is empty before
  // that, and holds undefined for a script without a problem.
  const problems = () => Object.values(feed.runner.status.getState()).map(({ error }) => error)
  return { chart, context, activate, follow, plots, counted, problems }
}

/**
 * Runs over all of `BARS`, whatever the chart shows, and without the feed's runner. The series
 * knowledge of chart 0 is read at the time of the call, so the chart must be open by then.
 */
function studioResult(request?: ScriptApplyRequest): ScriptResultCommand {
  const result = runScript(
    'indicator("s", overlay=true)\nplot(close, "Studio")',
    {},
    { bars: toBarColumns(BARS), options: {} },
  )
  const output = convertScriptResultToChartOutput(result, 'studio')
  return { chartIndex: 0, output, request, sourceKnowledge: chartSeriesKnowledge(0) }
}

/**
 * The defaults form a request that the chart accepts. `changes` is spread last, so a test can
 * spoil a single field. The replies gather in `receipts` in the order they are given.
 */
function applyRequest(receipts: ScriptApplyReceipt[], changes: Partial<ScriptApplyRequest> = {}): ScriptApplyRequest {
  return {
    requestId: 'first',
    sourceHash: 'a'.repeat(64),
    sourceCode: useScriptStore.getState().currentCode,
    scriptId: null,
    identity: { isLoggedIn: false, userId: null },
    target: { chartId: 'chart-0' },
    isCurrent: () => true,
    reply: (receipt) => receipts.push(receipt),
    ...changes,
  }
}

test.each([
  { plot: 'plot(clsoe)', problem: { message: '名称未定义: clsoe', line: 2 } },
  { plot: 'plot(ta.smaa(close, 5))', problem: { message: '函数未定义: ta.smaa', line: 2 } },
  {
    plot: 'plot(ta.macd(close, 12, 26, 9))',
    problem: { message: RUN_WARNINGS.tuplePlotted, line: 2 },
  },
  {
    plot: 'plot("a" + 1)',
    problem: { message: '文字与数字相加的结果是 na。请写 `str.tostring(…)`', line: 2 },
  },
  {
    plot: 'import me/Gone/1 as r\nplot(r.line(close))',
    problem: { message: expect.stringMatching(/^import "me\/Gone\/1" \(as r\) 未找到/) as string },
  },
  { plot: 'plot(close, color = color(na))', problem: undefined },
])('the legend row of a script with $plot has the problem $problem.message', async ({ plot, problem }) => {
  const { activate, problems } = await openChart()
  activate(`indicator("Own", overlay=true)\n${plot}`)
  await expect.poll(problems).toEqual([problem && { ...problem, type: 'runtime' }])
})

test("a renamed script's pane takes its new name, while no bar arrives", async () => {
  const { context, activate, follow } = await openChart()
  const titles = () => context.scriptSubPanels.map(({ title }) => title)
  const id = activate('indicator("Own")\nplot(close)')
  await expect.poll(titles).toEqual(['Own'])
  StrategyCatalog.updateScript(id, { title: 'Renamed' })
  // `setScripts` publishes before it considers new runs, and publishing puts the present title on
  // the stored drawing. The pane can therefore be renamed without a result from a new run.
  follow()
  await expect.poll(titles).toEqual(['Renamed'])
})

test('when the chart steps back, what knows later bars is hidden at once, and active scripts run again', async () => {
  const { chart, activate, plots, counted } = await openChart()
  activate(COUNTER)
  eventBus.emit('script:result', studioResult())
  await expect.poll(plots).toEqual(['Active', 'Studio'])

  const seen: unknown[] = []
  // Reads the table inside the change event itself, which a poll would miss. An undefined first
  // entry shows that the count of 300 was already hidden before the run over 200 bars delivered
  // its own.
  onTestFinished(chart.barsChanged.add(() => seen.push(counted())))
  loadBars(BARS.slice(0, 200))
  await expect.poll(counted).toBe('200')
  expect({ seen: seen[0], plots: plots() }).toEqual({ seen: undefined, plots: ['Active'] })

  loadBars(BARS)
  // The studio's plot was only hidden, so it returns with the later bars although no new result is
  // sent.
  await expect.poll(plots).toEqual(['Active', 'Studio'])
  // Clearing takes away the studio's output alone. The active script keeps its plot.
  eventBus.emit('script:clear', { chartIndex: 0 })
  expect(plots()).toEqual(['Active'])
})

test('history that arrives during a run moves no line, and a fresh run follows', async () => {
  const { context, activate, counted } = await openChart(BARS.slice(100))
  activate(COUNTER)
  // Nothing is awaited after the activation, so the run over 200 bars is still under way when 100
  // older ones are put before them.
  loadBars(BARS)
  await expect.poll(counted).toBe('300')
  // The count of 300 proves a run over all the bars. Each value must then stand at its own bar,
  // where a line left from the shorter run would be 100 places off.
  expect([...context.scriptPlotOverlays[0]!.values]).toEqual(BARS.map(({ close }) => close))
})

test('scripts go by the ChanLun settings of the charts', async () => {
  const { activate, plots } = await openChart()
  // The spy calls through to the real method. Set on the prototype, it also sees the bridge that
  // the runner created earlier.
  const run = vi.spyOn(ChartBridge.prototype, 'runScriptAsync')
  const profiles = () => run.mock.calls.map(([, , options]) => options?.engineConfig?.chanLunParams?.biProfile)
  // The text `chanlun.` in the code makes the settings part of the run key. Without it, the change
  // of `biProfile` below would start no second run.
  activate('indicator("Strokes", overlay=true)\nplot(chanlun.biDirection, "Direction")')
  await expect.poll(plots).toEqual(['Direction'])
  useAppStore.setState(({ chanLunParams }) => ({ chanLunParams: { ...chanLunParams, biProfile: 'aggressive' } }))
  await expect.poll(profiles).toEqual(['standard', 'aggressive'])
})

test('a script that has ended quickly before gets another run after one that ran out of time', async () => {
  const { activate, counted } = await openChart()
  activate(COUNTER)
  // The code is marked as passed only after a quick run has ended. Without this wait the timeout
  // below could count against code that has not proved itself, and no second run would follow.
  await expect.poll(counted).toBe('300')
  const rawResult = failedScriptResult('Script execution timeout')
  const run = vi.spyOn(ChartBridge.prototype, 'runScriptAsync')
  // Only the next call is replaced by a timeout. The runner then forgets what it started,
  // considers the script again, and the real method delivers the count of 200.
  run.mockResolvedValueOnce({ ...createEmptyScriptChartOutput(), rawResult })
  loadBars(BARS.slice(0, 200))
  await expect.poll(counted).toBe('200')
})

test('tables show the bar on which the pointer rests', async () => {
  const { context, activate, counted } = await openChart()
  activate(COUNTER)
  await expect.poll(counted).toBe('300')
  // Index 249 is the 250th bar, so the counter must read 250 there. Without a pointer it goes back
  // to the last bar and reads 300.
  const { time } = BARS[249]!
  useMousePositionStore.getState().setMousePosition({ x: 0, y: 0, time, chartIndex: 0 })
  await expect.poll(counted).toBe('250')
  expect(context.scriptTablesTimeSlice).toEqual({ time })
  useMousePositionStore.getState().setMousePosition(null)
  expect([counted(), context.scriptTablesTimeSlice]).toEqual(['300', null])
})

// Each case spoils one field of an otherwise acceptable request. Receipts and plots are read
// directly after the event, so the refusal must come synchronously and draw nothing.
test.each<[string, Partial<ScriptApplyRequest>]>([
  ['target_mismatch', { target: { chartId: 'chart-1' } }],
  ['source_mismatch', { sourceCode: 'edited since' }],
  ['identity_changed', { identity: { isLoggedIn: true, userId: 'ann' } }],
  ['run_stale', { isCurrent: () => false }],
])('a request is rejected with %s', async (errorCode, changes) => {
  const { plots } = await openChart()
  const receipts: ScriptApplyReceipt[] = []
  eventBus.emit('script:result', studioResult(applyRequest(receipts, changes)))
  expect({ receipts, plots: plots() }).toMatchObject({ receipts: [{ state: 'rejected', errorCode }], plots: [] })
})

test('a repeated request gets its first answer until another output takes its place', async () => {
  await openChart()
  const receipts: ScriptApplyReceipt[] = []
  const first = studioResult(applyRequest(receipts))
  const second = studioResult(applyRequest(receipts, { requestId: 'second' }))
  // The second `first` repeats the same command and gets the same answer. The third command
  // carries the same request with a newly made output, which is a conflict. Once `second` is
  // applied, `first` is superseded and is not applied again.
  for (const command of [first, first, studioResult(first.request), second, first])
    eventBus.emit('script:result', command)
  // The output of `second` is on the chart now, so a clear that expects `first` is refused as
  // superseded, and only the one that expects `second` takes effect.
  for (const expected of ['first', 'second']) {
    const request = { requestId: `clear ${expected}`, chartId: 'chart-0', expectedAppliedRequestId: expected }
    eventBus.emit('script:clear', { chartIndex: 0, request: { ...request, reply: first.request!.reply } })
  }
  expect(receipts.map(({ state, errorCode }) => errorCode ?? state)).toEqual([
    'applied',
    'applied',
    'request_conflict',
    'applied',
    'output_superseded',
    'output_superseded',
    'cleared',
  ])
})

test.each(['open', 'opened later'])(
  'a chart that is built anew gets the last run of a studio that is %s',
  async (when) => {
    const runner = { isRunning: () => false, run: async () => {}, runLast: vi.fn(async () => {}) }
    const open = () => onTestFinished(registerChartScriptTarget(runner))
    if (when === 'open') open()
    await openChart(BARS.slice(0, -1))
    if (when === 'opened later') open()
    // One more bar is loaded in both cases, and `runLast` is still expected to be called once.
    loadBars(BARS)
    await expect.poll(() => runner.runLast.mock.calls.length).toBe(1)
  },
)

test('a new bar asks the studio for another run, once its present one has ended', async () => {
  const { context } = await openChart(BARS.slice(0, -1))
  const runner = { isRunning: vi.fn(() => true), run: vi.fn(async () => {}), runLast: async () => {} }
  onTestFinished(registerChartScriptTarget(runner))
  eventBus.emit('script:result', studioResult(applyRequest([])))
  loadBars(BARS)
  // The bar must have arrived before the next assertion. Otherwise the absence of a call would
  // prove nothing.
  await expect.poll(() => context.viewport.getAllCandles().length).toBe(BARS.length)
  expect(runner.run).not.toHaveBeenCalled()
  // The runner must report that it is idle before the outcome is announced, as that event is what
  // lets the postponed run start.
  runner.isRunning.mockReturnValue(false)
  eventBus.emit('script:run-outcome', {
    sequence: 1,
    identity: { userId: null, identityGeneration: 0 },
    sourceCode: '',
    outcome: { status: 'succeeded' },
  })
  await expect
    .poll(() => runner.run.mock.calls)
    .toEqual([[{ expectedSourceHash: 'a'.repeat(64), preserveBacktestResult: true }]])
})

test('a companion indicator is added once', () => {
  const rsi = BUILTIN_TEMPLATES.find(({ id }) => id === 'pine-rsi-strategy')!
  // Two of the three templates are the same, yet the exact list expected below holds a single RSI.
  addScriptCompanionIndicators([rsi, rsi, BUILTIN_TEMPLATES[0]!])
  expect(useAppStore.getState().indicators.map(({ type }) => type)).toEqual(['RSI'])
})

const TOOLS = { title: 'Tools', description: '', kind: 'indicator' } as const

// `add` stores a library and returns a function that changes its code, so one test body covers
// both places where a library can live.
test.each([
  {
    name: 'a saved library',
    add: (code: string) => {
      const id = StrategyCatalog.addScript({ ...TOOLS, code })
      return (changed: string) => void StrategyCatalog.updateScript(id, { code: changed })
    },
  },
  {
    name: 'an installed library',
    add: (code: string) => {
      const store = useScriptStore.getState()
      store.installScript('tools', { ...TOOLS, code })
      return (changed: string) => store.updateInLibrary(libraryIdOf('tools'), { code: changed })
    },
  },
])('an active script imports $name, and runs again when that changes', async ({ add }) => {
  const { context, activate } = await openChart()
  const library = (value: number) => `library("Tools")\nexport level() => ${value}`
  const change = add(library(7))
  const level = () => context.scriptPlotOverlays[0]?.values.at(-1)
  activate('indicator("Level", overlay=true)\nimport me/Tools/1 as tools\nplot(tools.level())')
  await expect.poll(level).toBe(7)
  change(library(8))
  // The change touches only the library's store. Activating another script calls `follow`, which
  // hands the runner a newly built list, and the importing script must then yield 8 instead of 7.
  activate(COUNTER)
  await expect.poll(level).toBe(8)
})
