import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

/** Enough that scrolling back does not run out of elements. */
export const ELEMENT_CAP = 100_000

/**
 * How a derived chart type turns bars into elements, one bar at a time. A step adds runs, which only describe their
 * elements: a tiny box size makes millions of bricks from one bar, and only those on screen are ever built.
 */
export interface ElementBuilder<Options, Element, State extends object = object, Run = unknown> {
  /** The newest so many elements are kept. */
  readonly cap: number
  /** Flat, so that `{ ...state }` keeps the state before a bar that may still change. */
  start(): State
  /** Moves `state` past one bar and appends the runs that it completes. */
  step(state: State, bars: BarColumns, index: number, options: Options, runs: Run[]): void
  /** What is still open after the last bar. */
  unfinished?(state: State, lastIndex: number, options: Options): Run | undefined
  /** One, unless this says otherwise. */
  countOf?(run: Run): number
  /** `age` 0 is the run's last element. */
  elementOf(run: Run, age: number, bars: BarColumns, lastIndex: number): Element
}
