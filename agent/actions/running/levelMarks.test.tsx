import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { INSTRUMENT_ID, levelShape, openAgentChart } from '#agent/chart-layer/agentChart.testing.tsx'
import { drawAiLayerShapes, removeAiLayerDrawings } from '#agent/chart-layer/layerDrawings.ts'
import { unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { sampleContext, sampleRequest, sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { ActionRunnerContext, type ActionRunning } from './ActionRunnerContext.ts'
import { useLevelMarks } from './useLevelMarks.ts'

beforeEach(() => openWorkspace())
afterEach(() => unmountCharts())

const shapes = [levelShape(1), levelShape(2)]
const turn = sampleTurn(sampleRequest({ context: sampleContext({ instrumentId: INSTRUMENT_ID }) }), {
  id: TURN_ID.replaceAll('1', '2'),
  answerSections: {
    conclusion: '',
    keyLevels: shapes.map(({ points }) => ({ price: points[0]!.price, kind: 'support', label: '', evidenceIds: [] })),
    basis: [],
    risks: [],
    sources: [],
  },
})

function Ladder() {
  const { marked, onUnmark } = useLevelMarks(turn)
  return <p>{marked ? `marked${onUnmark ? ', with an undo' : ''}` : 'not marked'}</p>
}

test('the ladder goes by the lines on the chart, and takes back none that another answer has drawn', async () => {
  await openAgentChart()
  const levels = { marksOf: () => undefined }
  await render(
    <ActionRunnerContext value={{ levels } as unknown as ActionRunning}>
      <Ladder />
    </ActionRunnerContext>,
  )
  await expect.element(page.getByText('not marked')).toBeVisible()
  const request = { turnId: TURN_ID, chartIndex: 0, instrumentId: INSTRUMENT_ID, analysisTimestamp: 1 }
  const { drawnIds } = drawAiLayerShapes({ ...request, shapes })
  await expect.element(page.getByText('marked', { exact: true })).toBeVisible()
  removeAiLayerDrawings(TURN_ID, 0, drawnIds.slice(0, 1))
  await expect.element(page.getByText('not marked')).toBeVisible()
})
