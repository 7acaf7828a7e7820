// The work of one run. It changes nothing but the log and the parse errors: what it finds is for `studioRun.ts` to
// deliver, if the run is still wanted by then.
import { readText, t, type PageText } from '#app/i18n/i18n.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { announce } from '#app/kit/status/announce.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import type { SeriesKnowledge } from '#chart/host/scripts/chartSeriesKnowledge.ts'
import type { ScriptRunOutput } from '#chart/host/scripts/scriptCommands.ts'
import { copyBars } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { PineDiagnostic, PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { addScriptCompanionIndicators } from '#scripts/chart/addScriptCompanionIndicators.ts'
import { describeDiagnostic, explainDiagnostic, locateDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import type { ScriptLogCategory } from '#scripts/library/classifyScriptLogCategory.ts'
import type { ScriptLogLine } from '#scripts/library/store/runSlice.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { formatSignedPercent } from '#scripts/report/reportFormat.ts'
import { diagnoseZeroTrades } from '#scripts/run/diagnoseZeroTrades.ts'
import { consoleLinesOf } from '#scripts/run/engineWarnings.ts'
import { loadRunBars } from '#scripts/run/loadRunBars.ts'
import { loadScriptRunOptions } from '#scripts/run/loadScriptRunOptions.ts'
import { checkableSourceOf } from '#scripts/run/requests/savedLibraries.ts'
import { runBacktest, type FinishedBacktest } from '#scripts/run/runBacktest.ts'
import { toBacktestChartOutput } from '#scripts/run/toBacktestChartOutput.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import { convertScriptResultToChartOutput } from '#scripts/runtime/output/convertScriptResultToChartOutput.ts'
import { detectScriptKind } from '#pine/reading/declarationTitle.ts'
import { checkEditorScript } from '#scripts/studio/checkEditorScript.ts'
import { editorScriptTitle } from '#scripts/studio/files/scriptFiles.ts'
import { canRunOn, windowOf, type RunRequest } from './RunRequest.ts'
import { waitForChartBars, type ChartBars } from './studioChart.ts'
import type { StudioRuns } from './studioRunStore.ts'

/** The chart's name for the studio's output. No saved script has it, so closing its panel deactivates none. */
const OUTPUT_ID = 'studio'
/**
 * Counts the first error, which `engineLinesOf` skips, so at most 199 lines are logged. The errors
 * of the check before a run are not cut.
 */
const MAX_ERROR_LINES = 200

/** The bars that a run has used. */
export interface ExecutionData {
  timeframe: string
  /**
   * For a backtest this is the report's own count, while the times below come from the report's
   * candles, so neither should be derived from the other.
   */
  barCount: number
  /** Where they came from, for the user. */
  source: string
  /**
   * The adjustment that came with the bars. The request's stands in when they name none.
   */
  adjustment: string
  firstTime: number
  lastTime: number
}

/**
 * A failure doesn't exclude the other fields: an indicator that stops with an error still delivers
 * its result and drawing, whereas a script that fails the check delivers only the failure and its
 * errors.
 */
export interface Execution {
  /** Why the run failed: an error of the script, or a text for the user. */
  failure?: PageText | PineDiagnostic
  /** All errors of the script that the run has met. */
  errors?: readonly PineDiagnostic[]
  scriptResult?: PineScriptResult
  executionData?: ExecutionData
  /** Take the place of the last run's. Without them the last report and drawing stay. */
  results?: Partial<StudioRuns>
  drawing?: { output: ScriptRunOutput; sourceKnowledge: SeriesKnowledge | null }
  /** Is called after the delivery, for a run that the user has started. */
  conclude?: () => void
}

/**
 * What both kinds of run need once the checks have passed. Here `symbol` is certain to exist,
 * while the one in the request may be null.
 */
interface Run {
  request: RunRequest
  symbol: StockInfo
  chart: ChartBars
  signal: AbortSignal
  log: (category: ScriptLogCategory, lines: readonly ScriptLogLine[]) => void
}

/**
 * Checks the text, then the timeframe, then the chart's bars, and hands over to the run for the
 * script's kind. The wait for bars comes last because it brings the chart into view and can take
 * seconds. Expected failures are returned, not thrown, and the texts written here are functions,
 * so they are worded in the language in use when they are read.
 */
export async function executeScript(
  request: RunRequest,
  signal: AbortSignal,
  addLog: (lines: ScriptLogLine[]) => void,
): Promise<Execution> {
  const { code, symbol, timeframe } = request
  const log: Run['log'] = (category, lines) => addLog(lines.map((line) => ({ ...line, category })))
  if (!code.trim()) return { failure: () => t('scriptStudio.run.blank') }
  const errors = await checkEditorScript()
  // This also happens without errors, so `addLog` has to accept an empty list. Unlike
  // `engineLinesOf`, it includes the first error, since the failure below is only a general text.
  log('syntax', errorLinesOf(errors, code))
  if (errors.length > 0) return { failure: () => t('scriptStudio.run.hasErrors'), errors }

  if (!canRunOn(timeframe)) return { failure: () => t('scriptStudio.run.needsCandles') }
  // An aborted wait gives undefined just as one that ran out of time does, so both end in the
  // failure for missing bars.
  const chart = symbol && (await waitForChartBars(request, signal))
  if (!symbol || !chart) return { failure: () => t('scriptStudio.run.noBars') }
  const title = editorScriptTitle(useScriptStore.getState())
  const message = () =>
    t('scriptStudio.run.started', {
      title,
      symbol: symbol.displaySymbol ?? symbol.code,
      timeframe: translateTimeframeLabel(timeframe, t),
    })
  log('lifecycle', [{ level: 'info', message }])
  // Whatever is not detected as a strategy runs as an indicator.
  const isStrategy = detectScriptKind(code) === 'strategy'
  return (isStrategy ? backtestStrategy : runIndicator)({ request, symbol, chart, signal, log })
}

/**
 * Runs on a copy of the chart's bars, whereas a backtest loads bars for its own window.
 */
async function runIndicator({ request, symbol, chart, signal, log }: Run): Promise<Execution> {
  const { timeframe } = request
  // The options, the run and the error lines all use this converted text, so that they agree on
  // the source.
  const code = checkableSourceOf(request.code)
  // The chart's columns change in place while the other symbols load.
  const candles = copyBars(chart.bars)
  const { isLastBarForming } = chart
  const { options, logs } = await loadScriptRunOptions({ code, symbol, timeframe, candles, isLastBarForming, signal })
  log('data', logs)
  const scriptResult = await quickRunScript(code, candles, { engineConfig: options, signal })
  log('engine', engineLinesOf(scriptResult, code))

  // The first error becomes the failure of the run. Without one it is undefined, and the success
  // line is logged.
  const [error] = scriptResult.errors
  const done = { count: formatCount(candles.length), ms: Math.round(scriptResult.executionTime) }
  if (!error) log('outcome', [{ level: 'success', message: () => t('scriptStudio.run.indicatorDone', done) }])
  // Needs at least one bar for the first and last times. The drawing gets the copied bars in place
  // of the chart's own, so that it refers to exactly those the script has seen. No backtest is
  // named in the results, so the last report stays.
  return {
    failure: error,
    errors: scriptResult.errors,
    scriptResult,
    executionData: {
      timeframe,
      barCount: candles.length,
      source: t('scriptingUi.backtest.chartBars'),
      adjustment: chart.adjustment ?? request.adjustment,
      firstTime: candles.time[0]!,
      lastTime: candles.time.at(-1)!,
    },
    results: { lastIndicatorRun: { request, lastBarTime: candles.time.at(-1)!, scriptResult } },
    drawing: {
      output: convertScriptResultToChartOutput(scriptResult, OUTPUT_ID),
      sourceKnowledge: { ...chart.knowledge, bars: candles },
    },
  }
}

/**
 * Loads the bars, runs the strategy on them and packs the report. The chart's bars serve only as a
 * fallback for the loader.
 */
async function backtestStrategy({ request, symbol, chart, signal, log }: Run): Promise<Execution> {
  const { code, timeframe, settings, exactWindow } = request
  // Worked out once, so that the loaded bars and the stored backtest share the same dates even if
  // midnight passes during the run.
  const window = windowOf(request)
  const chartFallback = { candles: chart.bars, adjustment: chart.adjustment }
  // Outside a replay `lastBarTime` is undefined. Within one it names the last bar that has closed
  // there.
  const series = { symbol, timeframe, chartFallback, lastBarTime: chart.replayedUntil }
  const loaded = await loadRunBars({ ...series, window, exactWindow, signal })
  log('data', loaded.logs)
  // Returns no results, so a failure to load leaves the last report in place.
  if (!loaded.ok) return { failure: loaded.message }

  const { bars } = loaded
  const backtest = await runBacktest({ code, bars, settings, signal })
  log('data', backtest.logs)
  if (backtest.scriptResult) log('engine', engineLinesOf(backtest.scriptResult, code))
  if (!backtest.ok) {
    const { errors, message } = backtest
    // The keys are present with undefined on purpose: they clear the last report, where leaving
    // them out would keep it. A script error takes precedence over the general message.
    return { failure: errors[0] ?? message, errors, results: { lastBacktest: undefined, reportWindow: undefined } }
  }
  const { report, scriptResult } = backtest
  const { time } = report.candles
  return {
    scriptResult,
    executionData: {
      timeframe,
      barCount: report.backtestBarCount,
      source: readText(report.dataMeta.dataSourceLabel),
      adjustment: report.dataMeta.adjustment ?? request.adjustment,
      firstTime: time[0]!,
      lastTime: time.at(-1)!,
    },
    results: { lastBacktest: { request, window, bars, report, scriptResult }, reportWindow: undefined },
    drawing: toBacktestChartOutput(backtest, bars, OUTPUT_ID, chart.knowledge),
    // Extra indicators, toasts and announcements are held back until here, so a run that is never
    // delivered causes none of them.
    conclude() {
      addScriptCompanionIndicators([{ code }])
      tellOutcome(backtest, log)
    },
  }
}

/**
 * A backtest without trades gets a diagnosis and a warning toast in place of the success line. One
 * with trades is logged and announced, without a toast.
 */
function tellOutcome({ report, scriptResult }: FinishedBacktest, log: Run['log']): void {
  const { totalTrades, totalReturnPct } = report.metrics
  if (totalTrades === 0) {
    const { logs, toastMessage, announcement } = diagnoseZeroTrades(report, scriptResult.strategyCommands)
    log('diagnosis', logs)
    queuedToast.warning(toastMessage)
    return announce(announcement)
  }
  const figures = { count: formatCount(totalTrades), returnPct: formatSignedPercent(totalReturnPct) }
  // The log keeps the function and can word it anew, while the announcement takes the text as it
  // reads now. The figures were formatted beforehand and stay the same in both.
  const message = () => t('scriptStudio.run.backtestDone', figures)
  log('outcome', [{ level: 'success', message }])
  announce(message())
}

/** The first error is left out, since it is the failure of the run. */
function engineLinesOf({ logs, errors }: PineScriptResult, code: string): ScriptLogLine[] {
  // With 250 errors this logs the second to the 200th, and with a single one it logs none.
  return [...consoleLinesOf(logs), ...errorLinesOf(errors.slice(1, MAX_ERROR_LINES), code)]
}

function errorLinesOf(errors: readonly PineDiagnostic[], code: string): ScriptLogLine[] {
  return errors.map((error) => errorLineOf(error, code))
}

/**
 * `code` must be the text that the error's position refers to, because it is stored beside the
 * line and column. A position that is unknown is left out instead of being stored as undefined.
 */
export function errorLineOf(error: PineDiagnostic, code: string): ScriptLogLine {
  const { line, column } = locateDiagnostic(error)
  return {
    level: 'error',
    message: () => describeDiagnostic(error),
    error: withoutUndefined({ code, line, column, message: explainDiagnostic(error) }),
  }
}
