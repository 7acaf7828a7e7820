// The names of what the agent draws. The service gives them, and the page finds by them which turn a drawing belongs to.
const LAYER_PREFIX = 'chart-agent-'
const SHAPE_PREFIX = 'ai-'
const SHAPE_ID = /^ai-([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})-\d{1,3}$/

/** What the agent can draw, with the number of points that place it. */
export const DRAWN_SHAPE_TYPES = {
  horizontalLine: 1,
  horizontalRay: 1,
  verticalLine: 1,
  trendLine: 2,
  ray: 2,
  extendedLine: 2,
  arrow: 2,
  rectangle: 2,
  parallelChannel: 3,
  fibRetracement: 2,
  fibExtension: 3,
  fibTimeZone: 2,
  priceRange: 2,
  dateRange: 2,
  text: 1,
  callout: 2,
  longPosition: 2,
  shortPosition: 2,
} as const
export type DrawnShapeType = keyof typeof DRAWN_SHAPE_TYPES

/** All that a turn draws lies on one layer. */
export function layerIdOf(turnId: string): string {
  return LAYER_PREFIX + turnId
}

/** Notes on indicators are named like shapes, and share their numbers. */
export function shapeIdOf(turnId: string, number: number): string {
  return `${SHAPE_PREFIX}${turnId}-${number}`
}

/** The turn that a shape or a note belongs to. Undefined for anything that the agent hasn't made. */
export function turnIdOfShape(id: unknown): string | undefined {
  return typeof id === 'string' ? SHAPE_ID.exec(id)?.[1] : undefined
}

export function actionIdOf(turnId: string, number = 1): string {
  return `${turnId}:${number}`
}
