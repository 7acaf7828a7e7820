import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { CrispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import type { SeriesCaches } from '#chart/engine/series/SeriesCaches.ts'
import type { SeriesOptions } from '#chart/engine/series/seriesOptions.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import type { SeriesBuffers } from './SeriesBuffers.ts'

/** The colours that a script gives to bars, by index in the whole series. */
export type ScriptBarcolors = readonly (string | null | undefined)[]

/** What a draw rule gets for one frame. */
export interface SeriesDrawContext {
  ctx: Surface
  metrics: CrispLineMetrics
  viewport: ReadonlyViewport
  style: CandleRenderStyle
  options: Readonly<SeriesOptions>
  caches: SeriesCaches
  /** The positions that thinning keeps, in ascending order. It is null when all bars are drawn. */
  dsSortedIndices: Int32Array | null
  /** These buffers are empty when the rule starts. */
  buffers: SeriesBuffers
  scriptBarcolors: ScriptBarcolors | null
}

/** Draws one chart type. There is at least one bar, and the surface's state is restored afterwards. */
export type DrawRule = (context: SeriesDrawContext, bars: VisibleBars) => void

/** The colours of the price series, whatever its chart type. */
export type CandleRenderStyle = Readonly<ReturnType<typeof candleStyleOf>>

export function candleStyleOf({ colors }: ThemeConfig) {
  const limitUp = colors.limitUp ?? colors.bullish
  const limitDown = colors.limitDown ?? colors.bearish
  return {
    bullishColor: colors.bullish,
    bearishColor: colors.bearish,
    bullishWickColor: colors.bullish,
    bearishWickColor: colors.bearish,
    bullishFillColor: colors.bullishFill,
    bearishFillColor: colors.bearishFill,
    limitUpColor: limitUp,
    limitDownColor: limitDown,
    limitUpWickColor: limitUp,
    limitDownWickColor: limitDown,
    lineColor: colors.line ?? colors.bullish,
  }
}
