// The script studio registers its runner here, so that a chart can ask for the applied script to be run again.
import { t } from '#app/i18n/i18n.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

const READY_TIMEOUT_MS = 10_000

interface ChartScriptRunner {
  isRunning(): boolean
  run(options: { expectedSourceHash: string; preserveBacktestResult: boolean }): Promise<unknown>
  /** Draws the last result again, on a chart that has none yet. */
  runLast(): Promise<unknown>
}

/**
 * Holds the settle function of each pending wait. An entry removes itself when its wait ends,
 * which a Set allows while it is being iterated.
 */
const waiters = new Set<(runner: ChartScriptRunner) => void>()
let current: ChartScriptRunner | undefined

onStartFresh(() => (current = undefined))

/**
 * Replaces the runner registered before and hands the new one to every pending wait.
 */
export function registerChartScriptTarget(runner: ChartScriptRunner): Release {
  current = runner
  for (const waiter of waiters) waiter(runner)
  return () => {
    // The release of a runner that has been replaced does nothing: after A, then B, releasing A
    // leaves B current.
    if (current === runner) current = undefined
  }
}

export function getChartScriptRunner(): ChartScriptRunner | undefined {
  return current
}

/**
 * An aborted signal rejects even when a runner is registered. Otherwise the wait ends with a
 * registration, an AbortError, or a plain Error after 10 seconds.
 */
export function waitForScriptRunReady(signal?: AbortSignal): Promise<ChartScriptRunner> {
  const cancelled = () => new DOMException(t('scriptingMeta.script.runner.cancelled'), 'AbortError')
  if (signal?.aborted) return Promise.reject(cancelled())
  if (current) return Promise.resolve(current)
  return new Promise((resolve, reject) => {
    function settle(outcome: ChartScriptRunner | Error): void {
      waiters.delete(settle)
      clearTimeout(timer)
      stopListening?.()
      if (outcome instanceof Error) reject(outcome)
      else resolve(outcome)
    }
    const timer = setTimeout(() => settle(new Error(t('scriptingMeta.script.runner.notReady'))), READY_TIMEOUT_MS)
    // No abort, timeout or registration can call settle before this block ends, so settle finds
    // both constants initialized.
    const stopListening = signal && listen(signal, 'abort', () => settle(cancelled()))
    waiters.add(settle)
  })
}
