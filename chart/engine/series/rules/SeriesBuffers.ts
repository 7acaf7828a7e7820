import { ShapeList } from '#chart/engine/series/primitives/ShapeList.ts'
import { PositionList } from './screen/PositionList.ts'
import { ScreenBars } from './screen/ScreenBars.ts'

/** The shapes of the bars that share their colours. */
export class BarShapes {
  readonly wicks = new ShapeList()
  readonly bodies = new ShapeList()
  /** For the rules that draw with a `BarPainter`. */
  readonly positions = new PositionList()
}

/** Where draw rules gather geometry by colour, so that each colour costs one path. */
export class SeriesBuffers {
  readonly bullish = new BarShapes()
  readonly bearish = new BarShapes()
  readonly limitUp = new BarShapes()
  readonly limitDown = new BarShapes()
  readonly screen = new ScreenBars()
  /** Rectangles in any other colour, in the order of first use. */
  readonly byColor = new Map<string, ShapeList>()
  private readonly spareLists: ShapeList[] = []

  rectsOf(color: string): ShapeList {
    let list = this.byColor.get(color)
    if (!list) this.byColor.set(color, (list = this.spareLists.pop() ?? new ShapeList()))
    return list
  }

  clear(): void {
    for (const { wicks, bodies, positions } of [this.bullish, this.bearish, this.limitUp, this.limitDown]) {
      wicks.clear()
      bodies.clear()
      positions.length = 0
    }
    for (const list of this.byColor.values()) {
      list.clear()
      this.spareLists.push(list)
    }
    this.byColor.clear()
  }
}
