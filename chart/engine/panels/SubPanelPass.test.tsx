/*
 * Checks the panels below the price pane by painting test charts and reading back the texts and
 * pixels on the main and overlay canvases. Typically a test opens a chart, adds panels with
 * showPanels, moves the pointer or changes the data, and compares the picture with the position
 * that the layout gave each panel. Stub painters take the place of the real one where a test must
 * control or capture what is painted. The last two tests call the label and script helpers
 * directly, without a chart.
 */
import { beforeAll, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { countDifferences, openTestChart, type TestChart } from '#chart/engine/openTestChart.testing.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { derivedSlotsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { subPanelAxisLabels } from './drawSubPanelYAxis.ts'
import type { SubIndicatorPainter, SubIndicatorPlot } from './indicators/SubIndicatorPainter.ts'
import { panelEntry, pointAt, showPanels, textsDrawn } from './panels.testing.ts'
import { getScriptOutputsForPanel } from './scriptPanelKey.ts'

failOnLeaks()
beforeAll(() => speak('en'))

/**
 * Tests find what was drawn by searching the pixels for these colours, so nothing else in the
 * picture may use them.
 */
const MAGENTA = '#ff00ff'
const YELLOW = '#ffff00'
/**
 * Each bar's value is its own index, so a value read from the canvas tells which bar it came from.
 */
const ramp = () => panelEntry('EMV', { emv: (i) => i }, [MAGENTA])

/**
 * Takes the last panel, which is the indicator's even when a volume panel stands above it. Texts
 * exactly on the panel's top or bottom don't count.
 */
function inPanel(opened: TestChart, canvas: 'main' | 'overlay') {
  const { top, height } = opened.context.subPanels.at(-1)!
  return textsDrawn(opened, canvas)
    .filter(({ y }) => y > top && y < top + height)
    .map(({ text }) => text)
}

test('title values and the value box follow the pointer with overlay frames alone', () => {
  const opened = openTestChart({ showVolume: true })
  showPanels(opened, ramp())
  expect(inPanel(opened, 'overlay')).toEqual(['EMV', '299.00'])

  const { plotTop, plotHeight } = opened.context.subPanels.at(-1)!
  const { start, end } = opened.viewport.getVisibleRange()
  pointAt(opened, 290, plotTop + plotHeight / 2)
  // Bar 290 holds 290. The visible values run from start to end, so the middle of the plot stands
  // for their mean, and a span of 10 or more is written with one decimal.
  expect(inPanel(opened, 'overlay')).toEqual(['EMV', '290.00', ((start + end) / 2).toFixed(1)])
})

test("a chart that has lost its bars shows nothing of its panels through the page's notice", () => {
  const opened = openTestChart({ showVolume: true, mobile: true })
  showPanels(opened, ramp())
  opened.chart.setCandles([])
  opened.settle()
  // Any byte above zero would be a painted pixel, so the overlay must be wholly transparent.
  expect(opened.pixels('overlay').data.some((value) => value > 0)).toBe(false)
})

test('the value box tells tiny values, on the canvas', () => {
  const opened = openTestChart()
  // The values alternate between 2e-9 and 4e-9, so the middle of the plot is 3e-9. For a span of
  // 2e-9, decimalsOfStep gives ceil(8.7) + 1 = 10 decimals, hence 0.0000000030.
  showPanels(opened, panelEntry('EMV', { emv: (i) => (i % 2 ? 2e-9 : 4e-9) }))
  const { plotTop, plotHeight } = opened.context.subPanels[0]!
  pointAt(opened, 290, plotTop + plotHeight / 2)
  const { ctx } = opened.context.canvasManager.overlay
  // With the crosshair off, the last text recorded on the overlay is the value box's.
  opened.context.showCrosshair = false
  const box = recordTexts(ctx, opened.frame).at(-1)!
  expect(box.text).toBe('0.0000000030')
  expect(box.x + box.width).toBeLessThan(800)
})

test('a collapsed panel is a strip with its name, and all of it a handle', () => {
  const opened = openTestChart({ showVolume: true, subPanelTitlesInDom: true })
  showPanels(opened, ramp())
  // The titles are left to the DOM and no pointer is set, so neither a title nor a value box is
  // drawn here.
  expect(inPanel(opened, 'overlay')).toEqual([])
  expect(opened.boundsOf(MAGENTA)).toBeDefined()

  opened.context.renderPipeline.togglePanelCollapse('EMV')
  expect(inPanel(opened, 'main')).toEqual(['▶\uFE0E EMV', '▶\uFE0E', '×'])
  // A collapsed panel keeps its header but its content is skipped, so the line's colour must be
  // gone.
  expect(opened.boundsOf(MAGENTA)).toBeUndefined()
  const [volume, strip] = opened.context.subPanels
  // The collapsed strip can be grabbed over its full height, the open volume panel only between
  // its top and the start of its plot.
  expect(strip!.dragHandle).toMatchObject({ y: strip!.top, height: strip!.height })
  expect(volume!.dragHandle).toMatchObject({ y: volume!.top, height: volume!.plotTop - volume!.top })
})

test.each([false, true])(
  'the handed-in painter is clipped to its plot, and divergence marks sit on its scale (inverted: %s)',
  (inverted) => {
    const subIndicatorRenderer = (context: PassContext) =>
      ({
        setActiveSubIndicator() {},
        renderZoneSub({ top }: SubIndicatorPlot) {
          context.ctx.fillStyle = MAGENTA
          // The rectangle starts 20 px above the plot and is 30 px high, so clipping must leave
          // the 10 px from plotTop down.
          context.ctx.fillRect(100, top - 20, 10, 30)
        },
      }) as unknown as SubIndicatorPainter
    const opened = openTestChart({ parts: { subIndicatorRenderer } })
    opened.chart.setInvertScale(inverted)
    const { theme } = opened.context
    // Divergence marks take the theme's bullish colour. The theme is copied so that the change
    // stays with this chart.
    opened.context.theme = { ...theme, colors: { ...theme.colors, bullish: YELLOW } }
    showPanels(opened, panelEntry('DIVERGENCE', { rsi: () => 10, bull: (i) => (i === 290 ? 10 : NaN) }))

    const { plotTop, plotHeight } = opened.context.subPanels[0]!
    expect(opened.boundsOf(MAGENTA)).toMatchObject({ y: plotTop, height: 10 })
    const mark = opened.boundsOf(YELLOW)!
    // The expected shares belong to a scale from −5 to 105. The value 10 lies (105 − 10) / 110 of
    // the way down, or (10 + 5) / 110 when inverted.
    const share = inverted ? 15 / 110 : 95 / 110
    // The mark's lower edge is 5 px below the place of its value, so that much is taken off before
    // comparing.
    expect(Math.abs(mark.y + mark.height - 5 - (plotTop + share * plotHeight))).toBeLessThan(1)
  },
)

test.each(['renko', 'point_figure'] as const)('on a %s chart each element has the value of its source bar', (type) => {
  let drawn: SubIndicatorPlot | undefined
  const subIndicatorRenderer = () =>
    ({
      setActiveSubIndicator() {},
      renderRSI: (plot: SubIndicatorPlot) => (drawn = plot),
    }) as unknown as SubIndicatorPainter
  const opened = openTestChart({ parts: { subIndicatorRenderer } })
  opened.chart.setChartType(type)
  showPanels(opened, panelEntry('RSI', { rsi: (index) => index }))
  opened.settle()
  const { bars, result } = drawn!
  // These charts have elements that don't match the bars one to one. As the RSI here equals the
  // bar index, the value at each x must be the sourceIndex of the element drawn there.
  const places = derivedSlotsOf(opened.context)!.map(({ x, bar }) => [Math.round(x), bar.sourceIndex])
  const values = [...result.values['rsi']!].map((value, entry) => [Math.round(bars.xOf(entry)), value])
  expect(values).toEqual(places)
})

test.each([
  { name: 'a volume below the maximum', factor: 0.5 },
  { name: 'a new maximum', factor: 3 },
])('a tick with $name gives the picture of a full frame', ({ factor }) => {
  const opened = openTestChart({ showVolume: true })
  const { chart, context, bars, settle, pixels } = opened
  // Half of scaleMax fits the scale already drawn, while three times as much cannot, so the second
  // case needs every volume bar redrawn at a new scale.
  chart.updateLatestCandles([{ ...bars.at(-1)!, volume: context.renderers.volumeRenderer.scaleMax() * factor }])
  settle()
  const afterTick = pixels()
  chart.forceRedraw()
  settle()
  expect(countDifferences(afterTick, pixels())).toBe(0)
})

test.each([
  { width: 800, height: 300 },
  { width: 40, height: 500 },
])('twelve panels in $width × $height stay off the price pane and the time axis', (size) => {
  const opened = openTestChart({ ...size, pixelRatio: 1.25 })
  showPanels(opened, ...Array.from({ length: 12 }, (_, k) => ({ ...ramp(), type: `T${k}` })))
  const { subPanels } = opened.context
  // On the narrow chart there may be no room for a line at all. Infinity lets that case pass,
  // since nothing drawn cannot overlap the price pane.
  const drawn = opened.boundsOf(MAGENTA)
  expect(drawn?.y ?? Infinity).toBeGreaterThanOrEqual(subPanels[0]!.top)
  const titleYs = textsDrawn(opened, 'main')
    .filter(({ text }) => text === '×')
    .map(({ y }) => y)
  // The k-th close sign must lie inside the k-th panel, so this checks their order as well as
  // their number.
  expect(titleYs.filter((y, k) => y > subPanels[k]!.top && y < subPanels[k]!.top + subPanels[k]!.height)).toHaveLength(
    12,
  )
})

// In the first row 160 px give 4 intervals and the step becomes 50. The labels 0 and 100 fall on
// the plot's edges and are dropped, which leaves 50. In the fifth row the step is 5 million, so
// 2.155B needs three decimals while 2.16B gets by with two. Equal ends give no labels.
test.each([
  { height: 160, min: 0, max: 100, labels: ['50'] },
  { height: 100, min: 4.9, max: 5.1, labels: ['5.00'] },
  { height: 160, min: -0.35, max: 0.35, labels: ['−0.20', '0.00', '0.20'] },
  { height: 160, min: -3.5e8, max: 3.5e8, labels: ['−200M', '0', '200M'] },
  { height: 160, min: 21.5e8, max: 21.62e8, labels: ['2.155B', '2.16B'] },
  { height: 160, min: 1, max: 1, labels: [] },
])('an axis from $min to $max reads $labels', ({ labels, ...scale }) => {
  expect(subPanelAxisLabels({ top: 0, inverted: false, ...scale }).map(({ text }) => text)).toEqual(labels)
})

// The third output has the right number but another key, so the key wins and it is left out. The
// first has no key and is matched by its number 2.
test('a script output goes to the panel of its key, and by number only without one', () => {
  const outputs = [
    { panel: 2 },
    { panel: 1 },
    { panel: 2, scriptSubPanelKey: 'Script_a_P2' },
    { scriptSubPanelKey: 'Script_P2' },
  ]
  expect(getScriptOutputsForPanel(outputs, 'Script_P2')).toEqual([outputs[0], outputs[3]])
})
