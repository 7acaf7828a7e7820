// The second half of a backtest, after `loadRunBars`: runs a strategy in the pool and makes its report. It reads no
// setting from any store, so that the studio, the optimiser and the scans get the same report for the same request.
import { t, type PageText } from '#app/i18n/i18n.ts'
import { isAbortError, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { PineDiagnostic, PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { BacktestEngine } from '#pine/backtest/BacktestEngine.ts'
import type { BacktestResult } from '#pine/backtest/BacktestResult.ts'
import { collectBacktestWarnings, describeUnsupportedParams } from '#scripts/backtest/collectBacktestWarnings.ts'
import { resolveMarketBacktestRule } from '#scripts/backtest/marketRules.ts'
import { usesBarMagnifier } from '#pine/backtest/requestedBars.ts'
import { resolveStrategyRunPolicy } from '#pine/backtest/runPolicy.ts'
import type { InputOverrideValue } from '#scripts/library/store/ScriptState.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import { engineWarningsOf } from './engineWarnings.ts'
import type { BacktestReport, BacktestSettings } from './BacktestReport.ts'
import { dateOfBar } from './bars/barDates.ts'
import { loadScriptRunOptions, type LoadedRunOptions } from './loadScriptRunOptions.ts'
import { hasUnsafeLookahead } from '#pine/reading/requests/hasUnsafeLookahead.ts'
import { noticesOf, windowCandlesOf, type RunBars, type RunLogLine, type RunNotice } from './RunBars.ts'

/** The console has the others. */
const MAX_ENGINE_NOTICES = 20

export interface BacktestRequest {
  code: string
  bars: RunBars
  settings: BacktestSettings
  /** By the input's title. */
  inputOverrides?: Record<string, InputOverrideValue>
  signal?: AbortSignal
}

export interface FinishedBacktest {
  ok: true
  report: BacktestReport
  /** Its bar indexes count in all of the run's bars, the warm-up included. */
  scriptResult: PineScriptResult
  logs: RunLogLine[]
}

interface FailedBacktest {
  ok: false
  reason: 'cancelled' | 'scriptError' | 'notAStrategy'
  message: string
  errors: PineDiagnostic[]
  /** What the script logged before it failed is in here. */
  scriptResult?: PineScriptResult
  logs: RunLogLine[]
}

/** Never rejects. A script error on any bar gives no report, since orders may be missing. */
export async function runBacktest(request: BacktestRequest): Promise<FinishedBacktest | FailedBacktest> {
  const { code, bars, inputOverrides, signal } = request
  try {
    const loaded = await loadScriptRunOptions({ ...bars, code, inputOverrides, signal })
    const { options, logs } = loaded
    const { strategyConfig, mintick } = policyOf(request)
    const engineConfig = {
      ...options,
      symbolInfo: { ...options.symbolInfo, mintick },
      strategyConfig: { ...strategyConfig, tradeStartTime: bars.candles.time[bars.warmupCount] },
    }
    const scriptResult = await quickRunScript(code, bars.candles, { engineConfig, signal })
    throwIfAborted(signal)

    const { errors, strategyRuntimeOutput } = scriptResult
    const failure = { ok: false, errors, scriptResult, logs } as const
    if (errors[0]) return { ...failure, reason: 'scriptError', message: errors[0].message }
    if (!strategyRuntimeOutput) {
      return { ...failure, reason: 'notAStrategy', message: t('scriptStudio.execAnalysis.notAStrategy') }
    }
    return { ok: true, report: buildReport(request, scriptResult, loaded), scriptResult, logs }
  } catch (error) {
    const reason = isAbortError(error) ? 'cancelled' : 'scriptError'
    return { ok: false, reason, message: messageOf(error), errors: [], logs: [] }
  }
}

function policyOf({ bars: { symbol }, settings }: BacktestRequest, scriptMeta?: PineScriptResult['meta']) {
  const marketRule = resolveMarketBacktestRule(symbol)
  return resolveStrategyRunPolicy({ ...settings, marketRule, symbolCode: symbol.code, scriptMeta })
}

function buildReport(
  request: BacktestRequest,
  scriptResult: PineScriptResult,
  loaded: LoadedRunOptions,
): BacktestReport {
  const { code, bars, settings } = request
  const candles = windowCandlesOf(bars)
  const { projectionConfig } = policyOf(request, scriptResult.meta)
  const result = new BacktestEngine(projectionConfig, collectBacktestWarnings).run(candles, scriptResult)
  const looksAhead = hasUnsafeLookahead(code, loaded.libraries)
  const unreplayedCount = usesBarMagnifier(code) ? countUnreplayedBars(result, bars, loaded) : 0
  const notices = [
    ...noticesOf([
      ['lookahead', looksAhead && (() => t('scriptingUi.backtest.lookahead'))],
      ['capitalLost', describeLostCapital(result, bars)],
    ]),
    ...bars.notices,
    ...loaded.notices,
    ...noticesOf([
      [
        'lowerTimeframe',
        unreplayedCount > 0 && (() => t('scriptStudio.execAnalysis.lowerUnreplayed', { count: unreplayedCount })),
      ],
      ['unsupportedParams', describeUnsupportedParams(scriptResult.meta)],
    ]),
    ...engineNoticesOf(scriptResult),
  ]
  // A spread would make the result's lazy snapshots, and keep its warnings in today's language.
  return Object.assign(result, {
    symbol: bars.symbol,
    timeframe: bars.timeframe,
    tradeDirection: settings.tradeDirection,
    candles,
    backtestBarCount: candles.length,
    dataMeta: bars.dataMeta,
    notices,
    hasUnsafeLookahead: looksAhead,
  })
}

/** The broker lets an account without any equity trade on, and it may even end with a gain. */
function describeLostCapital({ equity }: BacktestResult, bars: RunBars): PageText | undefined {
  const bar = equity.findIndex((value) => value <= 0)
  if (bar < 0) return undefined
  const date = dateOfBar(bars, bars.candles.time[bars.warmupCount + bar]!)
  return () => t('scriptingUi.backtest.capitalLost', { date })
}

function engineNoticesOf({ logs }: PineScriptResult): RunNotice[] {
  return engineWarningsOf(logs)
    .slice(0, MAX_ENGINE_NOTICES)
    .map((message) => ({ kind: 'engineWarning', message }))
}

/** The bars on which an order filled by the bar's own four prices, though the script asked for the bar magnifier. */
function countUnreplayedBars({ signals }: BacktestResult, { warmupCount }: RunBars, { options }: LoadedRunOptions) {
  const filledBars = new Set(signals.map(({ barIndex }) => barIndex + warmupCount))
  return [...filledBars].filter((bar) => !options.replayProvider?.getSubBars(bar)).length
}
