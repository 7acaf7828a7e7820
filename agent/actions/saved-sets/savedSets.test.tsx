/*
 * Runs both kits of saved sets against a real workspace, chart and stores, from the proposal
 * through execution to the undo. Each test chains several changes on the same sets, because the
 * point is how the undo of one change gets along with those that came after it. An undo must work
 * after later changes that were themselves undone, and must refuse once the set was really changed
 * or its old name was taken.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { propose } from '#agent/actions/journal/kit.testing.ts'
import { BARS, INSTRUMENT_ID, openAgentChart } from '#agent/chart-layer/agentChart.testing.tsx'
import { drawingsOfChart } from '#chart/host/linking/mountedCharts.ts'
import { unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { DrawingCompositionChange, TemplateManage } from '#packages/core/agent/actions/memberActions.ts'
import { toWireTemplateId } from '#packages/core/agent/actions/ChartOp.ts'
import { sampleContext, sampleRequest } from '#packages/core/agent/samples.testing.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useDrawingTemplatesStore } from '#state/drawings/DrawingTemplatesStore.ts'
import { IndicatorTemplatesStore } from '#state/indicators/IndicatorTemplatesStore.ts'
import { muteLog } from '#state/persistence/storage.testing.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { drawingCompositionKit } from './drawingComposition.ts'
import { templateManageKit } from './templateManage.ts'

beforeEach(async () => {
  muteLog()
  await openWorkspace()
  await openAgentChart()
  useAuthStore.setState({ isLoggedIn: true, isRestoring: false })
})
afterEach(() => {
  unmountCharts()
  vi.restoreAllMocks()
})

const context = sampleContext({ instrumentId: INSTRUMENT_ID, adjustment: 'raw' })

test('drawings become a set, which lays copies onto the chart', async () => {
  const run = async (drawingComposition: DrawingCompositionChange) => {
    const place = { chartId: context.chartId, instrumentId: INSTRUMENT_ID }
    // The place comes first, so a change could still name another chart.
    const payload = { drawingComposition: { ...place, ...drawingComposition } }
    const proposal = propose(drawingCompositionKit, 'drawing_composition', payload, sampleRequest({ context }))
    await proposal.execute()
    return proposal
  }
  const sets = () => useDrawingTemplatesStore.getState().compositions
  const manager = drawingsOfChart(0)!
  const count = () => manager.getDrawings().length
  const points = [{ time: BARS.at(-20)!.time, price: 90 }]
  manager.importDrawings([
    { id: 'a', type: 'horizontalLine', points, style: { lineColor: '#336699', lineWidth: 1, lineStyle: 'solid' } },
  ])

  const saved = await run({ op: 'save', name: 'Levels', drawingIds: ['a'], drawingCount: 1 })
  const compositionId = sets()[0]!.id
  const applied = await run({ op: 'apply', compositionId, drawingCount: 1 })
  // The original and its copy. The undo below must remove the copy alone and leave 'a' in place.
  expect(count()).toBe(2)
  await applied.undo()
  expect(manager.getDrawings().map(({ id }) => id)).toEqual(['a'])

  // The question names none of them when there are many.
  await run({ op: 'save', name: 'All', drawingCount: 1 })
  // Without ids the kit takes the user's own drawings, here the single one that was imported.
  expect(sets().map(({ name, drawings }) => `${name} ${drawings.length}`)).toContain('All 1')
  // Removed directly in the store, so that the list is empty after the delete below.
  useDrawingTemplatesStore.getState().deleteComposition(sets().find(({ name }) => name === 'All')!.id)

  const removed = await run({ op: 'delete', compositionId, drawingCount: 1 })
  expect(sets()).toEqual([])
  await removed.undo()
  // The undone delete gave the set a new time but the same content, which alone wouldn't block the
  // undo of the save. The new name changes the content as well, so now it must refuse.
  useDrawingTemplatesStore.getState().renameComposition(compositionId, 'My levels')
  await expect(saved.undo()).rejects.toThrow('changed this set since')
  expect(sets().map(({ name }) => name)).toEqual(['My levels'])
})

test('a template is renamed and deleted by the name that a question gives it, and comes back', async () => {
  const run = async (templateManage: TemplateManage) => {
    const proposal = propose(templateManageKit, 'template_manage', { templateManage })
    await proposal.execute()
    return proposal
  }
  const names = () => IndicatorTemplatesStore.getState().templates.map(({ name }) => name)
  // A template is made from what is on the chart, so the chart needs an indicator first.
  workspace().addIndicator(createIndicatorInstance('MACD'))
  await run({ op: 'save', name: 'First' })
  const before = names()
  const saved = await run({ op: 'save', name: 'Trend' })
  expect(saved.outcome()).toBe('applied')
  const added = IndicatorTemplatesStore.getState().templates.find(({ name }) => name === 'Trend')!
  const templateId = toWireTemplateId(added.id)
  // The refused save adds no template, so the lists compared below hold 'Trend' only once.
  expect((await run({ op: 'save', name: 'Trend' })).outcome()).toBe('failed template_name_duplicate')

  const renamed = await run({ op: 'rename', templateId, name: 'Calm' })
  await renamed.undo()
  // The rename has been undone, so 'Trend' is in this list again. The comparison after the next
  // undo also checks that the deleted template returns to its old position.
  const all = names()
  const removed = await run({ op: 'delete', templateId })
  expect(names()).toEqual(all.filter((name) => name !== 'Trend'))
  await removed.undo()
  expect(names()).toEqual(all)
  // The undos of later changes don't count as changes of the user.
  await saved.undo()
  expect(names()).toEqual(before)

  const first = IndicatorTemplatesStore.getState().templates.find(({ name }) => name === 'First')!
  const calmed = await run({ op: 'rename', templateId: toWireTemplateId(first.id), name: 'Calm' })
  // Takes the name that the renamed template would get back. Undoing the rename would leave two
  // templates called 'First', so it is refused and both stay as they are.
  await run({ op: 'save', name: 'First' })
  await expect(calmed.undo()).rejects.toThrow('Another template has the old name now')
  expect(names()).toEqual(expect.arrayContaining(['Calm', 'First']))
})
