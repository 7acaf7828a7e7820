import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { drawPatternArrowMarker } from './arrows.ts'
import { drawPatternGuideLabel } from './drawPatternGuideLabel.ts'
import { drawPatternHighlightRange } from './drawPatternHighlightRange.ts'
import { placeBar, type PatternCircleHighlight } from './highlights.ts'

const CIRCLE = { widthShare: 0.8, minRadiusXPx: 10, minRadiusYPx: 14, paddingYPx: 8, dash: [6, 3] }

/** Draws the highlights that point the user at bars: a framed range, an arrow, a circle and a callout. */
export class PatternHighlightPass extends RenderPass {
  draw(): void {
    const { context } = this
    const { patternHighlightRange: range, patternArrowMarker, patternCircleHighlight, patternGuideLabel } = context
    if (range) drawPatternHighlightRange(context, range, this.adaptiveScriptColor(range.color, 'fill'))
    if (context.isReplay) return
    if (patternArrowMarker) drawPatternArrowMarker(context, patternArrowMarker)
    if (patternCircleHighlight) drawPatternCircleHighlight(context, patternCircleHighlight)
    if (patternGuideLabel) drawPatternGuideLabel(context, patternGuideLabel)
  }

  /**
   * Any highlight needs full frames. One on the live bar moves far outside its column, and a clipped curve is smoothed
   * differently.
   */
  needsFullRedraw(): boolean {
    const { isReplay, patternHighlightRange, patternArrowMarker, patternCircleHighlight, patternGuideLabel } =
      this.context
    // What others point at may lie ahead of a replay. What the user chooses or finds is among the bars that it shows.
    if (isReplay) return patternHighlightRange?.previewId !== undefined || patternHighlightRange?.isClosable === true
    return !!(patternHighlightRange || patternArrowMarker || patternCircleHighlight || patternGuideLabel)
  }
}

function drawPatternCircleHighlight(context: PassContext, circle: PatternCircleHighlight): void {
  const { ctx, viewport } = context
  const bar = placeBar(context, circle.index)
  if (!bar) return
  const plot = getPlotClipRect(viewport.getConfig())
  const radiusX = Math.max(viewport.getCandleWidth() * CIRCLE.widthShare, CIRCLE.minRadiusXPx)
  const radiusY = Math.min(
    Math.max((bar.bottom - bar.top) / 2 + CIRCLE.paddingYPx, CIRCLE.minRadiusYPx),
    plot.height / 2,
  )
  const y = Math.min(Math.max((bar.top + bar.bottom) / 2, plot.y + radiusY), plot.y + plot.height - radiusY)

  ctx.save()
  ctx.fillStyle = ctx.strokeStyle = circle.color
  ctx.lineWidth = 2
  ctx.setLineDash(CIRCLE.dash)
  ctx.beginPath()
  ctx.ellipse(bar.x, y, radiusX, radiusY, 0, 0, 2 * Math.PI)
  ctx.globalAlpha = 0.8
  ctx.stroke()
  ctx.globalAlpha = 0.04
  ctx.fill()
  ctx.restore()
}
