import type { DirtyRegionTracker } from '#chart/engine/frames/DirtyRegionTracker.ts'
import type { LabelBox } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import type { SubIndicatorPainter } from '#chart/engine/panels/indicators/SubIndicatorPainter.ts'
import type { AnalysesPainter, MarksPainter, ScriptPainter } from '#chart/engine/parts.ts'
import type { SeriesRenderers } from '#chart/engine/series/derived/derivedAxis.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { ChartClock } from './ChartClock.ts'
import type { ChartState } from './ChartState.ts'

/** All that drawing code may know of a chart. It names nothing of the page, so the render worker can supply one too. */
export interface PassContext extends Readonly<ChartState> {
  /** The surface to draw on, in CSS px. It changes from canvas to canvas within a frame, so never store it. */
  ctx: Surface
  readonly viewport: ReadonlyViewport
  readonly renderers: PeerRenderers
  readonly clock: ChartClock
  /** The labels that this frame has put on the price pane so far. Whoever draws one adds its box; later ones avoid it. */
  labelBoxes: LabelBox[]
}

/** The context of code that marks what the next frame has to draw. */
export interface TrackedContext extends PassContext {
  readonly dirtyTracker: DirtyRegionTracker
}

/**
 * What passes may ask of each other. Add new needs here, because importing the other pass would create an import cycle.
 */
interface PeerRenderers extends SeriesRenderers {
  readonly gridRenderer: AxisLabels
  readonly priceLinePass: PriceBadge
  readonly volumeRenderer: VolumePainter
  readonly volumeProfileRenderer: { pillBoxes(): Rect[] }
  readonly subIndicatorRenderer?: SubIndicatorPainter
  readonly analysesRenderer?: Pick<AnalysesPainter, 'hasTooltip' | 'getDowTheoryLegend'>
  readonly marksRenderer?: Pick<MarksPainter, 'hasTooltip'>
  readonly scriptRenderer?: Pick<ScriptPainter, 'drawSubPanel'>
}

/** The boxes of the labels on both axes, as they were last drawn. */
interface AxisLabels {
  getPriceAxisLabels(): readonly Rect[]
  getTimeAxisLabels(): readonly Rect[]
}

interface PriceBadge {
  /** The boxes of the price badge and the countdown, as they were last drawn. */
  shownBoxes(): readonly Rect[]
  /** Whether the badge has already painted over this label of the price axis. */
  hides(label: Rect): boolean
}

export interface VolumeReadout {
  metric: number
  ma: number | undefined
  maPeriod: number | undefined
  /** True when the visible bars have no volume, so that their turnover is shown instead. */
  turnover: boolean
}

/** The bars of the volume panel and their scale. */
interface VolumePainter {
  render(): void
  getPanelRect(): { top: number; height: number }
  getMaColor(): string
  scaleMax(): number
  showsTurnover(): boolean
  volumeToY(value: number): number | undefined
  readoutAt(index: number): VolumeReadout | undefined
}
