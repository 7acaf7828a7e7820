import { createStore } from 'zustand'
import { chanLunStructuralParamsKey } from '#analysis/chanlun/provenance.ts'
import {
  toScriptDrawing,
  type ActiveScriptsTarget,
  type ScriptDrawing,
} from '#chart/host/scripts/ChartScriptOutputs.ts'
import { seriesKeyOf, type SeriesKnowledge } from '#chart/host/scripts/chartSeriesKnowledge.ts'
import { copyBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { RUN_WARNINGS } from '#pine/reading/findings.ts'
import { loadScriptRunOptions } from '#scripts/run/loadScriptRunOptions.ts'
import {
  isEngineWarning,
  UNDEFINED_FUNCTION,
  UNDEFINED_NAME,
  type PineDiagnostic,
  type PineScriptResult,
} from '#packages/core/scripts/PineScriptResult.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { ChartBridge } from '#scripts/runtime/ChartBridge.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { ActiveScript } from './activeScripts.ts'

/** After a run, ticks wait this long or `REST_FACTOR` times the run's duration, whichever is longer. */
const MIN_REST_MS = 1000
const REST_FACTOR = 4
/** Giving a run up costs its worker, so an outdated run that is younger than this may end first. */
const ABORT_AFTER_MS = 500
/** Results that arrive within this time reach the chart together. */
const GATHER_MS = 100
const QUICK_RUN_MS = 2000
/** A warning about a library begins with its place, so these may stand anywhere in one. */
const NEVER_DRAWN = [UNDEFINED_FUNCTION, UNDEFINED_NAME, RUN_WARNINGS.tuplePlotted]
const NAME_FROM_LIBRARY = new RegExp(`(?:${UNDEFINED_FUNCTION}|${UNDEFINED_NAME}): (\\w+)\\.`)
/** So the engine's warnings say that something has no value. */
const GIVES_NA = /(?:是|返回) na/
const CHANLUN_READER = /\bchanlun\.|^[ \t]*import[ \t]/m

/** A chart's bars at one moment. In a replay they are the revealed ones. */
export interface RunnerInput {
  /** A view of columns that change in place. A run copies them as it starts. */
  bars: BarColumns
  knowledge: SeriesKnowledge
  symbol: StockInfo
  isLastBarForming: boolean
  /** Changes when bars are loaded or replaced. */
  generation: number
  /** Also changes with each tick. */
  version: number
}

export interface ScriptStatus {
  error?: PineDiagnostic
  hasPanel: boolean
}

interface Job {
  script: ActiveScript
  readonly rest: Timer
  running?: { controller: AbortController; startedMs: number; codeHash: string }
  /** What the newest run was started with. */
  started?: { key: string; version: number }
  /** The code and series on which it ran out of time. */
  timedOutOn?: string
  /** The code and series on which it was quick before, then ran out of time, and got another run. */
  triedAgainOn?: string | undefined
  /** Bars that the script asks for could not be read. */
  lacksBars?: boolean
  drawing?: ScriptDrawing
  error?: PineDiagnostic
}

/**
 * Code that has not yet ended quickly runs for one chart at a time. Otherwise one endless loop on nine charts would take
 * every worker of the pool from the other scripts.
 */
const trials = new Map<string, SerialQueue | 'passed'>()
onStartFresh(() => trials.clear())

/**
 * Runs the active scripts of one chart in the script pool. A change of code, inputs or loaded bars starts a run at once,
 * and ticks are merged. Each script has one run at a time, and its old output stays until the next has arrived.
 */
export class ScriptRunner extends Owner {
  /** By script id, once a script has run. */
  readonly status = createStore<Record<string, ScriptStatus>>(() => ({}))
  private readonly bridge = new ChartBridge()
  private readonly gathering = new Timer()
  private readonly returnRetry = this.own(new ReturnRetry(() => this.completeBars()))
  private jobs = new Map<string, Job>()

  constructor(
    private readonly target: ActiveScriptsTarget,
    private readonly readInput: () => RunnerInput | null,
  ) {
    super()
    this.own(() => {
      this.gathering.clear()
      for (const job of this.jobs.values()) this.stop(job)
      this.jobs.clear()
    })
  }

  /** The scripts that show. */
  setScripts(scripts: readonly ActiveScript[]): void {
    const old = this.jobs
    this.jobs = new Map()
    for (const script of scripts) {
      this.jobs.set(script.scriptId, Object.assign(old.get(script.scriptId) ?? { rest: new Timer() }, { script }))
    }
    for (const [id, job] of old) if (!this.jobs.has(id)) this.stop(job)
    this.publish()
    this.followBars()
  }

  followBars(): void {
    for (const job of this.jobs.values()) this.consider(job)
  }

  /** The scripts whose last run made a table. */
  scriptsWithTables(): ActiveScript[] {
    return [...this.jobs.values()].filter((job) => job.drawing?.placed.given.tables.length).map((job) => job.script)
  }

  private consider(job: Job): void {
    const input = this.jobs.get(job.script.scriptId) === job && this.readInput()
    if (!input || job.timedOutOn === timeoutKeyOf(job.script, input)) return
    const isChanged = job.started?.key !== runKeyOf(job.script, input)
    const { running } = job
    if (running) {
      const isWorthAborting =
        running.codeHash !== job.script.codeHash || performance.now() - running.startedMs > ABORT_AFTER_MS
      if (!isChanged || !isWorthAborting) return
      running.controller.abort()
    } else if (!isChanged && (job.started?.version === input.version || job.rest.isPending)) {
      return
    }
    void this.run(job, input)
  }

  private async run(job: Job, wanted: RunnerInput): Promise<void> {
    const { script } = job
    const controller = new AbortController()
    const running = (job.running = { controller, startedMs: performance.now(), codeHash: script.codeHash })
    job.rest.clear()
    job.started = { key: runKeyOf(script, wanted), version: wanted.version }

    const done = await inTurn(script.codeHash, async () => {
      // The bars may have changed while the run waited for its turn.
      const input = controller.signal.aborted ? null : this.readInput()
      if (!input) return undefined
      job.started = { key: runKeyOf(script, input), version: input.version }
      const { signal } = controller
      const candles = copyBars(input.bars)
      const loaded = await loadOptions(script, { ...input, bars: candles }, signal)
      if (!loaded) return undefined
      const { options: engineConfig, failure } = loaded
      job.lacksBars = failure !== undefined
      if (job.lacksBars) this.returnRetry.after(failure)
      else if (![...this.jobs.values()].some((other) => other.lacksBars)) this.returnRetry.reset()
      running.startedMs = performance.now()
      this.bridge.setCandles(candles)
      const output = await this.bridge.runScriptAsync(script.scriptId, script.item.code, { engineConfig, signal })
      const { executionTime, errors } = output.rawResult
      // The engine measures whole milliseconds. A run that never reached it has no time, but an error.
      const hasRun = executionTime > 0 || errors.length === 0
      if (hasRun && executionTime < QUICK_RUN_MS && !errors.some(isTimeout)) trials.set(script.codeHash, 'passed')
      return { input, output }
    })
    if (controller.signal.aborted) return
    job.running = undefined
    if (!done) return void (job.started = undefined)

    const { errors } = done.output.rawResult
    job.error = errors.find(isTimeout) ?? errors[0] ?? findMissingPart(done.output.rawResult)
    this.followTimeout(job, errors.some(isTimeout) ? timeoutKeyOf(script, done.input) : undefined)
    job.drawing = toScriptDrawing(done.output, done.input.knowledge, script.item.title)
    const restMs = Math.max(MIN_REST_MS, REST_FACTOR * (performance.now() - running.startedMs))
    job.rest.start(restMs, () => this.consider(job))
    if (![...this.jobs.values()].some((other) => other.running)) this.publish()
    else if (!this.gathering.isPending) this.gathering.start(GATHER_MS, () => this.publish())
    this.consider(job)
  }

  /** The next bar may be days away. */
  private completeBars(): void {
    for (const job of this.jobs.values()) {
      if (!job.lacksBars) continue
      job.started = undefined
      this.consider(job)
    }
  }

  /** A busy or sleeping machine can use up the time of code that is quick, so that gets one more run. */
  private followTimeout(job: Job, timedOutOn: string | undefined): void {
    const mayTryAgain = trials.get(job.script.codeHash) === 'passed' && job.triedAgainOn !== timedOutOn
    if (timedOutOn && !mayTryAgain) job.timedOutOn = timedOutOn
    else if (timedOutOn) job.started = undefined
    job.triedAgainOn = timedOutOn
  }

  private stop(job: Job): void {
    job.running?.controller.abort()
    job.rest.clear()
    this.bridge.removeScript(job.script.scriptId)
  }

  private publish(): void {
    this.gathering.clear()
    // A script may have been renamed since its run, and the next one may be days away.
    for (const job of this.jobs.values()) {
      const placed = job.drawing?.placed.withTitle(job.script.item.title)
      if (job.drawing && placed && placed !== job.drawing.placed) job.drawing = { ...job.drawing, placed }
    }
    const finished = [...this.jobs].flatMap(([id, { drawing, error }]) => (drawing ? [{ id, drawing, error }] : []))
    this.target.showActiveScripts(new Map(finished.map(({ id, drawing }) => [id, drawing])))
    const status = Object.fromEntries(
      finished.map(({ id, drawing, error }) => [id, { error, hasPanel: drawing.placed.given.subPanels.length > 0 }]),
    )
    if (!isSameJson(status, this.status.getState())) this.status.setState(status, true)
  }
}

/** Returns nothing when the run is given up meanwhile. The engine itself logs a symbol that could not be loaded. */
async function loadOptions({ item: { code }, inputOverrides }: ActiveScript, input: RunnerInput, signal: AbortSignal) {
  const { symbol, bars: candles, isLastBarForming, knowledge } = input
  const subject = { code, symbol, timeframe: knowledge.timeframe, candles, inputOverrides, isLastBarForming, signal }
  try {
    return await loadScriptRunOptions(subject)
  } catch (error) {
    if (!isAbortError(error)) throw error
    return undefined
  }
}

function runKeyOf({ cacheScope, item }: ActiveScript, { knowledge, generation }: RunnerInput): string {
  // An imported library may read the analysis, too.
  const chanLunKey = CHANLUN_READER.test(item.code) && chanLunStructuralParamsKey(useAppStore.getState().chanLunParams)
  // Each step of a replay counts as loaded bars, so that the lines keep up with it.
  const replayedTo = knowledge.phase === 'replay' && knowledge.time
  return [cacheScope, seriesKeyOf(knowledge), generation, replayedTo, chanLunKey].join('|')
}

function timeoutKeyOf({ codeHash }: ActiveScript, { knowledge }: RunnerInput): string {
  return `${codeHash}|${seriesKeyOf(knowledge)}`
}

/** The engine ends a slow run itself. One that it cannot end is killed by the pool, which says so in words only. */
function isTimeout({ type, message }: PineDiagnostic): boolean {
  return type === 'timeout' || message.startsWith('Script execution timeout')
}

/**
 * To the engine a misspelled name, or several values for one plot, is only a warning. A chart has no log, and would be
 * empty without a reason. What is na in one place is told only when it has left every plot empty.
 */
function findMissingPart({ logs, plots }: PineScriptResult): PineDiagnostic | undefined {
  const isEmpty = plots.length > 0 && plots.every(({ values }) => !values.some(Number.isFinite))
  const isReason = (message: string) =>
    NEVER_DRAWN.some((text) => message.includes(text)) || (isEmpty && GIVES_NA.test(message))
  const warnings = logs.filter(isEngineWarning)
  const first = warnings.find(({ message }) => isReason(message))
  // Without its library, `r.line` is undefined.
  const alias = first && NAME_FROM_LIBRARY.exec(first.message)?.[1]
  const entry =
    warnings.find(({ message }) => alias && message.startsWith('import ') && message.includes(`(as ${alias})`)) ?? first
  return entry && { type: 'runtime', message: entry.message, line: entry.line }
}

function inTurn<Result>(codeHash: string, run: () => Promise<Result>): Promise<Result> {
  const trial = trials.get(codeHash) ?? new SerialQueue()
  if (trial === 'passed') return run()
  trials.set(codeHash, trial)
  return trial.run(run)
}
