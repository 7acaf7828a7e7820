import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { isLineVisible, penAt, type Pen } from '#chart/indicators/strokes/Pen.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

export interface SubPanelPalette {
  readonly zeroLine: string
  readonly refLine: string
  readonly refLabel: string
  readonly neutral: string
}

const ON_LIGHT: SubPanelPalette = {
  zeroLine: 'rgba(19,23,34,0.18)',
  refLine: 'rgba(19,23,34,0.16)',
  refLabel: '#5a6068',
  neutral: '#9aa0aa',
}
const ON_DARK: SubPanelPalette = { zeroLine: '#4c525e', refLine: '#4c525e', refLabel: '#787b86', neutral: '#787b86' }

/**
 * Reads colours and pens from an instance's style, with fallbacks. A position is the index of a line in the order in
 * which its panel draws them.
 */
export class PanelStyle {
  /** `colors` are the entry's: the instance's own, or else the catalogue's. */
  constructor(
    private readonly colors?: readonly string[],
    private readonly config?: IndicatorConfig,
  ) {}

  subColor(position: number, fallback: string): string {
    return this.colors?.[position] || fallback
  }

  /** Returns the instance's own colour or the fallback, ignoring the catalogue's colours. */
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

  subNumberParam(name: string, fallback: number): number {
    const value = this.config?.params[name]
    return isFiniteNumber(value) ? value : fallback
  }

  subFlagParam(name: string, fallback: boolean): boolean {
    return this.subNumberParam(name, Number(fallback)) >= 0.5
  }
}

export function subPanelPalette(theme: ThemeConfig): SubPanelPalette {
  return isLightTheme(theme) ? ON_LIGHT : ON_DARK
}
