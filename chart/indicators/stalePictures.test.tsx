/*
 * Checks that images kept between frames never show something outdated. Both tests compare the
 * pixels on screen with those of a complete redraw in the same state, where a single differing
 * pixel fails. The first makes random changes to indicators, scale and price; the second looks at
 * a price that is still gliding and then at the chart at rest.
 */
import { expect, test, vi } from 'vitest'
import { countDifferences } from '#chart/engine/openTestChart.testing.ts'
import { OVERLAY_INDICATOR_TYPES, SUB_INDICATOR_TYPES } from '#packages/core/indicators/indicatorMeta.ts'
import { CLASSIC_LIGHT_THEME } from '#packages/core/theme/themes.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { openIndicatorChart } from './openIndicatorChart.testing.ts'

failOnLeaks()

test.each([1, 1.5])('no change of the indicators leaves a stale picture, at pixel ratio %d', (pixelRatio) => {
  const size = { width: 420, height: 400, pixelRatio }
  const { chart, context, viewport, compute, show, settle, pixels } = openIndicatorChart({ ...size, showVolume: true })
  // A seed makes a failing step repeatable, and each pixel ratio gets its own sequence.
  const random = seededRandom(pixelRatio * 10)
  const pick = <Item,>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  // One time in five there are no indicators at all; otherwise two, which may be of the same type.
  const someOf = (types: readonly string[]) => (random() < 0.2 ? [] : [compute(pick(types)), compute(pick(types))])
  let overlays = someOf(OVERLAY_INDICATOR_TYPES)
  let panels = someOf(SUB_INDICATOR_TYPES)
  // Only the colours change and the values stay, so an image kept on the strength of its values
  // alone would be stale. `#00f8` is translucent, so drawing twice over the same place would show
  // too.
  const recolored = (entries: typeof overlays) =>
    entries.map((entry) => ({ ...entry, colors: [pick(['red', '#0f0', '#00f8']), pick(['teal', '#fa0'])] }))
  const tick = () => {
    const last = viewport.getAllCandles().last!
    chart.updateLatestCandles([{ ...last, close: last.low + random() * (last.high - last.low) }])
  }
  // Each step picks one entry at random; repeated entries are there to be picked more often, such
  // as recolouring the overlays with 4 of 13.
  const changes = [
    () => (overlays = someOf(OVERLAY_INDICATOR_TYPES)),
    () => (overlays = someOf(['MA', 'ICHIMOKU', 'GMMA', 'SUPERTREND', 'ZIGZAG', 'SAR', 'NINE_TURN'])),
    () => (panels = someOf(SUB_INDICATOR_TYPES)),
    ...Array.from({ length: 4 }, () => () => (overlays = recolored(overlays))),
    () => (panels = recolored(panels)),
    () => (overlays = overlays.map(({ type }) => compute(type, { params: { period: pick([5, 9, 20]) } }))),
    () => chart.setScaleType(pick(['linear', 'log', 'percent'])),
    () => chart.setInvertScale(random() < 0.5),
    tick,
    tick,
  ]

  for (let step = 0; step < 100; step++) {
    pick(changes)()
    show(...overlays, ...panels)
    // Read before the redraw: this is the picture that may be stale.
    const shown = pixels()
    context.redraw()
    settle()
    expect(countDifferences(shown, pixels()), `step ${step}`).toBe(0)
  }
})

test.each([1, 1.5, 2])('a glide between kept images looks like full frames, at pixel ratio %d', (pixelRatio) => {
  const options = { width: 420, height: 400, pixelRatio, showVolume: true }
  const { chart, context, viewport, setSize, show, frame, settle, pixels } = openIndicatorChart(options)
  show('MA', 'BOLL', 'MACD')
  const fullFrames = vi.spyOn(context.renderers.subPanelPass, 'drawSubPanels')
  const changes = [
    () => {},
    () => chart.setTheme(CLASSIC_LIGHT_THEME),
    () => chart.setScaleType('log'),
    () => chart.setChartType('hollow'),
    () => setSize(500, 380),
    () => show('SAR', 'RSI'),
  ]
  for (const [step, change] of changes.entries()) {
    // A share of 0 puts the close at the bar's low and 1 at its high. The bar's extremes stay the
    // same, so the price moves without changing its high or low.
    const tick = (share: number) => {
      const last = viewport.getAllCandles().last!
      chart.updateLatestCandles([{ ...last, close: last.low + share * (last.high - last.low) }])
    }
    tick(0)
    frame()
    change()
    tick(1)
    frame()
    // The frame after the change may still draw in full. Counting starts here, and the next two
    // frames must get by with kept images.
    fullFrames.mockClear()
    frame()
    frame()
    expect(fullFrames, `step ${step}`).not.toHaveBeenCalled()
    const midway = pixels()
    context.renderPipeline.render()
    context.renderPipeline.renderSync()
    expect(countDifferences(midway, pixels()), `step ${step}, midway`).toBe(0)

    settle()
    const atRest = pixels()
    // Proves that the picture was taken during the glide. Had the price already arrived, the
    // midway comparison would have tested a chart at rest.
    expect(countDifferences(midway, atRest), `step ${step}, moved`).toBeGreaterThan(0)
    context.redraw()
    settle()
    expect(countDifferences(atRest, pixels()), `step ${step}, at rest`).toBe(0)
  }
})
