import { GridRenderer } from '#chart/engine/axes/GridRenderer.ts'
import type { PassContext, TrackedContext } from '#chart/engine/context/PassContext.ts'
import { CrosshairRenderer } from '#chart/engine/crosshair/CrosshairRenderer.ts'
import { PatternHighlightPass } from '#chart/engine/highlights/PatternHighlightPass.ts'
import { LegendPass } from '#chart/engine/legend/LegendPass.ts'
import type { SubIndicatorPainter } from '#chart/engine/panels/indicators/SubIndicatorPainter.ts'
import { SubPanelPass } from '#chart/engine/panels/SubPanelPass.ts'
import { VolumeRenderer } from '#chart/engine/panels/volume/VolumeRenderer.ts'
import type {
  AnalysesPainter,
  HighLowPainter,
  IndicatorPainter,
  MarksPainter,
  ScriptPainter,
} from '#chart/engine/parts.ts'
import { PriceLinePass } from '#chart/engine/price-line/PriceLinePass.ts'
import { CandlestickRenderer } from '#chart/engine/series/CandlestickRenderer.ts'
import { ComparisonSeriesPass } from '#chart/engine/series/comparison/ComparisonSeriesPass.ts'
import { PointFigureRenderer } from '#chart/engine/series/point-figure/PointFigureRenderer.ts'
import { VolumeProfileRenderer } from '#chart/engine/volume-profile/VolumeProfileRenderer.ts'

/** The painters that higher folders supply. */
interface ForeignPainters {
  indicatorRenderer?: IndicatorPainter
  subIndicatorRenderer?: SubIndicatorPainter
  analysesRenderer?: AnalysesPainter
  scriptRenderer?: ScriptPainter
  highLowPass?: HighLowPainter
}

/** Draws the chart again once a painter's code has loaded. */
export type RedrawAfter = (load: Promise<void>) => void

export type PainterFactories = {
  [Name in keyof ForeignPainters]: (context: PassContext, redrawAfter: RedrawAfter) => ForeignPainters[Name]
}

/** All renderers of a chart. `layers.ts` gives the order in which they draw. */
export interface ChartRenderers extends ForeignPainters {
  candlestickRenderer: CandlestickRenderer
  pointFigureRenderer: PointFigureRenderer
  highlightPass: PatternHighlightPass
  gridRenderer: GridRenderer
  overlayPass: ComparisonSeriesPass
  subPanelPass: SubPanelPass
  volumeRenderer: VolumeRenderer
  priceLinePass: PriceLinePass
  legendPass: LegendPass
  crosshairRenderer: CrosshairRenderer
  volumeProfileRenderer: VolumeProfileRenderer
  /** The marks part sets this once its code has loaded. */
  marksRenderer?: MarksPainter
}

/** What drawing a whole frame needs. Unlike a single pass, it sees every renderer. */
export interface FrameContext extends TrackedContext {
  readonly renderers: ChartRenderers
}

/** The context has no `renderers` yet: a constructor may keep the context, but must not look for other renderers in it. */
export function createChartRenderers(
  context: PassContext,
  foreign: PainterFactories,
  redrawAfter: RedrawAfter,
): ChartRenderers {
  return {
    candlestickRenderer: new CandlestickRenderer(context.ctx, context.viewport, context.theme, context.clock),
    pointFigureRenderer: new PointFigureRenderer(context.ctx, context.viewport, context.theme),
    overlayPass: new ComparisonSeriesPass(context),
    gridRenderer: new GridRenderer(context),
    priceLinePass: new PriceLinePass(context),
    crosshairRenderer: new CrosshairRenderer(context),
    highlightPass: new PatternHighlightPass(context),
    subPanelPass: new SubPanelPass(context),
    volumeRenderer: new VolumeRenderer(context),
    legendPass: new LegendPass(context),
    volumeProfileRenderer: new VolumeProfileRenderer(context),
    indicatorRenderer: foreign.indicatorRenderer?.(context, redrawAfter),
    subIndicatorRenderer: foreign.subIndicatorRenderer?.(context, redrawAfter),
    analysesRenderer: foreign.analysesRenderer?.(context, redrawAfter),
    scriptRenderer: foreign.scriptRenderer?.(context, redrawAfter),
    highLowPass: foreign.highLowPass?.(context, redrawAfter),
  }
}
