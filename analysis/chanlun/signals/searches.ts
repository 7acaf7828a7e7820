// The two searches that can run over the whole history. In a long trend most of them find nothing, and looking at
// every later stroke or earlier pivot would make a calculation quadratic.
import type { ChanLunZhongShu } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import type { Side } from './sides.ts'

/** Finds the first value below a limit by jumping from each value to the next lower one. */
export class FirstBelow {
  private readonly nextLower: number[]

  constructor(private readonly values: readonly number[]) {
    this.nextLower = values.map(() => 0)
    for (let i = values.length - 1; i >= 0; i--) this.nextLower[i] = this.find(i + 1, values[i]!)
  }

  /** Returns a position from `start` on, or the number of values if there is none. */
  find(start: number, limit: number): number {
    let position = start
    while (position < this.values.length && this.values[position]! >= limit) position = this.nextLower[position]!
    return position
  }
}

/** A pivot with the highest and lowest price by which it is compared. */
interface RangedZhongShu {
  zhongShu: ChanLunZhongShu
  gg: number
  dd: number
}

/**
 * Returns a search for the latest pivot of the family that ends before a given one and lies wholly on the side that
 * the price came from: above it for a buy. The two then form a trend. `family` is in the order of time.
 */
export function searchPreviousTrendZhongShu<Ranged extends RangedZhongShu>(
  family: readonly Ranged[],
  side: Side,
): (later: RangedZhongShu) => Ranged | undefined {
  const newestFirst = family.toReversed()
  const isBuy = side.name === 'buy'
  const search = new FirstBelow(newestFirst.map(({ gg, dd }) => (isBuy ? -dd : gg)))
  return ({ zhongShu, gg, dd }) => {
    const lastBefore = lastIndexWhere(family.length, (i) => family[i]!.zhongShu.endBiId < zhongShu.startBiId)
    return newestFirst[search.find(family.length - 1 - lastBefore, isBuy ? -gg : dd)]
  }
}
