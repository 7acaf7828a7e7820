import { t } from '#app/i18n/i18n.ts'
import { createBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import {
  defaultScriptMeta,
  failedScriptResult,
  type PineScriptResult,
} from '#packages/core/scripts/PineScriptResult.ts'
import type { ScriptChartOutput } from '#packages/core/scripts/ScriptChartOutput.ts'
import { getComputeTaskScheduler } from './ComputeTaskScheduler.ts'
import { detectLanguageQuick, languageEngineManager, prefetchLanguageEngine } from './languageEngineManager.ts'
import {
  convertScriptResultToChartOutput,
  createEmptyScriptChartOutput,
  mergeScriptChartOutputs,
} from './output/convertScriptResultToChartOutput.ts'
import type { ScriptRunOptions } from './pool/prepareScriptExecutionConfig.ts'

interface ScriptRun extends Pick<ScriptRunOptions, 'inputOverrides' | 'strategyConfig'> {
  /** Its own `inputOverrides` and `strategyConfig` win over those beside it. */
  engineConfig?: ScriptRunOptions
}

interface ActiveScriptRecord {
  code: string
  run: ScriptRun
  output: ScriptChartOutput
}

const log = createLogger('ChartBridge')

/** Part of each task's id, since one script can be run twice within a millisecond. */
let runCount = 0

/**
 * Runs scripts on one series of bars, and remembers the last output of each so that a chart can draw them together.
 * Nothing here throws or rejects: a failed run is an output whose raw result has the error.
 */
export class ChartBridge {
  private candles = createBarColumns(0)
  private readonly activeScripts = new Map<string, ActiveScriptRecord>()
  /** The newest run of each wanted script. A run that ends after a newer one began, or after a removal, is not recorded. */
  private readonly latestRuns = new Map<string, number>()

  /** Affects only the runs that start later. */
  setCandles(candles: BarColumns): void {
    this.candles = candles
  }

  /** Runs on the page's thread and blocks it. While the engine is not loaded, this starts the load and says so. */
  runScript(scriptId: string, code: string, run: ScriptRun = {}): ScriptChartOutput {
    if (this.candles.length === 0) return createEmptyScriptChartOutput()
    if (!languageEngineManager.getEngineSync()) return startLoadingEngine()
    const result = languageEngineManager.executeSync(code, this.candles, optionsOf(run))
    return this.record(scriptId, this.beginRun(scriptId), { code, run, result })
  }

  /** Runs in a worker, on the bars as they are now. */
  async runScriptAsync(
    scriptId: string,
    code: string,
    { signal, ...run }: ScriptRun & { signal?: AbortSignal } = {},
  ): Promise<ScriptChartOutput> {
    if (this.candles.length === 0) return createEmptyScriptChartOutput()
    if (signal?.aborted) return failureOutput(t('scriptingUi.worker.cancelled'))

    const scheduler = getComputeTaskScheduler()
    const runNumber = this.beginRun(scriptId)
    const id = `script-${scriptId}-${Date.now()}-${runNumber}`
    const input = { language: detectLanguageQuick(), code, candles: this.candles, config: optionsOf(run) }
    const stopListening = signal && listen(signal, 'abort', () => scheduler.cancel(id))
    const { output: result, error } = await scheduler.submit({ id, type: 'script', input, priority: 'normal' })
    stopListening?.()
    if (!result) return failureOutput(error ?? t('scriptingUi.bridge.runFailed'))
    return this.record(scriptId, runNumber, { code, run, result })
  }

  removeScript(scriptId: string): void {
    this.activeScripts.delete(scriptId)
    this.latestRuns.delete(scriptId)
  }

  /** In the order in which they were first recorded. */
  getActiveScripts(): string[] {
    return [...this.activeScripts.keys()]
  }

  getScriptResult(scriptId: string): PineScriptResult | null {
    return this.activeScripts.get(scriptId)?.output.rawResult ?? null
  }

  /** Runs every active script again on the page's thread. A strategy configuration beside the engine's is not kept. */
  rerunAll(): Map<string, ScriptChartOutput> {
    const rerun = (id: string, { code, run }: ActiveScriptRecord) =>
      this.runScript(id, code, { ...run, strategyConfig: undefined })
    return new Map([...this.activeScripts].map(([id, script]) => [id, rerun(id, script)]))
  }

  getMergedOutput(): ScriptChartOutput {
    return mergeScriptChartOutputs(Array.from(this.activeScripts.values(), ({ output }) => output))
  }

  private beginRun(scriptId: string): number {
    this.latestRuns.set(scriptId, ++runCount)
    return runCount
  }

  private record(
    scriptId: string,
    runNumber: number,
    { code, run, result }: { code: string; run: ScriptRun; result: PineScriptResult },
  ) {
    const output = convertScriptResultToChartOutput(result, scriptId)
    if (this.latestRuns.get(scriptId) === runNumber) this.activeScripts.set(scriptId, { code, run, output })
    return output
  }
}

/** Runs one script once, in a worker. Time-outs and cancellations come back among the result's errors. */
export async function quickRunScript(
  code: string,
  candles: BarColumns,
  options: { engineConfig?: ScriptRunOptions; signal?: AbortSignal } = {},
): Promise<PineScriptResult> {
  const bridge = new ChartBridge()
  bridge.setCandles(candles)
  return (await bridge.runScriptAsync('__quick__', code, options)).rawResult
}

function optionsOf({ inputOverrides, strategyConfig, engineConfig }: ScriptRun): ScriptRunOptions {
  return {
    ...engineConfig,
    inputOverrides: engineConfig?.inputOverrides ?? inputOverrides,
    strategyConfig: engineConfig?.strategyConfig ?? strategyConfig,
  }
}

function startLoadingEngine(): ScriptChartOutput {
  prefetchLanguageEngine().catch((failure) => log.warn('The script engine could not be loaded.', messageOf(failure)))
  const lang = detectLanguageQuick()
  const output = failureOutput(t('scriptingUi.bridge.engineNotReady', { lang }), '')
  output.rawResult.logs.push({ level: 'warn', message: t('scriptingUi.bridge.engineLoading', { lang }) })
  return output
}

function failureOutput(message: string, title = 'Error'): ScriptChartOutput {
  return {
    ...createEmptyScriptChartOutput(),
    rawResult: { ...failedScriptResult(message), meta: defaultScriptMeta(title) },
  }
}
