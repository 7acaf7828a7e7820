import { LIMIT_CODES } from '#chart/engine/bars/ChartBars.ts'
import { isBullishBar } from '#chart/engine/series/VisibleBars.ts'
import { ScreenBars } from './ScreenBars.ts'

/** The groups that bars are sorted into: their place in the buffers, and their colours in the style. */
export const GROUPS = [
  { index: 0, wick: 'bullishWickColor', body: 'bullishFillColor' },
  { index: 1, wick: 'bearishWickColor', body: 'bearishFillColor' },
  { index: 2, wick: 'limitUpWickColor', body: 'limitUpColor' },
  { index: 3, wick: 'limitDownWickColor', body: 'limitDownColor' },
] as const
export type BarGroup = (typeof GROUPS)[number]
export const BULLISH = GROUPS[0]

/** The positions of the bars that share a colour. Emptying it keeps its storage for the next frame. */
export class PositionList {
  values = new Int32Array(64)
  length = 0

  add(position: number): void {
    if (this.length === this.values.length) {
      const grown = new Int32Array(2 * this.length)
      grown.set(this.values)
      this.values = grown
    }
    this.values[this.length++] = position
  }
}

/** Holds the lists into which draw rules sort bars by colour, so that each colour costs one path. */
export class SeriesBuffers {
  readonly bullish = new GroupLists()
  readonly bearish = new GroupLists()
  /** The four groups, in the order of their `index` in `GROUPS`. */
  readonly groups = [this.bullish, this.bearish, new GroupLists(), new GroupLists()] as const
  readonly screen = new ScreenBars()
  /** The bodies of the recoloured bars, in the order of first use. */
  readonly bodiesByColor = new Map<string, PositionList>()
  private readonly spareLists: PositionList[] = []

  bodiesOf(color: string): PositionList {
    let list = this.bodiesByColor.get(color)
    if (!list) this.bodiesByColor.set(color, (list = this.spareLists.pop() ?? new PositionList()))
    return list
  }

  clear(): void {
    for (const { positions, recolored } of this.groups) positions.length = recolored.length = 0
    for (const [color, list] of this.bodiesByColor) {
      list.length = 0
      this.spareLists.push(list)
      this.bodiesByColor.delete(color)
    }
  }
}

export function groupIndexOf(open: number, close: number, prevClose: number, limitFlag: number): BarGroup['index'] {
  if (limitFlag) return limitFlag === LIMIT_CODES.up ? 2 : 3
  return isBullishBar(open, close, prevClose) ? 0 : 1
}

/** The bars of one direction, or at one price limit. */
class GroupLists {
  readonly positions = new PositionList()
  /** The bars whose body has another colour, so that only their wick has the group's. */
  readonly recolored = new PositionList()
}
