/*
 * Runs the layers of findings through the steps of a frame. `beginFrame` comes first: it empties
 * the hit areas, refreshes the provided marks and prepares the shared label board. The draw
 * methods then let each layer draw its shapes and queue its labels, which `drawPlotMarks` puts on
 * the canvas at its end. The findings themselves stay in the context and the registry, so the
 * layers read them from there.
 */
import { AnalysisAnnotationPass } from '#chart/engine/annotations/AnalysisAnnotationPass.ts'
import { drawAnnotationTooltip } from '#chart/engine/annotations/drawAnnotationTooltip.ts'
import { DivergenceMarksPass } from '#chart/engine/divergence/DivergenceMarksPass.ts'
import { ResonanceMarksPass } from '#chart/engine/divergence/ResonanceMarksPass.ts'
import { AgentIndicatorNotesPass } from '#chart/engine/notes/AgentIndicatorNotesPass.ts'
import type { MarksPainter } from '#chart/engine/parts.ts'
import { GapMarkPass } from '#chart/engine/patterns/GapMarkPass.ts'
import { PatternRecognitionPass } from '#chart/engine/patterns/PatternRecognitionPass.ts'
import { WyckoffPass } from '#chart/engine/patterns/WyckoffPass.ts'
import type { IndicatorTools } from './indicatorPanels.ts'
import { LabelBoard } from './labels/LabelBoard.ts'
import type { MarksContext, MarksLayer } from './MarksLayer.ts'
import { MarksPass } from './providers/MarksPass.ts'
import type { MarksRegistry } from './providers/MarksRegistry.ts'

/**
 * Draws all layers of findings. Their order here is the order in which they choose places for their labels: the few
 * that sum up an analysis come before the many that mark single bars.
 */
export class MarksRenderer implements MarksPainter {
  private readonly labels: LabelBoard
  private readonly annotationPass: AnalysisAnnotationPass
  private readonly resonancePass: ResonanceMarksPass
  private readonly divergencePass: DivergenceMarksPass
  private readonly patternPass: PatternRecognitionPass
  private readonly wyckoffPass: WyckoffPass
  private readonly marksPass: MarksPass
  private readonly gapPass: GapMarkPass
  private readonly notesPass: AgentIndicatorNotesPass
  private readonly layers: readonly MarksLayer[]

  constructor(
    private readonly context: MarksContext,
    registry: MarksRegistry,
    tools: IndicatorTools,
  ) {
    // One board serves all layers; with separate boards they could not see each other's labels and
    // would overlap.
    const labels = (this.labels = new LabelBoard(context))
    // This list serves the question whether any layer has content. The order of drawing, and so of
    // claiming space, follows from the calls in the draw methods.
    this.layers = [
      (this.annotationPass = new AnalysisAnnotationPass(context, labels)),
      (this.resonancePass = new ResonanceMarksPass(context, labels)),
      (this.divergencePass = new DivergenceMarksPass(context, labels, tools)),
      (this.patternPass = new PatternRecognitionPass(context, labels)),
      (this.wyckoffPass = new WyckoffPass(context, labels)),
      (this.marksPass = new MarksPass(context, labels, registry)),
      (this.gapPass = new GapMarkPass(context, labels)),
      (this.notesPass = new AgentIndicatorNotesPass(context, labels, tools)),
    ]
  }

  /**
   * A registered provider keeps the painter busy even while it has no marks: `beginFrame` is where
   * the provided marks are refreshed, so frames must still be asked for.
   */
  isIdle(): boolean {
    return !this.needsFullRedraw() && !this.marksPass.hasProviders()
  }

  /** Any content needs a full frame: every layer has slanted or round shapes, or labels that avoid the live bar. */
  needsFullRedraw(): boolean {
    return this.layers.some((layer) => layer.hasContent())
  }

  /**
   * The arrays are replaced, not emptied, so a list that someone still holds from the last frame
   * keeps its entries. The refresh comes before the content check, because it may change what the
   * layer of provided marks has. Without content the board is not prepared, and `paint` then skips
   * every layer.
   */
  beginFrame(): void {
    const { context } = this
    context.barMarkHitAreas = []
    context.annotationHitAreas = []
    context.divergenceHoverTargets = []
    context.agentNoteHoverTargets = []
    this.marksPass.refresh()
    if (this.needsFullRedraw()) this.labels.begin()
  }

  drawAnalysisAnnotations(): void {
    this.paint(this.annotationPass, (pass) => pass.drawAnalysisAnnotations())
  }

  /**
   * The calls run in order of claim: a resonance label gets its place before a pattern's, and a
   * gap's label takes what is left. Drawing the queue last puts the texts over the lines of all
   * these layers, including labels queued by `drawAnalysisAnnotations` earlier in the frame.
   */
  drawPlotMarks(): void {
    this.paint(this.resonancePass, (pass) => pass.drawResonanceMarks())
    this.paint(this.divergencePass, (pass) => pass.drawDivergenceMarks())
    this.paint(this.patternPass, (pass) => pass.draw())
    this.paint(this.wyckoffPass, (pass) => pass.draw())
    this.paint(this.marksPass, (pass) => pass.drawMarks())
    this.paint(this.gapPass, (pass) => pass.draw())
    this.labels.drawQueued()
  }

  drawTimeAxisMarks(): void {
    this.paint(this.marksPass, (pass) => pass.drawTimeAxisMarks())
  }

  drawPanelMarks(): void {
    this.paint(this.divergencePass, (pass) => pass.drawSubPanelDivergence())
    this.paint(this.notesPass, (pass) => pass.drawAgentIndicatorNotes())
  }

  hasTooltip(): boolean {
    return this.marksPass.hasTooltip()
  }

  drawTooltip(): void {
    this.marksPass.drawTooltip()
  }

  /**
   * Needs both the annotation and its position. `setAnalysisAnnotations` in `ChartMarks` clears
   * the two together, so a card from an old list does not stay open.
   */
  drawAnnotationTooltip(): void {
    const { hoveredAnnotation, annotationTooltipPos } = this.context
    if (hoveredAnnotation && annotationTooltipPos)
      drawAnnotationTooltip(this.context, hoveredAnnotation, annotationTooltipPos)
  }

  /**
   * Skips a layer without findings, and every layer while no bars are loaded, since findings are
   * placed by bars. Saving and restoring keeps one layer's clip, dash and colours from reaching
   * the next.
   */
  private paint<Layer extends MarksLayer>(layer: Layer, draw: (layer: Layer) => void): void {
    const { ctx, viewport } = this.context
    if (!layer.hasContent() || viewport.getAllCandles().length === 0) return
    ctx.save()
    draw(layer)
    ctx.restore()
  }
}
