// Which drawings an action means: those of the user, and the marks that earlier answers have drawn.
import { BUILTIN_DRAWING_TYPES } from '#chart/drawings/catalogue/drawingTypes.ts'
import { shapesOnChart } from '#local-services/operations/agent/tools/actions/chartTools.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { AgentShape } from '#packages/core/agent/actions/ChartOp.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { DrawingsMeant } from '#local-services/operations/agent/requests/RequestedAction.ts'

export type UserDrawing = NonNullable<TurnRequest['userDrawings']>['drawings'][number]

/** How far a line may lie from the price by which it is named. */
const SAME_PRICE = 0.005
/** Trend lines of the agent go on to the right. */
const TYPES_OF_MARKS: Record<string, string> = { ray: 'trendLine' }

/** The types of drawings that a name stands for: "channel" and "text" are whole categories of them. */
export function typesNamed(name: string): readonly string[] {
  return Object.keys((BUILTIN_DRAWING_TYPES as Record<string, object>)[name] ?? { [name]: '' })
}

/** Of the chart that came with the question. Those that are too many to travel with it are missing. */
export function drawingsMeant({ request }: Pick<Reading, 'request'>, meant: DrawingsMeant): UserDrawing[] {
  const { drawings = [] } = request.userDrawings ?? {}
  const found = drawings.filter(({ type, points }) => isMeant(type, points, meant))
  return meant.whose === 'agent' ? [] : nearest(found, meant)
}

export function marksMeant(reading: Reading, meant: DrawingsMeant, kept: readonly DrawingsMeant[] = []): AgentShape[] {
  if (meant.whose === 'user' || !reading.request.context) return []
  // "Delete your marks, but keep the lines" is about those of the user.
  const spared = kept.filter(({ whose = meant.whose && 'user' }) => whose !== 'user')
  const found = shapesOnChart(undefined, reading).filter(({ type, points }) => {
    const isOneOf = (one: DrawingsMeant) => isMeant(TYPES_OF_MARKS[type] ?? type, points, one)
    return isOneOf(meant) && !spared.some(isOneOf)
  })
  return nearest(found, meant)
}

/** Of lines at 1900 and 1902, "the one at 1900" is the first. */
function nearest<Drawn extends { points: readonly { price: number }[] }>(found: Drawn[], { price }: DrawingsMeant) {
  // Only lines are looked for at a price. Of other drawings, the points may be missing.
  if (price === undefined) return found
  const exact = found.filter(({ points }) => points[0]!.price === price)
  return exact.length > 0 ? exact : found
}

export function isMeant(
  type: string,
  points: readonly { price: number }[],
  meant: Pick<DrawingsMeant, 'type' | 'price'>,
): boolean {
  const isOfType = meant.type === undefined || typesNamed(meant.type).includes(type)
  if (meant.price === undefined) return isOfType
  return isOfType && type === 'horizontalLine' && Math.abs(points[0]!.price / meant.price - 1) <= SAME_PRICE
}
