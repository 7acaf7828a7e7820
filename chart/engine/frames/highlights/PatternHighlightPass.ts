import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { drawPatternArrowMarker } from './drawPatternArrowMarker.ts'
import { drawPatternCircleHighlight } from './drawPatternCircleHighlight.ts'
import { drawPatternGuideLabel } from './drawPatternGuideLabel.ts'
import { drawPatternHighlightRange } from './drawPatternHighlightRange.ts'

/** Points the user at bars: a framed range, an arrow, a circle and a callout. */
export class PatternHighlightPass extends RenderPass {
  draw(): void {
    const { context } = this
    const { patternHighlightRange: range, patternArrowMarker, patternCircleHighlight, patternGuideLabel } = context
    if (range) drawPatternHighlightRange(context, range, this.adaptiveScriptColor(range.color, 'fill'))
    if (patternArrowMarker) drawPatternArrowMarker(context, patternArrowMarker)
    if (patternCircleHighlight) drawPatternCircleHighlight(context, patternCircleHighlight)
    if (patternGuideLabel) drawPatternGuideLabel(context, patternGuideLabel)
  }

  /** A highlight on the live bar follows it, far beyond its column; and a curve that a clip cuts is smoothed another way. */
  needsFullRedraw(): boolean {
    const { patternHighlightRange, patternArrowMarker, patternCircleHighlight, patternGuideLabel } = this.context
    return !!(patternHighlightRange || patternArrowMarker || patternCircleHighlight || patternGuideLabel)
  }
}
