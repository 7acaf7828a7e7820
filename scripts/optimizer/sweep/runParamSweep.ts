/*
 * Runs a batch of backtests and turns what each one gives into rows and a tally. Each result is
 * stored at the index of its combination, counted, and then reported as progress. Concurrency,
 * time slices and cancelling are left to `runBacktestBatch`, which gets those settings unchanged.
 */
import { runBacktestBatch, type BacktestBatch } from '#scripts/runtime/runBacktestBatch.ts'

export type SweepOutcome<Row> =
  | { kind: 'ok'; item: Row }
  | { kind: 'no_signal' }
  | { kind: 'not_strategy' }
  | { kind: 'error'; message: string }

export interface SweepRunSummary {
  total: number
  /** Less than the total when the sweep was cancelled, or the script is no strategy. */
  done: number
  /**
   * `done` is the sum of this, `noSignal`, `failed` and the runs that found no strategy, which
   * have no counter of their own.
   */
  succeeded: number
  noSignal: number
  failed: number
  firstError?: string
  cancelled: boolean
  notStrategy: boolean
}

interface ParamSweep<Combination, Row> extends Pick<
  BacktestBatch<Combination, Row>,
  'signal' | 'concurrency' | 'sliceMs' | 'now'
> {
  combinations: readonly Combination[]
  runCombo: (combination: Combination, signal: AbortSignal) => Promise<SweepOutcome<Row>>
  onProgress?: (done: number, total: number) => void
}

/** Backtests each combination, and returns the rows in the order of the combinations. Failed runs are counted. */
export async function runParamSweep<Combination, Row>({
  combinations,
  runCombo,
  onProgress,
  ...batch
}: ParamSweep<Combination, Row>): Promise<{ results: Row[]; summary: SweepRunSummary }> {
  // Filled by index as runs end, so it can have holes when the sweep stops early.
  const outcomes: SweepOutcome<Row>[] = []
  const summary: SweepRunSummary = {
    total: combinations.length,
    done: 0,
    succeeded: 0,
    noSignal: 0,
    failed: 0,
    cancelled: false,
    notStrategy: false,
  }
  await runBacktestBatch({
    ...batch,
    items: combinations,
    run: runCombo,
    stopWhen: (outcome) => outcome.kind === 'not_strategy',
    onResult(result, _combination, index) {
      // A run that threw becomes an ordinary error outcome, so both kinds of failure are counted
      // alike.
      outcomes[index] = result.ok ? result.value : { kind: 'error', message: result.message }
      count(summary, outcomes[index])
      onProgress?.(summary.done, summary.total)
    },
  })
  // Stopping because the script is no strategy leaves this false, as the signal is not aborted
  // then.
  summary.cancelled = batch.signal.aborted
  // `flatMap` skips holes, so combinations that never finished need no check here.
  return { results: outcomes.flatMap((outcome) => (outcome.kind === 'ok' ? [outcome.item] : [])), summary }
}

function count(summary: SweepRunSummary, outcome: SweepOutcome<unknown>): void {
  summary.done++
  switch (outcome.kind) {
    case 'ok':
      summary.succeeded++
      break
    case 'no_signal':
      summary.noSignal++
      break
    case 'not_strategy':
      summary.notStrategy = true
      break
    case 'error':
      summary.failed++
      // The first in order of finishing, not of the combinations. An empty message gives way to a
      // later one.
      summary.firstError ||= outcome.message
  }
}
