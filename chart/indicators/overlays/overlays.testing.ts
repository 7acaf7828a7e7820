/*
 * Gives overlay tests a chart and made-up indicator data, and reports what was drawn. `overlayOf`
 * turns short recipes into full columns; `openOverlayChart` wraps a test chart with `paint`, which
 * shows the overlays, redraws them on a cleared canvas and returns the recorded texts and strokes
 * along with a way to probe pixels.
 */
import { vi } from 'vitest'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import type { TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { openIndicatorChart } from '#chart/indicators/openIndicatorChart.testing.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'

/** Nothing else on a chart has this colour. */
export const INK = '#ff00ff'
/**
 * Index of the last of the 300 bars.
 */
export const LAST = 299

/** A constant, a function of the bar's index, or values at some indexes. */
type SeriesRecipe = number | ((index: number) => number) | Record<number, number>

/** An overlay with made-up series on the test chart's 300 bars. */
export function overlayOf(
  type: string,
  series: Record<string, SeriesRecipe>,
  colors = [INK],
  config?: Partial<IndicatorConfig>,
): SubIndicatorEntry {
  // An index that a record leaves out becomes NaN, so `{ 270: 110 }` is a column with one value
  // and 299 gaps.
  const toColumn = (recipe: SeriesRecipe) =>
    Float64Array.from({ length: LAST + 1 }, (_, i) =>
      typeof recipe === 'number' ? recipe : typeof recipe === 'function' ? recipe(i) : (recipe[i] ?? NaN),
    )
  const values = Object.fromEntries(Object.entries(series).map(([name, recipe]) => [name, toColumn(recipe)]))
  return {
    type,
    title: '',
    result: { type, values },
    colors,
    config: config && createIndicatorInstance(type, { ...config, panelId: 'main' }),
  }
}

/** A chart whose `paint` draws the overlays once more, alone, and tells what that put on the canvas. */
export function openOverlayChart(options?: TestChartOptions) {
  // Volume is off unless the caller's options turn it back on.
  const opened = openIndicatorChart({ showVolume: false, ...options })
  const { context, viewport } = opened

  function paint(...overlays: Parameters<typeof opened.show>) {
    opened.show(...overlays)
    const { ctx, renderers } = context
    const texts: { text: string; y: number; color: unknown }[] = []
    const strokes: { color: unknown; width: number; dash: string }[] = []
    // Bound before the spies take over, so each spy can record a call and still draw it without
    // calling itself.
    const fillText = ctx.fillText.bind(ctx)
    const stroke = ctx.stroke.bind(ctx)
    const spies = [
      vi.spyOn(ctx, 'fillText').mockImplementation((text, x, y) => {
        texts.push({ text, y, color: ctx.fillStyle })
        fillText(text, x, y)
      }),
      vi.spyOn(ctx, 'stroke').mockImplementation(() => {
        strokes.push({
          color: ctx.strokeStyle,
          width: Number(ctx.lineWidth.toFixed(2)),
          dash: ctx.getLineDash().join(),
        })
        stroke()
      }),
    ]
    const { width, height, padding } = viewport.getConfig()
    // Wipes what `show` or an earlier `paint` left, so that any ink found later comes from the
    // three passes below.
    ctx.clearRect(0, 0, width, height)
    // Fills go first, so that lines cover them. The value tags come last, since drawing the lines
    // is what registers them.
    renderers.indicatorRenderer!.renderOverlayFills()
    renderers.indicatorRenderer!.renderOverlays()
    renderers.indicatorRenderer!.flushOverlayValueTags({ top: padding.top, bottom: height - padding.bottom }, [])
    // Restored on every call; otherwise the next `paint` would wrap these spies.
    for (const spy of spies) spy.mockRestore()

    const image = opened.pixels()
    /** Red, green, blue and alpha where the bar and the price meet. */
    const pixelAt = (index: number, price: number) => {
      // Four bytes a pixel, row after row: x 3, y 2 in an image 100 wide starts at 4 × 203 = 812.
      // Chart coordinates are used as image pixels without scaling.
      const at = 4 * (Math.floor(viewport.priceToY(price)) * image.width + Math.floor(viewport.indexToX(index)))
      return [...image.data.subarray(at, at + 4)]
    }
    return {
      texts,
      strokes,
      words: texts.map(({ text }) => text),
      pixelAt,
      // The canvas was cleared to transparent, so any alpha above zero means something was drawn
      // there, whatever its colour.
      isInked: (index: number, price: number) => pixelAt(index, price)[3]! > 0,
    }
  }
  return { ...opened, paint }
}
