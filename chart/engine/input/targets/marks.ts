import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { callGuarded } from '#chart/engine/context/guardCallbacks.ts'
import { contains } from '#chart/engine/frames/Surface.ts'
import { placeHighlightName } from '#chart/engine/highlights/drawPatternHighlightRange.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { findArea, findDivergenceKey, isLabelSized } from './hitAreas.ts'

/** A finger closes a highlight within this many CSS px of its name, which is only 14 px high. */
const NAME_REACH_PX = { mouse: 0, finger: 15 }

/** Handles a click on a bar mark. Returns true when there is a mark at the point. */
export function handleBarMarkClick(context: ChartContext, point: Point): boolean {
  const mark = findArea(context.barMarkHitAreas, point)
  if (mark) callGuarded('A mark', () => mark.onClick())
  return !!mark
}

/** Returns true when the name of a highlight that can be closed lies there. */
export function isOnClosableHighlight(
  context: ChartContext,
  { x, y }: Point,
  hand: keyof typeof NAME_REACH_PX = 'mouse',
): boolean {
  const { patternHighlightRange: range } = context
  const name = range?.isClosable && placeHighlightName(context, range)
  if (!name) return false
  const reach = NAME_REACH_PX[hand]
  return contains(
    { x: name.x - reach, y: name.y - reach, width: name.width + 2 * reach, height: name.height + 2 * reach },
    { x, y },
  )
}

/** Returns true when an annotation's label lies there and the host listens. A press inside a range still pans. */
export function handleAnnotationClick({ annotationHitAreas, host }: ChartContext, point: Point): boolean {
  const area = findArea(annotationHitAreas.filter(isLabelSized), point)
  if (!area || !host.onAnnotationClick) return false
  host.onAnnotationClick(area.annotation)
  return true
}

/** Returns true when a point or a divergence of ChanLun lies there and the host listens. */
export function handleChanLunClick({ renderers, host }: ChartContext, point: Point): boolean {
  const signal = host.onChanLunSignalClick && renderers.analysesRenderer?.chanLunSignalAt(point)
  if (signal) host.onChanLunSignalClick?.(signal)
  return !!signal
}

/** Notes the annotation, divergence and agent's note under the point, and redraws if one of them is new. */
export function hoverMarks(context: ChartContext, point: Point | null): void {
  const area = point && findArea(context.annotationHitAreas, point)
  const annotation = area?.annotation ?? null
  if (annotation !== context.hoveredAnnotation) {
    context.hoveredAnnotation = annotation
    context.annotationTooltipPos = area ? { x: area.rect.x + area.rect.w / 2, y: area.rect.y } : null
    context.redraw()
  }

  const divergenceKey = point && findDivergenceKey(context.divergenceHoverTargets, point)
  const noteId = (point && findArea(context.agentNoteHoverTargets, point))?.id ?? null
  if (divergenceKey === context.hoveredDivergenceKey && noteId === context.hoveredAgentNoteId) return
  context.hoveredDivergenceKey = divergenceKey
  context.hoveredAgentNoteId = noteId
  context.redraw()
}

/** Forgets the hit areas. Call it when the passes that recorded them stop drawing. */
export function clearPointerTargets(context: ChartContext): void {
  context.barMarkHitAreas = []
  context.annotationHitAreas = []
  hoverMarks(context, null)
}
