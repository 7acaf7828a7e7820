import { Figure } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import { readFibLevels, type FibLevel } from '#chart/drawings/model/DrawingStyle.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { factoryLevels, NEUTRAL_LEVEL_COLOR, type LevelToolType } from './levels.ts'

/** No chart can show more, and a stored list of any length must not stall a frame. */
export const MAX_SHOWN_LEVELS = 100

export interface ShownLevel {
  value: number
  color: string
}

/** A figure with a list of ratios that the user edits. They are painted, and paired into bands, in the list's order. */
export abstract class FibonacciDrawing extends Figure {
  override fibLevels: FibLevel[]

  constructor(type: LevelToolType, requiredPoints = 2) {
    super(type, requiredPoints)
    this.fibLevels = factoryLevels(type)
  }

  visibleLevels(): ShownLevel[] {
    return this.fibLevels
      .slice(0, MAX_SHOWN_LEVELS)
      .filter(({ visible }) => visible)
      .map(({ value, color }) => ({ value, color: color ?? this.defaultLevelColor() }))
  }

  /** Returns the colour for a level that has none of its own. */
  defaultLevelColor(): string {
    return NEUTRAL_LEVEL_COLOR
  }

  override serializeExtra(): Record<string, unknown> {
    return { fibLevels: this.fibLevels.map((level) => ({ ...level })) }
  }

  override deserializeExtra({ fibLevels }: Record<string, unknown>): void {
    if (Array.isArray(fibLevels)) this.fibLevels = readFibLevels(fibLevels)
  }

  /** The largest visible ratio, and at least 1, where the second anchor lies. */
  protected outermostRatio(): number {
    return Math.max(1, ...this.visibleLevels().map(({ value }) => value))
  }

  /** The thin line between two anchors that no level passes through. */
  protected paintConnector(pen: Pen, from: Point, to: Point, dash = [4, 4]): void {
    pen.use({ color: NEUTRAL_LEVEL_COLOR, dash }).segment(from, to)
  }
}
