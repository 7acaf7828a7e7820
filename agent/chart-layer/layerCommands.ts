// The commands to a chart's layer of agent drawings. The chart answers before `emit` returns.
import type { AiChartLayerCommand, AiChartLayerResult } from '#chart/host/commands/chartCommands.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { inChunks } from '#packages/core/records/inChunks.ts'
import { eventBus } from '#services/events/pageEvents.ts'

/** The most drawings that a chart takes with one command. */
const DRAWINGS_PER_COMMAND = 16
/** The most ids that a chart reads of one command. An answer can have twice as many marks. */
const IDS_PER_COMMAND = 64

/** The layer of one turn on one chart. */
export interface ChartLayer {
  chartIndex: number
  layerId: string
}

export interface LayerInspection {
  drawings: DrawingRecord[]
  missingIds: string[]
  aiLevelPrices: number[]
}

/**
 * What the chart shows of these drawings. Undefined while no chart answers, and with `instrumentId` also while the
 * chart does not have that instrument's drawings yet: until then, all seem to be missing.
 */
export function inspectLayer(
  layer: ChartLayer,
  drawingIds: readonly string[],
  options: { instrumentId?: string; withAiLevels?: boolean } = {},
): LayerInspection | undefined {
  // Without any ids, the chart still tells whether it is there, and its levels.
  const [first = [], ...others] = inChunks(drawingIds, IDS_PER_COMMAND)
  const results = [first, ...others].map((chunk) =>
    send({ action: 'inspect', ...layer, drawingIds: chunk, ...options }),
  )
  const isReady = ({ inspectionComplete, snapshotReady }: AiChartLayerResult) =>
    inspectionComplete && (!options.instrumentId || snapshotReady)
  if (!results.every(isReady)) return undefined
  return {
    drawings: results.flatMap(({ inspectedDrawings = [] }) => inspectedDrawings),
    missingIds: results.flatMap(({ missingIds = [] }) => missingIds),
    // Each result has all of them.
    aiLevelPrices: results[0]?.aiLevelPrices ?? [],
  }
}

/** Returns the ids of the drawings that the chart has added. */
export function putOnLayer(layer: ChartLayer, drawings: readonly DrawingRecord[]): string[] {
  return inChunks(drawings, DRAWINGS_PER_COMMAND).flatMap(
    (chunk) => send({ action: 'upsert', ...layer, drawings: chunk }).affectedIds,
  )
}

/** Returns the ids of the drawings that are on the chart all the same. */
export function takeOffLayer(layer: ChartLayer, drawingIds: readonly string[]): string[] {
  const removed = inChunks(drawingIds, DRAWINGS_PER_COMMAND).flatMap(
    (chunk) => send({ action: 'remove', ...layer, drawingIds: chunk }).affectedIds,
  )
  const left = drawingIds.filter((id) => !removed.includes(id))
  if (left.length === 0) return []
  const missingIds = inspectLayer(layer, left)?.missingIds ?? []
  return left.filter((id) => !missingIds.includes(id))
}

/** Returns the ids of the drawings that the chart has hidden or shown. */
export function setLayerVisible(layer: ChartLayer, drawingIds: readonly string[], visible: boolean): string[] {
  return inChunks(drawingIds, IDS_PER_COMMAND).flatMap(
    (chunk) => send({ action: 'visibility', ...layer, drawingIds: chunk, visible }).affectedIds,
  )
}

function send(command: AiChartLayerCommand): AiChartLayerResult {
  const result: AiChartLayerResult = { affectedIds: [] }
  eventBus.emit('analysis:ai-chart-layer', { ...command, result })
  return result
}
