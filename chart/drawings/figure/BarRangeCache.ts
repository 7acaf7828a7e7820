import type { ChartBars, BarsMark } from '#chart/engine/bars/ChartBars.ts'

/** Keeps what was computed from a run of bars until one of those bars changes. A tick outside the run costs nothing. */
export class BarRangeCache<Result> {
  private known: { bars: ChartBars; mark: BarsMark; key: string; result: Result } | undefined

  /** `settings` names all else that the result depends on. */
  get(bars: ChartBars, first: number, last: number, settings: string, compute: () => Result): Result {
    const { known } = this
    const key = `${first}|${last}|${settings}`
    const isCurrent = known?.bars === bars && known.key === key && bars.firstChangedSince(known.mark) > last
    this.known = { bars, mark: bars.mark(), key, result: isCurrent ? known.result : compute() }
    return this.known.result
  }
}
