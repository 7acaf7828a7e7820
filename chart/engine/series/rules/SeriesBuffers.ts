import { PositionList } from './screen/PositionList.ts'
import { ScreenBars } from './screen/ScreenBars.ts'

/** The bars of one direction, or at one price limit. */
class GroupLists {
  readonly positions = new PositionList()
  /** Those that have only their wick in the group's colour. */
  readonly recolored = new PositionList()
}

/** Where draw rules sort bars by colour, so that each colour costs one path. */
export class SeriesBuffers {
  readonly bullish = new GroupLists()
  readonly bearish = new GroupLists()
  /** By the `index` of `GROUPS`. */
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
