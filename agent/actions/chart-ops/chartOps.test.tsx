/*
 * Runs agent actions against a mounted chart and a real workspace store, with the service's
 * receipt call replaced. turnWith builds a turn and makes the replacement answer for it, apply
 * runs it, and the receipts gather in `told`. The tests then look at the workspace, the drawings
 * and the last receipt, change something as the user would, and take the action back. Because the
 * replacement knows one turn at a time, a test that goes back to an older turn has to call
 * serveReceipts for it again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BARS, INSTRUMENT_ID, levelShape, openAgentChart } from '#agent/chart-layer/agentChart.testing.tsx'
import { discardJournalRecord } from '#agent/actions/journal/ActionJournal.ts'
import { writeRecord } from '#agent/actions/journal/JournalRecords.ts'
import { actionStatusOf } from '#agent/actions/kinds/actionStatusOf.ts'
import { buildAgentIndicatorInventory } from '#agent/indicators/indicatorInventory.ts'
import { provideAgentPanels } from '#agent/registry/agentPanels.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { loadBars, unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { applyReceipt, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import { actionIdOf, shapeIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { toWireTemplateId, type ChartOp, type IndicatorOp } from '#packages/core/agent/actions/ChartOp.ts'
import { turnStatusForActionState } from '#packages/core/agent/actions/planTurn.ts'
import { hashAgentContext, type AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import { sampleContext, sampleRequest, sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import '#agent/actions/registerActionKinds.ts'
import { isActionChartLoading } from './actionChart.ts'
import { buildChartOpsReceipt, chartOpsView, executeChartOps, resumeChartOps, undoChartOps } from './chartOps.ts'

/**
 * The receipts in the order in which they were sent. `statuses` reads the last one.
 */
let told: ActionReceipt[] = []

beforeEach(async () => {
  await openWorkspace()
  told = []
})
afterEach(() => {
  unmountCharts()
  vi.restoreAllMocks()
})

/** The service as far as receipts go: it stores the outcome with the turn. */
function serveReceipts(turn: Turn): void {
  vi.spyOn(chartAgentApi, 'actionReceipt').mockImplementation(async (_id, given) => {
    const receipt = given as ActionReceipt
    told.push(receipt)
    const action = applyReceipt(turn.action!, receipt)
    return { ...turn, action, status: turnStatusForActionState(action.state) }
  })
}

interface TurnOptions extends Partial<Pick<AgentChartContext, 'interval' | 'adjustment'>> {
  id?: string
  requiresConfirmation?: boolean
}

/**
 * Gives a turn that is ready to run. As a side effect, the receipts are served for this turn from
 * now on.
 */
function turnWith(
  chartOps: ChartOp[],
  { id = TURN_ID, requiresConfirmation = false, interval = '1d', adjustment = 'raw' }: TurnOptions = {},
): Turn {
  const context = sampleContext({ instrumentId: INSTRUMENT_ID, adjustment, interval })
  // The hash has to fit the context that the request carries. Another one makes the action count
  // as damaged.
  const contextHash = hashAgentContext(context)
  const turn = sampleTurn(sampleRequest({ context }), {
    id,
    status: 'pending_action',
    createdAt: new Date().toISOString(),
    action: {
      type: 'chart_ops',
      id: actionIdOf(id),
      state: 'pending',
      contextHash,
      requiresConfirmation,
      authority: { basis: 'question', quote: 'How does it stand?', reasons: [] },
      chartOps,
    },
  })
  serveReceipts(turn)
  return turn
}

async function openChart() {
  const chart = await openAgentChart()
  adoptCredentials('ann', 'token')
  useAuthStore.setState({ isLoggedIn: true, isRestoring: false })
  return chart
}

const apply = (turn: Turn) => executeChartOps(turn, { confirmed: true })
/**
 * The code goes before the status, so a result that was refused shows why, and one without a code
 * shows its status.
 */
const statuses = () => told.at(-1)!.chartOpResults!.map(({ status, errorCode }) => errorCode ?? status)
const types = () => workspace().indicators.map(({ type }) => type)
const open = (indicatorId: string, params = {}): ChartOp => ({
  kind: 'indicator',
  indicator: { op: 'open', indicatorId, params },
})
const setTimeframe = (interval: string): ChartOp => ({ kind: 'view', op: 'set_timeframe', interval })

test('an indicator of the user stays when that of the agent goes', async () => {
  await openChart()
  const turn = turnWith([open('MACD')])
  const { turn: applied } = await apply(turn)
  expect({ types: types(), canUndo: chartOpsView(applied as Turn).canUndo }).toEqual({ types: ['MACD'], canUndo: true })
  // The chart now has a second MACD, so the type alone could not tell which one the undo has
  // removed. That is why the origin is compared below.
  workspace().addIndicator(createIndicatorInstance('MACD'))
  workspace().addIndicator(createIndicatorInstance('RSI'))
  await undoChartOps(applied as Turn)
  expect(workspace().indicators.map(({ type, origin }) => [type, origin])).toEqual([
    ['MACD', undefined],
    ['RSI', undefined],
  ])
  expect(told.map(({ state }) => state)).toEqual(['applied', 'undone'])
})

/**
 * A row for the test of undo. `op` gets the turn's id because a line's id is derived from it.
 * `prepare` has to lead to the very state that `op` sets. Without `change` the part about the
 * user's own edits is skipped.
 */
interface UndoCase {
  name: string
  op: (turnId: string) => ChartOp
  /** Puts in place what the operation is about to. */
  prepare: () => void | Promise<unknown>
  /** Changes what the operation has set. */
  change?: (turnId: string) => void
}

/**
 * The same price in each turn, but an id that belongs to the turn.
 */
const level = (turnId: string) => ({ ...levelShape(1), id: shapeIdOf(turnId, 1) })

test.each<UndoCase>([
  {
    name: 'an indicator',
    op: () => open('RSI'),
    prepare: () => workspace().addIndicator(createIndicatorInstance('RSI')),
    change: () => workspace().updateIndicator('RSI', { params: { period: 21 } }),
  },
  {
    name: 'a line',
    op: (turnId) => ({ kind: 'draw', shapes: [level(turnId)] }),
    prepare: () => {
      // Another id of the same form, so that the line already there comes from another answer.
      const id = TURN_ID.replaceAll('1', '9')
      return apply(turnWith([{ kind: 'draw', shapes: [level(id)] }], { id }))
    },
    change: (turnId) => drawingsOfChart(0)!.updatePointPriceById(shapeIdOf(turnId, 1), 0, 250),
  },
  {
    name: 'an analysis',
    op: () => ({ kind: 'research_tool', op: 'open', tool: 'SMC' }),
    prepare: () => apply(turnWith([{ kind: 'research_tool', op: 'open', tool: 'SMC' }])),
  },
  {
    name: 'a chart type',
    op: () => ({ kind: 'display', op: 'set_chart_type', chartType: 'line' }),
    prepare: () => workspace().updateChartSettings({ chartType: 'line' }),
    change: () => workspace().updateChartSettings({ chartType: 'area' }),
  },
])('an undo is offered for $name where it brings back what was there, and only there', async (row) => {
  await openChart()
  // What the undo is judged by: the visible indicators, the chart type and the price of each line.
  // A hidden indicator counts as gone.
  const look = () => ({
    indicators: workspace().indicators.filter(({ visible }) => visible !== false),
    chartType: workspace().chartSettings.chartType,
    lines: drawingsOfChart(0)!
      .getDrawings()
      .map(({ points }) => points[0]!.price),
  })
  // Each run needs a turn of its own, as its action, journal record and lines are known by its id.
  // Another digit gives another id.
  const run = async (digit: string) => {
    const id = TURN_ID.replaceAll('1', digit)
    return (await apply(turnWith([row.op(id)], { id }))).turn as Turn
  }
  // First the plain case: after an action and its undo the chart looks as it did.
  const before = look()
  await undoChartOps(await run('2'))
  expect(look()).toEqual(before)

  // Next the journal record is dropped, as if the answer were opened where the action was not run.
  // An undo may be missing then, but where it is offered it has to bring back the same state.
  const elsewhere = await run('3')
  await discardJournalRecord(elsewhere)
  // Where no undo is offered the chart type is set back by hand, so that the next part starts from
  // candles.
  if (chartOpsView(elsewhere).canUndo) {
    await undoChartOps(elsewhere)
    expect(look()).toEqual(before)
  } else workspace().updateChartSettings({ chartType: 'candle' })

  // Now the user changes what the action has set. The undo is refused as a whole, leaves that
  // change alone and stays on offer.
  if (row.change) {
    const changed = await run('4')
    row.change(changed.id)
    const own = look()
    await expect(undoChartOps(changed)).rejects.toThrow('nothing was undone')
    expect({ look: look(), canUndo: chartOpsView(changed).canUndo }).toEqual({ look: own, canUndo: true })
    // The refused undo has left the indicator or the line in place, so they are removed here. The
    // chart type needs no reset, because `prepare` sets it.
    workspace().setIndicators('RSI', [])
    drawingsOfChart(0)!.deleteById(shapeIdOf(changed.id, 1))
  }

  // Last, the state is there before the action runs. The action still counts as applied, but it
  // changed nothing. Undoing it settles it as undone and leaves the prepared state as it is.
  await row.prepare()
  const prepared = look()
  const idle = await run('5')
  expect(chartOpsView(idle)).toMatchObject({ state: 'applied', canUndo: false, changedNothing: true })
  const { turn: undone } = await undoChartOps(idle)
  expect({ look: look(), state: undone.action!.state }).toEqual({ look: prepared, state: 'undone' })
})

test('an indicator that the user has added again meanwhile is not there twice after the undo', async () => {
  await openChart()
  const [first, second] = [createIndicatorInstance('RSI'), createIndicatorInstance('RSI', { params: { period: 24 } })]
  for (const config of [first, second]) workspace().addIndicator(config)
  const periods = () => workspace().indicators.map(({ params }) => params['period'])
  const before = periods()
  // With two RSI on the chart the first one goes by the name RSI.1.
  const close: ChartOp = { kind: 'indicator', indicator: { op: 'close', indicatorId: 'RSI.1' } }
  const closed = (await apply(turnWith([close]))).turn as Turn
  await undoChartOps(closed)
  expect(periods()).toEqual(before)
  const again = (await apply(turnWith([close], { id: TURN_ID.replaceAll('1', '2') }))).turn as Turn
  // The very instance that the action has closed comes back by the user's hand. The undo may not
  // add it again, so the count is 2 and not 3.
  workspace().addIndicator(first)
  await undoChartOps(again)
  expect(periods()).toHaveLength(2)
})

// Six operations on an indicator, two lines, a chart type and an analysis. The user then touches
// one part of the indicator, one line and one parameter of the analysis, and the undo has to tell
// these from the parts left alone.
test('what the user has changed since stays, and the rest goes back', async () => {
  await openChart()
  workspace().addIndicator(createIndicatorInstance('RSI'))
  const shapes = [levelShape(1), levelShape(2)]
  const turn = turnWith([
    { kind: 'indicator', indicator: { op: 'configure', indicatorId: 'RSI', params: { period: 9 } } },
    { kind: 'indicator', indicator: { op: 'configure', indicatorId: 'RSI', style: { colors: ['#112233'] } } },
    { kind: 'draw', shapes },
    { kind: 'display', op: 'set_chart_type', chartType: 'line' },
    { kind: 'research_tool', op: 'open', tool: 'SMC' },
    { kind: 'research_tool', op: 'configure', tool: 'SMC', params: { swingLength: 20, showFVG: false } },
  ])
  const applied = (await apply(turn)).turn as Turn
  expect(statuses()).toEqual(Array(6).fill('applied'))

  // Two of the operations configured this RSI. The period is changed again here, while the colour
  // stays as the action has set it.
  workspace().updateIndicator('RSI', { params: { period: 21 } })
  drawingsOfChart(0)!.updatePointPriceById(shapes[0]!.id, 0, 250)
  workspace().updateSMCParams({ swingLength: 33 })
  await undoChartOps(applied)
  const rsi = workspace().indicators.find(({ type }) => type === 'RSI')!
  // The period of 21, the dragged first line and the swing length of 33 are the user's and stay.
  // The colour, the second line, the chart type, the analysis itself and showFVG go back.
  expect({
    period: rsi.params['period'],
    color: rsi.style.colors[0] === '#112233',
    lines: drawingsOfChart(0)!
      .getDrawings()
      .map(({ id }) => id),
    chartType: workspace().chartSettings.chartType,
    analysis: types().includes('SMC'),
    smc: [workspace().smcParams.swingLength, workspace().smcParams.showFVG],
  }).toEqual({
    period: 21,
    color: false,
    lines: [shapes[0]!.id],
    chartType: 'candle',
    analysis: false,
    smc: [33, true],
  })
})

// The service refuses the receipt as settled and cannot give the turn either, so the change on the
// chart has no accepted outcome and a cleanup is offered.
test('a cleanup ends, also when the user has changed the same things since', async () => {
  await openChart()
  const turn = turnWith([{ kind: 'display', op: 'set_chart_type', chartType: 'line' }])
  const body = { error: { reason: 'action_settled' } }
  const refusal = new HttpError('Settled', { status: 409, code: 'CHART_AGENT_ACTION_CONFLICT', body })
  vi.spyOn(chartAgentApi, 'actionReceipt').mockRejectedValue(refusal)
  vi.spyOn(chartAgentApi, 'getTurn').mockRejectedValue(refusal)
  await apply(turn)
  expect(chartOpsView(turn).canCleanup).toBe(true)
  // In contrast to a normal undo, the cleanup does not reject over this change. It leaves the area
  // chart alone and is no longer offered afterwards.
  workspace().updateChartSettings({ chartType: 'area' })
  await undoChartOps(turn)
  expect({
    chartType: workspace().chartSettings.chartType,
    canCleanup: chartOpsView(turn).canCleanup,
  }).toEqual({ chartType: 'area', canCleanup: false })
})

// The volume is hidden at first, so the first note has to show it. Undoing that note would hide it
// again, were it not for the second note that still needs it.
test('the volume stays on the chart while another answer has noted something on it', async () => {
  await openChart()
  workspace().updateChartSettings({ showVolume: false })
  const noteVolume = async (id: string) => {
    const note = {
      id: shapeIdOf(id, 1),
      kind: 'point',
      timeMs: BARS.at(-5)!.time,
      line: 'volume',
      text: 'High',
    } as const
    const notes = [{ ...note, value: BARS.at(-5)!.volume }]
    const { turn } = await apply(turnWith([{ kind: 'indicator_note', target: { pane: 'volume' }, notes }], { id }))
    return turn as Turn
  }
  const first = await noteVolume(TURN_ID)
  await noteVolume(TURN_ID.replaceAll('1', '2'))
  // The second note's turn has taken over the receipts, so they are given back to the first.
  serveReceipts(first)
  await undoChartOps(first)
  expect(workspace().chartSettings.showVolume).toBe(true)
})

test('the new timeframe counts for what follows, and each operation fails alone', async () => {
  await openChart()
  // Leaves 1h out, which makes that one operation fail while 1w goes through.
  workspace().setCurrentSymbol({ ...workspace().currentSymbol!, supportedIntervals: ['1d', '1w'] })
  // Every seventh daily bar, so the times of the zoom are starts of weekly bars.
  const weekly = BARS.filter((_, index) => index % 7 === 0)
  const turn = turnWith([
    { kind: 'view', op: 'zoom_range', fromMs: weekly.at(-30)!.time, toMs: weekly.at(-10)!.time },
    open('NOPE'),
    setTimeframe('1h'),
    setTimeframe('1w'),
  ])
  // Not awaited: the weekly bars are loaded by the test while the action is still running, once
  // the timeframe has switched. The undo below is handled in the same way with the daily bars.
  const running = apply(turn)
  await expect.poll(() => workspace().timeframe).toBe('1w')
  loadBars(weekly)
  const applied = (await running).turn as Turn
  // The results stand in the order of the operations in the turn, and the two refusals do not keep
  // the others from being applied.
  expect(statuses()).toEqual(['applied', 'unknown_indicator', 'timeframe_unavailable', 'applied'])
  const undone = undoChartOps(applied)
  await expect.poll(() => workspace().timeframe).toBe('1d')
  loadBars(BARS)
  await undone
  expect(told.at(-1)!.state).toBe('undone')
})

test('a span for which the chart is too narrow says so', async () => {
  const { controller } = await openChart()
  // 3000 more days that join the others without a gap: the first lies 3000 days before BARS[0],
  // the last one day before it.
  const dailyBefore = Array.from({ length: 3000 }, (_, index) => ({
    ...BARS[0]!,
    time: BARS[0]!.time - (3000 - index) * 24 * HOUR_MS,
  }))
  loadBars([...dailyBefore, ...BARS])
  const zoomTo = async (fromMs: number, id: string) => {
    const { turn } = await apply(
      turnWith([{ kind: 'view', op: 'zoom_range', fromMs, toMs: BARS.at(-1)!.time }], { id }),
    )
    return chartOpsView(turn as Turn).ops[0]!.message
  }
  // The zoom needs the long history on the chart, so the test waits until the viewport has it.
  await expect.poll(() => controller.getViewport().getAllCandles().length).toBe(3000 + BARS.length)
  // The last 30 bars fit, and no message is given. More than 3000 do not fit at once, and the
  // operation says that a part is shown.
  expect({
    whole: await zoomTo(BARS.at(-30)!.time, TURN_ID),
    part: await zoomTo(dailyBefore[0]!.time, TURN_ID.replaceAll('1', '2')),
  }).toEqual({
    whole: undefined,
    part: 'Only a part fits in this timeframe',
  })
})

test('a time within a bar brings that bar into view', async () => {
  const { controller } = await openChart()
  // An hour after the start of bar 20, so no bar begins at this time. The bar that contains it has
  // to be found.
  await apply(turnWith([{ kind: 'view', op: 'scroll_to', barMs: BARS[20]!.time + HOUR_MS }]))
  const { start, end } = controller.getViewport().getVisibleRange()
  expect(statuses()).toEqual(['applied'])
  expect(start <= 20 && end >= 20).toBe(true)
})

// The chart goes from 1d to 1w and then to 1mo. Taking back the weekly step first leaves 1mo in
// place, as that was set later. Taking back the monthly step then has to end at 1d, although it
// began at 1w.
test('two timeframes that are taken back with the older first end where they began', async () => {
  const { controller } = await openChart()
  const shownBars = () => {
    const { start, end } = controller.getViewport().getVisibleRange()
    return end - start
  }
  const before = shownBars()
  const first = turnWith([setTimeframe('1w')])
  const weekly = (await apply(first)).turn as Turn
  // Moves to the last few bars between the two steps. The width at the end has to be that from
  // before both, not this one.
  controller.navigate((viewport) => viewport.setRange(BARS.length - 4, BARS.length - 1))
  const second = turnWith([setTimeframe('1mo')], { id: TURN_ID.replaceAll('1', '2'), interval: '1w' })
  const monthly = (await apply(second)).turn as Turn
  serveReceipts(first)
  await undoChartOps(weekly)
  expect(workspace().timeframe).toBe('1mo')
  serveReceipts(second)
  const undone = undoChartOps(monthly)
  await expect.poll(() => workspace().timeframe).toBe('1d')
  loadBars(BARS)
  await undone
  expect(shownBars()).toBe(before)
})

test('each of two equal indicators can be closed by its own name', async () => {
  await openChart()
  for (const period of [6, 24]) workspace().addIndicator({ ...createIndicatorInstance('RSI'), params: { period } })
  workspace().addIndicator({ ...createIndicatorInstance('CCI'), params: { period: 20 } })
  const periods = () => workspace().indicators.map(({ params }) => params['period'])
  const { active } = buildAgentIndicatorInventory()
  // A number is added where a type occurs more than once, so CCI keeps its plain name.
  expect(active.map(({ instanceId }) => instanceId)).toEqual(['RSI.1', 'RSI.2', 'CCI'])
  const close = (indicatorId: string): ChartOp => ({ kind: 'indicator', indicator: { op: 'close', indicatorId } })
  // With two of them on the chart, the bare name does not say which is meant. It is refused, and
  // both stay.
  await apply(turnWith([close('RSI')]))
  expect({ told: statuses(), periods: periods() }).toEqual({ told: ['unknown_indicator'], periods: [6, 24, 20] })
  // After the first close a single RSI is left, yet RSI.2 still has to find it: the names hold for
  // the state in which the action began.
  const both = turnWith([close('RSI.1'), close('RSI.2')], { id: TURN_ID.replaceAll('1', '2') })
  const applied = (await apply(both)).turn as Turn
  expect(periods()).toEqual([20])
  await undoChartOps(applied)
  // Both come back in their old places before CCI, and are not added at the end.
  expect(periods()).toEqual([6, 24, 20])
})

test('an indicator changes only in what the answer names, and looks as before after the undo', async () => {
  await openChart()
  const macd = createIndicatorInstance('MACD')
  // The first line is hidden beforehand, so that the test can see whether the action leaves it
  // alone.
  workspace().addIndicator({ ...macd, style: { ...macd.style, lineVisibility: [false, true, true] } })
  const look = () => {
    const { style, source, visible } = workspace().indicators[0]!
    // `visible` may be undefined, which counts as shown.
    return { lines: style.lineVisibility, source, isShown: visible !== false }
  }
  const configure = (change: Partial<IndicatorOp>): ChartOp => {
    return { kind: 'indicator', indicator: { op: 'configure', indicatorId: 'MACD', ...change } }
  }
  // In the list of lines null means "as it is", and so does an entry that is missing at the end.
  // [false, true, true] with [null, false] becomes [false, false, true].
  const ops = [configure({ style: { lineVisibility: [null, false] } }), configure({ source: 'high', visible: false })]
  const applied = (await apply(turnWith(ops))).turn as Turn
  expect(look()).toEqual({ lines: [false, false, true], source: 'high', isShown: false })
  await undoChartOps(applied)
  expect(look()).toEqual({ lines: [false, true, true], source: undefined, isShown: true })
})

test.each([
  { name: 'takes a period away', periods: [5, 60], colors: ['#111111', '#333333'], shown: [true, true] },
  // The new line has the fourth colour of the catalogue, in the calmer tone that the chart gives it there.
  {
    name: 'puts a new one between them',
    periods: [5, 10, 50, 60],
    colors: ['#111111', '#222222', '#9877b5', '#333333'],
    shown: [true, false, true, true],
  },
  {
    name: 'puts another in the place of one',
    periods: [5, 60, 90],
    colors: ['#111111', '#333333', '#222222'],
    shown: [true, true, false],
  },
])('when the answer $name, the lines that stay keep their looks', async ({ periods, colors, shown }) => {
  await openChart()
  // Periods 5, 10 and 60 have these looks in turn, and the line of 10 is hidden. In the last row
  // 90 replaces 10 and takes over both its colour and its being hidden, while 60 moves to second
  // place with its own colour.
  const style = { lineWidth: 1, colors: ['#111111', '#222222', '#333333'], lineVisibility: [true, false, true] }
  workspace().addIndicator(createIndicatorInstance('MA', { params: { periods: [5, 10, 60] }, style }))
  const params = { periods }
  const op: ChartOp = { kind: 'indicator', indicator: { op: 'configure', indicatorId: 'MA', params } }
  const applied = (await apply(turnWith([op]))).turn as Turn
  expect(workspace().indicators[0]).toMatchObject({ params, style: { colors, lineVisibility: shown } })
  // The style has to come back whole, also where the action has added or dropped a line.
  await undoChartOps(applied)
  expect(workspace().indicators[0]!.style).toEqual(style)
})

test('a smaller grid brings its charts back, and another panel that the user has opened stays', async () => {
  await openChart()
  let pane = 'agent'
  // Stands in for the page's side panels, with `pane` as the one that is open. The test sets the
  // variable directly where the user would open another panel.
  provideAgentPanels({
    panels: ['agent', 'news', 'alerts'].map((id) => ({
      id,
      labelKey: id,
      isOpen: () => pane === id,
      open: () => (pane = id),
    })),
    capture: () => ({ rightTab: pane }),
    restore: ({ rightTab }) => (pane = rightTab!),
  })
  // The fourth chart gets a symbol and a timeframe of its own. The grid of one chart takes it
  // away, and the undo has to return both.
  workspace().setChartLayout({ rows: 2, cols: 2 })
  workspace().setChartOverride(3, { code: 'ETH/USDT', name: 'Ether', market: 'FX', type: 'crypto' })
  workspace().setChartTimeframeOverride(3, '1h')
  const applied = (
    await apply(
      turnWith([
        { kind: 'layout', layout: '1x1' },
        { kind: 'panel', panel: 'news' },
      ]),
    )
  ).turn as Turn
  expect({ pane, layout: workspace().chartLayout }).toEqual({ pane: 'news', layout: { rows: 1, cols: 1 } })
  // The panel is no longer the one that the action has opened, so the undo leaves it. The rest
  // goes back, and the outcome is undone with the reason changed_since.
  pane = 'alerts'
  const { turn: undone } = await undoChartOps(applied)
  expect(actionStatusOf(undone as Turn)).toMatchObject({ kind: 'undone', reasonCode: 'changed_since' })
  expect({ pane, code: workspace().chartOverrides[3]?.code, own: workspace().chartTimeframeOverrides[3] }).toEqual({
    pane: 'alerts',
    code: 'ETH/USDT',
    own: '1h',
  })
})

test('a frame with room for one chart refuses a larger grid, and stores none', async () => {
  await openChart()
  // No panels are needed here, just the mark that the frame has room for one chart.
  provideAgentPanels({ panels: [], showsOneChart: true, capture: () => ({}), restore: () => {} })
  await apply(turnWith([{ kind: 'layout', layout: '1x2' }]))
  expect({ told: statuses(), layout: workspace().chartLayout }).toEqual({
    told: ['layout_unavailable'],
    layout: { rows: 1, cols: 1 },
  })
})

test('a template goes back as a whole, unless the user has changed the charts since', async () => {
  await openChart()
  workspace().addIndicator(createIndicatorInstance('KDJ'))
  const content = { indicators: [createIndicatorInstance('RSI')], scriptCatalogIds: [] }
  IndicatorTemplatesStore.getState().saveTemplate('Mine', content)
  // No template is active before the action, so the undo has to bring back null and not the
  // template just saved.
  IndicatorTemplatesStore.getState().setActiveTemplateId(null)
  const templateId = toWireTemplateId(IndicatorTemplatesStore.getState().templates[0]!.id)
  const ops: ChartOp[] = [{ kind: 'template', templateId, templateName: 'Mine' }]
  const applied = (await apply(turnWith(ops))).turn as Turn
  expect(types()).toEqual(['RSI'])
  // A template replaces the indicators as a set, so one addition blocks the whole undo. Once CCI
  // is gone again the chart is as the action left it, and the undo goes through.
  workspace().addIndicator(createIndicatorInstance('CCI'))
  await expect(undoChartOps(applied)).rejects.toThrow()
  expect(types()).toEqual(['RSI', 'CCI'])
  workspace().removeIndicator('CCI')
  await undoChartOps(applied)
  expect({ types: types(), active: IndicatorTemplatesStore.getState().activeTemplateId }).toEqual({
    types: ['KDJ'],
    active: null,
  })
})

test('a level in back-adjusted prices is not drawn among those of today', async () => {
  await openChart()
  // The turn was asked about back-adjusted prices, and its level would stand at a wrong height on
  // this chart. The RSI is applied all the same, as it names no price.
  await apply(turnWith([{ kind: 'draw', shapes: [levelShape(1)] }, open('RSI')], { adjustment: 'hfq' }))
  expect({ results: statuses(), lines: drawingsOfChart(0)!.getDrawings().length }).toEqual({
    results: ['chart_changed', 'applied'],
    lines: 0,
  })
})

test.each([
  { view: 'a Renko chart', chartType: 'renko', interval: '1d', code: 'not_on_chart_type' },
  { view: 'the intraday view', chartType: 'candle', interval: 'intraday', code: 'not_in_intraday' },
] as const)('$view refuses what it does not show, without waiting for it', async ({ chartType, interval, code }) => {
  await openChart()
  workspace().updateChartSettings({ chartType })
  workspace().setTimeframe(interval)
  // Opened along with a drawing, so that two kinds of operation are seen to be refused with the
  // same code.
  const chanLun: ChartOp = { kind: 'research_tool', op: 'open', tool: 'CHANLUN' }
  const turn = turnWith([{ kind: 'draw', shapes: [levelShape(1)] }, chanLun], { interval })
  // The refusal is due to the view and not to missing data, so the action must not count as
  // waiting for its chart.
  expect(isActionChartLoading(turn)).toBe(false)
  await apply(turn)
  expect(statuses()).toEqual([code, code])
})

test('a replay begins at the bar that holds the time, and ends with the undo', async () => {
  await openChart()
  workspace().setChartLayout({ rows: 1, cols: 2 })
  // The second chart is active at first, while the action is about the first. The run makes that
  // one active, and the undo has to return to the second.
  workspace().setActiveChartIndex(1)
  const look = () => {
    const { replayMode, replayCursorTime, replaySpeed, activeChartIndex } = workspace()
    return { replayMode, replayCursorTime, replaySpeed, activeChartIndex, types: types() }
  }
  const before = look()
  const { time } = BARS.at(-100)!
  const ops: ChartOp[] = [
    { kind: 'replay', op: 'start', barMs: time + HOUR_MS },
    { kind: 'replay', op: 'set_speed', speed: 5 },
    open('RSI'),
  ]
  const applied = (await apply(turnWith(ops))).turn as Turn
  expect({ ...look(), results: statuses() }).toEqual({
    replayMode: true,
    replayCursorTime: time,
    replaySpeed: 5,
    activeChartIndex: 0,
    types: ['RSI'],
    results: ['applied', 'applied', 'applied'],
  })
  await undoChartOps(applied)
  expect(look()).toEqual(before)
})

test('a replay that waits for earlier bars never begins on the instrument that the user has opened meanwhile', async () => {
  const chart = await openChart()
  // Instead of loading a page, the request for history switches the instrument, as a user might
  // during the wait.
  vi.spyOn(chart.history, 'nextPage').mockImplementation(async () => {
    workspace().setCurrentSymbol({ ...workspace().currentSymbol!, code: 'ETH', instrumentId: 'global.crypto.eth-usdt' })
  })
  // One millisecond before the first bar, so that earlier bars have to be asked for.
  await apply(turnWith([{ kind: 'replay', op: 'start', barMs: BARS[0]!.time - 1 }]))
  expect({ replay: workspace().replayMode, results: statuses() }).toEqual({
    replay: false,
    results: ['chart_changed'],
  })
})

test('a run that was cut off is judged by what the chart shows, and can be taken back', async () => {
  await openChart()
  const turn = turnWith([
    open('RSI'),
    { kind: 'draw', shapes: [levelShape(1), levelShape(2)] },
    { kind: 'display', op: 'set_magnet', magnet: 'strong' },
  ])
  await apply(turn)
  // The page was closed before it could write the outcome down.
  const actionId = turn.action!.id
  // A journal record with an intent but no outcome, as an interrupted run leaves it. The added
  // millisecond makes it later than the record of the run just made.
  const cutOff = { prefix: 'chart-ops', actionId, savedAt: Date.now() + 1, intent: { operation: 'apply' as const } }
  await writeRecord(actionId, cutOff, persistenceManager.captureNamespaceContext())
  // One of the two lines goes, so that the chart shows part of what the drawing operation did.
  drawingsOfChart(0)!.deleteById(levelShape(2).id)
  expect(chartOpsView(turn)).toMatchObject({ state: 'pending', recoveryRequired: true })
  // A second run is refused while the outcome of the first is open. resumeChartOps has to settle
  // it.
  await expect(apply(turn)).rejects.toThrow('earlier attempt')

  const { turn: resumed } = await resumeChartOps(turn)
  // The drawing counts as applied with one of its two lines left. The magnet comes back as
  // chart_unavailable, while the undo below still removes the indicator and the remaining line.
  expect(statuses()).toEqual(['applied', 'applied', 'chart_unavailable'])
  await undoChartOps(resumed as Turn)
  expect({ types: types(), lines: drawingsOfChart(0)!.getDrawings().length }).toEqual({ types: [], lines: 0 })
})

// Four kinds of malformed action: too many operations, too many shapes, a hash that does not fit
// and an id that is too long. The third column is laid over a valid action, so one thing at a time
// is wrong.
test.each<[string, ChartOp[], Partial<Turn['action'] & object>]>([
  ['nine operations', Array(9).fill(open('RSI')), {}],
  ['17 shapes', [{ kind: 'draw', shapes: Array.from({ length: 17 }, (_, n) => levelShape(n)) }], {}],
  ['the hash of another context', [open('RSI')], { contextHash: 'A'.repeat(64) }],
  ['a long id', [open('RSI')], { id: `${TURN_ID}:${'x'.repeat(100)}` }],
])('%s are refused before anything changes', async (_, ops, changes) => {
  await openChart()
  const turn = turnWith(ops)
  await expect(apply({ ...turn, action: { ...turn.action!, ...changes } })).rejects.toThrow('damaged')
  // The check runs before the first operation, so even the valid RSI in these turns is not opened.
  expect(types()).toEqual([])
})

// Needs no chart, because buildChartOpsReceipt works on the results alone. The same code leads to
// "applied" for a skipped operation and to "failed" for a failed one, where the receipt takes the
// code over as its own.
test('an action of which nothing worked has failed, and one with nothing to do has not', () => {
  const { action } = turnWith([open('RSI')])
  const result = { index: 0, kind: 'view' as const, objectIds: [], errorCode: 'view_no_change' }
  expect(buildChartOpsReceipt(action!, [{ ...result, status: 'skipped' }], 'applied')).toMatchObject({
    state: 'applied',
    objectIds: [],
  })
  expect(buildChartOpsReceipt(action!, [{ ...result, status: 'failed' }], 'applied')).toMatchObject({
    state: 'failed',
    errorCode: 'view_no_change',
  })
})
