/*
 * Turns the per-bar arrays of script shapes into a flat list of marks, grouped by shape and in bar
 * order within each.
 */
import type { PineShapeOutput } from '#packages/core/scripts/pineOutputs.ts'

const DEFAULTS = { title: '', style: 'circle', location: 'abovebar', color: '#5b5ef4', size: 'normal' } as const

type Shape = Pick<PineShapeOutput, 'conditions'> & Partial<PineShapeOutput> & { scriptSubPanelKey?: string }

type ShapeMark = Pick<PineShapeOutput, keyof typeof DEFAULTS> &
  Pick<Shape, 'text' | 'textcolor' | 'panel' | 'scriptSubPanelKey'> & { barIndex: number; price?: number }

/** Returns one mark for each bar at which a shape's condition holds. */
export function plotshapeConditionsToMarks(shapes: readonly Shape[]): ShapeMark[] {
  const marks: ShapeMark[] = []
  for (const shape of shapes) {
    for (let bar = 0; bar < shape.conditions.length; bar++) if (shape.conditions[bar]) marks.push(markAt(shape, bar))
  }
  return marks
}

/**
 * A value of the bar itself comes before the shape's own, and that before the default. A null
 * entry counts as absent, so colors [null] with color 'red' gives 'red'.
 */
function markAt(shape: Shape, barIndex: number): ShapeMark {
  // Without prices, or with NaN at this bar, the mark is still made, but with an undefined price.
  const price = shape.prices?.[barIndex]
  return {
    barIndex,
    title: shape.title ?? DEFAULTS.title,
    style: shape.style ?? DEFAULTS.style,
    location: shape.location ?? DEFAULTS.location,
    color: shape.colors?.[barIndex] ?? shape.color ?? DEFAULTS.color,
    size: shape.size ?? DEFAULTS.size,
    text: shape.text,
    textcolor: shape.textcolors?.[barIndex] ?? shape.textcolor,
    price: Number.isFinite(price) ? price : undefined,
    panel: shape.panel,
    scriptSubPanelKey: shape.scriptSubPanelKey,
  }
}
