import { expect, onTestFinished, test } from 'vitest'
import { eventBus } from '#services/events/pageEvents.ts'
import { inspectLayer, setLayerVisible } from './layerCommands.ts'

const LAYER = { chartIndex: 0, layerId: 'chart-agent-1' }
/** As many as one answer can draw. */
const IDS = Array.from({ length: 128 }, (_, number) => `ai-${number}`)

/** A chart that has none of the drawings. Like the real one, it reads no more than 64 ids of a command. */
function openChart(): void {
  const release = eventBus.on('analysis:ai-chart-layer', ({ action, drawingIds = [], result }) => {
    const ids = drawingIds.slice(0, 64)
    if (action === 'visibility') result!.affectedIds.push(...ids)
    else Object.assign(result!, { missingIds: ids, aiLevelPrices: [100], inspectionComplete: true })
  })
  onTestFinished(release)
}

test('all marks of a long answer are counted and hidden', () => {
  expect(inspectLayer(LAYER, [])).toBeUndefined()
  openChart()
  expect({
    all: inspectLayer(LAYER, IDS),
    none: inspectLayer(LAYER, []),
    hidden: setLayerVisible(LAYER, IDS, false),
  }).toEqual({
    all: { drawings: [], missingIds: IDS, aiLevelPrices: [100] },
    none: { drawings: [], missingIds: [], aiLevelPrices: [100] },
    hidden: IDS,
  })
})
