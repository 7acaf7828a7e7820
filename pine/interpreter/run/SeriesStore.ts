import { emptyColumn, type Column } from '#packages/core/bars/BarColumns.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'
import type { PineValue } from '#pine/runtime/values/PineValue.ts'
import { SERIES_LIMIT_MESSAGE, type RunBudgets } from './RunBudgets.ts'

/** The position of a run in its bars. */
export interface BarCursor {
  readonly barIndex: number
  readonly barCount: number
}

/** Something that must forget what a bar wrote into it before that bar is executed again. */
export interface BarMemory {
  forgetBar(barIndex: number): void
}

/** What the object around a series costs, in cells of 8 bytes. */
const OVERHEAD_CELLS = 32
const FIRST_WINDOW_CAPACITY = 64
const NO_NUMBERS = new Float64Array(0)

/**
 * Makes the memory that outlasts a bar: the history of variables and the hidden series of built-in functions.
 *
 * Each kind takes one entry for each bar. A second write on a bar replaces the first, and a bar that is executed again
 * starts without its entry, so a live bar leaves nothing behind but its last execution. Memory that the budget refuses
 * stays empty, and reads as na.
 */
export class SeriesStore implements BarMemory {
  private readonly memories: BarMemory[] = []

  constructor(
    private readonly cursor: BarCursor,
    private readonly budgets: RunBudgets,
  ) {}

  /** Creates a series, for state that looks back a number of bars. */
  createSeries(): BarSeries {
    return this.track(new BarSeries(this.cursor, this.budgets))
  }

  /** For looking back a number of values, passing over na and the bars on which the call did not run. */
  createWindow(): ValueWindow {
    return this.track(new ValueWindow(this.cursor, this.budgets))
  }

  /** Creates the state for one running number, such as an average or a total. */
  createState(): RunningState {
    return this.track(new RunningState(this.cursor))
  }

  /** Creates a state of several numbers, such as that of a trailing stop. */
  createRecord<State>(): RunningRecord<State> {
    return this.track(new RunningRecord<State>(this.cursor))
  }

  /** Adds memory of another kind. It throws when the budget is spent, because a script can ask for more without end. */
  track<Memory extends BarMemory>(memory: Memory): Memory {
    if (!this.budgets.reserveSeriesCells(OVERHEAD_CELLS)) throw new PineRuntimeError(SERIES_LIMIT_MESSAGE)
    this.memories.push(memory)
    return memory
  }

  forgetBar(barIndex: number): void {
    for (const memory of this.memories) memory.forgetBar(barIndex)
  }
}

/** One slot for each bar. An offset counts bars back from the current one; below 0 there is nothing. */
export class BarSeries implements BarMemory {
  /** The values by bar index. The column is empty until the first write. */
  numbers: Column = NO_NUMBERS
  /** Whatever is neither a number nor na. Most series never need it. */
  private others: PineValue[] | undefined = undefined

  constructor(
    private readonly cursor: BarCursor,
    private readonly budgets: RunBudgets,
  ) {}

  /** Records the current bar's value. NaN stands for na. */
  record(value: number): void {
    if (this.numbers !== NO_NUMBERS || this.allocate()) this.numbers[this.cursor.barIndex] = value
  }

  /** Returns NaN for na and for a bar that wrote nothing. */
  at(offset: number): number {
    const index = this.cursor.barIndex - offset
    return offset >= 0 && index >= 0 && index < this.numbers.length ? this.numbers[index]! : NaN
  }

  recordValue(value: PineValue): void {
    if (typeof value === 'number') return this.record(value)
    this.record(NaN)
    if (value !== null && this.numbers !== NO_NUMBERS) this.others ??= Array<PineValue>(this.numbers.length).fill(null)
    if (this.others) this.others[this.cursor.barIndex] = value
  }

  valueAt(offset: number): PineValue {
    const number = this.at(offset)
    if (!Number.isNaN(number)) return number
    return offset >= 0 ? (this.others?.[this.cursor.barIndex - offset] ?? null) : null
  }

  forgetBar(barIndex: number): void {
    this.numbers[barIndex] = NaN
    if (this.others) this.others[barIndex] = null
  }

  private allocate(): boolean {
    const isGranted = this.budgets.reserveSeriesCells(this.cursor.barCount)
    if (isGranted) this.numbers = emptyColumn(this.cursor.barCount)
    return isGranted
  }
}

/** The finite values that a call has seen, without gaps between them. The newest has the age 0. */
export class ValueWindow implements BarMemory {
  /** Oldest first; only the first `count` are in use. A hot loop reads them directly. */
  values: Column = NO_NUMBERS
  count = 0
  private newestBar = -1
  private isRefused = false

  constructor(
    private readonly cursor: BarCursor,
    private readonly budgets: RunBudgets,
  ) {}

  /** A value that is not finite adds nothing. */
  record(value: number): void {
    const { barIndex } = this.cursor
    this.forgetBar(barIndex)
    if (!Number.isFinite(value) || (this.count === this.values.length && !this.grow())) return
    this.values[this.count++] = value
    this.newestBar = barIndex
  }

  /** Returns NaN when there are not that many values. */
  at(age: number): number {
    return age >= 0 && age < this.count ? this.values[this.count - 1 - age]! : NaN
  }

  /** The last `length` values, newest first as the list kernels take them, or nothing when there are fewer. */
  recentValues(length: number): number[] | undefined {
    if (length > this.count) return undefined
    const window: number[] = []
    for (let i = this.count - 1; window.length < length; i--) window.push(this.values[i]!)
    return window
  }

  forgetBar(barIndex: number): void {
    if (this.newestBar !== barIndex) return
    this.count--
    this.newestBar = -1
  }

  private grow(): boolean {
    const capacity = Math.min(Math.max(FIRST_WINDOW_CAPACITY, this.count * 8), this.cursor.barCount)
    this.isRefused ||= !this.budgets.reserveSeriesCells(capacity - this.count)
    // A window that stopped growing would go on showing old values as if they were the latest.
    if (this.isRefused) this.count = 0
    const grown = this.isRefused ? NO_NUMBERS : new Float64Array(capacity)
    grown.set(this.values.subarray(0, this.count))
    this.values = grown
    return !this.isRefused
  }
}

/** A number that each bar works out from that of the last bar on which the call ran. */
class RunningState implements BarMemory {
  private latest = NaN
  private earlier = NaN
  private latestBar = -1

  constructor(private readonly cursor: BarCursor) {}

  /** What the most recent earlier bar stored, or NaN. */
  previousState(): number {
    return this.latestBar === this.cursor.barIndex ? this.earlier : this.latest
  }

  /** Returns the value. One that is not finite is stored as NaN. */
  storeState(value: number): number {
    this.earlier = this.previousState()
    this.latest = Number.isFinite(value) ? value : NaN
    this.latestBar = this.cursor.barIndex
    return value
  }

  forgetBar(barIndex: number): void {
    if (this.latestBar === barIndex) this.latest = this.earlier
  }
}

/** Like `RunningState`, for a record. A stored record must not be changed. */
class RunningRecord<State> implements BarMemory {
  private latest: State | undefined
  private earlier: State | undefined
  private latestBar = -1

  constructor(private readonly cursor: BarCursor) {}

  previousState(): State | undefined {
    return this.latestBar === this.cursor.barIndex ? this.earlier : this.latest
  }

  storeState(state: State): State {
    this.earlier = this.previousState()
    this.latestBar = this.cursor.barIndex
    return (this.latest = state)
  }

  forgetBar(barIndex: number): void {
    if (this.latestBar === barIndex) this.latest = this.earlier
  }
}
