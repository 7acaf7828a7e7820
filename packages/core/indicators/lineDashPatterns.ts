import type { IndicatorLineStyle } from './IndicatorConfig.ts'

/** CSS px on and off. */
export const LINE_DASH_PATTERNS: Readonly<Record<IndicatorLineStyle, readonly number[]>> = {
  solid: [],
  dashed: [6, 3],
  dotted: [2, 2],
}
