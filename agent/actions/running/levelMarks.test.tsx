/*
 * Checks in a real browser when the key levels of an answer count as marked on the chart. A small
 * component renders what useLevelMarks returns as text, while the tests draw and remove shapes on
 * the AI layer directly, without running an action. Each test first sees the unmarked text, then
 * draws, so the change must reach a component that is already mounted.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { INSTRUMENT_ID, levelShape, openAgentChart } from '#agent/chart-layer/agentChart.testing.tsx'
import { drawAiLayerShapes, removeAiLayerDrawings } from '#agent/chart-layer/layerDrawings.ts'
import { unmountCharts } from '#chart/host/mountChart.testing.tsx'
import { SAMPLE_EVIDENCE } from '#packages/core/agent/evidence/evidence.testing.ts'
import { sampleContext, sampleRequest, sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'
import type { AnalysisEvidence, Turn } from '#packages/core/agent/Turn.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { ActionRunnerContext, type ActionRunning } from './ActionRunnerContext.ts'
import { useLevelMarks } from './useLevelMarks.ts'

beforeEach(() => openWorkspace())
afterEach(() => unmountCharts())

const shapes = [levelShape(1), levelShape(2)]
/**
 * The levels take their prices from the first points of the shapes, so drawing both shapes covers
 * the whole ladder. Swapping the digits of the id keeps this turn apart from TURN_ID, under which
 * the lines are drawn.
 */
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

/**
 * Puts both results of the hook into one text, so an undo offered by mistake changes what the
 * tests match.
 */
function Ladder({ of = turn }: { of?: Turn }) {
  const { marked, onUnmark } = useLevelMarks(of)
  return <p>{marked ? `marked${onUnmark ? ', with an undo' : ''}` : 'not marked'}</p>
}

test('the ladder goes by the lines on the chart, and takes back none that another answer has drawn', async () => {
  await openAgentChart()
  // No turn is found that has drawn these levels, so there is nothing to take back even once the
  // lines are there.
  const levels = { marksOf: () => undefined }
  await render(
    <ActionRunnerContext value={{ levels } as unknown as ActionRunning}>
      <Ladder />
    </ActionRunnerContext>,
  )
  await expect.element(page.getByText('not marked')).toBeVisible()
  const request = { turnId: TURN_ID, chartIndex: 0, instrumentId: INSTRUMENT_ID, analysisTimestamp: 1 }
  const { drawnIds } = drawAiLayerShapes({ ...request, shapes })
  // Without the exact match, "not marked" and "marked, with an undo" would pass as well.
  await expect.element(page.getByText('marked', { exact: true })).toBeVisible()
  // One of the two lines goes. A ladder that is only partly drawn no longer counts as marked.
  removeAiLayerDrawings(TURN_ID, 0, drawnIds.slice(0, 1))
  await expect.element(page.getByText('not marked')).toBeVisible()
})

/** An analysis with levels of its own, to which a model has added another one. */
const { structure_analysis: structure } = SAMPLE_EVIDENCE
const analysed: Turn = {
  ...turn,
  id: TURN_ID,
  analysisEvidence: [
    {
      ...structure,
      instrumentId: INSTRUMENT_ID,
      levels: [101, 102].map((price) => ({ ...structure.levels[0]!, price })),
    } as unknown as AnalysisEvidence,
  ],
  answerSections: { ...turn.answerSections!, keyLevels: [{ price: 103, kind: 'other', label: '', evidenceIds: [] }] },
}
const ray = levelShape(1, 101, { type: 'horizontalRay' })
/**
 * The two corners differ only in price, so this one shape has an edge at 102 and another at 103.
 * With the ray at 101, all three prices of the analysed turn are touched.
 */
const zone = levelShape(2, 102, {
  type: 'rectangle',
  points: [102, 103].map((price) => ({ ...ray.points[0]!, price })),
})

test.each([
  { name: 'a structure analysis has levels of its own', shown: analysed, drawn: shapes },
  {
    name: 'a ray and a zone of the answer itself count',
    shown: {
      ...analysed,
      action: {
        type: 'chart_ops',
        id: `${TURN_ID}:1`,
        state: 'applied',
        contextHash: '',
        requiresConfirmation: false,
        chartOps: [{ kind: 'draw', shapes: [ray, zone] }],
      },
    } satisfies Turn,
    drawn: [ray, zone],
  },
])('levels are marked when those of the ladder are: $name', async ({ shown, drawn }) => {
  await openAgentChart()
  const levels = { marksOf: () => undefined }
  await render(
    <ActionRunnerContext value={{ levels } as unknown as ActionRunning}>
      <Ladder of={shown} />
    </ActionRunnerContext>,
  )
  // In the second case the action is already applied, yet nothing is on the chart: the state of
  // the action alone isn't enough.
  await expect.element(page.getByText('not marked')).toBeVisible()
  drawAiLayerShapes({
    turnId: TURN_ID,
    chartIndex: 0,
    instrumentId: INSTRUMENT_ID,
    analysisTimestamp: 1,
    shapes: drawn,
  })
  await expect.element(page.getByText('marked', { exact: true })).toBeVisible()
})
