/*
 * Takes findings from callers, writes them to the shared chart context and asks for a redraw when
 * the picture may change. The painter arrives separately through `adoptPainter`; what was set
 * before then waits in the context. Label callbacks go to the context's host, and providers of
 * marks to a registry that this object owns.
 */
import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import type { ChartCallbacks } from '#chart/engine/ChartControllerOptions.ts'
import { guardCallbacks } from '#chart/engine/context/guardCallbacks.ts'
import type { MarksPainter, MarksPart } from '#chart/engine/parts.ts'
import type { AgentNotePane } from '#packages/core/analysis/agentNotes.ts'
import type { AnalysisAnnotation } from '#packages/core/analysis/annotations.ts'
import type { PatternOverlay } from '#packages/core/analysis/patterns.ts'
import type { WyckoffOverlay } from '#packages/core/analysis/wyckoff.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import type { MarksProvider } from './providers/MarksProvider.ts'
import { MarksRegistry } from './providers/MarksRegistry.ts'

/**
 * Stores the findings of analyses in the chart's state. It draws nothing, so it can exist from the start, while the
 * code that draws is still loading.
 */
export class ChartMarks extends Owner implements MarksPart {
  readonly marksRegistry: MarksRegistry

  constructor(private readonly context: ChartContext) {
    super()
    this.marksRegistry = this.own(new MarksRegistry(context.clock))
    // After disposal no frame can find the painter in the context.
    this.own(() => (context.renderers.marksRenderer = undefined))
  }

  /**
   * A painter can arrive after the chart was closed, because its code loads on its own; it must
   * not get into the context then. One that has nothing to show causes no redraw.
   */
  adoptPainter(painter: MarksPainter): void {
    if (this.isDisposed) return
    this.context.renderers.marksRenderer = painter
    if (!painter.isIdle()) this.context.redraw()
  }

  /**
   * A provider whose id is already registered is skipped. The registry is asked again for every
   * provider, so an id that occurs twice in one list is caught too.
   */
  registerProviders(providers: readonly MarksProvider[]): void {
    for (const provider of providers) {
      if (!this.marksRegistry.getAllProviders().some(({ id }) => id === provider.id))
        this.marksRegistry.register(provider)
    }
    this.context.redraw()
  }

  /** Replaces the annotations, and closes an open card, which belonged to the old list. */
  setAnalysisAnnotations(annotations: readonly AnalysisAnnotation[]): void {
    const { context } = this
    if (isSameList(annotations, context.analysisAnnotations)) return
    context.analysisAnnotations = annotations
    // The hit areas point at the old annotations, and a pointer event before the next frame could
    // still find them.
    context.annotationHitAreas = []
    context.hoveredAnnotation = null
    context.annotationTooltipPos = null
    context.redraw()
  }

  setAgentIndicatorNotes(notes: readonly AgentNotePane[]): void {
    if (isSameList(notes, this.context.agentIndicatorNotes)) return
    this.context.agentIndicatorNotes = notes
    this.context.redraw()
  }

  setPatternAnnotations(overlay: PatternOverlay | null, enabled: boolean): void {
    const { context } = this
    const wasEnabled = context.patternAnnotationsEnabled
    context.patternOverlay = overlay
    context.patternAnnotationsEnabled = enabled
    // Switching off needs one more frame to remove the drawing, while a new overlay for a layer
    // that stays off needs none.
    if (enabled || wasEnabled) context.redraw()
  }

  setWyckoffAnnotations(overlay: WyckoffOverlay | null, enabled: boolean): void {
    const { context } = this
    const wasEnabled = context.wyckoffAnnotationsEnabled
    context.wyckoffOverlay = overlay
    context.wyckoffAnnotationsEnabled = enabled
    if (enabled || wasEnabled) context.redraw()
  }

  setOnDivergenceLabelClick(callback: ((indicatorType: string) => void) | null): void {
    this.listenToLabels({ onDivergenceLabelClick: callback ?? undefined })
  }

  setOnPatternLabelClick(callback: ((id: string) => void) | null): void {
    this.listenToLabels({ onPatternLabelClick: callback ?? undefined })
  }

  setOnWyckoffLabelClick(callback: ((structureId: string) => void) | null): void {
    this.listenToLabels({ onWyckoffLabelClick: callback ?? undefined })
  }

  /** Sets the label callbacks. Labels record click areas when they are drawn, and only while a callback is set. */
  private listenToLabels(callbacks: ChartCallbacks): void {
    if (this.isDisposed) return
    Object.assign(this.context.host, guardCallbacks(callbacks))
    // Comparing with `false` also covers the time before a painter exists, when the call gives
    // undefined.
    if (this.context.renderers.marksRenderer?.isIdle() === false) this.context.redraw()
  }
}

/**
 * Two empty lists count as the same, so a caller may pass a fresh `[]` each time without a redraw.
 * Otherwise identity decides: a list that was changed in place goes unnoticed, so changes need a
 * new array.
 */
function isSameList(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a === b || a.length + b.length === 0
}
