import { ChanLunTimeline } from '#analysis/chanlun/ChanLunTimeline.ts'
import { DowTheoryCalculator } from '#analysis/dow/DowTheoryCalculator.ts'
import { MainForceCalculator } from '#analysis/mainforce/MainForceCalculator.ts'
import { SmcCalculator } from '#analysis/smc/SmcCalculator.ts'
import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunResult } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import { copyBars, sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import type { AnalysisResult, AnalysisTask } from './messages.ts'

const MAX_CHANLUN_TIMELINES = 16

/**
 * The four analyses, as a worker runs them, or the page when there is no worker. ChanLun answers at once with
 * provisional bars of discovery. Its replay then runs in short slices between other work, and ends in `onRefined`.
 */
export class AnalysisEngines {
  private readonly smcCalculator = new SmcCalculator()
  private readonly mainForceCalculator = new MainForceCalculator()
  private readonly dowTheoryCalculator = new DowTheoryCalculator()
  /** The timelines, in the order in which they were created. */
  private readonly timelines = new Map<string, ChanLunTimeline>()
  private readonly rebuilds = new Map<string, Timer>()

  /** `source` is what a ChanLun result says of where it was calculated. */
  constructor(private readonly source: 'local-worker' | 'local-main') {}

  calculate(
    task: AnalysisTask,
    allBars: BarColumns,
    scope: string,
    onRefined: (result: ChanLunResult) => void,
  ): AnalysisResult {
    const bars = sliceBars(allBars, 0, task.barCount ?? allBars.length)
    switch (task.type) {
      case 'smc':
        return this.smcCalculator.calculate(bars, task.params)
      case 'mainforce':
        return this.mainForceCalculator.calculate(bars, task.params)
      case 'dowtheory':
        return this.dowTheoryCalculator.calculate(bars, task.params, task.context)
      case 'chanlun':
        return this.calculateChanLun(bars, task.params, scope, onRefined)
      default:
        throw new Error(`Unknown indicator type: ${(task as AnalysisTask).type}`)
    }
  }

  stopRebuild(scope: string): void {
    this.rebuilds.get(scope)?.clear()
    this.rebuilds.delete(scope)
  }

  private calculateChanLun(
    bars: BarColumns,
    params: Partial<ChanLunParams>,
    scope: string,
    onRefined: (result: ChanLunResult) => void,
  ): ChanLunResult {
    // The timeline keeps the progress, so the rebuild of the same bars goes on below.
    this.stopRebuild(scope)
    const timeline = this.timelineOf(scope)
    const { result } = timeline.atStructureOnly(bars, bars.length - 1, params)
    // The caller's bars may change in place while the rebuild runs.
    if (timeline.needsTimelineRebuild()) this.scheduleChanLunRebuild(scope, timeline, copyBars(bars), params, onRefined)
    return this.withSource(result)
  }

  private scheduleChanLunRebuild(
    scope: string,
    timeline: ChanLunTimeline,
    bars: BarColumns,
    params: Partial<ChanLunParams>,
    onRefined: (result: ChanLunResult) => void,
  ): void {
    const timer = new Timer()
    const step = () => {
      const outcome = timeline.pumpRebuild(bars, params)
      if (outcome === 'progress') return timer.start(0, step)
      this.rebuilds.delete(scope)
      if (outcome === 'done') onRefined(this.withSource(timeline.at(bars, bars.length - 1, params).result))
    }
    this.rebuilds.set(scope, timer)
    timer.start(0, step)
  }

  private timelineOf(scope: string): ChanLunTimeline {
    const timeline = this.timelines.get(scope) ?? new ChanLunTimeline()
    this.timelines.set(scope, timeline)
    if (this.timelines.size > MAX_CHANLUN_TIMELINES) this.timelines.delete(this.timelines.keys().next().value!)
    return timeline
  }

  private withSource(result: ChanLunResult): ChanLunResult {
    if (result.runtime) result.runtime.source = this.source
    return result
  }
}
