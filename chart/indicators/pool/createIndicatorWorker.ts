/**
 * Starts a module worker whose URL is resolved against this module, not the page.
 */
export function createIndicatorWorker(): Worker {
  return new Worker(new URL('./indicator.worker.ts', import.meta.url), { type: 'module', name: 'indicators' })
}
