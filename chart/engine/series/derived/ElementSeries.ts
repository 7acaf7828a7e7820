import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import { createBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'

/** The cap is high enough that scrolling back does not run out of elements. */
export const ELEMENT_CAP = 100_000

/**
 * How a derived chart type turns bars into elements, one bar at a time. A step adds runs, which only describe their
 * elements: a tiny box size makes millions of bricks from one bar, and only those on screen are ever built.
 */
export interface ElementBuilder<Options, Element, State extends object = object, Run = unknown> {
  /** How many of the newest elements are kept. */
  readonly cap: number
  /** Returns the state before the first bar. It must be flat, so that `{ ...state }` is a full copy. */
  start(): State
  /** Moves `state` past one bar and appends the runs that it completes. */
  step(state: State, bars: BarColumns, index: number, options: Options, runs: Run[]): void
  /** Returns the run that is still open after the last bar. */
  unfinished?(state: State, lastIndex: number, options: Options): Run | undefined
  /** Returns the number of elements in a run. Without this method each run is one element. */
  countOf?(run: Run): number
  /** Builds one element of a run. `age` 0 is the run's last element. */
  elementOf(run: Run, age: number, bars: BarColumns, lastIndex: number): Element
}

/** Returns all elements of these bars up to the builder's cap, oldest first. */
export function buildElements<Options, Element>(
  builder: ElementBuilder<Options, Element>,
  bars: BarColumns,
  options: Options,
): Element[] {
  const series = new ElementSeries(builder)
  series.advance(bars, options, bars.length - 1)
  return series.slice()
}

/**
 * Holds the elements of a derived chart type for a series that gets ticks. It keeps the state before the last bar, so
 * that a tick costs one step.
 */
export class ElementSeries<Options, Element> {
  /** This counter increases whenever the elements may have changed. */
  version = 0

  private bars = createBarColumns(0)
  private options: Options | undefined
  private generation = -1
  private dataVersion = -1
  private lastIndex = -1

  private readonly runs: unknown[] = []
  /** For each run: the bar that added it, and the number of elements up to its end. */
  private readonly sources: number[] = []
  private readonly totals: number[] = []
  private settled: { state: object; barCount: number; runCount: number }

  constructor(private readonly builder: ElementBuilder<Options, Element>) {
    this.settled = { state: builder.start(), barCount: 0, runCount: 0 }
  }

  get length(): number {
    return Math.min(this.total, this.builder.cap)
  }

  /** Catches up with the bars through `lastIndex`. Options are compared by identity. */
  sync(bars: ChartBars, options: Options, lastIndex: number): void {
    const continues = bars.generation === this.generation && options === this.options && lastIndex >= this.lastIndex
    if (continues && bars.version === this.dataVersion && lastIndex === this.lastIndex) return
    if (!continues) this.settled = { state: this.builder.start(), barCount: 0, runCount: 0 }
    this.generation = bars.generation
    this.dataVersion = bars.version
    this.options = options
    this.advance(bars, options, lastIndex)
  }

  /** Undoes the last bar's step, and continues from there. */
  advance(bars: BarColumns, options: Options, lastIndex: number): void {
    const { builder, runs, settled } = this
    this.bars = bars
    this.lastIndex = lastIndex
    this.version++
    runs.length = this.sources.length = this.totals.length = settled.runCount
    if (lastIndex < 0) return

    for (; settled.barCount < lastIndex; settled.barCount++) {
      builder.step(settled.state, bars, settled.barCount, options, runs)
      this.countNewRuns(settled.barCount)
    }
    settled.runCount = runs.length

    const state = { ...settled.state }
    builder.step(state, bars, lastIndex, options, runs)
    const unfinished = builder.unfinished?.(state, lastIndex, options)
    if (unfinished) runs.push(unfinished)
    this.countNewRuns(lastIndex)
  }

  /** Returns how many elements end at this bar or before it. */
  countUpTo(sourceIndex: number): number {
    return Math.max(0, (this.totals[lastAtOrBefore(this.sources, sourceIndex)] ?? 0) - this.droppedCount)
  }

  slice(from = 0, until = this.length): Element[] {
    const { builder, runs, totals, bars, lastIndex, droppedCount } = this
    const elements: Element[] = []
    const end = droppedCount + Math.min(until, this.length)
    let run = lastAtOrBefore(totals, droppedCount + from) + 1
    for (let position = droppedCount + from; position < end; position++) {
      if (position === totals[run]) run++
      elements.push(builder.elementOf(runs[run], totals[run]! - 1 - position, bars, lastIndex))
    }
    return elements
  }

  private get total(): number {
    return this.totals.at(-1) ?? 0
  }

  private get droppedCount(): number {
    return this.total - this.length
  }

  private countNewRuns(sourceIndex: number): void {
    const { builder, runs, sources, totals } = this
    while (totals.length < runs.length) {
      totals.push(this.total + Math.min(builder.countOf?.(runs[totals.length]) ?? 1, builder.cap))
      sources.push(sourceIndex)
    }
  }
}
