import { assertShown, ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { mountedChart } from '#chart/host/linking/mountedCharts.ts'
import { viewLimitOf } from '#chart/host/viewLimits.ts'
import { DRAWN_SHAPE_TYPES, layerIdOf, turnIdOfShape } from '#packages/core/agent/actions/agentLayer.ts'
import type { AgentShape } from '#packages/core/agent/actions/ChartOp.ts'
import { getMinutes } from '#packages/core/markets/timeframes/timeframeAdapter.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { isAsDrawn, toAgentDrawing } from './agentDrawing.ts'
import { announceDrawings } from './announceDrawings.ts'
import { inspectLayer, putOnLayer, setLayerVisible, takeOffLayer, type ChartLayer } from './layerCommands.ts'

/** Two levels count as one within this share of the price. */
const SAME_LEVEL = 1e-9

/** Of the price. */
const PRICE_TOLERANCE = 1e-6

const ROLLBACK_INCOMPLETE = 'CHART_ROLLBACK_INCOMPLETE'

interface DrawRequest {
  turnId: string
  chartIndex: number
  instrumentId: string
  shapes: readonly AgentShape[]
  /** When the answer was written. */
  analysisTimestamp: number
}

/** Draws all that can be drawn, or throws a `ChartOpError` and leaves the chart as it was. */
export function drawAiLayerShapes({ turnId, chartIndex, instrumentId, shapes, analysisTimestamp }: DrawRequest): {
  drawnIds: string[]
  skippedShapes: number
} {
  const state = useAppStore.getState()
  assertShown(viewLimitOf(state, chartTimeframeOf(state, chartIndex)))
  const layer = layerOf(turnId, chartIndex)
  const isKnown = knownTimes(chartIndex)
  const own = shapes.filter(
    ({ id }, index) => turnIdOfShape(id) === turnId && shapes.findIndex((other) => other.id === id) === index,
  )
  const shown = inspectLayer(layer, idsOf(own), { instrumentId, withAiLevels: true })
  if (!shown || !isKnown) throw new ChartOpError('chart_unavailable')

  const drawable = own.filter(isDrawable)
  if (drawable.length === 0) throw new ChartOpError('drawing_rejected')
  const inRange = drawable.filter(({ points }) => points.every(({ timeMs }) => isKnown(timeMs)))
  const fresh = inRange.filter(
    (shape) => shown.missingIds.includes(shape.id) && !shown.aiLevelPrices.some((price) => isLevelAt(shape, price)),
  )
  if (fresh.length === 0) throw new ChartOpError(inRange.length > 0 ? 'drawing_duplicate' : 'anchor_out_of_range')

  const drawings = fresh.map((shape) => toAgentDrawing(turnId, shape, analysisTimestamp))
  const drawnIds = putOnLayer(layer, drawings)
  if (drawnIds.length < drawings.length) {
    const residueIds = takeOffLayer(layer, drawnIds)
    throw residueIds.length > 0
      ? new ChartOpError(ROLLBACK_INCOMPLETE, '', residueIds)
      : new ChartOpError('drawing_rejected')
  }
  announceDrawings(chartIndex, drawings)
  return { drawnIds, skippedShapes: shapes.length - drawnIds.length }
}

/**
 * Takes drawings of the agent off the chart, whichever answers they belong to. One that the user has changed stays.
 * Throws a `ChartOpError` when nothing is erased, and puts everything back when only a part could be.
 */
export function eraseAiLayerShapes(
  chartIndex: number,
  instrumentId: string,
  shapes: readonly AgentShape[],
): { erasedIds: string[]; skippedShapes: number; modified: number } {
  const erased: AgentShape[] = []
  let [missing, modified] = [0, 0]
  for (const [turnId, group] of byTurn(shapes)) {
    const layer = layerOf(turnId, chartIndex)
    const shown = inspectLayer(layer, idsOf(group), { instrumentId })
    if (!shown) {
      putBack(chartIndex, erased)
      throw new ChartOpError('chart_unavailable')
    }
    const unchanged = group.filter((shape) =>
      shown.drawings.some((drawing) => drawing.id === shape.id && isAsDrawn(drawing, turnId, shape)),
    )
    missing += shown.missingIds.length
    modified += group.length - unchanged.length - shown.missingIds.length
    const leftIds = takeOffLayer(layer, idsOf(unchanged))
    erased.push(...unchanged.filter(({ id }) => !leftIds.includes(id)))
    if (leftIds.length > 0) {
      putBack(chartIndex, erased)
      throw new ChartOpError(ROLLBACK_INCOMPLETE, '', leftIds)
    }
  }
  if (erased.length === 0) throw new ChartOpError(modified > 0 ? 'drawing_modified' : 'drawing_already_removed')
  return { erasedIds: idsOf(erased), skippedShapes: missing + modified, modified }
}

/**
 * Draws erased shapes again, and returns the ids of those that could not be drawn. What is on the chart already, because
 * the user has undone the erasure by hand, stays as it is.
 */
export function restoreAiLayerShapes(
  chartIndex: number,
  shapes: readonly AgentShape[],
  analysisTimestamp: number,
): string[] {
  const restored = [...byTurn(shapes)].flatMap(([turnId, group]) => {
    const layer = layerOf(turnId, chartIndex)
    const shownIds = idsOf(inspectLayer(layer, idsOf(group))?.drawings ?? [])
    const gone = group.filter(({ id }) => !shownIds.includes(id))
    return [
      ...shownIds,
      ...putOnLayer(
        layer,
        gone.map((shape) => toAgentDrawing(turnId, shape, analysisTimestamp)),
      ),
    ]
  })
  return idsOf(shapes).filter((id) => !restored.includes(id))
}

/** Returns the ids of the drawings that are still on the chart afterwards. */
export function removeAiLayerDrawings(turnId: string, chartIndex: number, ids: readonly string[]): string[] {
  return takeOffLayer(layerOf(turnId, chartIndex), ids)
}

/** The ids of the shapes that are on the chart, but no longer as the agent has drawn them. */
export function changedAiLayerShapes(turnId: string, chartIndex: number, shapes: readonly AgentShape[]): string[] {
  const drawings = inspectLayer(layerOf(turnId, chartIndex), idsOf(shapes))?.drawings ?? []
  return drawings.flatMap((drawing) => {
    const shape = shapes.find(({ id }) => id === drawing.id)!
    return isAsDrawn(drawing, turnId, shape) ? [] : drawing.id
  })
}

/** `ready` tells whether the chart shows the instrument with all its drawings, so that a missing one is really gone. */
export function aiLayerDrawingsPresent(
  turnId: string,
  chartIndex: number,
  instrumentId: string,
  ids: readonly string[],
): { present: string[]; ready: boolean } {
  const shown = inspectLayer(layerOf(turnId, chartIndex), ids, { instrumentId })
  return { present: idsOf(shown?.drawings.filter(isOfLayer(turnId)) ?? []), ready: shown !== undefined }
}

export function aiLayerPresence(
  turnId: string,
  chartIndex: number,
  ids: readonly string[],
): { mounted: boolean; present: number; hidden: number } {
  const shown = inspectLayer(layerOf(turnId, chartIndex), ids)
  const drawings = shown?.drawings.filter(isOfLayer(turnId)) ?? []
  return {
    mounted: shown !== undefined,
    present: drawings.length,
    hidden: drawings.filter(({ visible }) => visible === false).length,
  }
}

/**
 * Whether the agent has a line at each of these prices, whichever answer has drawn it, or one of the turn's `shapes`.
 * Undefined while no chart can tell.
 */
export function areLevelsOnChart(
  prices: readonly number[],
  { turnId, chartIndex, instrumentId, shapes }: Omit<DrawRequest, 'analysisTimestamp'>,
): boolean | undefined {
  const shown = inspectLayer(layerOf(turnId, chartIndex), idsOf(shapes), { instrumentId, withAiLevels: true })
  if (!shown) return undefined
  const own = shapes.filter(({ id }) => !shown.missingIds.includes(id))
  const drawn = [...shown.aiLevelPrices, ...own.flatMap(({ points }) => points.map(({ price }) => price))]
  return prices.every((price) => drawn.some((other) => isSamePrice(other, price)))
}

/** Levels and lines were rounded apart. */
export function isSamePrice(price: number, other: number): boolean {
  return Math.abs(price - other) <= PRICE_TOLERANCE * Math.max(1, Math.abs(other))
}

export function setAiLayerDrawingsVisible(
  turnId: string,
  chartIndex: number,
  ids: readonly string[],
  visible: boolean,
): void {
  setLayerVisible(layerOf(turnId, chartIndex), ids, visible)
}

function layerOf(turnId: string, chartIndex: number): ChartLayer {
  return { chartIndex, layerId: layerIdOf(turnId) }
}

function isOfLayer(turnId: string) {
  return ({ metadata }: { metadata?: { aiLayerId?: string } }) => metadata?.aiLayerId === layerIdOf(turnId)
}

/**
 * The times from the first bar that the chart has shown to the end of the last one, which on weekly bars is days after its
 * opening. Undefined while it has none.
 */
function knownTimes(chartIndex: number): ((timeMs: number) => boolean) | undefined {
  const viewport = mountedChart(chartIndex)?.controller.getViewport()
  const last = viewport ? lastKnownIndex(viewport) : -1
  if (!viewport || last < 0) return undefined
  const { time } = viewport.getAllCandles()
  const [from, to] = [time[0]!, time[last]!]
  // A share has a single bar on its first day.
  const lengthMs =
    last > 0 ? to - time[last - 1]! : getMinutes(chartTimeframeOf(useAppStore.getState(), chartIndex)) * MINUTE_MS
  return (timeMs) => timeMs >= from && timeMs <= to + lengthMs
}

function isDrawable({ type, points }: AgentShape): boolean {
  const pointCount = Object.hasOwn(DRAWN_SHAPE_TYPES, type) && DRAWN_SHAPE_TYPES[type as keyof typeof DRAWN_SHAPE_TYPES]
  return pointCount !== false && points.length >= pointCount && points.every(({ price }) => isFiniteNumber(price))
}

function isLevelAt({ type, points }: AgentShape, price: number): boolean {
  return type === 'horizontalLine' && Math.abs(points[0]!.price - price) <= Math.abs(price) * SAME_LEVEL
}

/** Shapes that no answer has drawn are left out. */
function byTurn(shapes: readonly AgentShape[]): Map<string, AgentShape[]> {
  const groups = new Map<string, AgentShape[]>()
  for (const shape of shapes) {
    const turnId = turnIdOfShape(shape.id)
    if (turnId) groups.set(turnId, [...(groups.get(turnId) ?? []), shape])
  }
  return groups
}

function putBack(chartIndex: number, shapes: readonly AgentShape[]): void {
  restoreAiLayerShapes(chartIndex, shapes, Date.now())
}

function idsOf(items: readonly { id: string }[]): string[] {
  return items.map(({ id }) => id)
}
