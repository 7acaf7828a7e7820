import type { TrackedBars } from '#analysis/worker/AdvancedIndicatorWorkerPool.ts'
import type { AnalysisResult, AnalysisTask } from '#analysis/worker/messages.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'

/** A calculation as it would be asked for now. The two lists are compared entry by entry. */
export interface Question {
  task: AnalysisTask
  bars: TrackedBars
  /** An answer counts only while these stay the same: the series, its generation, the parameters. */
  premises: readonly unknown[]
  /** When these change, the answer is out of date but still worth showing. */
  tail: readonly unknown[]
}

/** What a lane needs to know of its analysis. */
interface LanePlan {
  debounceMs: number
  setTimer(callback: () => void, delayMs: number): Release
  /** Undefined while there is nothing to calculate. */
  ask(): Question | undefined
  /** Never rejects. Resolves to undefined when the result shown is to stay. */
  calculate(question: Question, onRefined: (result: AnalysisResult) => void): Promise<AnalysisResult | null | undefined>
  cancelCalculation(): void
  show(result: AnalysisResult | null): void
  onPendingChange?(isPending: boolean): void
}

/**
 * Decides when one analysis of one chart is calculated, and whether an answer may still be shown. The first request of
 * a burst starts the debounce, and the others join it. A tick waits for the running calculation: if it cancelled it,
 * an analysis that takes longer than the debounce would never show anything.
 */
export class AnalysisLane extends Owner {
  private readonly timer = this.own(new Slot())
  /** The last question that was put, whether or not its answer has come. */
  private asked: Question | undefined
  private isRunning = false
  private isTickWaiting = false

  constructor(private readonly plan: LanePlan) {
    super()
    this.own(() => this.cancel())
  }

  request({ immediate = false } = {}): void {
    if (immediate) this.forget()
    else if (this.timer.current) return
    this.timer.set(this.plan.setTimer(() => this.run(), immediate ? 0 : this.plan.debounceMs))
  }

  /** No answer to an earlier question is shown after this, and the next request is not skipped. */
  cancel(): void {
    this.timer.clear()
    this.forget()
    this.setRunning(false)
  }

  private forget(): void {
    if (this.asked) this.plan.cancelCalculation()
    this.asked = undefined
    this.isTickWaiting = false
  }

  private run(): void {
    this.timer.clear()
    const question = this.plan.ask()
    if (!question) return this.cancel()

    if (this.asked && isSameList(question.premises, this.asked.premises)) {
      if (isSameList(question.tail, this.asked.tail)) return
      this.isTickWaiting = this.isRunning
      if (this.isTickWaiting) return
    }
    void this.calculate(question)
  }

  private async calculate(question: Question): Promise<void> {
    this.asked = question
    this.isTickWaiting = false
    this.setRunning(true)
    const result = await this.plan.calculate(question, (refined) => this.showIfCurrent(question, refined))
    if (this.asked !== question) return

    this.setRunning(false)
    if (result !== undefined) this.showIfCurrent(question, result)
    if (this.isTickWaiting) this.run()
  }

  private showIfCurrent(question: Question, result: AnalysisResult | null): void {
    if (this.asked !== question) return
    if (isSameList(question.premises, this.plan.ask()?.premises ?? [])) return this.plan.show(result)
    // Not every change of the premises comes with a request. Without this one the analysis could stand still.
    this.asked = undefined
    this.request()
  }

  private setRunning(isRunning: boolean): void {
    if (isRunning === this.isRunning) return
    this.isRunning = isRunning
    this.plan.onPendingChange?.(isRunning)
  }
}

function isSameList(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((entry, i) => Object.is(entry, b[i]))
}
