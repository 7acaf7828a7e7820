let spare: Worker | undefined

/** Starts the first chart's worker ahead, so that its code loads while the page still waits for other things. */
export function prepareChartWorker(): void {
  if (spare || typeof OffscreenCanvas === 'undefined') return
  try {
    const worker = (spare = createChartWorker())
    // A chart would never hear of a failure that came before it took the worker.
    worker.addEventListener('error', () => spare === worker && (spare = undefined))
  } catch {
    // The chart tries by itself, and draws on the page when that fails too.
  }
}

export function createChartWorker(): Worker {
  const worker = spare ?? new Worker(new URL('./chart.worker.ts', import.meta.url), { type: 'module', name: 'chart' })
  spare = undefined
  return worker
}
