import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/** A text on an axis, with the box that it takes. */
export interface AxisLabel extends Rect {
  text: string
}

/** Glyphs reach a little past their box. */
const OVERHANG_PX = 1
const CLEARANCE_PX = 2

/** All sizes of the axes are in CSS px. */
export const AXIS_LABEL_HALF_HEIGHT = 6

/** Digits have no descenders, so a middle baseline sets them this much too high. */
export const FIGURE_DROP_PX = 0.75

/** Whether a label is so close to a badge that it must be hidden. */
export function crowds(label: Rect, badge: Rect): boolean {
  return (
    Math.max(label.x, badge.x) - Math.min(label.x + label.width, badge.x + badge.width) < CLEARANCE_PX &&
    Math.max(label.y, badge.y) - Math.min(label.y + label.height, badge.y + badge.height) < CLEARANCE_PX
  )
}

/**
 * Paints over labels with the background. They cannot simply be skipped, because they may lie on another canvas or in a
 * cached picture.
 */
export function blankLabels(
  { ctx, theme }: PassContext,
  labels: readonly Rect[],
  ground = theme.colors.background,
): void {
  for (const label of labels) {
    const { x, y, width, height } = coverOf(label)
    ctx.fillStyle = ground
    ctx.fillRect(x, y, width, height)
  }
}

/** Returns the rectangle that must be painted over to hide the label, in whole CSS px. */
export function coverOf({ x, y, width, height }: Rect): Rect {
  const left = Math.floor(x) - OVERHANG_PX
  return {
    x: left,
    y: y - OVERHANG_PX,
    width: Math.ceil(x + width) + OVERHANG_PX - left,
    height: height + 2 * OVERHANG_PX,
  }
}

/** Returns the font of the axis labels. It is no constant, because the interface font can change. */
export function axisFont({ strong = false } = {}): string {
  return canvasFont(12, strong ? 600 : 500)
}
