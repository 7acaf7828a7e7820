/*
 * Applies a patch to one drawing and tells whether it has worked. A caller first narrows the patch
 * with applicablePatch, then applies it, then reads the drawing again and compares it through
 * drawingMatchesPatch. The comparison has to allow for how values are stored, so a field added to
 * one step needs a look at the others.
 */
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { DrawingStyle } from '#chart/drawings/model/DrawingStyle.ts'
import { chosenColor, hasOwnColor, isColored } from '#chart/drawings/style/drawingColor.ts'
import type { DrawingPatch } from '#packages/core/agent/actions/AgentAction.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'

export function applyDrawingPatch(manager: DrawingManager, { id, points }: DrawingObject, patch: DrawingPatch): void {
  const { color, fillColor, text, price, visible, locked } = patch
  // Unset fields are removed so that they don't overwrite the style with undefined.
  const style = withoutUndefined({
    lineStyle: patch.lineStyle as DrawingStyle['lineStyle'] | undefined,
    lineWidth: patch.lineWidth,
    fillColor: fillColor ? chosenColor(fillColor) : undefined,
    fillOpacity: patch.fillOpacity,
    extendLeft: patch.extendLeft,
    extendRight: patch.extendRight,
    fontSize: patch.fontSize,
  })
  if (Object.keys(style).length > 0) manager.updateStyleById(id, style as Partial<DrawingStyle>)
  // The colour isn't part of the style update, because tools keep it in different places, such as
  // the lines, the font or the levels.
  if (color) manager.recolorById(id, color)
  // Compared with undefined, so an empty text still clears the old one. The same holds for `false`
  // in the flags below.
  if (text !== undefined) manager.updateTextById(id, text)
  // Moves each point to the one price, which is why applicablePatch drops the price for points at
  // different heights.
  if (price !== undefined) points.forEach((_, index) => manager.updatePointPriceById(id, index, price))
  if (visible !== undefined) manager.setVisibleById(id, visible)
  if (locked !== undefined) manager.setLockedById(id, locked)
}

/**
 * What the patch can change of this drawing: without the colour, if its tool brings colours that stay, and without the
 * price, if its points have different ones. A single price would flatten a rectangle or a trend line.
 */
export function applicablePatch(drawing: DrawingObject, patch: DrawingPatch): DrawingPatch {
  const { color, price, ...rest } = patch
  const isLevel = drawing.points.every((point) => point.price === drawing.points[0]!.price)
  // Dropped fields leave no key behind, so a caller can recognise a patch with nothing to change
  // by its number of keys.
  return withoutUndefined({
    ...rest,
    color: hasOwnColor(drawing) ? color : undefined,
    price: isLevel ? price : undefined,
  })
}

/** Whether the drawing is now as the patch would have it. Nothing matches an empty one. */
export function drawingMatchesPatch(drawing: DrawingObject | undefined, patch: DrawingPatch): boolean {
  const entries = Object.entries(withoutUndefined(patch))
  return drawing !== undefined && entries.length > 0 && entries.every(([name, value]) => holds(drawing, name, value))
}

function holds(drawing: DrawingObject, name: string, value: unknown): boolean {
  const { style, points, text, visible, locked } = drawing
  switch (name) {
    case 'color':
      return isColored(drawing, String(value))
    case 'fillColor':
      // The patch stores what chosenColor returns, so the wanted colour has to pass through it too
      // before comparing.
      return style.fillColor?.toLowerCase() === chosenColor(String(value))
    case 'extendLeft':
    case 'extendRight':
      // A line that was never extended may lack the flag, which counts as `false`.
      return (style[name] ?? false) === value
    case 'text':
      return (text ?? '') === value
    case 'price':
      // `every` is true for an empty list, so a drawing without points has to be ruled out first.
      return points.length > 0 && points.every(({ price }) => price === value)
    case 'visible':
      return visible === value
    case 'locked':
      return locked === value
    default:
      return style[name as keyof DrawingStyle] === value
  }
}
