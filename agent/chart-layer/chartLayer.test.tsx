/*
 * Runs the agent's chart commands against a mounted chart in a browser and checks the results on
 * the chart, in the stores and in the chip. Small helpers fix the chart index and the instrument,
 * so that each test varies only the shapes or notes. The tests cover drawing, erasing and
 * restoring, then the placing of notes, and last the chip that handles both kinds. Each test
 * starts from a newly opened workspace and unmounts its charts afterwards.
 */
import { flushSync } from 'react-dom'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { shapeIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import type { AgentShape } from '#packages/core/agent/actions/ChartOp.ts'
import { sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { AgentIndicatorNote, AgentNoteTarget } from '#packages/core/analysis/agentNotes.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { aiLayerRecords } from '#state/agent/aiLayerRecords.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { provideChartLayers } from '#chart/host/layers/ChartLayer.ts'
import { BARS, INSTRUMENT_ID, levelShape, openAgentChart } from './agentChart.testing.tsx'
import { AiLayerChip } from './AiLayerChip.tsx'
import {
  aiLayerPresence,
  drawAiLayerShapes,
  eraseAiLayerShapes,
  removeAiLayerDrawings,
  restoreAiLayerShapes,
} from './layerDrawings.ts'
import { applyIndicatorNotes } from './placeIndicatorNotes.ts'
import { undoAppHistory } from '#state/workspace/appHistory.ts'

/**
 * Keeps the form of the sample id, so that shape ids can be built for a second turn.
 */
const OTHER_TURN = TURN_ID.replaceAll('1', '3')

beforeEach(() => openWorkspace())
afterEach(unmountCharts)

function draw(shapes: AgentShape[], turnId = TURN_ID) {
  return drawAiLayerShapes({ turnId, chartIndex: 0, instrumentId: INSTRUMENT_ID, shapes, analysisTimestamp: 1 })
}
/**
 * No turn is passed, since one erasure may cover shapes of several turns.
 */
const erase = (shapes: AgentShape[]) => eraseAiLayerShapes(0, INSTRUMENT_ID, shapes)
const idsOnChart = () =>
  drawingsOfChart(0)!
    .getDrawings()
    .map(({ id }) => id)
/**
 * Turns a thrown error into its code, so that several refusals can be compared in one object. A
 * call that does not throw gives 'done', which no expected code equals.
 */
const codeOf = (run: () => unknown) => {
  try {
    run()
  } catch (error) {
    return (error as { code: string }).code
  }
  return 'done'
}

test('a turn draws its shapes once, and only those that it may', async () => {
  await openAgentChart()
  const shapes = [
    levelShape(1),
    levelShape(1, 200),
    levelShape(2, 105, { points: [{ timeMs: 5, price: 105 }] }),
    levelShape(3, 106, { id: shapeIdOf(OTHER_TURN, 3) }),
    levelShape(4, 107, { type: 'elliottImpulse' }),
  ]
  // Only the first shape passes. The second repeats its id, the third is anchored long before the
  // bars, the fourth carries the id of another turn, and the fifth has a type that is not
  // accepted.
  expect(draw(shapes)).toEqual({ drawnIds: [levelShape(1).id], skippedShapes: 4 })
  expect(drawingsOfChart(0)!.exportDrawings()).toMatchObject([
    { text: 'Level 1', locked: true, style: { lineStyle: 'dashed' }, metadata: { aiLineType: 'support' } },
  ])
  // An answer about hours names one within the last day.
  const withinLastBar = levelShape(9, 109, { points: [{ timeMs: BARS.at(-1)!.time + HOUR_MS, price: 109 }] })
  expect(draw([withinLastBar])).toMatchObject({ skippedShapes: 0 })
  // When not a single shape can be drawn, the call throws instead of counting skips. Each case has
  // one shape and one reason; level 5 at 101, for example, has a new id but the price of level 1.
  expect({
    sameId: codeOf(() => draw([levelShape(1, 300)])),
    samePrice: codeOf(() => draw([levelShape(5, 101)])),
    outside: codeOf(() => draw([levelShape(6, 300, { points: [{ timeMs: 5, price: 300 }] })])),
    unknown: codeOf(() => draw([levelShape(7, 300, { type: 'brush' })])),
    foreignInstrument: codeOf(() =>
      drawAiLayerShapes({
        turnId: TURN_ID,
        chartIndex: 0,
        instrumentId: 'x',
        shapes: [levelShape(8)],
        analysisTimestamp: 1,
      }),
    ),
  }).toEqual({
    sameId: 'drawing_duplicate',
    samePrice: 'drawing_duplicate',
    outside: 'anchor_out_of_range',
    unknown: 'drawing_rejected',
    foreignInstrument: 'chart_unavailable',
  })
})

test('a look that the user asked for takes the place of what the tone stands for', async () => {
  await openAgentChart()
  const look = { color: '#f23645', lineWidth: 3, lineStyle: 'dotted' } as const
  // The shape itself still says dashed and support. The look wins, so the line is dotted and 3
  // wide instead of dashed and 1 wide.
  draw([levelShape(1, 105, { look })])
  const { color, ...rest } = look
  expect(drawingsOfChart(0)!.exportDrawings()).toMatchObject([{ style: { lineColor: color, ...rest } }])
})

test('a level is drawn on the first day of a share, which has a single bar', async () => {
  const [first] = BARS
  // With a single bar there is no gap between two bars from which a bar's length could be taken,
  // yet a time one hour into it must be accepted.
  await openAgentChart({}, [first!])
  const level = levelShape(1, 101, { points: [{ timeMs: first!.time + HOUR_MS, price: 101 }] })
  expect(draw([level])).toMatchObject({ skippedShapes: 0 })
})

test('what the user has moved is not erased, and what came back by hand is not drawn twice', async () => {
  await openAgentChart()
  // The prices run from 100 to 119, so no level is refused for sharing a price with another.
  const shapes = Array.from({ length: 20 }, (_, number) => levelShape(number))
  expect(draw(shapes).drawnIds).toHaveLength(20)
  const manager = drawingsOfChart(0)!
  const [moved, hidden] = [shapes[0]!, shapes[1]!]
  manager.updatePointPriceById(moved.id, 0, 500)
  // Hiding does not count as a change, so this level is erased with the others, while the one
  // moved to 500 stays.
  manager.setVisibleById(hidden.id, false)

  expect(erase(shapes)).toMatchObject({ skippedShapes: 1, modified: 1 })
  expect(idsOnChart()).toEqual([moved.id])
  // Asked for one by one, the two cases have different codes: the moved level is still there but
  // changed, the hidden one is already gone.
  expect(codeOf(() => erase([moved]))).toBe('drawing_modified')
  expect(codeOf(() => erase([hidden]))).toBe('drawing_already_removed')

  undoAppHistory()
  // Moved after the undo has brought the level back, so that drawing it again would show as a
  // price of 119 instead of 600.
  manager.updatePointPriceById(shapes[19]!.id, 0, 600)
  expect(restoreAiLayerShapes(0, shapes.slice(1), 1)).toEqual([])
  expect({ count: idsOnChart().length, price: manager.getDrawingById(shapes[19]!.id)!.points[0]!.price }).toEqual({
    count: 20,
    price: 600,
  })
  expect(removeAiLayerDrawings(TURN_ID, 0, [moved.id])).toEqual([])
})

test('what a tool completes by itself counts as drawn by the agent', async () => {
  await openAgentChart()
  const from = { timeMs: BARS.at(-10)!.time, price: 100 }
  const position = levelShape(1, 100, {
    type: 'longPosition',
    points: [from, { timeMs: BARS.at(-2)!.time, price: 120 }],
  })
  const wordless = levelShape(2, 100, { type: 'text', text: '' })
  draw([position, wordless])
  // The chart's records hold more than the shapes gave, because the tools add to them on loading.
  // Both sides are completed in the same way before they are compared, so nothing counts as
  // modified.
  expect(erase([position, wordless])).toMatchObject({ erasedIds: [position.id, wordless.id], modified: 0 })
  draw([position])
  // Moves a point that the agent did give, from 120 to 130, and that does count as a change.
  drawingsOfChart(0)!.updatePointPriceById(position.id, 1, 130)
  expect(codeOf(() => erase([position]))).toBe('drawing_modified')
})

test('an erasure that fails halfway puts the shapes of every turn back', async () => {
  await openAgentChart()
  const [first, second] = [levelShape(1), levelShape(2, 102, { id: shapeIdOf(OTHER_TURN, 2) })]
  const third = levelShape(3, 103, { id: shapeIdOf(OTHER_TURN, 3) })
  draw([first])
  draw([second, third], OTHER_TURN)
  const manager = drawingsOfChart(0)!
  const deleteById = manager.deleteById
  // Refuses the third shape alone and passes other ids on to the original method. The third comes
  // last, so the erasure fails when it has shapes of both turns to put back.
  Object.assign(manager, { deleteById: (id: string) => id !== third.id && deleteById(id) })
  expect(codeOf(() => erase([first, second, third]))).toBe('CHART_ROLLBACK_INCOMPLETE')
  // Compared as sets, since shapes that were put back may stand in another order.
  expect(new Set(idsOnChart())).toEqual(new Set([first.id, second.id, third.id]))
})

const note = (number: number, changes: Partial<AgentIndicatorNote> = {}): AgentIndicatorNote => ({
  id: shapeIdOf(TURN_ID, number),
  kind: 'hline',
  value: 70,
  ...changes,
})
/**
 * Without an indicator id the notes go to the volume pane. Calls within one test pass different
 * values for opIndex, so they stand for separate operations of the turn.
 */
const place = (notes: AgentIndicatorNote[], indicatorId?: string, opIndex = 0, instance?: Partial<AgentNoteTarget>) =>
  applyIndicatorNotes(
    sampleTurn(undefined, { createdAt: new Date().toISOString() }),
    {
      kind: 'indicator_note',
      target: indicatorId ? { pane: 'indicator', indicatorId, ...instance } : { pane: 'volume' },
      notes,
    },
    opIndex,
    0,
  )
const pointOn = (chart: HostedChart, number: number, value: number) =>
  note(number, { kind: 'point', timeMs: BARS.at(-5)!.time, line: 'volume', value, text: `P${chart.chartIndex}` })

test('notes on a hidden volume pane switch it on, unless they are there already', async () => {
  const chart = await openAgentChart()
  workspace().updateChartSettings({ showVolume: false })
  const { volume } = BARS.at(-5)!
  // The first point has the real volume of its bar and is placed. The second claims twice as much
  // and is skipped.
  const notes = [pointOn(chart, 1, volume), pointOn(chart, 2, volume * 2)]
  await expect(place(notes)).resolves.toMatchObject({ ids: [notes[0]!.id], skipped: 1, undo: { volumeShown: true } })
  expect(workspace().chartSettings.showVolume).toBe(true)
  await expect.poll(() => chart.controller.getContext().agentIndicatorNotes).toMatchObject([{ notes: [notes[0]] }])

  // Switched off again to show that a refused operation leaves the setting alone: the notes are
  // duplicates, and the pane stays hidden.
  workspace().updateChartSettings({ showVolume: false })
  await expect(place(notes, undefined, 1)).rejects.toMatchObject({ code: 'drawing_duplicate' })
  expect(workspace().chartSettings.showVolume).toBe(false)
})

test('notes find the one panel that they are about', async () => {
  await openAgentChart()
  await expect(place([note(1)], 'RSI')).rejects.toMatchObject({ code: 'unknown_indicator' })
  workspace().addIndicator(createIndicatorInstance('RSI'))
  await expect(place([note(1)], 'RSI')).resolves.toMatchObject({ skipped: 0 })
  await expect(
    place([note(2, { kind: 'point', line: 'RSI', value: 1000, text: 'a', timeMs: BARS.at(-5)!.time })], 'RSI', 1),
  ).rejects.toMatchObject({ code: 'anchor_out_of_range' })
  workspace().addIndicator(createIndicatorInstance('RSI', { params: { period: 30 } }))
  // With two RSI panels the id alone no longer names one, so the notes are refused rather than put
  // on either.
  await expect(place([note(3)], 'RSI', 2)).rejects.toMatchObject({ code: 'unknown_indicator' })
  // The agent knows each of two by a number, and by its parameters.
  for (const [index, period] of [14, 30].entries()) {
    // The pairs are RSI.1 with period 14 and RSI.2 with period 30.
    const instance = { instanceId: `RSI.${index + 1}`, params: { period } }
    await expect(place([note(5 + index)], 'RSI', 5 + index, instance)).resolves.toMatchObject({ skipped: 0 })
  }
  workspace().addIndicator(createIndicatorInstance('ATR'))
  // The panel exists by now, so the code concerns the note and not its target.
  await expect(place([note(4)], 'ATR', 3)).rejects.toMatchObject({ code: 'invalid_params' })
})

test('the chip counts, hides and clears what the agent has put on the chart', async () => {
  provideChartLayers([{ id: 'chip', Layer: AiLayerChip, when: ({ status }) => status.drawings !== null }])
  await openAgentChart()
  draw([levelShape(1), levelShape(2)])
  await place([note(3)])
  const chip = page.getByRole('group', { name: 'Marks of the Agent' })
  // Two drawings and one note on the volume pane.
  await expect.element(chip).toHaveTextContent('Agent marks 3')

  await chip.getByRole('button', { name: 'Hide' }).click()
  await expect.element(chip).toHaveTextContent('Agent marks 3, hidden')
  const presence = () => aiLayerPresence(TURN_ID, 0, [levelShape(1).id, levelShape(2).id])
  expect(presence()).toMatchObject({ present: 2, hidden: 2 })
  await chip.getByRole('button', { name: 'Show' }).click()
  // Anchored at both ends, because a plain string would also match the text that ends in 'hidden'.
  await expect.element(chip).toHaveTextContent(/^Agent marks 3$/)
  expect(presence()).toMatchObject({ present: 2, hidden: 0 })

  // The second click counts for three seconds only, and a busy machine may need longer for two of the mouse.
  const press = (name: string) => {
    // Looked up anew for each press, since the button's name changes once it is armed.
    const button = chip.getByRole('button', { name }).element() as HTMLElement
    // Renders the armed state before returning, so the next lookup finds the new name without
    // waiting.
    flushSync(() => button.click())
  }
  press('Clear')
  // The first press has only armed the button, so both drawings must still be there.
  expect(idsOnChart()).toHaveLength(2)
  press('Click again')
  await expect.element(chip).not.toBeInTheDocument()
  expect({ drawings: idsOnChart(), notes: aiLayerRecords() }).toEqual({ drawings: [], notes: [] })
  undoAppHistory()
  eventBus.emit('drawing:list-changed', { chartIndex: 0 })
  // The undo brings back the two drawings but not the note, hence 2 and not 3. The event sent
  // before it makes the chip count again.
  await expect.element(chip).toHaveTextContent('Agent marks 2')
})
