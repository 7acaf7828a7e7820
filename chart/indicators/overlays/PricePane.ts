import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { legendBox } from '#chart/engine/legend/legendRow.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { SeriesProjection } from '#chart/indicators/strokes/projectSeries.ts'
import { drawnRange, lastValueIn, type Series } from '#chart/indicators/strokes/seriesValues.ts'
import type { ValueTag } from '#chart/indicators/value-tags/drawValueTags.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

/** The price pane as one frame's overlays see it. */
export interface PricePane extends SeriesProjection {
  readonly ctx: Surface
  readonly viewport: ReadonlyViewport
  readonly plot: Rect
  readonly legend: Rect
  /** The way in which y goes as prices rise: −1, or 1 on an inverted scale. */
  readonly upward: -1 | 1
  readonly theme: ThemeConfig
  /** Sets text off from what lies behind it. */
  readonly haloColor: string
  readonly priceText: (price: number) => string
  /** Gives the series' last value in view a tag, if it has one. */
  readonly tagLastValue: (values: Series | undefined, color: string, label?: string) => void
  /** Something is written here that value tags should not cover. */
  readonly keepClear: (box: Rect) => void
}

interface TagFrame extends Pick<PricePane, 'keepClear'> {
  emitTag: (tag: ValueTag) => void
}

export function openPricePane(context: PassContext, { emitTag, keepClear }: TagFrame): PricePane {
  const { ctx, viewport, theme } = context
  const range = drawnRange(viewport)
  const yOf = (price: number) => viewport.priceToY(price)
  const priceText = (price: number) => formatPrice(context, price)
  return {
    ...range,
    ctx,
    viewport,
    plot: getPlotClipRect(viewport.getConfig()),
    legend: legendBox(context),
    upward: viewport.getInvertScale() ? 1 : -1,
    theme,
    haloColor: theme.colors.background,
    xOf: (index) => viewport.indexToX(index),
    yOf,
    isLinear: viewport.getScaleType() !== 'log',
    priceText,
    keepClear,
    tagLastValue(values, color, label) {
      const price = lastValueIn(values, range)
      if (Number.isNaN(price)) return
      emitTag({ centerY: yOf(price), text: label ? `${label} ${priceText(price)}` : priceText(price), color })
    },
  }
}
