import type { ChartRenderers } from '#chart/engine/frames/layers/createChartRenderers.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { ChartClock } from './ChartClock.ts'
import type { ChartState } from './ChartState.ts'

/** The drawing side of a chart. It names nothing of the page, so a worker can draw with a look-alike. */
export interface PassContext extends Readonly<ChartState> {
  /** Where to draw, in CSS px. The frame points it at the right canvas, so never keep it. */
  ctx: Surface
  readonly viewport: ReadonlyViewport
  readonly renderers: ChartRenderers
  readonly clock: ChartClock
}
