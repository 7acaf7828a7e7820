import { isLineVisible, penAt, type Pen } from '#chart/indicators/strokes/Pen.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

/** What an instance says about its look. Positions count the lines in the order in which their panel draws them. */
export class PanelStyle {
  /** `colors` are the entry's: the instance's own, or else the catalogue's. */
  constructor(
    private readonly colors?: readonly string[],
    private readonly config?: IndicatorConfig,
  ) {}

  subColor(position: number, fallback: string): string {
    return this.colors?.[position] || fallback
  }

  /** Ignores the catalogue's colours. */
  subColorExplicit(position: number, fallback: string): string {
    return this.config?.style.colors[position] || fallback
  }

  subPen(position: number, usual: Pen): Pen {
    return penAt(this.config, position, { ...usual, color: this.subColor(position, usual.color) })
  }

  subVisible(position: number): boolean {
    return isLineVisible(this.config, position)
  }

  /** Bars take the instance's colours only as a pair. */
  subHistColors(up: string, down: string): [rise: string, fall: string] {
    const [rise, fall] = this.config?.style.colors ?? []
    return rise && fall ? [rise, fall] : [up, down]
  }

  subFlagParam(name: string, fallback: boolean): boolean {
    const value = this.config?.params[name]
    return isFiniteNumber(value) ? value >= 0.5 : fallback
  }
}
