/*
 * Checks the bridge between a chart and its render worker from the page's side: what it posts, how
 * it holds back, and how it recovers or gives up. Tests about messages use a fake worker that
 * stays silent, so the counts are exact. Tests about pictures use real workers, often with a twin
 * chart that draws on the page as the reference. Frames run only when a test advances the chart's
 * clock, so waiting for a real worker means polling and running frames together.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { PACKED_BAR_FIELDS } from '#chart/engine/bars/ChartBars.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { sampleFindings } from '#chart/engine/marks/sampleFindings.testing.ts'
import { countDifferences } from '#chart/engine/openTestChart.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { createChartWorker } from './createChartWorker.ts'
import type { PageMessage, WorkerMessage } from './messages.ts'
import { openTwins, openWorkerChart, watchLog } from './openWorkerChart.testing.ts'

type WorkerChart = ReturnType<typeof openWorkerChart>

failOnLeaks()

/** A worker that takes every message and says only what the test lets it say. */
function fakeWorker() {
  // A real `EventTarget` lets the bridge attach its listeners as usual, and `say` reaches them
  // synchronously.
  const worker = Object.assign(new EventTarget(), { postMessage() {}, terminate: vi.fn() })
  const say = (data: WorkerMessage) => worker.dispatchEvent(new MessageEvent('message', { data }))
  return { createWorker: () => worker as unknown as Worker, say, terminate: worker.terminate }
}

/**
 * Only the close of the last bar differs, so its time stays the same and no bar is added.
 */
function tick({ chart, bars }: WorkerChart, close: number): void {
  chart.updateLatestCandles([{ ...bars.at(-1)!, close }])
}

function summarize(message: PageMessage) {
  if (!('candleBuffer' in message)) return { type: message.type }
  const { type, candleBuffer, payload } = message
  // The serializer puts a field into `state` only when it counts as changed, so the mere presence
  // of the key tells whether results travelled.
  return { type, bars: candleBuffer.length / PACKED_BAR_FIELDS, hasResults: 'overlayIndicators' in payload.state }
}

// Three ticks before one frame collapse into one bar. A setting changes no bar, so its buffer is
// empty. Earlier bars start a new series, which clears what was remembered: all 305 bars travel,
// the five new ones and the 300 already there, and the results with them.
test.each<[string, (opened: WorkerChart) => unknown, object]>([
  ['a pan', ({ viewport, chart }) => [viewport.pan(50), chart.forceRedraw()], { type: 'UPDATE_VIEWPORT' }],
  ['the countdown', ({ chart }) => chart.render(), { type: 'RENDER' }],
  [
    'three ticks',
    (opened) => [99, 100, 101].forEach((close) => tick(opened, close)),
    { type: 'UPDATE_STATE_APPEND', bars: 1, hasResults: false },
  ],
  ['a setting', ({ chart }) => chart.setShowGrid(false), { type: 'UPDATE_STATE_APPEND', bars: 0, hasResults: false }],
  ['an indicator', ({ show }) => show('MA'), { type: 'UPDATE_STATE_APPEND', bars: 0, hasResults: true }],
  [
    'earlier bars',
    ({ chart, bars }) => chart.prependCandles(generateBars({ count: 5, lastTime: bars[0]!.time - 60_000 })),
    { type: 'UPDATE_STATE', bars: 305, hasResults: true },
  ],
])('for %s, one message carries only what has changed', (_, change, expected) => {
  const opened = openWorkerChart(fakeWorker())
  // Forgets the messages of the opening. The fake worker never reports a frame, so the opening and
  // the change must together stay within the four unserved frames.
  opened.posted.length = 0
  change(opened)
  opened.settle()
  expect(opened.posted.map(summarize)).toEqual([expected])
})

test('while the worker is busy no queue grows, and afterwards it gets the newest bar', () => {
  const { createWorker, say } = fakeWorker()
  const opened = openWorkerChart({ createWorker })
  for (let close = 1; close <= 1000; close++) {
    tick(opened, close)
    opened.frame()
  }
  // Four unanswered frames and INIT make five messages, however many ticks follow.
  expect(opened.posted.length).toBeLessThan(6)

  // Frame 4 is the last one posted, so this answer clears the whole backlog. The bridge then asks
  // for the frame it had held back, which carries the close of 1000.
  say({
    type: 'RENDER_COMPLETE',
    frameId: 4,
    priceAxisLabels: [],
    timeAxisLabels: [],
    priceLineBoxes: [],
    labelBoxes: [],
  })
  opened.settle()
  expect(opened.posted.at(-1)).toMatchObject({ candleBuffer: expect.toSatisfy((buffer) => buffer.includes(1000)) })
})

test('a worker whose bars are out of step gets the whole series again', async () => {
  const { worker, both, differences } = openTwins()
  await differences()
  const first = worker.posted.find((message) => message.type === 'UPDATE_STATE')!
  // This goes past the bridge and empties the worker's series, while the serializer still believes
  // the bars are there. The next tick is sent as an append that does not fit.
  worker.worker.postMessage({ ...first, candleBuffer: new Float64Array(0) }, [])
  both((opened) => tick(opened as WorkerChart, 100))
  worker.settle()
  // The worker's complaint arrives asynchronously, and the full state it triggers needs another
  // frame, so each try runs the clock before it looks at the last message.
  await expect.poll(() => [worker.settle(), worker.posted.at(-1)!.type][1]).toBe('UPDATE_STATE')
  expect(await differences()).toBe(0)
})

function breakTransfer(replacement: unknown): void {
  const { prototype } = HTMLCanvasElement
  // The whole descriptor is kept so that the property returns exactly as it was, even when the
  // test fails.
  const original = Object.getOwnPropertyDescriptor(prototype, 'transferControlToOffscreen')!
  Object.assign(prototype, { transferControlToOffscreen: replacement })
  onTestFinished(() => void Object.defineProperty(prototype, 'transferControlToOffscreen', original))
}

function refuse(): never {
  throw new Error('refused')
}

test.each<{ name: string; logged: string; open: () => WorkerChart | Promise<WorkerChart> }>([
  {
    name: 'no off-screen canvas',
    logged: '当前环境不支持 OffscreenCanvas',
    // The method must be replaced before the chart opens, because the bridge takes the canvas in
    // its constructor.
    open: () => (breakTransfer(undefined), openWorkerChart()),
  },
  {
    name: 'a canvas that was handed over before',
    logged: 'transferControlToOffscreen 抛错',
    open: () => (breakTransfer(refuse), openWorkerChart()),
  },
  {
    name: 'a forbidden worker',
    logged: 'Failed to create ChartWorker',
    open: () => openWorkerChart({ createWorker: refuse }),
  },
  {
    name: 'a missing worker file',
    logged: 'ChartWorker error',
    // Creating this worker succeeds and its error event comes later, unlike in the case above,
    // which throws at once.
    open: () => openWorkerChart({ createWorker: () => new Worker('/no-such-worker.js', { type: 'module' }) }),
  },
  {
    name: 'an error in a frame',
    logged: 'ChartWorker error',
    open: async () => {
      const opened = openWorkerChart()
      await opened.workerPixels()
      opened.chart.setSupportResistanceLines([{ price: 100, type: 'support', tier: 'none' as never }])
      return opened
    },
  },
  {
    name: 'a value that cannot be copied',
    logged: 'Failed to serialize/send state to Worker',
    // A function cannot be cloned, so `postMessage` throws. Each retry sends every field again and
    // fails too, and the third failure in a row is final.
    open: () => {
      const opened = openWorkerChart()
      opened.show({ ...opened.compute('MA'), onChange: () => {} } as never)
      return opened
    },
  },
])('with $name the host is told once to draw on the page, and the log says why', async ({ logged, open }) => {
  const readLog = watchLog()
  const { clock, onWorkerFallback, context } = await open()
  await expect.poll(() => (clock.frame(), onWorkerFallback.mock.calls.length)).toBeGreaterThan(0)
  // Another frame after the failure must not call the host a second time. By then the bridge has
  // no worker and posts nothing.
  context.redraw()
  clock.settle()
  expect(onWorkerFallback).toHaveBeenCalledOnce()
  expect(readLog()).toContain(logged)
  await expect(context.workerBridge!.capture()).rejects.toThrow()
})

test('a state that fails to travel once is not lost', async () => {
  watchLog()
  const { page, worker, both } = openTwins()
  // The serializer has already noted the indicator as sent when the post throws. Without its
  // reset, the next message would leave the indicator out.
  vi.spyOn(worker.worker, 'postMessage').mockImplementationOnce(refuse)
  both(({ show }) => show('BOLL'))
  expect(countDifferences(await worker.workerPixels(), page.pixels())).toBe(0)
  expect(worker.onWorkerFallback).not.toHaveBeenCalled()
})

test('after a pan the worker draws again, also when a message to it has failed meanwhile', async () => {
  watchLog()
  const { chart, context, frame, viewport, worker, workerPixels } = openTwins().worker
  chart.setAnalysisAnnotations(sampleFindings(context).annotations())
  await workerPixels()
  viewport.pan(50)
  context.redraw()
  frame()
  const { workerStandIn } = context.renderPipeline
  expect(workerStandIn.isShowing).toBe(true)
  vi.spyOn(worker, 'postMessage').mockImplementationOnce(refuse)
  await expect.poll(() => (frame(), workerStandIn.isShowing)).toBe(false)
})

test('a destroyed chart ends its worker, leaves nothing behind and keeps no screenshot waiting', async () => {
  const { createWorker, terminate } = fakeWorker()
  const { chart, clock, container } = openWorkerChart({ createWorker })
  const screenshot = chart.captureScreenshot()
  // Leaves a frame pending, so that the count of frames below shows whether `destroy` cancels it.
  chart.render()
  chart.destroy()
  // The fake worker never delivers a picture, so only ending the worker can settle this promise.
  await expect(screenshot).rejects.toThrow('The render worker has ended')
  expect(terminate).toHaveBeenCalledOnce()
  expect([clock.frames.size, clock.timers.size, container.children.length]).toEqual([0, 0, 0])
})

test('a hundred charts destroyed before or while their workers draw report no failure', async () => {
  const readLog = watchLog()
  for (let count = 1; count <= 100; count++) {
    const opened = openWorkerChart({ width: 200, height: 200 })
    // Charts 25, 50, 75 and 100 wait for their first picture. The others are destroyed without
    // that wait.
    if (count % 25 === 0) await opened.workerPixels()
    tick(opened, 100)
    opened.frame()
    opened.chart.destroy()
  }
  expect(readLog()).toBe('')
})

test('the worker runs a script on request, and answers a broken request too', async () => {
  const worker = createChartWorker()
  onTestFinished(() => worker.terminate())
  const execute = (candles: unknown) => {
    const code = '//@version=5\nindicator("Closes")\nplot(close)'
    worker.postMessage({ type: 'EXECUTE_SCRIPT', payload: { language: 'pine', code, candles } })
    // The listener takes whichever answer comes next, so requests must be awaited one at a time.
    // Adding it after the post loses nothing, as messages are delivered only in a later task.
    return new Promise((resolve) => worker.addEventListener('message', ({ data }) => resolve(data), { once: true }))
  }
  // The next request uses the same worker, so this one must leave it running.
  expect(await execute(null)).toMatchObject({ payload: { result: null, error: expect.any(String) } })
  expect(await execute(generateBars({ count: 3 }))).toMatchObject({
    type: 'SCRIPT_RESULT',
    payload: { result: { errors: [], plots: [expect.anything()] }, executionTime: expect.any(Number) },
  })
})
