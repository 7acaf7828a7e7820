// The key levels of an answer can be drawn on its chart, by the button above them.
import type { ActionCommand } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionViewOf } from '#agent/actions/kinds/actionKinds.ts'
import { isSamePrice } from '#agent/chart-layer/layerDrawings.ts'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import type { AiChartLayerResult } from '#chart/host/commands/chartCommands.ts'
import { layerIdOf, type DrawnShapeType } from '#packages/core/agent/actions/agentLayer.ts'
import type { AgentShape } from '#packages/core/agent/actions/ChartOp.ts'
import { ladderLevelsOf } from '#packages/core/agent/ladderLevels.ts'
import type { KeyLevel, Turn } from '#packages/core/agent/Turn.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { eventBus } from '#services/events/pageEvents.ts'

const LEVEL_TYPES: readonly string[] = ['horizontalLine', 'horizontalRay', 'rectangle'] satisfies DrawnShapeType[]
const ENDED = ['undone', 'cancelled', 'failed']
const FOCUS_RETRY_MS = 300
const FOCUS_RETRIES = 10

/** The turn that has drawn the levels of this one, or is about to: a later one, or this one itself. */
export function findLevelMarks(turns: readonly Turn[], turn: Turn): Turn | undefined {
  const later = turns.findLast(({ sourceTurnId, action }) => {
    return sourceTurnId === turn.id && action?.type === 'chart_ops' && !ENDED.includes(action.state)
  })
  return later ?? (keyLevelsAlreadyMarked(turn) ? turn : undefined)
}

/** What draws the lines of marks that were proposed already. Undefined for those that have been drawn once. */
export function levelMarksCommand(marks: Turn): ActionCommand | undefined {
  if (marks.action?.state === 'applied') return undefined
  // Lines of an interrupted run may be on the chart already, so it can't simply be run again.
  return actionViewOf(marks).recoveryRequired ? 'resume' : 'confirm'
}

/** Whether the turn's own action has drawn a line, a ray or a zone at each of its levels. */
export function keyLevelsAlreadyMarked(turn: Turn): boolean {
  const levels = ladderLevelsOf(turn)
  if (levels.length === 0 || turn.action?.state !== 'applied') return false
  const prices = drawnLevels(turn).flatMap(({ points }) => points.map(({ price }) => price))
  return levels.every(({ price }) => prices.some((other) => isSamePrice(other, price)))
}

/** The shapes of a turn that show a price level. */
export function drawnLevels(turn: Turn): AgentShape[] {
  return drawnShapes(turn).filter(({ type }) => isOneOf(type, LEVEL_TYPES))
}

let retryTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Selects the line of a level on the chart, and brings it into view. A chart that the panel has covered may have to load
 * first, so this tries again for a while.
 */
export function focusLevelOnChart(marks: Turn, level: KeyLevel, showChart: () => void): void {
  clearTimeout(retryTimer)
  showChart()
  const tryFocus = (retries: number) => {
    if (focusLevel(marks, level)) return
    if (retries === 0) queuedToast.info(t('chartAgent.answer.levelNotOnChart'))
    else retryTimer = setTimeout(() => tryFocus(retries - 1), FOCUS_RETRY_MS)
  }
  tryFocus(FOCUS_RETRIES)
}

/** Returns false when the chart isn't there or doesn't show the line. */
function focusLevel(marks: Turn, { price }: KeyLevel): boolean {
  const chartId = marks.context?.chartId ?? ''
  const shape = drawnShapes(marks).find(({ points }) => points.some((point) => isSamePrice(point.price, price)))
  const result: AiChartLayerResult = { affectedIds: [] }
  eventBus.emit('analysis:ai-chart-layer', {
    action: 'focus',
    chartIndex: Number(chartId.slice('chart-'.length)),
    layerId: layerIdOf(marks.id),
    drawingIds: shape ? [shape.id] : [],
    price,
    result,
  })
  return result.affectedIds.length > 0
}

function drawnShapes({ action }: Turn): AgentShape[] {
  const { chartOps = [], chartOpResults = [] } = action ?? {}
  return chartOps.flatMap((op, index) => {
    const result = chartOpResults.find((other) => other.index === index)
    return op.kind === 'draw' && (!result || result.status === 'applied') ? op.shapes : []
  })
}
