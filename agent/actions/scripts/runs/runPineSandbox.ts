// Runs a script as the studio would, without showing anything there. Its code loads with the first run.
import { t } from '#app/i18n/i18n.ts'
import type { PineRun, PineRunError, PineRunResult } from '#packages/core/agent/actions/scriptActions.ts'
import { copyBars } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { detectScriptKind } from '#pine/reading/declarationTitle.ts'
import { engineWarningsOf } from '#scripts/run/engineWarnings.ts'
import { loadRunBars } from '#scripts/run/loadRunBars.ts'
import { loadScriptRunOptions } from '#scripts/run/loadScriptRunOptions.ts'
import { runBacktest } from '#scripts/run/runBacktest.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import { canRunOn, captureChosenBacktest } from '#scripts/studio/run/RunRequest.ts'
import { backtestBarsOf, type ChartBars } from '#scripts/studio/run/studioChart.ts'
import { backtestFiguresOf, cutNotes, plotsOf, runErrorOf, runErrorsOf, statusOfErrors } from './runResult.ts'

/** Loading the code and the history counts as well, which takes a slow network some seconds. */
const DEFAULT_TIMEOUT_MS = 30 * SECOND_MS

interface SandboxRun extends Pick<PineRun, 'sourceSha256' | 'mode'> {
  signal: AbortSignal
  code: string
  /** Undefined while it has no bars. */
  chart: ChartBars | undefined
  /** The series that the chart shows. */
  symbol: StockInfo
  timeframe: string
  timeoutMs?: number
}

/** Rejects only when the signal aborts. */
export async function runPineSandbox(run: SandboxRun): Promise<PineRunResult> {
  const { signal, chart, sourceSha256, mode, timeframe, timeoutMs = DEFAULT_TIMEOUT_MS } = run
  throwIfAborted(signal)
  const base = { sourceSha256, mode, target: 'sandbox' as const, interval: normalizeTimeframe(timeframe) }
  const resultOf = (found: Partial<PineRunResult>): PineRunResult => {
    const { errors = [] } = found
    const status = statusOfErrors(errors)
    return withoutUndefined({ ...base, barCount: 0, status, errors, warnings: [], plots: [], ...found })
  }
  const fail = (type: PineRunError['type'], message: string) => resultOf({ errors: [runErrorOf({ type, message })] })
  if (!canRunOn(timeframe)) return fail('data', t('scriptStudio.run.needsCandles'))
  if (!chart) return fail('data', t('chartAgent.pineRun.noBars'))

  const deadline = AbortSignal.timeout(timeoutMs)
  const either = AbortSignal.any([signal, deadline])
  try {
    const found = await (detectScriptKind(run.code) === 'strategy' ? backtest : runIndicator)(
      { ...run, signal: either },
      chart,
    )
    throwIfAborted(either)
    return resultOf(found)
  } catch (failure) {
    throwIfAborted(signal)
    const seconds = Math.round(timeoutMs / SECOND_MS)
    if (deadline.aborted) return fail('timeout', t('chartAgent.pineRun.timeoutMessage', { seconds }))
    if (isAbortError(failure)) throw failure
    return fail('runtime', messageOf(failure))
  }
}

type Found = Pick<PineRunResult, 'errors'> & Partial<PineRunResult>

async function runIndicator({ code, symbol, timeframe, signal }: SandboxRun, chart: ChartBars): Promise<Found> {
  // The chart's columns change in place while the other symbols load.
  const candles = copyBars(chart.bars)
  const { isLastBarForming } = chart
  const { options, logs } = await loadScriptRunOptions({ code, symbol, timeframe, candles, isLastBarForming, signal })
  const result = await quickRunScript(code, candles, { engineConfig: options, signal })
  return {
    barCount: candles.length,
    errors: runErrorsOf(result.errors),
    plots: plotsOf(result),
    warnings: cutNotes([
      ...logs.filter(({ level }) => level === 'warn').map(({ message }) => message),
      ...engineWarningsOf(result.logs),
    ]),
  }
}

async function backtest({ code, symbol, timeframe, signal }: SandboxRun, chart: ChartBars): Promise<Found> {
  const chosen = captureChosenBacktest()
  const loaded = await loadRunBars({ ...backtestBarsOf(symbol, timeframe, chosen, chart), signal })
  if (!loaded.ok) return { errors: [runErrorOf({ type: 'data', message: loaded.message })] }
  const outcome = await runBacktest({ code, bars: loaded.bars, settings: chosen.settings, signal })
  if (!outcome.ok) {
    const errors =
      outcome.errors.length > 0 ? outcome.errors : [{ type: 'backtest' as const, message: outcome.message }]
    return { errors: errors.map(runErrorOf) }
  }
  const { report, scriptResult } = outcome
  return {
    barCount: report.backtestBarCount,
    errors: [],
    plots: plotsOf(scriptResult),
    warnings: cutNotes([...report.notices.map(({ message }) => message), ...report.warnings]),
    backtest: backtestFiguresOf(report.metrics),
  }
}
