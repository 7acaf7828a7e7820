import { type BarColumns, type Column, emptyColumn } from '#packages/core/bars/BarColumns.ts'
import type { Candle, LimitFlag } from '#packages/core/bars/Candle.ts'

/** The numbers that stand for the flags in the `limitFlag` column. 0 means no flag. */
export const LIMIT_CODES: Readonly<Record<LimitFlag, number>> = { up: 1, down: -1 }

const REQUIRED_COLUMNS = ['time', 'open', 'high', 'low', 'close', 'volume'] as const
/** These columns hold NaN where a bar lacks the value. */
const OPTIONAL_COLUMNS = [
  'turnover',
  'tradeCount',
  'oi',
  'settle',
  'prevClose',
  'prevSettle',
  'adjustmentFactor',
] as const
const NUMBER_COLUMNS = [...REQUIRED_COLUMNS, ...OPTIONAL_COLUMNS]
const ALL_COLUMNS = [...NUMBER_COLUMNS, 'limitFlag'] as const
export const PACKED_BAR_FIELDS = ALL_COLUMNS.length

/** The columns keep free slots after the last bar: an eighth of their length, and at least this many. */
const MIN_SPARE_BARS = 256

type Storage = Record<(typeof NUMBER_COLUMNS)[number], Column> & { limitFlag: Int8Array }

/** Identifies the state of the bars that a derived series was computed from. */
export interface BarsMark {
  readonly generation: number
  readonly version: number
  readonly length: number
}

/**
 * A chart's own copy of its bars, oldest first. The object lives as long as the chart, but its columns are replaced
 * whenever the length changes: read them anew for each frame. Bars change through the viewport, which keeps its
 * window in step; only `prevClose` and `limitFlag` are written directly, by the data manager.
 */
export class ChartBars implements BarColumns {
  length = 0
  time = emptyColumn(0)
  open = this.time
  high = this.time
  low = this.time
  close = this.time
  volume = this.time
  turnover = this.time
  tradeCount = this.time
  oi = this.time
  settle = this.time
  prevClose = this.time
  prevSettle = this.time
  adjustmentFactor = this.time
  /** Whether each bar closed at its price limit, encoded as in `LIMIT_CODES`. */
  limitFlag: Int8Array = new Int8Array(0)

  /** This counter increases with every change. */
  version = 0
  /** This counter increases when any bar may have changed or moved. Within one generation only the tail changes. */
  generation = 0

  #storage = createStorage(0)
  /**
   * The last bar as a record, for the fields without a column (`_factState`, `endTime`, ...). Earlier bars do not need
   * them.
   */
  #lastRecord: Candle | undefined

  constructor(candles: readonly Candle[] = []) {
    this.replace(candles)
  }

  get last(): Candle | undefined {
    return this.at(this.length - 1)
  }

  /**
   * Returns a bar as a new record, which is too slow for loops. An index outside the bars, also a negative one,
   * returns undefined.
   */
  at(index: number): Candle | undefined {
    if (this.time[index] === undefined) return undefined
    const candle = (index === this.length - 1 ? { ...this.#lastRecord } : {}) as Candle
    for (const name of REQUIRED_COLUMNS) candle[name] = this[name][index]!
    for (const name of OPTIONAL_COLUMNS) {
      const value = this[name][index]!
      if (!Number.isNaN(value)) candle[name] = value
    }
    const limit = this.limitFlag[index]
    if (limit) candle.limitFlag = limit === LIMIT_CODES.up ? 'up' : 'down'
    else delete candle.limitFlag
    return candle
  }

  mark(): BarsMark {
    return { generation: this.generation, version: this.version, length: this.length }
  }

  /** Returns the first index to compute again: 0 after a rebuild, `length` when nothing changed. */
  firstChangedSince(mark: BarsMark | undefined): number {
    if (mark?.generation !== this.generation) return 0
    return mark.version === this.version ? this.length : Math.max(0, mark.length - 1)
  }

  replace(candles: readonly Candle[]): void {
    const sorted = inTimeOrder(candles)
    const storage = createStorage(sorted.length)
    for (let i = 0; i < sorted.length; i++) writeCandle(storage, i, sorted[i]!)
    const last = sorted.at(-1)
    this.#lastRecord = last && { ...last }
    this.#rebuild(storage, sorted.length)
  }

  updateLast(candle: Candle): void {
    if (this.length === 0) return
    writeCandle(this.#storage, this.length - 1, candle)
    this.#lastRecord = { ...candle }
    this.version++
  }

  append(candle: Candle): void {
    if (this.length === this.#storage.time.length) {
      const grown = createStorage(this.length)
      copyBars(this.#storage, 0, this.length, grown, 0)
      this.#storage = grown
    }
    this.#expose(this.length + 1)
    this.updateLast(candle)
  }

  /** Merges by time; a loaded bar wins over a given one of the same time. Returns how many bars were really added. */
  prepend(candles: readonly Candle[]): number {
    const given = inTimeOrder(candles)
    const storage = createStorage(this.length + given.length)
    let read = 0
    let added = 0
    for (let i = 0; i < given.length; i++) {
      const candle = given[i]!
      const from = read
      while (read < this.length && this.time[read]! < candle.time) read++
      if (read > from) copyBars(this.#storage, from, read, storage, from + added)
      if (this.time[read] === candle.time || given[i + 1]?.time === candle.time) continue
      writeCandle(storage, read + added++, candle)
      if (read === this.length) this.#lastRecord = { ...candle }
    }
    if (added === 0) return 0
    copyBars(this.#storage, read, this.length, storage, read + added)
    this.#rebuild(storage, this.length + added)
    return added
  }

  /** Tells the caches that `prevClose` or `limitFlag` was written for bars before the last one. */
  markRewritten(): void {
    this.generation++
    this.version++
  }

  /** Copies the bars from `from` on into one buffer that can be transferred to a worker, column after column. */
  pack(from: number): Float64Array {
    const count = this.length - from
    const packed = new Float64Array(count * PACKED_BAR_FIELDS)
    ALL_COLUMNS.forEach((name, n) => packed.set(this[name].subarray(from), n * count))
    return packed
  }

  /** Replaces the bars after the first `baseLength` by those that `pack` has made. Without it, they are a new series. */
  unpack(packed: Float64Array, baseLength?: number): void {
    const from = baseLength ?? 0
    const count = packed.length / PACKED_BAR_FIELDS
    const length = from + count
    const changesOnlyTail = baseLength !== undefined && from >= this.length - 1 && length >= this.length
    if (changesOnlyTail && count === 0) return
    if (baseLength === undefined || length > this.#storage.time.length) {
      const storage = createStorage(length)
      copyBars(this.#storage, 0, from, storage, 0)
      this.#storage = storage
    }
    ALL_COLUMNS.forEach((name, n) => this.#storage[name].set(packed.subarray(n * count, (n + 1) * count), from))
    this.#expose(length)
    if (!changesOnlyTail) this.generation++
    this.version++
  }

  #rebuild(storage: Storage, length: number): void {
    this.#storage = storage
    this.#expose(length)
    this.generation++
    this.version++
  }

  #expose(length: number): void {
    this.length = length
    for (const name of NUMBER_COLUMNS) this[name] = this.#storage[name].subarray(0, length)
    this.limitFlag = this.#storage.limitFlag.subarray(0, length)
  }
}

function inTimeOrder(candles: readonly Candle[]): readonly Candle[] {
  for (let i = 1; i < candles.length; i++) {
    if (candles[i]!.time < candles[i - 1]!.time) return candles.toSorted((a, b) => a.time - b.time)
  }
  return candles
}

function createStorage(length: number): Storage {
  const capacity = length + Math.max(MIN_SPARE_BARS, length >> 3)
  const storage = { limitFlag: new Int8Array(capacity) } as Storage
  for (const name of NUMBER_COLUMNS) storage[name] = new Float64Array(capacity)
  return storage
}

function copyBars(source: Storage, from: number, until: number, target: Storage, at: number): void {
  for (const name of NUMBER_COLUMNS) target[name].set(source[name].subarray(from, until), at)
  target.limitFlag.set(source.limitFlag.subarray(from, until), at)
}

function writeCandle(storage: Storage, index: number, candle: Candle): void {
  storage.time[index] = candle.time
  storage.open[index] = candle.open
  storage.high[index] = candle.high
  storage.low[index] = candle.low
  storage.close[index] = candle.close
  storage.volume[index] = candle.volume
  storage.turnover[index] = candle.turnover ?? NaN
  storage.tradeCount[index] = candle.tradeCount ?? NaN
  storage.oi[index] = candle.oi ?? NaN
  storage.settle[index] = candle.settle ?? NaN
  storage.prevClose[index] = candle.prevClose ?? NaN
  storage.prevSettle[index] = candle.prevSettle ?? NaN
  storage.adjustmentFactor[index] = candle.adjustmentFactor ?? NaN
  storage.limitFlag[index] = candle.limitFlag ? LIMIT_CODES[candle.limitFlag] : 0
}
