/*
 * Measures how long a crowded chart takes to draw its marks and volume profile. `openCrowdedChart`
 * fills a chart with every kind of finding and returns a function that draws only these layers.
 * That function is compared first with a recording of its own drawing calls, then with the same
 * work on a chart that has far fewer bars loaded.
 */
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { drawLayers, PAGE_LAYERS } from '#chart/engine/assembly/layers.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { recordDrawing } from '#chart/engine/frames/recordDrawing.testing.ts'
import { clearSurface, drawOn } from '#chart/engine/frames/Surface.ts'
import { BENCH_SIZE, VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import { INDICATOR_TOOLS } from '#chart/indicators/lateIndicatorParts.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { marksParts } from './marksParts.ts'
import { MarksRenderer } from './MarksRenderer.ts'
import { sampleFindings } from './sampleFindings.testing.ts'

await startLocaleCatalogLoad()

const WARM_UP_FRAMES = 300

async function openCrowdedChart(count: number) {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  const parts = { ...indicatorParts(), ...marksParts(INDICATOR_TOOLS, MarksRenderer) }
  const chart = new ChartController({ container, theme: CLASSIC_DARK_THEME, parts })
  const context = chart.getContext()
  chart.setTimeframe('1m')
  chart.setCandles(generateBars({ count: 100_000 }).slice(-count))
  context.viewport.setRightEdgeWithCandleWidth(count - 1, 1)
  const findings = sampleFindings(context)
  const marks = findings.marks(200)
  // `getMarks` gives a promise, so these marks cannot be there during the synchronous render
  // below. The timeout after it lets settled promises deliver them before anything is measured.
  context.marks!.registerProviders([{ id: 'bench', name: '', getMarks: async () => marks }])
  chart.setResonanceMarks(findings.resonance(), true)
  chart.setDivergenceAnnotations(findings.divergences(50), true)
  chart.setPatternAnnotations(findings.patterns(20), true)
  chart.setWyckoffAnnotations(findings.wyckoff(3), true)
  chart.setAnalysisAnnotations(findings.annotations(50))
  chart.setShowVolumeProfile(true)
  context.renderPipeline.renderSync()
  await new Promise((resolve) => setTimeout(resolve))

  function drawMarks(): void {
    clearSurface(context.ctx, 1)
    // `LabelBoard.begin` treats these boxes as taken, so any left from the previous run would push
    // labels away and change the work measured.
    context.labelBoxes = []
    context.renderers.volumeProfileRenderer.render()
    drawLayers(context, PAGE_LAYERS)
  }
  // Repeated runs let the engine optimise the code before the comparison starts.
  for (let frame = 0; frame < WARM_UP_FRAMES; frame++) drawMarks()
  return { context, drawMarks }
}

const { context, drawMarks } = await openCrowdedChart(100_000)
await compareSpeed({
  name: 'all layers of marks and the profile, against their bare shapes and texts',
  goal: 2,
  subject: drawMarks,
  baseline: recordDrawing(context.ctx, (recorder) => drawOn(context, recorder, drawMarks)),
})
// Both charts get the same numbers of findings and the same candle width, so a ratio well above 1
// would mean that the cost grows with the loaded history.
await compareSpeed({
  name: 'the same, 100000 bars loaded against 1000',
  goal: 1.2,
  subject: drawMarks,
  baseline: (await openCrowdedChart(VISIBLE_BARS)).drawMarks,
})
