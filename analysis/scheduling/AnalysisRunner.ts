/*
 * Runs the calculations of one chart, first in the worker pool and, if that throws for a reason
 * other than cancellation, with engines loaded into the page. The newest question of each analysis
 * type is remembered, so that a replaced or cancelled one does not go on to the page. Errors
 * caught here are logged and turned into return values.
 */
import {
  isAdvancedIndicatorCancelled,
  type AdvancedIndicatorWorkerPool,
} from '#analysis/worker/AdvancedIndicatorWorkerPool.ts'
import type { AnalysisEngines } from '#analysis/worker/AnalysisEngines.ts'
import type { AnalysisResult, AnalysisType } from '#analysis/worker/messages.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { Question } from './AnalysisLane.ts'

const PAGE_FAILURES: Record<AnalysisType, { afterWorker: string; withoutWorker: string }> = {
  smc: { afterWorker: 'SmcCalculator fallback failed:', withoutWorker: 'SmcCalculator failed:' },
  mainforce: { afterWorker: 'MainForceCalculator fallback failed:', withoutWorker: 'MainForceCalculator failed:' },
  chanlun: { afterWorker: '缠论 Worker 失败后的主线程兜底计算异常:', withoutWorker: '缠论主线程计算异常:' },
  dowtheory: { afterWorker: 'DowTheoryCalculator fallback failed:', withoutWorker: 'DowTheoryCalculator failed:' },
}

const log = createLogger('ChartIndicatorManager')

let chartCount = 0

/** Calculates for one chart: in the pool, or on the page when the pool fails. The page loads the engines only then. */
export class AnalysisRunner {
  private readonly workerScope = `chart-indicators-${++chartCount}`
  private readonly newest = new Map<AnalysisType, Question>()
  private pageEngines: AnalysisEngines | undefined

  constructor(private readonly getPool: () => AdvancedIndicatorWorkerPool) {}

  /** Resolves to undefined when the calculation was cancelled or has failed; a failure of Dow theory gives null. */
  async calculate(question: Question, onRefined: (result: AnalysisResult) => void) {
    const { task, bars } = question
    const pool = this.getPool()
    const hasWorker = pool.isAvailable()
    // Cancelling comes before the new entry is set; the other way round it would delete the
    // question just put.
    this.cancel(task.type)
    this.newest.set(task.type, question)
    try {
      // Without `await` a rejection would leave the method directly, and the fallback below would
      // not run.
      if (hasWorker) return await pool.dispatch(task, bars, this.workerScope, onRefined)
    } catch (failure) {
      if (isAdvancedIndicatorCancelled(failure)) return undefined
      log.warn(messageOf(failure))
    }

    try {
      const { AnalysisEngines } = await import('#analysis/worker/AnalysisEngines.ts')
      // While the engines were loading, the question may have been cancelled or replaced.
      if (this.newest.get(task.type) !== question) return undefined
      this.pageEngines ??= new AnalysisEngines('local-main')
      return this.pageEngines.calculate(task, bars, this.workerScope, onRefined)
    } catch (failure) {
      log.warn(PAGE_FAILURES[task.type][hasWorker ? 'afterWorker' : 'withoutWorker'], messageOf(failure))
      // The lane shows null, which clears the old result, but leaves the display alone on
      // undefined.
      return task.type === 'dowtheory' ? null : undefined
    }
  }

  cancel(type: AnalysisType): void {
    // With no question on record the method stops here, so the pool is not even fetched.
    if (!this.newest.delete(type)) return
    this.getPool().cancelScope(this.workerScope, type)
    if (type === 'chanlun') this.pageEngines?.stopRebuild(this.workerScope)
  }
}
