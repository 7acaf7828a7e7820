/*
 * Gathers what a script's run needs beyond its own candles into one `LoadedRunOptions`, which the
 * helpers fill in place. Requests are first read from the code and its libraries, then split into
 * those for the run's own symbol and those for others. Own timeframes load before other symbols,
 * because the number of bars they take is passed on to the second load. Console lines and report
 * notices both go through `report`.
 */
import { t } from '#app/i18n/i18n.ts'
import type { PriceAdjustment } from '#market-data/bars/pages/CandleRequest.ts'
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import {
  createReplayProvider,
  ownSeriesFor,
  parseRequestTimeframes,
  replayTimeframeOf,
  usesBarMagnifier,
} from '#pine/backtest/requestedBars.ts'
import { parsePineTimeframe, type PineTimeframeInfo } from '#pine/engine/pineTimeframe.ts'
import { isOwnRequestSymbol } from '#pine/runtime/requests/requestedSymbol.ts'
import type { InputOverrideValue } from '#scripts/library/store/ScriptState.ts'
import type { ScriptRunOptions } from '#scripts/runtime/pool/prepareScriptExecutionConfig.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { buildScriptRunOptions } from './buildScriptRunOptions.ts'
import { analyzeCrossSymbolRequests, type CrossSymbolRequests } from '#pine/reading/requests/CrossSymbolPreflight.ts'
import { mayRequestBars } from '#pine/reading/requests/scriptTrees.ts'
import type { RunSeries } from './requests/fetchRequestedSeries.ts'
import { describeCrossSymbolLoad, loadCrossSymbolCandles } from './requests/loadCrossSymbolCandles.ts'
import { loadOwnTimeframes } from './requests/loadOwnTimeframes.ts'
import { loadPineFinancialData } from './requests/loadPineFinancialData.ts'
import { librariesOf } from './requests/savedLibraries.ts'
import type { RunLogLine, RunNotice } from './RunBars.ts'

/**
 * The run's series with the adjustment left optional. It is filled in before anything is fetched.
 */
interface ScriptRunSubject extends Omit<RunSeries, 'adjustment'> {
  code: string
  /** Without it, the workspace's. */
  adjustment?: PriceAdjustment
  /** By the input's title. */
  inputOverrides?: Record<string, InputOverrideValue>
  isLastBarForming?: boolean
  signal?: AbortSignal
}

export interface LoadedRunOptions {
  options: ScriptRunOptions
  /** The sources of the imported libraries. */
  libraries: string[]
  logs: RunLogLine[]
  /** The warnings among `logs`, for a report. */
  notices: RunNotice[]
  /** Why some of the bars that the script asks for are missing, if they could not be read. */
  failure?: unknown
}

/**
 * Collects all that a script may ask for beside its own bars, since a worker can't call back: libraries, other symbols,
 * other timeframes and financial data. What can't be had becomes a warning. Only an abort rejects.
 */
export async function loadScriptRunOptions(subject: ScriptRunSubject): Promise<LoadedRunOptions> {
  const { code, symbol, inputOverrides = {}, isLastBarForming = false, signal } = subject
  const options = buildScriptRunOptions({ ...subject, inputOverrides, isLastBarForming })
  // `options` and `loaded.options` are the same object, so what a helper writes to one is seen
  // through the other.
  const loaded: LoadedRunOptions = { options, libraries: [], logs: [], notices: [] }
  // Requested series are aligned with the run's first and last bar. Without bars only the basic
  // options come back, and `resolveImport` stays unset.
  if (subject.candles.length === 0) return loaded
  // Settled once, so that own timeframes and other symbols load with the same adjustment even if
  // the preference changes in between.
  const run = { ...subject, adjustment: subject.adjustment ?? useChartPreferencesStore.getState().klineAdjust }

  const requests = readRequests(code, loaded)
  // A script may name its own chart in a request. That counts as another timeframe of the run's
  // instrument, and must not be loaded as a foreign symbol as well.
  const isOwn = (text: string) =>
    isOwnRequestSymbol(text, { ticker: options.symbolInfo?.ticker ?? '', tickerid: options.symbolInfo?.tickerId ?? '' })
  const ownPeriods = [...(requests?.timeframesBySymbol ?? [])].flatMap(([text, periods]) =>
    isOwn(text) ? [...periods] : [],
  )
  // If the script asks for 60 and D on its own symbol by name, and for W without a symbol, all
  // three are parsed together.
  const ownRequests = parseRequestTimeframes([...ownPeriods, ...(requests?.timeframesWithoutSymbol ?? [])])
  // Runs even when `requests` is undefined, since the bar magnifier needs a series for which the
  // script doesn't ask.
  const ownBarCount = await unlessAborted(addOwnTimeframes(ownRequests, run, loaded), signal)

  const foreignSymbols = requests?.symbols.filter((text) => !isOwn(text)) ?? []
  if (requests && foreignSymbols.length > 0) {
    const load = await unlessAborted(loadCrossSymbolCandles(foreignSymbols, requests, run, ownBarCount), signal)
    options.crossSymbolCandles = load.series
    report(loaded, 'otherSymbols', describeCrossSymbolLoad(load))
    // Keeps a failure of the own timeframes, if there was one.
    loaded.failure ??= load.failure
  }
  // A plain search of the text, libraries included, so even a mention in a comment loads the data.
  if ([code, ...loaded.libraries].some((source) => source.includes('request.financial'))) {
    options.financialData = await unlessAborted(loadPineFinancialData(symbol), signal)
  }
  return loaded
}

/** Also adds the libraries to `loaded`. */
function readRequests(code: string, loaded: LoadedRunOptions): CrossSymbolRequests | undefined {
  const { options } = loaded
  try {
    const libraries = librariesOf(code)
    // Set before the analysis, so that imports still resolve in the run if the analysis throws.
    options.resolveImport = (path) => libraries.get(path)
    loaded.libraries = [...new Set(libraries.values())]
    const sources = [code, ...loaded.libraries]
    // Undefined without a warning: nothing is requested. The `catch` below returns the same value,
    // but reports why.
    if (!mayRequestBars(sources)) return undefined
    return analyzeCrossSymbolRequests(sources, {
      ...options.symbolInfo,
      timeframe: options.timeframe,
      inputOverrides: options.inputOverrides,
    })
  } catch (error) {
    const message = () => t('scriptStudio.exec.crossPrefetchSkipped', { msg: messageOf(error) })
    report(loaded, 'otherSymbols', [{ level: 'warn', message }])
    return undefined
  }
}

/** Returns how many bars of the engine's limit they take. */
async function addOwnTimeframes(
  requested: readonly PineTimeframeInfo[],
  run: RunSeries & { code: string },
  loaded: LoadedRunOptions,
) {
  const replayTimeframe = usesBarMagnifier(run.code) && replayTimeframeOf(run.timeframe)
  // Relies on `replayTimeframeOf` naming only timeframes that the parser knows.
  const replayPeriod = replayTimeframe ? parsePineTimeframe(replayTimeframe)! : undefined
  const wanted = ownSeriesFor(replayPeriod ? [...requested, replayPeriod] : requested, run, (id) =>
    isTimeframeSupported(run.symbol, id),
  )
  const { series, logs, failure } = await loadOwnTimeframes(wanted, run)
  report(loaded, 'lowerTimeframe', logs)
  // Assigned outright, as nothing has set it before. After the load of other symbols, this line
  // would wipe out their failure.
  loaded.failure = failure
  loaded.options.lowerTimeframeCandles = series
  // Missing if the series could not be had. The run then goes on without a replay provider.
  const replayed = replayPeriod && series[replayPeriod.period]
  if (replayed) loaded.options.replayProvider = createReplayProvider(run, replayed)
  // The replayed bars reach the worker a second time, cut up by bar.
  const held = [...new Set(Object.values(series)), ...(replayed ? [replayed] : [])]
  // The Set counts a series once even if several periods share it, and the replayed one is added
  // again on purpose. With 500 hourly and 2000 replayed bars, the result is 500 + 2000 + 2000 =
  // 4500.
  return held.reduce((count, { bars }) => count + bars.length, 0)
}

/**
 * Every line goes to the console's log, but only warnings become notices, all under the one
 * `kind`.
 */
function report({ logs, notices }: LoadedRunOptions, kind: RunNotice['kind'], lines: readonly RunLogLine[]): void {
  logs.push(...lines)
  notices.push(...lines.filter(({ level }) => level === 'warn').map(({ message }) => ({ kind, message })))
}
