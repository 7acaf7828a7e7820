/*
 * Measures what a chart costs the page's thread when its drawing moves to a worker. The first loop
 * sets a tick or pan, serialised and posted by the bridge, against merely posting such a message.
 * Next, the worker's engine runs on this thread and its frame is compared with the page's. Last,
 * nine ticking charts run while one is dragged, and the thread's busy share is reported.
 */
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { SYSTEM_CLOCK } from '#chart/engine/context/ChartClock.ts'
import { BENCH_SIZE, VISIBLE_BARS } from '#chart/engine/series/bareCandleLoop.testing.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { measureIdleShare, startTickingChart } from '#showcase/chart/sections/threads/busyCharts.ts'
import { compareSpeed, reportFigure } from '#tools/testing/compareSpeed.ts'
import { workerParts } from './ChartWorkerBridge.ts'
import type { PageMessage } from './messages.ts'
import { WorkerRenderEngine } from './WorkerRenderEngine.ts'

await startLocaleCatalogLoad()

/**
 * Swallows what it gets, so a post costs its real copying and transfer, but no drawing follows.
 */
const sink = new Worker(URL.createObjectURL(new Blob(['onmessage = () => {}'], { type: 'text/javascript' })))

function addContainer({ width, height } = BENCH_SIZE): HTMLElement {
  const container = document.body.appendChild(document.createElement('div'))
  container.style.cssText = `position: fixed; top: 0; left: 0; width: ${width}px; height: ${height}px`
  return container
}

/** With `receive`, the chart posts to that function and takes every frame as drawn at once. */
function openChart(count: number, receive?: (message: PageMessage, transfer: Transferable[]) => void) {
  let report: (event: { data: object }) => void
  const worker = {
    addEventListener: (type: string, listener: typeof report) => type === 'message' && (report = listener),
    removeEventListener() {},
    terminate() {},
    postMessage(message: PageMessage, transfer: Transferable[]) {
      receive!(message, transfer)
      if (!('frame' in message)) return
      const layout = { priceAxisLabels: [], timeAxisLabels: [], priceLineBoxes: [] }
      // This answers inside `postMessage`, before the bridge has counted the frame: for frame 1
      // the served count becomes 1, then the posted count follows. No frame stays unserved, so
      // none is held back.
      report({ data: { type: 'RENDER_COMPLETE', frameId: message.frame.id, ...layout } })
    },
  }
  const parts = workerParts(() => worker as unknown as Worker)
  const options = { theme: CLASSIC_DARK_THEME, showVolume: true, useWorker: !!receive, parts }
  const chart = new ChartController({ ...options, container: addContainer() })
  const bars = generateBars({ count })
  chart.setSymbol('ETH/USDT', 'Ether', 'FX', 'crypto')
  chart.setTimeframe('1m')
  chart.setCandles(bars)
  const context = chart.getContext()
  context.viewport.setRightEdgeWithCandleWidth(count - 1, 1)
  context.renderPipeline.renderSync()
  const last = bars.at(-1)!
  let steps = 0
  return {
    chart,
    context,
    tick: () => chart.updateLatestCandles([{ ...last, close: steps++ % 2 ? last.low : last.high }]),
    pan: () => {
      // Fifty steps of 2 and fifty of -2 add up to zero, so a long measurement does not drift
      // along the series.
      context.viewport.pan(steps++ % 100 < 50 ? 2 : -2)
      context.redraw()
    },
  }
}

for (const [count, step] of [
  [100_000, 'tick'],
  [VISIBLE_BARS, 'tick'],
  [100_000, 'pan'],
] as const) {
  let record: PageMessage
  const opened = openChart(count, (message, transfer) => {
    if (message.type !== 'INIT') sink.postMessage((record = message), transfer)
  })
  const subject = () => {
    opened[step]()
    // Calling the bridge directly puts serialising and posting inside the measured call.
    opened.context.workerBridge!.render()
  }
  // One run before measuring leaves the baseline a message to copy.
  subject()
  const sample = record!
  const postBare = () => {
    if (!('candleBuffer' in sample)) return sink.postMessage(sample)
    // The sample's own buffer was transferred and is now detached, so posting it again would
    // throw. Each call needs a new one.
    const candleBuffer = new Float64Array(12)
    sink.postMessage({ ...sample, candleBuffer }, [candleBuffer.buffer])
  }
  await compareSpeed({
    name: `a ${step} on the page's thread beside a worker, ${count} bars`,
    goal: 2,
    subject,
    baseline: postBare,
  })
  opened.chart.destroy()
}

// The worker's engine runs on this thread here, so that both sides meet the same load.
{
  const engine = new WorkerRenderEngine(SYSTEM_CLOCK, () => {})
  engine.init(new OffscreenCanvas(1, 1))
  const beside = openChart(100_000, (message) => {
    // A pan moves only the viewport. A subject that ticks would also need `UPDATE_STATE_APPEND`
    // passed on to the engine.
    if (message.type === 'UPDATE_STATE') engine.updateState(message.payload, message.candleBuffer)
    if (message.type === 'UPDATE_VIEWPORT') engine.updateViewport(message.payload.viewport, null)
    if ('frame' in message) engine.prepareFrame(message.frame)
  })
  const onPage = openChart(100_000)
  await compareSpeed({
    name: "the worker's frame against the page's",
    goal: 1.1,
    // The page's share and the engine's drawing are added up here, because both run on this
    // thread. The array only runs the calls in order.
    subject: () => [beside.pan(), beside.context.renderPipeline.renderSync(), engine.render()],
    baseline: () => [onPage.pan(), onPage.context.renderPipeline.renderSync()],
  })
  beside.chart.destroy()
  onPage.chart.destroy()
}

const charts = Array.from({ length: 9 }, () =>
  startTickingChart(addContainer({ ...BENCH_SIZE, height: 270 }), 'worker'),
)
for (const { chart } of charts) chart.restoreRightEdgeByTime(Date.now(), 1)
// A screenshot needs an answer from the worker, so waiting for all nine keeps their start out of
// the measurement.
await Promise.all(charts.map(({ chart }) => chart.captureScreenshot()))
const dragged = charts[0]!.chart.getContext()
let dragSteps = 0
let dragFrame = requestAnimationFrame(function drag() {
  dragged.viewport.pan(dragSteps++ % 100 < 50 ? 2 : -2)
  dragged.renderPipeline.renderSync()
  // Keeping the newest request lets the cancel below end the loop.
  dragFrame = requestAnimationFrame(drag)
})
/**
 * An idle share of 0.85, for example, gives 15 percent busy.
 */
const busyPercent = 100 * (1 - (await measureIdleShare(5000)))
reportFigure({
  name: "the page's thread is busy, with nine ticking charts and one dragged",
  value: busyPercent,
  goal: 20,
  unit: '%',
})
cancelAnimationFrame(dragFrame)
for (const { stop } of charts) stop()
sink.terminate()
