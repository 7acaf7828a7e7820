import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'
import {
  MAX_COLLECTION_CELLS,
  MAX_OUTPUT_CELLS,
  MAX_OUTPUT_EVENTS,
  MAX_SERIES_CELLS,
  MAX_STRING_CHARS,
  MAX_TOTAL_STRING_CHARS,
  RUN_TIME_BUDGET_MS,
} from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import type { SourcePosition } from '#pine/syntax/PineAst.ts'

/** Returns milliseconds since any fixed moment. */
export type Clock = () => number

export const TIMEOUT_MESSAGE = '脚本执行超时'
export const SERIES_LIMIT_MESSAGE = `运行时序列超过上限 ${MAX_SERIES_CELLS} 单元格`

/** Reading the clock costs as much as several steps. */
const MAX_STEPS_PER_CLOCK_READ = 1000
/** When this much time passes between two readings, the steps are heavy and the clock is read after each of them. */
const SLOW_READING_MS = 100
const ELEMENTS_PER_STEP = 100

type BudgetKey = 'series_cells' | 'output_cells' | 'output_events'

/**
 * What a run has used of its limits. Whoever needs memory reserves it first. Only a replaced table gives its cells back.
 *
 * Time, texts and collections throw when they run out, which ends the bar. Series and outputs return false instead:
 * the caller drops its write, the limit is reported once, and the run goes on.
 */
export class RunBudgets {
  /** The errors of the run: exceeded budgets, failed bars, and reasons to refuse it. */
  readonly errors: PineDiagnostic[] = []

  private readonly startTime: number
  private readonly reportedResourceBudgets = new Set<BudgetKey>()
  private lastReadingMs = 0
  private stepsPerReading = 1
  private stepsLeft = 0
  private seriesCellCount = 0
  private outputCellCount = 0
  private outputEventCount = 0
  private runtimeStringCharCount = 0
  private runtimeCollectionCellCount = 0

  constructor(private readonly clock: Clock) {
    this.startTime = clock()
  }

  elapsedMs(): number {
    return this.clock() - this.startTime
  }

  /** Counts one step: a bar, a turn of a loop or a call. Once the time is spent, every step fails. */
  checkTimeout(position?: SourcePosition): void {
    if (--this.stepsLeft < 0) this.readClock(position)
  }

  /** For a function whose work grows with a collection: each 100 elements bring the next reading a step nearer. */
  noteWork(elementCount: number): void {
    this.stepsLeft -= Math.floor(elementCount / ELEMENTS_PER_STEP)
  }

  /** `kind` names the operation in the message. */
  reserveRuntimeString(length: number, kind: string): void {
    if (!isCount(length)) throw new PineRuntimeError(`运行时字符串 ${kind} 的长度无效`)
    if (length > MAX_STRING_CHARS)
      throw new PineRuntimeError(`运行时字符串超过单值上限 ${MAX_STRING_CHARS} 字符（${kind} 请求 ${length}）`)
    if (this.runtimeStringCharCount + length > MAX_TOTAL_STRING_CHARS)
      throw new PineRuntimeError(`运行时字符串累计超过上限 ${MAX_TOTAL_STRING_CHARS} 字符（触发类型 ${kind}）`)
    this.runtimeStringCharCount += length
  }

  reserveCollectionCells(count: number, kind: string): void {
    if (!isCount(count)) throw new PineRuntimeError(`Runtime collection ${kind} cell count is invalid`)
    if (this.runtimeCollectionCellCount + count > MAX_COLLECTION_CELLS)
      throw new PineRuntimeError(`Runtime collections exceed aggregate limit ${MAX_COLLECTION_CELLS} cells (${kind})`)
    this.runtimeCollectionCellCount += count
  }

  reserveSeriesCells(count: number): boolean {
    if (this.seriesCellCount + count > MAX_SERIES_CELLS) return this.refuse('series_cells', SERIES_LIMIT_MESSAGE)
    this.seriesCellCount += count
    return true
  }

  reserveOutputCells(count: number, kind: string): boolean {
    if (this.outputCellCount + count > MAX_OUTPUT_CELLS)
      return this.refuse('output_cells', `渲染输出超过上限 ${MAX_OUTPUT_CELLS} 单元格（触发类型 ${kind}）`)
    this.outputCellCount += count
    return true
  }

  reserveOutputEvents(count: number, kind: string): boolean {
    if (this.outputEventCount + count > MAX_OUTPUT_EVENTS)
      return this.refuse('output_events', `非序列化输出超过上限 ${MAX_OUTPUT_EVENTS} 条（触发类型 ${kind}）`)
    this.outputEventCount += count
    return true
  }

  releaseOutputEvents(count: number): void {
    this.outputEventCount -= count
  }

  private refuse(key: BudgetKey, message: string): false {
    if (!this.reportedResourceBudgets.has(key)) this.errors.push({ message, type: 'runtime' })
    this.reportedResourceBudgets.add(key)
    return false
  }

  /** A single step may sort 100,000 elements, so the distance between readings grows only while steps prove light. */
  private readClock(position: SourcePosition | undefined): void {
    const elapsedMs = this.elapsedMs()
    if (elapsedMs > RUN_TIME_BUDGET_MS) throw new PineRuntimeError(TIMEOUT_MESSAGE, position)
    const wasSlow = elapsedMs - this.lastReadingMs > SLOW_READING_MS
    this.stepsPerReading = wasSlow ? 1 : Math.min(this.stepsPerReading * 2, MAX_STEPS_PER_CLOCK_READ)
    this.stepsLeft = this.stepsPerReading - 1
    this.lastReadingMs = elapsedMs
  }
}

function isCount(value: number): boolean {
  return Number.isSafeInteger(value) && value >= 0
}
