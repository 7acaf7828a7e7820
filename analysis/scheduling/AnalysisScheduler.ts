/*
 * Turns switches, parameter changes and new bars into requests to four lanes, one for each
 * analysis. When a lane's timer fires it calls back into `ask`, which reads the chart as it is at
 * that moment, so changes made during the debounce are included. The lane calls `ask` again when
 * an answer arrives and compares the premises, and an accepted result is written to the chart and
 * drawn. Replayed bars, while set, stand in for the chart's own throughout.
 */
import { MIN_CHANLUN_BARS } from '#analysis/chanlun/ChanLunContext.ts'
import { chanLunStructuralParamsKey } from '#analysis/chanlun/provenance.ts'
import { getAdvancedIndicatorWorkerPool, type TrackedBars } from '#analysis/worker/AdvancedIndicatorWorkerPool.ts'
import type { AnalysisTask, AnalysisType } from '#analysis/worker/messages.ts'
import type { AnalysesState } from '#packages/core/analysis/AnalysesState.ts'
import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { DowTheoryParams } from '#packages/core/analysis/dowTheoryParams.ts'
import type { DowTheoryContext } from '#packages/core/analysis/DowTheoryResult.ts'
import type { MainForceParams } from '#packages/core/analysis/MainForceResult.ts'
import type { SmcParams } from '#packages/core/analysis/smcParams.ts'
import { sliceBars, toBarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { packBars } from '#packages/core/bars/packedBars.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { AnalysisLane, type Question } from './AnalysisLane.ts'
import { AnalysisRunner } from './AnalysisRunner.ts'
import { holdsSameBars, toReplayedBars, type ReplayedBars } from './ReplayedBars.ts'
import { shiftChanLunResult } from './shiftChanLunResult.ts'

/** Each analysis, with the fields of the chart that are its own. */
const ANALYSES = {
  smc: { shown: 'showSMC', params: 'smcParams', result: 'smcResult', debounceMs: 80 },
  mainforce: { shown: 'showMainForce', params: 'mainForceParams', result: 'mainForceResult', debounceMs: 80 },
  chanlun: { shown: 'showChanLun', params: 'chanlunParams', result: 'chanlunResult', debounceMs: 80 },
  dowtheory: { shown: 'showDowTheory', params: 'dowTheoryParams', result: 'dowTheoryResult', debounceMs: 120 },
} as const
const TYPES = Object.keys(ANALYSES) as AnalysisType[]

/** What the scheduling needs of a chart. */
interface AnalyzedChart extends AnalysesState {
  readonly currentTimeframe: string
  readonly viewport: { getAllCandles(): TrackedBars & { readonly last: Candle | undefined } }
  readonly clock: { setTimer(callback: () => void, delayMs: number): Release }
  readonly host: { onChanLunRecalcPendingChange?(isPending: boolean): void }
  redraw(): void
}

/**
 * Switches smart money, main force, ChanLun and Dow theory on and off for one chart, and keeps their results in step
 * with its bars. Flags, parameters and results live in the chart's state. `AnalysisLane` decides when each one runs,
 * and `AnalysisRunner` where.
 */
export class AnalysisScheduler extends Owner {
  private readonly lanes: Record<AnalysisType, AnalysisLane>
  private replayedBars: ReplayedBars | undefined
  /**
   * Holds what the last recalculation was requested for. It is cleared on cancelling, or the next
   * tick with unchanged bars would be skipped and nothing would start again.
   */
  private requested: { bars: TrackedBars; version: number } | undefined
  /**
   * Compared by identity as a premise of the question, so a change has to replace the object and
   * not edit it.
   */
  private dowContext: DowTheoryContext = {}

  constructor(
    private readonly chart: AnalyzedChart,
    getPool = getAdvancedIndicatorWorkerPool,
  ) {
    super()
    // The four lanes share one runner and so one worker scope; cancelling names the type, which
    // leaves the other three alone.
    const runner = new AnalysisRunner(getPool)
    const laneOf = (type: AnalysisType) =>
      this.own(
        new AnalysisLane({
          debounceMs: ANALYSES[type].debounceMs,
          setTimer: (callback, delayMs) => chart.clock.setTimer(callback, delayMs),
          ask: () => this.ask(type),
          calculate: (question, onRefined) => runner.calculate(question, onRefined),
          cancelCalculation: () => runner.cancel(type),
          // `Object.assign` returns the chart itself, so the redraw comes after the result is in
          // place.
          show: (result) => Object.assign(chart, { [ANALYSES[type].result]: result }).redraw(),
          onPendingChange: (isPending) => type === 'chanlun' && chart.host.onChanLunRecalcPendingChange?.(isPending),
        }),
      )
    this.lanes = {
      smc: laneOf('smc'),
      mainforce: laneOf('mainforce'),
      chanlun: laneOf('chanlun'),
      dowtheory: laneOf('dowtheory'),
    }
  }

  setSMC(show: boolean, params?: Partial<SmcParams>): void {
    this.configure('smc', show, params)
  }

  setMainForce(show: boolean, params?: Partial<MainForceParams>): void {
    this.configure('mainforce', show, params)
  }

  /** A change of display options alone is drawn without a calculation. */
  setChanLun(show: boolean, params?: Partial<ChanLunParams>): void {
    this.configure('chanlun', show, { enabled: show, ...params })
  }

  setDowTheory(show: boolean, params?: Partial<DowTheoryParams>): void {
    // An immediate request drops the running calculation and sets the timer to 0 in place of the
    // 120 ms.
    this.configure('dowtheory', show, params, { immediate: true })
  }

  updateDowTheoryParams(params: Partial<DowTheoryParams>): void {
    // Passing the current flag back leaves the visibility as it is. While the analysis is hidden,
    // the parameters are just stored for later.
    this.configure('dowtheory', this.chart.showDowTheory, params)
  }

  setDowTheoryReferenceIndex(candles: readonly Candle[] | null, symbol: string, { unavailable = false } = {}): void {
    // This flag wins even when candles are given as well.
    if (unavailable) this.dowContext = { refIndexUnavailable: true }
    else if (candles?.length && symbol)
      this.dowContext = { refIndexCandles: toBarColumns(candles), refIndexSymbol: symbol }
    else this.dowContext = {}
    if (this.chart.showDowTheory) this.lanes.dowtheory.request()
  }

  /** Has these bars analysed in place of the chart's own, or, without any, the chart's own again. */
  setAdvancedIndicatorCandles(candles: readonly Candle[] | null): void {
    if (holdsSameBars(this.replayedBars, candles ?? [])) return
    this.replayedBars = candles?.length ? toReplayedBars(candles) : undefined
    // Dropping has to come before the request, because it clears the lanes' timers and would take
    // the new request with it.
    this.dropResults()
    this.requestAdvancedRecalc(false, true)
    this.chart.redraw()
  }

  /** With `skipIfSame`, nothing is scheduled unless the bars have changed since the last call. */
  requestAdvancedRecalc(skipIfSame = false, immediate = false): void {
    const bars = this.getAdvancedCandles()
    const { version } = bars.mark()
    // The version alone is not enough: going from the chart's bars to replayed ones gives another
    // object, whose version could happen to be equal.
    if (skipIfSame && !immediate && bars === this.requested?.bars && version === this.requested.version) return
    this.requested = { bars, version }
    for (const type of TYPES) if (this.chart[ANALYSES[type].shown]) this.lanes[type].request({ immediate })
  }

  cancelAllPending(): void {
    for (const type of TYPES) this.lanes[type].cancel()
    this.requested = undefined
  }

  /** An answer that is under way would bring a result back, so it is cancelled too. */
  dropResults(): void {
    this.cancelAllPending()
    for (const type of TYPES) this.chart[ANALYSES[type].result] = null
  }

  shiftResults(addedBars: number): void {
    // The result is read first because `dropResults` sets it to null. With 100 added bars, a
    // ChanLun point at index 5 then returns at 105, while the other three results stay empty until
    // they are calculated again.
    const { chanlunResult } = this.chart
    this.dropResults()
    this.chart.chanlunResult = chanlunResult && shiftChanLunResult(chanlunResult, addedBars)
  }

  /**
   * As arrow properties these getters keep their `this` when they are handed on as plain
   * callbacks.
   */
  getSMCResult = () => this.chart.smcResult
  getMainForceResult = () => this.chart.mainForceResult
  getShowMainForce = () => this.chart.showMainForce
  getChanLunResult = () => this.chart.chanlunResult
  getChanLunParams = () => this.chart.chanlunParams
  getDowTheoryResult = () => this.chart.dowTheoryResult

  private configure(type: AnalysisType, show: boolean, changes: object | undefined, options?: { immediate: boolean }) {
    const { chart } = this
    const fields = ANALYSES[type]
    const wasShown = chart[fields.shown]
    const params = { ...chart[fields.params], ...changes }
    const hasChanged = !isSameStoredValue(params, chart[fields.params])
    // Equal parameters leave the old object in place. Its identity is a premise for three of the
    // analyses, so a needless copy would void their running answers.
    if (hasChanged) Object.assign(chart, { [fields.params]: params })
    // Goes on when the visibility changes, or when a shown analysis has new parameters. A hidden
    // one has stored its parameters by now and needs no more.
    if (show === wasShown && !(show && hasChanged)) return

    chart[fields.shown] = show
    if (show) this.lanes[type].request(options)
    else this.drop(type)
    chart.redraw()
  }

  private drop(type: AnalysisType): void {
    // Cancelling first keeps a late answer from filling the field again.
    this.lanes[type].cancel()
    this.chart[ANALYSES[type].result] = null
  }

  private getAdvancedCandles(): TrackedBars {
    return this.replayedBars ?? this.chart.viewport.getAllCandles()
  }

  private ask(type: AnalysisType): Question | undefined {
    const bars = this.getAdvancedCandles()
    // On undefined the lane cancels itself, so an empty chart does not reach the pool.
    if (bars.length === 0) return undefined
    if (type === 'chanlun') return this.askChanLun(bars)

    // A new generation voids an answer under way. A new version only makes it out of date, so it
    // may still be shown while the next one is calculated.
    const { generation, version } = bars.mark()
    const params = this.chart[ANALYSES[type].params]
    // The other analyses get no context, so a new reference index leaves their premises unchanged.
    const context = type === 'dowtheory' ? this.dowContext : undefined
    const task = { type, params, context } as AnalysisTask
    return { task, bars, premises: [bars, generation, params, context], tail: [version] }
  }

  /** ChanLun reads closed bars only, if there are enough of them, so a tick inside the forming bar is nothing new. */
  private askChanLun(bars: TrackedBars): Question {
    const { chanlunParams, currentTimeframe, viewport } = this.chart
    const formingCount =
      this.replayedBars?.formingCount ?? Number(viewport.getAllCandles().last?._factState === 'forming')
    const closedCount = bars.length - formingCount
    // 500 bars with one forming give 499. With too few closed bars all are read, and then a tick
    // in the forming bar does count as new.
    const barCount = closedCount >= MIN_CHANLUN_BARS ? closedCount : bars.length
    // This object is new on each call and could not be compared by identity, so the premises hold
    // a key made from it.
    const params = { ...chanlunParams, timeframe: currentTimeframe }
    // The tail holds the count and the values of the last bar read, not the version, which changes
    // with each tick. A corrected closing bar is therefore noticed even when the count stays the
    // same.
    return {
      task: { type: 'chanlun', params, barCount },
      bars,
      premises: [bars, bars.mark().generation, chanLunStructuralParamsKey(params)],
      tail: [barCount, ...packBars(sliceBars(bars, barCount - 1, barCount))],
    }
  }
}
