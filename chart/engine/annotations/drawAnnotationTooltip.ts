import { contains, type Rect } from '#chart/engine/frames/Surface.ts'
import { fromHitRect, isLabelSized } from '#chart/engine/input/targets/hitAreas.ts'
import { drawTextCard, grown } from '#chart/engine/marks/labels/drawTextCard.ts'
import type { MarksContext } from '#chart/engine/marks/MarksLayer.ts'
import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** In CSS px: how far a label's place reaches, and the place of an annotation without one. */
const ANCHOR = { margin: 2, size: 8 }

/** Draws the card with the detail of a hovered line or range, beside the labels rather than over them. */
export function drawAnnotationTooltip(context: MarksContext, annotation: AnalysisAnnotation, position: Point): void {
  const { annotationHitAreas } = context
  const { kind, detail, text: title, color } = annotation
  const isDrawn = annotationHitAreas.some((area) => area.annotation === annotation)
  if (!isDrawn || !detail || (kind !== 'hline' && kind !== 'range')) return
  drawTextCard(context, anchorAt(context, position), { title, body: [detail], color })
}

function anchorAt({ annotationHitAreas }: MarksContext, position: Point): Rect {
  const labels = annotationHitAreas.filter(isLabelSized).map(({ rect }) => fromHitRect(rect))
  return (
    labels.find((label) => contains(grown(label, ANCHOR.margin), position)) ??
    grown({ ...position, width: 0, height: 0 }, ANCHOR.size / 2)
  )
}
