import type { ChartCallbacks } from '#chart/engine/ChartControllerOptions.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import {
  toHitRect,
  type AgentNoteHoverTarget,
  type AnnotationHitArea,
  type BarMarkHitArea,
  type DivergenceHoverTarget,
} from '#chart/engine/input/targets/hitAreas.ts'
import { wickEnds } from '#chart/engine/series/primitives/barGeometry.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { LabelBoard, LabelSide } from './labels/LabelBoard.ts'

/** The context of a pass that draws only on the page. Such a pass can also record hit areas and call the host. */
export interface MarksContext extends PassContext {
  readonly host: ChartCallbacks
  barMarkHitAreas: BarMarkHitArea[]
  annotationHitAreas: AnnotationHitArea[]
  divergenceHoverTargets: DivergenceHoverTarget[]
  agentNoteHoverTargets: AgentNoteHoverTarget[]
  redraw(): void
}

/**
 * The base class for one layer of findings. A layer draws its lines and areas immediately, and queues its labels on the
 * `LabelBoard` that all layers share.
 */
export abstract class MarksLayer {
  constructor(
    protected readonly context: MarksContext,
    protected readonly labels: LabelBoard,
  ) {}

  /** Whether the layer is on and has findings, in view or not. */
  abstract hasContent(): boolean

  /** Returns the bar that holds the time, unless it is not loaded or a replay still hides it. */
  protected barAt(time: number): number | undefined {
    const { viewport } = this.context
    const index = Number.isFinite(time) ? viewport.timeToIndex(time) : -1
    return index >= 0 && index <= lastKnownIndex(viewport) ? index : undefined
  }

  protected isInView(index: number): boolean {
    const { start, end } = this.context.viewport.getVisibleRange()
    return index >= start && index <= end
  }

  /** Whether a replay has not reached the time yet. */
  protected isHiddenByReplay(time: number): boolean {
    const { viewport } = this.context
    return viewport.getClipIndex() >= 0 && time > viewport.getAllCandles().time[lastKnownIndex(viewport)]!
  }

  /** Returns the y of the bar's upper and lower end on the screen. */
  protected barEnds(index: number): [top: number, bottom: number] {
    const { viewport } = this.context
    const { high, low } = viewport.getAllCandles()
    return wickEnds(viewport.priceToY(high[index]!), viewport.priceToY(low[index]!))
  }

  /** Returns the side of a high or a low that faces away from the bars. */
  protected outerSide(extreme: 'high' | 'low'): LabelSide {
    return (extreme === 'high') !== this.context.viewport.getInvertScale() ? 'above' : 'below'
  }

  protected addClickArea(id: string, rect: Rect, onClick: () => void): void {
    this.context.barMarkHitAreas.push({ id, rect: toHitRect(rect), onClick })
  }
}
