import { normalizeChanLunParams, type ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type {
  ChanLunEvent,
  ChanLunMoment,
  ChanLunReplayer,
  CreateChanLunReplayer,
} from '#packages/core/analysis/chanlun/ChanLunReplayer.ts'
import type { ChanLunBi, ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunBarRef, ChanLunMark } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { createBarColumns, emptyColumn, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { areValidBars, createChanLunContext, MIN_CHANLUN_BARS, type ChanLunContext } from './ChanLunContext.ts'
import { findBuySellPoints, type SettledFindings } from './signals/assisted/findBuySellPoints.ts'
import { calcChanLunMacd } from './signals/macd.ts'
import { markAt } from './signals/sides.ts'
import { findTheoryFindings, type TheoryFinding } from './signals/theoryFindings.ts'
import { endOf } from './structure/movements.ts'
import { buildZhongShus } from './structure/pivots.ts'
import { buildXianDuans } from './structure/segments.ts'
import { extendStrokes } from './structure/strokes.ts'

const NOTHING: ChanLunMoment = { bis: [], zhongShus: [], events: [] }

type Sighting = ChanLunEvent & Omit<ChanLunMark, 'explain'>

export const createChanLunReplay: CreateChanLunReplayer = (params) => new ChanLunReplay(params)

/**
 * Uncovers a series bar by bar and notes the bar that first showed each signal. It finds what a full calculation at
 * every bar would, but the strokes only grow, and everything above them is rebuilt only when the last one changes.
 */
export class ChanLunReplay implements ChanLunReplayer {
  /** The bar of discovery, by `chanLunSignalKey`. */
  readonly seen = new Map<string, ChanLunBarRef>()
  /** The last bar that was taken in. */
  index = -1

  private readonly context: ChanLunContext
  private isValid = true
  private events: ChanLunEvent[] = []
  /** The last stroke as it was when the segments and pivots were built. */
  private builtFor: { bi: ChanLunBi | undefined; isSure: boolean | undefined } = { bi: undefined, isSure: undefined }
  private readonly zhongShuById: ChanLunZhongShu[] = []
  private findings: TheoryFinding[] = []
  private macdHistogram = emptyColumn(0)
  private readonly settled: SettledFindings = new Map()

  constructor(params: Partial<ChanLunParams>) {
    this.context = createChanLunContext(createBarColumns(0), normalizeChanLunParams(params))
  }

  /** Replays the bars up to `index`, or until `shouldPause` says so after one of them. */
  advanceTo(bars: BarColumns, index: number, shouldPause?: () => boolean): ChanLunMoment {
    this.useBars(bars)
    while (this.index < index) {
      this.events = []
      for (const sighting of this.takeBarsUpTo(this.index + 1)) {
        this.note(sighting, { index: this.index, time: bars.time[this.index]! })
      }
      if (shouldPause?.()) break
    }
    const { bis, zhongShus } = this.context
    return this.isValid ? { bis, zhongShus, events: this.events } : NOTHING
  }

  /** Goes to `index` in one step. The signals found there get their own bar: the earliest that can have shown them. */
  jumpTo(bars: BarColumns, index: number): void {
    this.useBars(bars)
    for (const sighting of this.takeBarsUpTo(index)) this.note(sighting, { index: sighting.index, time: sighting.time })
  }

  private useBars(bars: BarColumns): void {
    const { context } = this
    if (bars === context.candles) return
    context.candles = bars
    if (context.params.signalMode === 'assisted') this.macdHistogram = calcChanLunMacd(bars.close)
  }

  /** Returns the signals that may be new. */
  private takeBarsUpTo(index: number): Sighting[] {
    const { context } = this
    this.isValid &&= areValidBars(context.candles, this.index + 1, index + 1)
    this.index = index
    if (!this.isValid || index + 1 < MIN_CHANLUN_BARS) return []

    extendStrokes(context, index + 1)
    const wasRebuilt = this.rebuildAboveStrokes()
    if (context.params.signalMode !== 'assisted') return wasRebuilt ? this.findChangedTheorySignals() : []
    // Assisted scores fade with age, so any bar can change which points are kept.
    const { buySellPoints, divergences } = findBuySellPoints(context, this.macdHistogram, this.settled)
    return [...buySellPoints, ...divergences]
  }

  private rebuildAboveStrokes(): boolean {
    const bi = this.context.bis.at(-1)
    if (bi === this.builtFor.bi && bi?.isSure === this.builtFor.isSure) return false
    this.builtFor = { bi, isSure: bi?.isSure }
    buildXianDuans(this.context)
    buildZhongShus(this.context)
    for (const zhongShu of this.context.zhongShus) this.zhongShuById[zhongShu.id] = zhongShu
    return true
  }

  private findChangedTheorySignals(): Sighting[] {
    const before = this.findings
    this.findings = findTheoryFindings(this.context)
    return this.findings
      .filter((finding, i) => !isSameFinding(finding, before[i]))
      .map(({ type, exit, zhongShu, side }) => ({
        ...markAt(exit, zhongShu, 'theory'),
        type,
        strength: type === side.divergence ? undefined : 1,
      }))
  }

  private note(sighting: Sighting, discovery: ChanLunBarRef): void {
    const key = chanLunSignalKey(sighting, this.zhongShuById[sighting.sourceZhongShuId]!)
    if (this.seen.has(key)) return
    this.seen.set(key, discovery)
    this.events.push(sighting)
  }
}

/**
 * The identity of a signal from one bar to the next. It names the pivot by its first stroke: the ids of segment-level
 * pivots follow those of the stroke level, and so change with every new pivot there.
 */
export function chanLunSignalKey({ origin, type, index, time, biId }: Sighting, source: ChanLunZhongShu): string {
  return `${origin}:${type}:${index}:${time}:${biId}:${source.coreStartBiId}:${source.level}`
}

function isSameFinding(a: TheoryFinding, b: TheoryFinding | undefined): boolean {
  return (
    a.type === b?.type &&
    endOf(a.exit) === endOf(b.exit) &&
    a.zhongShu.coreStartBiId === b.zhongShu.coreStartBiId &&
    a.zhongShu.level === b.zhongShu.level
  )
}
