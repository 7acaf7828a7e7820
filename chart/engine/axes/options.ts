import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/** CSS px, like every size of the axes. */
export const AXIS_LABEL_HALF_HEIGHT = 6

/** Figures have no descenders, so a middle baseline sets them this much too high. */
export const FIGURE_DROP_PX = 0.75

/** A function, since the interface font can change. */
export function axisFont({ strong = false } = {}): string {
  return canvasFont(12, strong ? 600 : 500)
}
