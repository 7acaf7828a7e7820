import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { ChanLunResult } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunDivergence, ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import {
  copyBars,
  countSameBars,
  createBarColumns,
  sliceBars,
  type BarColumns,
} from '#packages/core/bars/BarColumns.ts'
import { ChanLunCalculator } from './ChanLunCalculator.ts'
import { ChanLunReplay, chanLunSignalKey } from './ChanLunReplay.ts'
import { extendBarsHash, hashChanLunParams, NO_BARS_HASH } from './provenance.ts'

export const CHANLUN_REBUILD_SLICE_MS = 8

export interface ChanLunObservation {
  result: ChanLunResult
  /** The signals of `result` that no earlier bar has shown. */
  buySellEvents: ChanLunSignal[]
  divergenceEvents: ChanLunDivergence[]
}

/**
 * ChanLun as it stood when a given bar was the newest, with the bar that first showed each signal as its `confirmedAt`.
 * The bars before that one count as closed. They are replayed once, and again only if they or the parameters change.
 *
 * A long replay takes seconds. `atStructureOnly` answers without it, with provisional bars of discovery, and the owner
 * then calls `pumpRebuild` in short slices until `at` can answer at once.
 */
export class ChanLunTimeline {
  private readonly calculator = new ChanLunCalculator()
  private paramsHash = ''
  /** A copy of the bars of the last observation, by which later ones are recognised. */
  private knownBars = createBarColumns(0)
  private closed = new ChanLunReplay({})
  private closedHash = NO_BARS_HASH
  /** The observation of the last of `knownBars`. */
  private pending: ChanLunObservation | undefined
  /** The exact replay that is to take the place of a provisional `closed`. */
  private rebuild: ChanLunReplay | undefined

  constructor(private readonly now: () => number = () => performance.now()) {}

  at(bars: BarColumns, index: number, params: Partial<ChanLunParams>): ChanLunObservation {
    return this.observe(bars, index, params, 'exact')
  }

  atStructureOnly(bars: BarColumns, index: number, params: Partial<ChanLunParams>): ChanLunObservation {
    return this.observe(bars, index, params, 'fast')
  }

  needsTimelineRebuild(): boolean {
    return this.rebuild !== undefined
  }

  /** Replays at least one bar. It is "aborted", and nothing changes, when the bars or parameters are not those held. */
  pumpRebuild(
    bars: BarColumns,
    params: Partial<ChanLunParams>,
    budgetMs = CHANLUN_REBUILD_SLICE_MS,
  ): 'done' | 'progress' | 'aborted' {
    const { rebuild, closed } = this
    if (!rebuild) return 'done'
    if (hashChanLunParams(params) !== this.paramsHash || countSameBars(bars, this.knownBars) <= closed.index) {
      return 'aborted'
    }
    const deadline = this.now() + Math.max(1, budgetMs)
    rebuild.advanceTo(this.knownBars, closed.index, () => this.now() >= deadline)
    if (rebuild.index < closed.index) return 'progress'

    this.closed = rebuild
    this.rebuild = this.pending = undefined
    return 'done'
  }

  private observe(bars: BarColumns, index: number, params: Partial<ChanLunParams>, form: 'exact' | 'fast') {
    if (!Number.isInteger(index) || index < 0 || index >= bars.length) throw new Error('Invalid ChanLun replay index')
    const visible = sliceBars(bars, 0, index + 1)
    const paramsHash = hashChanLunParams(params)
    const sameCount = countSameBars(visible, this.knownBars)
    const isStale = paramsHash !== this.paramsHash || sameCount <= this.closed.index || index <= this.closed.index
    if (this.pending && !isStale && sameCount === visible.length) return this.pending

    this.knownBars = copyBars(visible)
    this.paramsHash = paramsHash
    if (isStale) this.startOver(params, form)
    this.closed.advanceTo(this.knownBars, index - 1)
    this.closedHash = extendBarsHash(this.closedHash, visible, index)
    return (this.pending = this.observeForming(params))
  }

  private startOver(params: Partial<ChanLunParams>, form: 'exact' | 'fast'): void {
    this.closed = new ChanLunReplay(params)
    this.closedHash = NO_BARS_HASH
    if (form === 'fast') this.closed.jumpTo(this.knownBars, this.knownBars.length - 2)
    this.rebuild = this.closed.seen.size > 0 ? new ChanLunReplay(params) : undefined
  }

  /** What only the forming bar shows is not remembered: the next tick may take it back. */
  private observeForming(params: Partial<ChanLunParams>): ChanLunObservation {
    const { length, time } = this.knownBars
    const result = this.calculator.calculate(this.knownBars, params, this.closedHash)
    const forming = { index: length - 1, time: time[length - 1]! }
    const zhongShuById = new Map(result.zhongShus.map((zhongShu) => [zhongShu.id, zhongShu]))
    for (const signal of [...result.buySellPoints, ...result.divergences]) {
      const key = chanLunSignalKey(signal, zhongShuById.get(signal.sourceZhongShuId)!)
      signal.explain.confirmedAt = { ...(this.closed.seen.get(key) ?? forming) }
    }
    const isNew = ({ explain }: ChanLunSignal | ChanLunDivergence) => explain.confirmedAt?.index === forming.index
    return {
      result,
      buySellEvents: result.buySellPoints.filter(isNew),
      divergenceEvents: result.divergences.filter(isNew),
    }
  }
}
