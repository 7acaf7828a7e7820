// Runs a script on bars that are there already, without drawing anything. Its code loads with the first run.
import { readText, t } from '#app/i18n/i18n.ts'
import type { PineRun, PineRunError, PineRunResult } from '#packages/core/agent/actions/scriptActions.ts'
import { toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { detectScriptKind } from '#pine/reading/declarationTitle.ts'
import { sanitizeBacktestCandles } from '#scripts/run/bars/sanitizeBacktestCandles.ts'
import { engineWarningsOf } from '#scripts/run/engineWarnings.ts'
import { loadScriptRunOptions } from '#scripts/run/loadScriptRunOptions.ts'
import { runBacktest } from '#scripts/run/runBacktest.ts'
import type { RunBars } from '#scripts/run/RunBars.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import type { KlineAdjust } from '#state/preferences/useChartPreferencesStore.ts'
import {
  backtestFiguresOf,
  cutNotes,
  describeScope,
  plotsOf,
  runErrorOf,
  runErrorsOf,
  statusOfErrors,
} from './runResult.ts'

/** Loading the code counts as well, which takes a slow network some seconds. */
const DEFAULT_TIMEOUT_MS = 30 * SECOND_MS

/**
 * What a sandbox run needs, all handed in by the caller: nothing is read from a chart here.
 */
interface SandboxRun extends Pick<PineRun, 'sourceSha256' | 'mode'> {
  signal: AbortSignal
  /** Closed bars, the oldest first. */
  candles: readonly Candle[]
  source: string
  interval: string
  adjustment: KlineAdjust
  symbol: StockInfo
  timeoutMs?: number
}

/** Rejects only when the signal aborts. */
export async function runPineSandbox(run: SandboxRun): Promise<PineRunResult> {
  const { signal, candles, sourceSha256, mode, interval, timeoutMs = DEFAULT_TIMEOUT_MS } = run
  throwIfAborted(signal)
  // Counts the bars as they were given, before they are sanitized for the run.
  const base = { sourceSha256, mode, interval, target: 'sandbox' as const, barCount: candles.length }
  // Fills in what a run has not reported. The status follows from the errors, and found is spread
  // last, so its own fields win over the empty defaults.
  const resultOf = (found: Partial<PineRunResult>): PineRunResult => {
    const { errors = [] } = found
    return withoutUndefined({ ...base, status: statusOfErrors(errors), errors, warnings: [], plots: [], ...found })
  }
  const fail = (type: PineRunError['type'], message: string) => resultOf({ errors: [runErrorOf({ type, message })] })
  // Without bars there is nothing to run on, which is told as a data error before any timer
  // starts.
  if (candles.length === 0) return fail('data', t('chartAgent.pineRun.noBars'))

  const deadline = AbortSignal.timeout(timeoutMs)
  // The script is stopped by whichever comes first, the caller's signal or the deadline. They stay
  // separate as well, because the catch block answers them differently.
  const either = AbortSignal.any([signal, deadline])
  try {
    const bars = toBarColumns(sanitizeBacktestCandles(candles).candles)
    // The library takes a saved script for a strategy when its record names no kind.
    const runScript = detectScriptKind(run.source) === 'strategy' ? backtest : runIndicator
    const found = await runScript(run, bars, either)
    // A run may return normally although it was stopped. Its findings are then discarded and the
    // catch block decides.
    throwIfAborted(either)
    return resultOf(found)
  } catch (failure) {
    // The caller's abort is looked at first and rejects, even if the deadline has passed too. A
    // deadline alone becomes a timeout result, which names 30 seconds by default.
    throwIfAborted(signal)
    const seconds = Math.round(timeoutMs / SECOND_MS)
    if (deadline.aborted) return fail('timeout', t('chartAgent.pineRun.timeoutMessage', { seconds }))
    if (isAbortError(failure)) throw failure
    return fail('runtime', messageOf(failure))
  }
}

/**
 * Errors are required even when empty, so each kind of run has to say whether it failed.
 */
type Found = Pick<PineRunResult, 'errors'> & Partial<PineRunResult>

async function runIndicator(run: SandboxRun, candles: BarColumns, signal: AbortSignal): Promise<Found> {
  const { source: code, symbol, interval: timeframe } = run
  // Loading the options can log warnings of its own. They are put before those of the engine, so
  // the limit in cutNotes cuts the engine's first.
  const { options, logs } = await loadScriptRunOptions({ code, symbol, timeframe, candles, signal })
  const result = await quickRunScript(code, candles, { engineConfig: options, signal })
  return {
    errors: runErrorsOf(result.errors),
    plots: plotsOf(result),
    warnings: cutNotes([
      ...logs.filter(({ level }) => level === 'warn').map(({ message }) => readText(message)),
      ...engineWarningsOf(result.logs).map(readText),
    ]),
  }
}

async function backtest(run: SandboxRun, candles: BarColumns, signal: AbortSignal): Promise<Found> {
  const { source: code, symbol, interval: timeframe, adjustment } = run
  // The same label goes into the data's description and into the scope note, so both name the bars
  // alike.
  const source = t('scriptingUi.backtest.chartBars')
  // The chart's bars are passed as the complete data of the backtest: no warm-up bars, no longer
  // history, and no open bar at the end, since the caller hands in closed ones.
  const bars: RunBars = {
    symbol,
    timeframe,
    adjustment,
    candles,
    warmupCount: 0,
    dataMeta: {
      mode: 'fallback_chart',
      dataSourceLabel: source,
      usedFallback: false,
      usedChartSnapshotOnly: true,
      historyExtended: false,
      containsRealtimeTail: false,
      realtimeTailRemoved: true,
      loadedBarCount: candles.length,
    },
    notices: [],
  }
  // Fixed here instead of being read from the studio, so the same script on the same bars isn't
  // affected by what the user has set there.
  const settings = { backtestConfig: {}, explicitFields: [], tradeDirection: 'both' } as const
  const outcome = await runBacktest({ code, bars, settings, signal })
  if (!outcome.ok) {
    // A failure without a list of errors still has a message. It becomes one error of type
    // backtest, which gives the result the status backtest_failed.
    const errors =
      outcome.errors.length > 0 ? outcome.errors : [{ type: 'backtest' as const, message: outcome.message }]
    return { errors: errors.map(runErrorOf) }
  }
  const { report, scriptResult } = outcome
  const [firstTime, lastTime] = [candles.time[0]!, candles.time.at(-1)!]
  const scope = describeScope({ source, timeframe, barCount: candles.length, firstTime, lastTime }, symbol)
  // The scope comes first among the warnings, so the limit of ten notes can't drop it.
  return {
    errors: [],
    plots: plotsOf(scriptResult),
    warnings: cutNotes([scope, ...report.notices.map(({ message }) => readText(message)), ...report.warnings]),
    backtest: backtestFiguresOf(report.metrics),
  }
}
