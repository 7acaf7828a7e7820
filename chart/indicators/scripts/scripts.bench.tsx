/*
 * Measures what scripts cost in drawing and in rerunning, each time against cheaper work as a
 * yardstick. The first two comparisons redraw one crowded script, against its own recorded canvas
 * calls and then against the same script on a short history. The third takes finished script
 * results through cloning, conversion, placing and merging, against cloning alone. Charts are
 * opened and drawn once beforehand, so their setup stays out of the timings.
 */
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { clearSurface, drawOn } from '#chart/engine/frames/Surface.ts'
import { recordDrawing } from '#chart/engine/frames/recordDrawing.testing.ts'
import { BENCH_SIZE, VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { mergeScriptBatches, toScriptBatch } from '#chart/host/scripts/toScriptBatch.ts'
import { copyBars } from '#packages/core/bars/BarColumns.ts'
import { packBars } from '#packages/core/bars/packedBars.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { runScript } from '#pine/samples/runScript.testing.ts'
import { convertScriptResultToChartOutput } from '#scripts/runtime/output/convertScriptResultToChartOutput.ts'
import { BUILTIN_TEMPLATES } from '#scripts/templates/builtinTemplates.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { PlacedBatch } from './PlacedBatch.ts'
import { showScripts } from './showScripts.testing.ts'

await startLocaleCatalogLoad()

/**
 * The plots multiply the close by 1.000 to 1.009. The label condition covers the last 1000 bars
 * and keeps the even ones, which gives exactly the 500 that `max_labels_count` allows, on 1000
 * bars as on 100,000.
 */
const CROWDED = `indicator("Bench", overlay=true, max_labels_count=500)
${Array.from({ length: 10 }, (_, k) => `p${k} = plot(close * ${1 + k / 1000}, "${k}")`).join('\n')}
fill(p0, p9, color=color.new(color.blue, 90))
bgcolor(close > open ? color.new(color.green, 95) : na)
if bar_index > last_bar_index - 1000 and bar_index % 2 == 0
    label.new(bar_index, high, "Mark")`

function openChart(count: number, ...codes: string[]) {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `width: ${BENCH_SIZE.width}px; height: ${BENCH_SIZE.height}px`
  const context = new ChartController({ container, theme: CLASSIC_DARK_THEME }).getContext()
  // A short chart gets the tail of a 100,000-bar run, not a run of its own, so that the length of
  // the history is what differs between charts.
  context.dataManager.setCandles(generateBars({ count: 100_000 }).slice(-count))
  context.viewport.setRightEdgeWithCandleWidth(count - 1, 1)
  showScripts(context, ...codes)
  context.renderPipeline.renderSync()
  function drawScripts(): void {
    const painter = context.renderers.scriptRenderer!
    clearSurface(context.ctx, 1)
    painter.drawScriptBgcolors()
    painter.drawPlots()
    painter.drawDrawings()
  }
  return { context, drawScripts }
}

const { context, drawScripts } = openChart(100_000, CROWDED)
await compareSpeed({
  name: 'ten plots, a fill, a background and 500 labels, against their bare shapes and texts',
  goal: 2,
  subject: drawScripts,
  baseline: recordDrawing(context.ctx, (recorder) => drawOn(context, recorder, drawScripts)),
})
await compareSpeed({
  name: 'the same, 100000 bars loaded against 1000',
  goal: 1.1,
  subject: drawScripts,
  baseline: openChart(VISIBLE_BARS, CROWDED).drawScripts,
})

/**
 * Opened without scripts: `showScripts` still installs the script parts, which `rerun.scripts!`
 * relies on below.
 */
const rerun = openChart(5000).context
const bars = copyBars(rerun.viewport.getAllCandles())
/**
 * The scripts run here, once, so their own running time is not part of the measurement.
 */
const results = [0, 1, 3].map((index) => runScript(BUILTIN_TEMPLATES[index]!.code, {}, { bars, options: {} }))
const request = packBars(bars)
await compareSpeed({
  name: 'the page’s thread for a rerun of three templates on 5000 bars, against cloning their requests and results',
  goal: 2,
  subject() {
    const batches = results.map((result, index) => {
      // Stands for sending the request. Packing is timed here, while the baseline clones bars that
      // were packed in advance.
      structuredClone(packBars(bars))
      const output = convertScriptResultToChartOutput(structuredClone(result), `script${index}`)
      return new PlacedBatch(toScriptBatch(output), bars).on(bars)
    })
    const batch = mergeScriptBatches(batches)
    rerun.scripts!.setAllScriptResults(batch)
    // The layers travel on to the render worker.
    return structuredClone(batch)
  },
  baseline: () => results.map((result) => [structuredClone(request), structuredClone(result)]),
})
