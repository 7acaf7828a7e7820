import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { ChanLunParams } from './chanLunParams.ts'
import type { ChanLunBi, ChanLunZhongShu } from './ChanLunResult.ts'
import type { ChanLunDivergence, ChanLunSignal } from './ChanLunSignal.ts'

/** A point, with its strength, or a divergence that a bar shows for the first time. */
export interface ChanLunEvent {
  type: ChanLunSignal['type'] | ChanLunDivergence['type']
  strength?: number
}

/** ChanLun as it stood at one bar. The lists are the replay's own, and change when it moves on. */
export interface ChanLunMoment {
  bis: readonly ChanLunBi[]
  /** The pivots, leaving out the local cores. */
  zhongShus: readonly ChanLunZhongShu[]
  events: readonly ChanLunEvent[]
}

/** What a script needs of the ChanLun engine: a walk forward through a series whose passed bars do not change. */
export interface ChanLunReplayer {
  advanceTo(bars: BarColumns, index: number): ChanLunMoment
}

export type CreateChanLunReplayer = (params: Partial<ChanLunParams>) => ChanLunReplayer
