/*
 * Tests the overlay renderer on whole charts: room for the value tags, sane numbers on extreme
 * bars, equal pixels from a copied state, and fills and tags that keep clear of candles, counts
 * and the price. A test opens its chart, shows overlays on it, and reads the canvas, the label
 * boxes or the recorded calls. Where a test builds an `IndicatorRenderer` itself, it passes an
 * object derived from a context but with its own `ctx`, then runs fills, overlays and value tags
 * in that order.
 */
import { expect, test, vi } from 'vitest'
import { generateBars, type BarRecipe } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartState } from '#chart/engine/context/ChartState.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { clearSurface, type Surface } from '#chart/engine/frames/Surface.ts'
import { countDifferences } from '#chart/engine/openTestChart.testing.ts'
import { openIndicatorChart } from '#chart/indicators/openIndicatorChart.testing.ts'
import { VALUE_TAG_HEIGHT } from '#chart/indicators/value-tags/layoutValueTags.ts'
import { OVERLAY_INDICATOR_TYPES } from '#packages/core/indicators/indicatorMeta.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { IndicatorRenderer } from './IndicatorRenderer.ts'
import { overlayDispatch } from './overlayDispatch.ts'
import { LAST, openOverlayChart, overlayOf } from './overlays.testing.ts'

failOnLeaks()

const ALL_TYPES = [...new Set([...OVERLAY_INDICATOR_TYPES, ...overlayDispatch.keys()])]

/** A surface that draws nothing, and notes every call with a number or a text that makes no sense. */
function watchfulSurface(real: Surface, faults: Set<string>): Surface {
  const isNonsense = (value: unknown) =>
    typeof value === 'number' ? !Number.isFinite(value) : /NaN|Infinity|undefined|--/.test(String(value))
  return new Proxy(real, {
    get(_, name: keyof Surface) {
      const member = real[name]
      if (typeof member !== 'function') return member
      // These two must return real measurements. They are bound because a native canvas method
      // throws when its `this` is a proxy.
      if (name === 'getTransform' || name === 'measureText') return member.bind(real)
      return (...args: unknown[]) => args.some(isNonsense) && faults.add(`${name}(${args.join()})`)
    },
    // The comparison with null is true either way. A `set` trap that returned something falsy
    // would make the assignment throw in a module.
    set: (_, name, value) => (isNonsense(value) && faults.add(`${String(name)} = ${value}`)) !== null,
  })
}

test('a view of the latest bar leaves room for the value tags of each overlay, and for no others', () => {
  const { context, viewport, show } = openIndicatorChart()
  const faults = ALL_TYPES.filter((type) => {
    show(type)
    const tags = context.labelBoxes.filter(({ height }) => height === VALUE_TAG_HEIGHT)
    const isCovered = tags.some(({ x }) => x < viewport.indexToX(LAST) + viewport.getCandleWidth() / 2)
    // A right offset of 6 bars passes for a type with tags and is a fault for one without.
    return isCovered || viewport.getRightOffsetBars() > (tags.length > 0 ? 8 : 4)
  })
  expect(faults).toEqual([])
})

test.each<BarRecipe>([
  { count: 0 },
  { count: 1 },
  { count: 400, volatility: 0 },
  { count: 400, price: 1e-8 },
  { count: 400, price: 1e7 },
  { count: 400, price: -37 },
])('every overlay stays sane on %o, on every scale and past both ends', (recipe) => {
  const { chart, context, viewport, show } = openIndicatorChart({ bars: generateBars(recipe) })
  const faults = new Set<string>()
  // Inherits everything but `ctx`, so the changes of scale and pan below reach this renderer too.
  const renderer = new IndicatorRenderer(
    Object.create(context, { ctx: { value: watchfulSurface(context.ctx, faults) } }),
  )
  show(...ALL_TYPES)
  for (const scale of ['linear', 'log', 'percent'] as const) {
    for (const panPx of [0, 1e5, -1e5]) {
      chart.setScaleType(scale)
      // Flips on each of the nine passes, so every scale is drawn both ways up.
      chart.setInvertScale(!viewport.getInvertScale())
      viewport.pan(panPx)
      renderer.renderOverlayFills()
      renderer.renderOverlays()
      renderer.flushOverlayValueTags({ top: 0, bottom: 400 })
    }
  }
  expect([...faults]).toEqual([])
})

test('draws the same pixels off screen, from a posted copy of the state', () => {
  const { context, viewport, show } = openIndicatorChart({
    pixelRatio: 2,
    bars: generateBars({ count: 700, volatility: 0.02 }),
  })
  show(...ALL_TYPES)
  // `structuredClone` throws on a function, so this also proves that the state can be posted. The
  // viewport is handed over below as it is, not as a copy.
  const state = structuredClone(
    Object.fromEntries(Object.keys(new ChartState()).map((key) => [key, context[key as keyof ChartState]])),
  )
  const pictureOn = (canvas: HTMLCanvasElement | OffscreenCanvas, source: object) => {
    const ctx = Object.assign(canvas, { width: 1600, height: 1000 }).getContext('2d', {
      willReadFrequently: true,
    }) as Surface
    clearSurface(ctx, 2)
    // Each picture gets its own label boxes, so that those of the first cannot move the tags of
    // the second.
    const renderer = new IndicatorRenderer(
      Object.create(source, { ctx: { value: ctx }, labelBoxes: { value: [] } }) as PassContext,
    )
    renderer.renderOverlayFills()
    renderer.renderOverlays()
    renderer.flushOverlayValueTags({ top: 0, bottom: 400 })
    return ctx.getImageData(0, 0, 1600, 1000)
  }
  const onPage = pictureOn(document.createElement('canvas'), context)
  // Two pictures of nothing but zeros would be equal as well.
  expect(onPage.data.some(Boolean)).toBe(true)
  expect(countDifferences(onPage, pictureOn(new OffscreenCanvas(1, 1), { ...state, viewport }))).toBe(0)
})

test.each([
  overlayOf('BOLL', { upper: 130, middle: 125, lower: 70 }),
  overlayOf('ICHIMOKU', { tenkan: 70, kijun: 70, senkouA: 130, senkouB: 70 }),
  overlayOf('HALFTREND', { up: 70, down: {}, atrHigh: 130, atrLow: 70 }),
  overlayOf('GMMA', { a: 130, b: 70 }),
])('candles keep their colours inside the fill of $type', (overlay) => {
  // Every candle is a rising body from 90 to 110 without wicks, while the overlays span 70 to 130.
  const bars = generateBars({ count: 300 }).map((bar) => ({ ...bar, open: 90, low: 90, close: 110, high: 110 }))
  const { context, viewport, show, pixels } = openIndicatorChart({ bars })
  show(overlay)
  const { data, width } = pixels()
  const colorAt = (price: number) => {
    const at = 4 * (Math.floor(viewport.priceToY(price)) * width + Math.floor(viewport.indexToX(270)))
    return `#${[...data.subarray(at, at + 3)].map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
  }
  expect(colorAt(101)).toBe(context.theme.colors.bullish.toLowerCase())
  // 118 lies above the body but inside the fill. Without this check, a fill that was never drawn
  // would pass.
  expect(colorAt(118)).not.toBe(context.theme.colors.background)
})

test('a tag gives way to the latest counts, and none shows for a value outside the plot', () => {
  const { viewport, paint } = openOverlayChart()
  const frame = overlayOf('MA', { high: 120, low: 80 })
  const count = overlayOf('NINE_TURN', { up: { [LAST]: 8 }, upAnchor: 110 })
  const countY = paint(frame, count).texts[0]!.y + 6
  // Puts the upper line at the price where the count stands, so its tag has to move away.
  const band = overlayOf('ENVELOPE', { upper: viewport.yToPrice(countY), lower: 85 })
  expect(Math.abs(paint(frame, count, band).texts[1]!.y - countY)).toBeGreaterThan(10)

  // Moves 120 to 4 pixels above the plot: with a top padding of 20 and the price at 50, the pan is
  // -34, which leads to 16.
  viewport.panVertical(viewport.getConfig().padding.top - 4 - viewport.priceToY(120))
  expect(viewport.priceToY(120)).toBeCloseTo(viewport.getConfig().padding.top - 4)
  expect(paint(frame, overlayOf('VWAP', { vwap: 120 })).words).toEqual([])
})

test('twenty tags at one price in a low chart: the same ones show, in order and off the last candle, while the price ticks', () => {
  const bars = generateBars({ count: 300 })
  // The closes tried below, 99.99 to 100.02, stay within this low and high, so no tick widens the
  // bar's range.
  const last = { ...bars.at(-1)!, open: 100, close: 100, high: 100.02, low: 99.98 }
  const { chart, context, viewport, show, settle } = openIndicatorChart({
    height: 120,
    showVolume: false,
    bars: bars.with(-1, last),
  })
  // One colour for each overlay, from #100010 to #100023, by which its tags can be told apart.
  const colors = Array.from({ length: 20 }, (_, i) => `#${(0x100010 + i).toString(16)}`)
  show(...colors.map((color) => overlayOf('BOLL', { upper: 100, lower: 100 }, [color])))
  // The user may push the last candle under the tags.
  viewport.setRightEdgeWithCandleWidth(LAST, 8)

  const tagsAt = (close: number) => {
    chart.updateLatestCandles([{ ...last, close }])
    settle()
    const { ctx } = context
    const tags: { color: unknown; top: number }[] = []
    const boxes = vi.spyOn(ctx, 'roundRect')
    // Each fill takes the latest recorded `roundRect` call. Only a radius of half the tag height
    // counts as a tag; a fill with no recorded box left gets no radius and is passed over.
    const fills = vi.spyOn(ctx, 'fill').mockImplementation(() => {
      const [, top = NaN, , , radius] = boxes.mock.calls.pop() ?? []
      if (radius === VALUE_TAG_HEIGHT / 2) tags.push({ color: ctx.fillStyle, top })
    })
    context.renderPipeline.renderSync()
    for (const spy of [boxes, fills]) spy.mockRestore()
    return tags
  }
  const atRest = tagsAt(100)
  expect(atRest.length).toBeGreaterThan(1)
  for (const close of [100.01, 99.99, 100.02]) {
    const tags = tagsAt(close)
    const badge = context.renderers.priceLinePass.getPlotIntrusion()
    const priceY = viewport.priceToY(close)
    // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.58 pixels. Colours and
    // their order must match exactly.
    expect(tags).toEqual(atRest.map(({ color, top }) => ({ color, top: expect.closeTo(top, -0.5) })))
    expect(tags.map(({ top }) => top)).toEqual(tags.map(({ top }) => top).toSorted((a, b) => a - b))
    // Touching is allowed: with a badge from 50 to 70, a tag at 34 ends at 50 and passes, while
    // one at 35 overlaps. Without a badge, no tag may lie across the price itself.
    expect(tags.filter(({ top }) => top < (badge?.bottom ?? priceY) && top + 16 > (badge?.top ?? priceY))).toEqual([])
  }
})
