// The agent's drawings on a chart. Their ids begin with "ai-", and no command of this file touches any other drawing.
import { t } from '#app/i18n/i18n.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { isDrawingSnapshotReady } from '#chart/host/drawings/saving/DrawingSync.ts'
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { AiChartLayerCommand } from './chartCommands.ts'

/**
 * Written into each drawing's `metadata.source`. Showing, hiding or removing all of the agent's
 * drawings at once goes by this value, so both sides must share it.
 */
export const AI_SOURCE = 'ai-analysis'
/**
 * Counted after duplicates are removed but before the "ai-" check, so other ids use up places too:
 * 64 foreign ids followed by "ai-1" address nothing.
 */
const MAX_ADDRESSED_IDS = 64
const MAX_UPSERTED_DRAWINGS = 16
/** The agent rounds the prices that it quotes. A level counts as the one that is meant within this share of the price. */
const LEVEL_TOLERANCE = 0.0005

/** Each returns the ids that it has affected. */
type Action = (manager: DrawingManager, command: AiChartLayerCommand, chart: HostedChart) => string[]

/**
 * The record type demands a handler for each action, so a new one fails to compile until it is
 * added here.
 */
const ACTIONS: Record<AiChartLayerCommand['action'], Action> = { inspect, upsert, remove, visibility, focus }

export function useAiChartLayerEvents(chart: HostedChart): void {
  useChartFeed(chart, answerAgent)
}

function answerAgent(chart: HostedChart): Release {
  const { controller } = chart
  return releaseAll(
    eventBus.on('analysis:ai-chart-layer', (command) => {
      const manager = chart.status.getState().drawings?.manager
      // Without an index the command is meant for chart 0, whichever chart is active. A chart that
      // returns here leaves `inspectionComplete` unset, which tells the emitter that nobody
      // answered.
      if (!manager || !command || (command.chartIndex ?? 0) !== chart.chartIndex) return
      // A layer that the chart type holds back is as good as on no chart.
      if (manager.isDerivedAxisHidden()) return
      const affectedIds = ACTIONS[command.action](manager, command, chart)
      // Adds to the emitter's own array, which it reads after `emit`.
      command.result?.affectedIds.push(...affectedIds)
    }),
    eventBus.on('analysis:clear-canvas', (target) => {
      // Without a named chart the comparison is with the chart's own index, so each chart clears
      // itself.
      if ((target?.chartIndex ?? chart.chartIndex) !== chart.chartIndex) return
      controller.setPatternHighlightRange(null)
      controller.clearPatternEnhancements()
      controller.setAnalysisAnnotations([])
    }),
  )
}

/**
 * Reports through `result` and returns no ids, because it changes no drawing.
 */
function inspect(manager: DrawingManager, command: AiChartLayerCommand): string[] {
  const { result, instrumentId, withAiLevels } = command
  if (!result) return []
  const ids = addressedIds(command)
  const inspected = manager.exportDrawings().filter(({ id }) => ids.includes(id))
  // The copy lets the emitter change what it gets without reaching back into the exported records.
  result.inspectedDrawings = structuredClone(inspected)
  result.missingIds = ids.filter((id) => !inspected.some((drawing) => drawing.id === id))
  // The levels come from all layers of the agent, not just from the one that is named.
  if (withAiLevels) result.aiLevelPrices = aiLevels(manager).map(priceOf).filter(isFiniteNumber)
  result.inspectionComplete = true
  result.snapshotReady = !!instrumentId && isDrawingSnapshotReady(manager, instrumentId)
  return []
}

function upsert(manager: DrawingManager, { drawings = [], layerId }: AiChartLayerCommand): string[] {
  return manager.runHistoryTransaction(t('chartUi.indicatorHooks.applyAiMark'), () =>
    drawings.slice(0, MAX_UPSERTED_DRAWINGS).flatMap((record) => {
      // An existing drawing keeps its layer. An id that is new, or whose drawing names no layer,
      // falls to the layer of this command.
      const owner = manager.getDrawingById(record.id)?.metadata?.aiLayerId ?? layerId
      if (!isAiId(record.id) || owner !== layerId) return []
      const analysisTimestamp = record.metadata?.analysisTimestamp ?? Date.now()
      // The source and the layer come after the record's own metadata, so a record can't claim
      // others.
      const metadata = { ...record.metadata, source: AI_SOURCE, aiLayerId: layerId, analysisTimestamp }
      // A drawing with the same id is replaced, not merged, so the old one has to go first.
      manager.deleteById(record.id)
      // A record without `visible` is shown; just an explicit false hides it.
      return manager.addExternalDrawing({ ...record, visible: record.visible !== false, locked: true, metadata })
        ? record.id
        : []
    }),
  )
}

/**
 * The deletions form one step in the history, and the ids returned are those that were really
 * deleted.
 */
function remove(manager: DrawingManager, command: AiChartLayerCommand): string[] {
  return manager.runHistoryTransaction(t('chartUi.indicatorHooks.undoAiMark'), () =>
    idsOfLayer(manager, command).filter((id) => manager.deleteById(id)),
  )
}

function visibility(manager: DrawingManager, command: AiChartLayerCommand): string[] {
  const { visible } = command
  // Without a clear true or false nothing changes, as a missing value must not count as "hide".
  return typeof visible === 'boolean' ? setVisible(manager, idsOfLayer(manager, command), visible) : []
}

function focus(manager: DrawingManager, command: AiChartLayerCommand, { controller }: HostedChart): string[] {
  // The first addressed id that the layer holds wins. If there is none, a level at the given price
  // stands in.
  const [id] = idsOfLayer(manager, command)
  const isFallback = id === undefined
  const drawing = isFallback ? levelAtPrice(manager, command) : manager.getDrawingById(id)
  if (!drawing) return []
  if (isFallback && !drawing.visible) setVisible(manager, [drawing.id], true)
  manager.selectDrawing(drawing)
  // A drawing without points gives NaN as its time.
  const index = manager.getBarIndexForTime(drawing.points[0]?.time ?? NaN)
  const { start, end } = controller.getViewport().getVisibleRange()
  // A level found by price leaves the view alone if its first point is visible: with bars 100 to
  // 200 shown, index 150 stays and 250 scrolls. The layer's own drawing is scrolled to in both
  // cases.
  if (index !== null && !(isFallback && index >= start && index <= end)) controller.scrollToIndex(index)
  return [drawing.id]
}

function setVisible(manager: DrawingManager, ids: string[], visible: boolean): string[] {
  const label = t(visible ? 'chartUi.indicatorHooks.showAiMark' : 'chartUi.indicatorHooks.hideAiMark')
  return manager.runHistoryTransaction(label, () => ids.filter((id) => manager.setVisibleById(id, visible)))
}

function levelAtPrice(
  manager: DrawingManager,
  { price, instrumentId }: AiChartLayerCommand,
): DrawingObject | undefined {
  // When an instrument is named, its drawings must be ready, or the price could be matched with
  // levels of another one.
  if (!isFiniteNumber(price) || (instrumentId && !isDrawingSnapshotReady(manager, instrumentId))) return undefined
  // For a price of 60000 the tolerance is 30, so levels from 59970 to 60030 match and the first of
  // them is taken. A level without a point has the price NaN, which matches nothing.
  return aiLevels(manager).find((level) => Math.abs(priceOf(level) - price) <= Math.abs(price) * LEVEL_TOLERANCE)
}

function aiLevels(manager: DrawingManager): DrawingObject[] {
  return manager
    .getDrawings()
    .filter(({ type, metadata }) => type === 'horizontalLine' && metadata?.source === AI_SOURCE)
}

function priceOf({ points }: DrawingObject): number {
  return points[0]?.price ?? NaN
}

function idsOfLayer(manager: DrawingManager, command: AiChartLayerCommand): string[] {
  // An id without a drawing has no layer and drops out here too, so callers get existing drawings
  // of this layer.
  return addressedIds(command).filter((id) => manager.getDrawingById(id)?.metadata?.aiLayerId === command.layerId)
}

function addressedIds({ drawingIds }: AiChartLayerCommand): string[] {
  // Without `drawingIds` the set is empty, and so is the result.
  return [...new Set(drawingIds)].slice(0, MAX_ADDRESSED_IDS).filter(isAiId)
}

function isAiId(id: string): boolean {
  return id.startsWith('ai-')
}
