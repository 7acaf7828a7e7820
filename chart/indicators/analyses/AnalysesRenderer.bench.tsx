/*
 * Times how long the four analyses take to lay out and draw a frame, and to answer a pointer move.
 * Two charts end in the same bars, one with 100000 loaded and one with `VISIBLE_BARS`, so a
 * difference between them comes from the bars outside the view. The comparisons run closures from
 * `openAnalysedChart`, which hold on to their chart and renderer between runs.
 */
import { ChanLunCalculator } from '#analysis/chanlun/ChanLunCalculator.ts'
import { DowTheoryCalculator } from '#analysis/dow/DowTheoryCalculator.ts'
import { MainForceCalculator } from '#analysis/mainforce/MainForceCalculator.ts'
import { SmcCalculator } from '#analysis/smc/SmcCalculator.ts'
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { recordDrawing } from '#chart/engine/frames/recordDrawing.testing.ts'
import { clearSurface, drawOn } from '#chart/engine/frames/Surface.ts'
import { BENCH_SIZE, VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { AnalysesRenderer } from './AnalysesRenderer.ts'

await startLocaleCatalogLoad()

const WARM_UP_FRAMES = 300

function openAnalysedChart(count: number) {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  const chart = new ChartController({ container, theme: CLASSIC_DARK_THEME })
  const context = chart.getContext()
  // The full series is generated for both charts and then cut, so that the short one holds exactly
  // the last bars of the long one.
  const candles = generateBars({ count: 100_000 }).slice(-count)
  const bars = toBarColumns(candles)
  chart.setTimeframe('1m')
  chart.setCandles(candles)
  context.viewport.setRightEdgeWithCandleWidth(count - 1, 1)
  context.renderPipeline.renderSync()
  Object.assign(context, { showSMC: true, showMainForce: true, showChanLun: true, showDowTheory: true })
  context.smcResult = new SmcCalculator().calculate(bars)
  context.mainForceResult = new MainForceCalculator().calculate(bars)
  context.chanlunResult = new ChanLunCalculator().calculate(bars)
  context.dowTheoryResult = new DowTheoryCalculator().calculate(bars)
  const renderer = new AnalysesRenderer(context)
  let x = 0

  // `drawAnalyses` appends to the label boxes, so they are emptied here or they would grow with
  // every frame. `drawFills` has to come first: it forgets the inputs of the last layout, which
  // makes each frame pay for a new one.
  function drawFrame(): void {
    clearSurface(context.ctx, 1)
    context.labelBoxes = []
    renderer.drawFills()
    renderer.drawAnalyses()
  }
  // Steps of 37 px modulo 1000 reach each whole x from 0 to 999 before one repeats. The pointer is
  // no input of the layout, so a move reuses the last one and pays for the hit test.
  function movePointer(): void {
    Object.assign(context, { mousePosition: { x: (x += 37) % 1000, y: 300 } })
    renderer.hasTooltip()
  }
  for (let frame = 0; frame < WARM_UP_FRAMES; frame++) drawFrame()
  return { context, drawFrame, movePointer }
}

const [long, short] = [openAnalysedChart(100_000), openAnalysedChart(VISIBLE_BARS)]
await compareSpeed({
  name: 'the four analyses, against their bare shapes and texts',
  goal: 2,
  subject: long.drawFrame,
  baseline: recordDrawing(long.context.ctx, (recorder) => drawOn(long.context, recorder, long.drawFrame)),
})
await compareSpeed({
  name: 'that frame, 100000 bars loaded against 1000',
  goal: 1.2,
  subject: long.drawFrame,
  baseline: short.drawFrame,
})
await compareSpeed({
  name: 'a pointer move, 100000 bars loaded against 1000',
  goal: 1.2,
  subject: long.movePointer,
  baseline: short.movePointer,
})
