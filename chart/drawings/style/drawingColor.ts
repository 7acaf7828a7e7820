// Which parts of a drawing's look its tool reads, and so where a colour chosen for the whole drawing has to go.
import type { DrawingType } from '#chart/drawings/catalogue/drawingTypes.ts'
import { LEGACY_DEFAULT_COLOR } from '#chart/drawings/model/drawingColors.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'

type LineField = 'lineColor' | 'lineWidth' | 'lineStyle'

/** The tools that read only part of the line's look, since they bring colours or strokes of their own. */
// oxfmt-ignore
const PARTIAL_LINES: { reads: LineField[]; types: (DrawingType | 'priceLabel' | 'balloon')[] }[] = [
  { reads: [], types: [
    'measure', 'priceRange', 'dateRange', 'dateAndPriceRange', 'longPosition', 'shortPosition', 'volumeProfileRegion',
    'text', 'noteText', 'timeCycles',
  ] },
  { reads: ['lineColor'], types: ['arrowUp', 'arrowDown', 'highlighter', 'cycleLines', 'priceLabel', 'balloon'] },
  { reads: ['lineWidth'], types: ['gannFan'] },
  { reads: ['lineColor', 'lineWidth'], types: ['brush'] },
  { reads: ['lineWidth', 'lineStyle'], types: [
    'fibRetracement', 'fibChannel', 'fibSpeedFan', 'fibTimeZone', 'fibTrendTime', 'fibCircle', 'fibSpeedArc', 'fibWedge',
    'elliottCorrection', 'elliottTriangle', 'elliottDouble', 'elliottTriple',
  ] },
]

export function lineFieldsOf({ type }: DrawingObject): LineField[] {
  const partial = PARTIAL_LINES.find(({ types }) => types.includes(type as DrawingType))
  return partial?.reads ?? ['lineColor', 'lineWidth', 'lineStyle']
}

/** Whether the drawing can be given one colour. Some tools bring colours that stay. */
export function hasOwnColor(drawing: DrawingObject): boolean {
  return drawing.fibLevels !== undefined || colorFieldOf(drawing) !== undefined
}

/** Gives the drawing's line, text and levels the colour. The defaults of its tool stay. */
export function recolor(drawing: DrawingObject, color: string): void {
  const chosen = chosenColor(color)
  const field = colorFieldOf(drawing)
  if (field) drawing.style = { ...drawing.style, [field]: chosen }
  if (drawing.fibLevels) drawing.fibLevels = drawing.fibLevels.map((level) => ({ ...level, color: chosen }))
}

export function isColored(drawing: DrawingObject, color: string): boolean {
  const chosen = chosenColor(color)
  const field = colorFieldOf(drawing)
  const shown = [...(field ? [drawing.style[field]] : []), ...(drawing.fibLevels ?? []).map((level) => level.color)]
  return shown.length > 0 && shown.every((own) => own?.toLowerCase() === chosen)
}

/** A colour that somebody has chosen. The one that means "automatic" moves by a step that nobody sees. */
export function chosenColor(color: string): string {
  const chosen = color.toLowerCase()
  return chosen === LEGACY_DEFAULT_COLOR ? '#2962fe' : chosen
}

function colorFieldOf(drawing: DrawingObject): 'lineColor' | 'fontColor' | undefined {
  if (lineFieldsOf(drawing).includes('lineColor')) return 'lineColor'
  return drawing.type === 'text' ? 'fontColor' : undefined
}
