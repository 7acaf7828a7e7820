/*
 * Runs edits of the user's drawings on a mounted chart, from the question to the outcome. The
 * helper `ask` builds a turn with a pending action and replaces the service call that stores the
 * receipt, so a test can read the item results. One test follows a bulk removal through count,
 * confirmation and undo, and the other sends a new colour to several kinds of tools.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BARS, INSTRUMENT_ID, levelShape, openAgentChart } from '#agent/chart-layer/agentChart.testing.tsx'
import { drawAiLayerShapes } from '#agent/chart-layer/layerDrawings.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { applyReceipt, type ActionItemResult, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { AgentAction, UserDrawingEdit, UserDrawingOp } from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { hashAgentContext } from '#packages/core/agent/AgentChartContext.ts'
import { sampleContext, sampleRequest, sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { inspectUserDrawingEdit, userDrawingEditKit } from './userDrawingEdit.ts'
import { drawingRevision } from './userDrawings.ts'
import { undoAppHistory } from '#state/workspace/appHistory.ts'

beforeEach(() => openWorkspace())
afterEach(() => {
  // The spy on the service and the charts are both shared, so they must not reach the next test.
  unmountCharts()
  vi.restoreAllMocks()
})

/**
 * The action takes its chart and its context hash from here, and the turn carries the same
 * context. The kit refuses an edit whose chart or instrument differs from it.
 */
const context = sampleContext({ instrumentId: INSTRUMENT_ID, adjustment: 'raw' })

/** An answer that asks for the edit. The service stores its outcome. */
function ask(edit: Pick<UserDrawingEdit, 'ops' | 'bulk'>): {
  turn: Turn
  results: () => ActionItemResult[] | undefined
} {
  const action: AgentAction = {
    type: 'user_drawing_edit',
    id: actionIdOf(TURN_ID),
    state: 'pending',
    contextHash: hashAgentContext(context),
    requiresConfirmation: true,
    userDrawingEdit: { chartId: context.chartId, instrumentId: INSTRUMENT_ID, ...edit },
  }
  const turn = sampleTurn(sampleRequest({ context }), { status: 'pending_action', action })
  let results: ActionItemResult[] | undefined
  // Answers as the service would, with the receipt applied to the action, and keeps the item
  // results for the test.
  vi.spyOn(chartAgentApi, 'actionReceipt').mockImplementation(async (_id, receipt) => {
    results = (receipt as ActionReceipt).itemResults
    return { ...turn, status: 'completed', action: applyReceipt(action, receipt as ActionReceipt) }
  })
  return { turn, results: () => results }
}

// Both cases mean the same three horizontal lines, once by their type and once by sparing trend
// lines.
test.each([
  { scope: 'type' as const, drawingType: 'horizontalLine' },
  { scope: 'all' as const, exceptTypes: ['trendLine'] },
])(
  "the card counts what a click would remove, which is the user's own and comes back with one undo: %o",
  async (which) => {
    await openAgentChart()
    useAuthStore.setState({ isLoggedIn: true, isRestoring: false })
    const manager = drawingsOfChart(0)!
    const [time, style] = [BARS.at(-20)!.time, { lineColor: '#336699', lineWidth: 1, lineStyle: 'solid' as const }]
    const ownIds = ['a', 'b', 'c']
    const points = [{ time, price: 90 }]
    // Neither case may remove this trend line: the first asks for another type, the second excepts
    // it.
    const stays = {
      id: 'stays',
      type: 'trendLine',
      points: [...points, { time: BARS.at(-10)!.time, price: 95 }],
      style,
    }
    manager.importDrawings([stays, ...ownIds.map((id) => ({ id, type: 'horizontalLine', points, style }))])
    const mark = levelShape(1)
    // Puts a mark of the agent beside the user's drawings. It must survive the removal, and it
    // must not be counted.
    drawAiLayerShapes({
      turnId: TURN_ID,
      chartIndex: 0,
      instrumentId: INSTRUMENT_ID,
      shapes: [mark],
      analysisTimestamp: 1,
    })

    // The count of 1 differs from the three lines on the chart, so the test can tell a fresh count
    // from a copied one.
    const bulk = { op: 'remove' as const, ...which, count: 1 }
    const { turn } = ask({ bulk })
    const idsOnChart = () => manager.getDrawings().map(({ id }) => id)
    const { signal } = new AbortController()

    expect(inspectUserDrawingEdit(turn).payload?.bulk).toEqual({ ...bulk, count: 3 })
    // Without the click nothing may run, whatever the turn asks for.
    await expect(userDrawingEditKit.execute(turn, { signal, confirmed: false })).rejects.toThrow(
      'needs your confirmation',
    )
    await userDrawingEditKit.execute(turn, { signal, confirmed: true })
    expect(new Set(idsOnChart())).toEqual(new Set([stays.id, mark.id]))
    // No line is left to count by now, so the 3 has to come from the stored result. The payload
    // itself still says 1.
    expect(inspectUserDrawingEdit(turn).payload?.bulk?.count).toBe(3)
    // A single step brings back all three lines, which shows that the removal is one entry in the
    // history.
    undoAppHistory()
    expect(new Set(idsOnChart())).toEqual(new Set([stays.id, ...ownIds, mark.id]))
  },
)

test('a colour reaches whatever shows one, and tools with colours of their own stay as they are', async () => {
  await openAgentChart()
  useAuthStore.setState({ isLoggedIn: true, isRestoring: false })
  const manager = drawingsOfChart(0)!
  // The bars -40 and -20 give the prices 130 and 110, so the points lie at different heights.
  const points = [-40, -20].map((bar) => ({ time: BARS.at(bar)!.time, price: 90 - bar }))
  const style = { lineColor: 'auto', lineWidth: 1, lineStyle: 'solid' as const }
  const types = ['trendLine', 'fibRetracement', 'text', 'measure']
  manager.importDrawings(types.map((type) => ({ id: type, type, points, style })))
  // The revision is taken from the exported record. With any other value the edit would be skipped
  // as `drawing_changed`.
  const ops = manager.exportDrawings().map((record): UserDrawingOp => {
    const { id: drawingId, type } = record
    return { op: 'update', drawingId, type, rev: drawingRevision(record), patch: { color: '#2962FF' } }
  })
  const { turn, results } = ask({ ops })
  await userDrawingEditKit.execute(turn, { signal: new AbortController().signal, confirmed: true })
  // The fourth drawing, `measure`, is left out here, as its outcome `skipped` already says that it
  // kept its colours.
  const [line, levels, text] = types.map((id) => manager.getDrawingById(id)!)
  expect({
    outcome: results()!.map(({ status }) => status),
    line: line!.resolveColor(line!.style.lineColor),
    levels: new Set(levels!.fibLevels!.map(({ color }) => color)),
    text: text!.style.fontColor,
  }).toEqual({
    outcome: ['applied', 'applied', 'applied', 'skipped'],
    line: '#2962fe',
    levels: new Set(['#2962fe']),
    text: '#2962fe',
  })
})
