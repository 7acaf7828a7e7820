import { onTestFinished, vi } from 'vitest'
import { ManualClock } from '#chart/engine/context/ManualClock.testing.ts'
import { marksParts } from '#chart/engine/marks/marksParts.ts'
import { MarksRenderer } from '#chart/engine/marks/MarksRenderer.ts'
import { countDifferences, pixelsOf, type TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import { INDICATOR_TOOLS } from '#chart/indicators/lateIndicatorParts.ts'
import { openIndicatorChart } from '#chart/indicators/openIndicatorChart.testing.ts'
import { workerParts } from './ChartWorkerBridge.ts'
import { createChartWorker } from './createChartWorker.ts'
import type { PageMessage } from './messages.ts'

export type IndicatorChart = ReturnType<typeof openIndicatorChart>

interface WorkerChartOptions extends TestChartOptions {
  createWorker?: () => Worker
}

/** The date stands still, so that two charts show the same countdown. Bars do not glide unless `glides` is set. */
export function stillClock({ dateMs = Date.UTC(2026, 5, 12, 2), glides = false } = {}): ManualClock {
  return Object.assign(new ManualClock(), { dateNow: () => dateMs, prefersReducedMotion: () => !glides })
}

/** A test chart whose main canvas is drawn by a real worker. */
export function openWorkerChart({ createWorker = createChartWorker, ...options }: WorkerChartOptions = {}) {
  const posted: PageMessage[] = []
  const workers: Worker[] = []
  const onWorkerFallback = vi.fn()
  function createWatchedWorker(): Worker {
    const worker = createWorker()
    const post = worker.postMessage.bind(worker)
    worker.postMessage = (message: PageMessage, transfer: unknown) => {
      // Transferring empties the buffer, so the record keeps a copy.
      const record = 'candleBuffer' in message ? { ...message, candleBuffer: message.candleBuffer.slice() } : message
      post(message, transfer as Transferable[])
      posted.push(record)
    }
    workers.push(worker)
    return worker
  }
  const parts = { ...indicatorParts(), ...options.parts, ...workerParts(createWatchedWorker) }
  const opened = openIndicatorChart({ clock: stillClock(), onWorkerFallback, ...options, useWorker: true, parts })

  /** The main canvas, once the worker has drawn all that was asked for. */
  async function workerPixels(): Promise<ImageData> {
    opened.settle()
    const picture = await opened.context.workerBridge!.capture()
    opened.settle()
    return pixelsOf(picture)
  }
  return { ...opened, posted, worker: workers[0]!, onWorkerFallback, workerPixels }
}

/** The same chart twice, once on each thread. */
export function openTwins({
  createClock = stillClock,
  ...options
}: TestChartOptions & { createClock?: () => ManualClock } = {}) {
  const parts = { ...indicatorParts(), ...marksParts(INDICATOR_TOOLS, MarksRenderer), ...options.parts }
  const page = openIndicatorChart({ showVolume: true, ...options, parts, clock: createClock() })
  const worker = openWorkerChart({ showVolume: true, ...options, parts, clock: createClock() })
  return {
    page,
    worker,
    both: (change: (opened: IndicatorChart) => unknown) => [page, worker].forEach(change),
    /** Counts the pixels in which the two main canvases differ. */
    differences: async () => {
      const workerPixels = await worker.workerPixels()
      page.settle()
      const pagePixels = page.pixels()
      return pagePixels.width === workerPixels.width ? countDifferences(pagePixels, workerPixels) : Infinity
    },
  }
}

/** Silences the log for one test, and returns a function that reads what it has said so far. */
export function watchLog(): () => string {
  const spies = (['warn', 'error'] as const).map((level) => vi.spyOn(console, level).mockImplementation(() => {}))
  onTestFinished(() => spies.forEach((spy) => spy.mockRestore()))
  return () => spies.flatMap((spy) => spy.mock.calls.flat()).join(' ')
}
