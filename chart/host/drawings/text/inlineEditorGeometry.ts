/*
 * Works out where a drawing's text is edited and how large the field is. A table holds one placing
 * function per drawing type, and the lookup adds the font size to its result. The same table
 * answers whether a type can be edited in place, so the two cannot disagree.
 */
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { centreClearOfLine } from '#chart/drawings/model/geometry.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { Point } from '#packages/core/math/Point.ts'

const DEFAULTS = { fontSize: 14, width: 120, height: 60 }

/** The editor's place and size, in CSS px of the chart. */
interface EditorGeometry extends Rect {
  mode: 'text' | 'note' | 'callout'
  fontSize: number
  /** The box grows with its text. */
  autoGrow?: boolean
}

/**
 * Returns undefined when the drawing lacks a point that the box needs.
 */
type Placer = (
  first: Point,
  second: Point | undefined,
  size: { width: number; height: number },
) => Omit<EditorGeometry, 'fontSize'> | undefined

const besideArrow: Placer = ({ x, y }) => ({
  x: x + 20,
  y: y - 20,
  width: 150,
  height: 40,
  mode: 'text',
  autoGrow: true,
})

/**
 * A callout without a second point uses its first. A rectangle's box is inset by 4 on each side
 * but has a minimum: corners 60 apart give 52, raised to 80.
 */
const PLACERS = new Map<string, Placer>([
  ['text', ({ x, y }, _, size) => ({ x, y, ...size, mode: 'text' })],
  ['noteText', ({ x, y }, _, size) => ({ x, y, ...size, mode: 'note' })],
  ['callout', (first, { x, y } = first, size) => ({ x, y: y - size.height / 2, ...size, mode: 'callout' })],
  [
    'trendLine',
    (a, b) =>
      b && {
        x: centreClearOfLine(a, b, 180, 8) - 90,
        y: (a.y + b.y) / 2 - 68,
        width: 180,
        height: 60,
        mode: 'text',
        autoGrow: true,
      },
  ],
  [
    'rectangle',
    (a, b) =>
      b && {
        x: Math.min(a.x, b.x) + 4,
        y: Math.min(a.y, b.y) + 4,
        width: Math.max(80, Math.abs(b.x - a.x) - 8),
        height: Math.max(40, Math.abs(b.y - a.y) - 8),
        mode: 'text',
        autoGrow: true,
      },
  ],
  ['arrowUp', besideArrow],
  ['arrowDown', besideArrow],
])

/** The drawing is nothing but its text. */
export function isTextDrawingType(type: string): boolean {
  return type === 'text' || type === 'noteText' || type === 'callout'
}

export function supportsInlineText(type: string): boolean {
  return PLACERS.has(type)
}

export function inlineEditorGeometry(
  drawing: DrawingObject & { width?: number; height?: number },
): EditorGeometry | undefined {
  const [first, second] = drawing.points
  // With `||` a width or height of 0 also takes the default.
  const size = { width: drawing.width || DEFAULTS.width, height: drawing.height || DEFAULTS.height }
  const box = first && PLACERS.get(drawing.type)?.(first, second, size)
  return box && { ...box, fontSize: drawing.style.fontSize || DEFAULTS.fontSize }
}
