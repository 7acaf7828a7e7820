import type { Column } from '#packages/core/bars/BarColumns.ts'

/** The profile's levels, counted in ticks. */
interface TpoLevels {
  poc: number
  high: number
  low: number
}

/** The numbers of one run: its first level, how many bars cover it, and how many begin or end at that level. */
const START = 0
const COUNT = 1
const EDGES = 2
const RUN_SIZE = 3

/**
 * How many bars of a moving window cover each price level. Between two neighbouring edges of bars lies a run of levels
 * with one count. Only the runs are kept, so the work depends on the number of bars and not on the tick.
 */
export class TpoProfile {
  /** Lowest first, each known by its offset. A run ends where the next starts; the last has the count 0. */
  private readonly runs: Float64Array
  private runsEnd = 0
  private totalCount = 0
  /** Too high for a while after a bar has left; `read` brings it down. */
  private peakCount = 0

  /** Bar i covers the levels from `firstLevels[i]` up to, but without, `endLevels[i]`; none where these are empty. */
  constructor(
    private readonly firstLevels: Column,
    private readonly endLevels: Column,
    private readonly windowBars: number,
  ) {
    this.runs = new Float64Array(2 * Math.min(windowBars, firstLevels.length) * RUN_SIZE)
  }

  /** Moves the window on by one bar, so that it ends at `index`. */
  advanceTo(index: number): void {
    if (index >= this.windowBars) this.countBar(index - this.windowBars, -1)
    this.countBar(index, 1)
  }

  /** Returns the levels of the full window that ends at `index`, or undefined when it covers no level. */
  read(index: number, valueAreaShare: number): TpoLevels | undefined {
    if (this.runsEnd === 0) return undefined
    for (; ; this.peakCount--) {
      const pocRun = this.fullestRun(index - this.windowBars + 1)
      if (pocRun >= 0) return this.growValueArea(pocRun, valueAreaShare)
    }
  }

  private countBar(bar: number, step: 1 | -1): void {
    const { runs } = this
    const firstLevel = this.firstLevels[bar]!
    const endLevel = this.endLevels[bar]!
    if (Number.isNaN(firstLevel)) return
    this.totalCount += step * (endLevel - firstLevel)

    const first = this.splitAt(firstLevel)
    const end = this.splitAt(endLevel)
    let { peakCount } = this
    for (let run = first; run < end; run += RUN_SIZE) {
      const count = (runs[run + COUNT]! += step)
      if (count > peakCount) peakCount = count
    }
    this.peakCount = peakCount
    if ((runs[end + EDGES]! += step) === 0) this.joinToPrevious(end)
    if ((runs[first + EDGES]! += step) === 0) this.joinToPrevious(first)
  }

  /** The run that starts at `level`. If there is none yet, the one that holds the level is cut in two. */
  private splitAt(level: number): number {
    const { runs } = this
    let run = 0
    // A binary search, with arithmetic in place of a branch that would be mispredicted every second time.
    for (let size = (this.runsEnd / RUN_SIZE) | 0; size > 0; size >>= 1) {
      run += +(runs[run + ((size - 1) >> 1) * RUN_SIZE + START]! < level) * ((size + 1) >> 1) * RUN_SIZE
    }
    if (run < this.runsEnd && runs[run + START] === level) return run
    runs.copyWithin(run + RUN_SIZE, run, this.runsEnd)
    this.runsEnd += RUN_SIZE
    runs[run + START] = level
    runs[run + COUNT] = run > 0 ? runs[run - RUN_SIZE + COUNT]! : 0
    runs[run + EDGES] = 0
    return run
  }

  private joinToPrevious(run: number): void {
    this.runs.copyWithin(run, run + RUN_SIZE, this.runsEnd)
    this.runsEnd -= RUN_SIZE
  }

  /**
   * Returns a run with the peak count: the lowest within the oldest bar that covers one. It is −1 when there is none.
   */
  private fullestRun(oldestBar: number): number {
    const { firstLevels, endLevels, runs, runsEnd, peakCount } = this
    let bestBar = Infinity
    let bestRun = -1
    for (let run = 0; run < runsEnd; run += RUN_SIZE) {
      if (runs[run + COUNT] !== peakCount) continue
      const level = runs[run + START]!
      let bar = oldestBar
      while (!(level >= firstLevels[bar]! && level < endLevels[bar]!)) bar++
      if (bar >= bestBar) continue
      bestBar = bar
      bestRun = run
    }
    return bestRun
  }

  /**
   * Grows towards the fuller neighbour, downward on a tie, and over levels that no bar covers as if they were not there.
   * The choice holds along a run, so a run is one step.
   */
  private growValueArea(pocRun: number, share: number): TpoLevels {
    const { runs, runsEnd } = this
    const poc = runs[pocRun + START]!
    let low = poc
    let high = poc
    let missing = Math.ceil(this.totalCount * share) - runs[pocRun + COUNT]!
    let below = pocRun - RUN_SIZE
    let above = pocRun
    while (missing > 0) {
      // Gaps are one run wide, since an edge always has a covered run on one side.
      if (below >= 0 && runs[below + COUNT] === 0) below -= RUN_SIZE
      if (above < runsEnd && runs[above + COUNT] === 0) above += RUN_SIZE
      const countBelow = below >= 0 ? runs[below + COUNT]! : 0
      const countAbove = above < runsEnd ? runs[above + COUNT]! : 0
      if (countBelow >= countAbove) {
        const end = runs[below + RUN_SIZE + START]!
        low = end - levelsToTake(end - runs[below + START]!, countBelow, missing)
        missing -= (end - low) * countBelow
        below -= RUN_SIZE
      } else {
        const start = above === pocRun ? poc + 1 : runs[above + START]!
        const taken = levelsToTake(runs[above + RUN_SIZE + START]! - start, countAbove, missing)
        high = start + taken - 1
        missing -= taken * countAbove
        above += RUN_SIZE
      }
    }
    return { poc, high, low }
  }
}

function levelsToTake(width: number, count: number, missing: number): number {
  return width * count <= missing ? width : Math.ceil(missing / count)
}
