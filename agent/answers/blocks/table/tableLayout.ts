import type { AnswerTableColumn, AnswerTableRow } from './answerTable.ts'

/** CSS px. */
export const CELL_GAP = 12
const NUMBER_MIN_WIDTH = 40
/** "Jingzhou Energy" and "Jingzhou Bank" must not be cut to the same. */
const TEXT_MIN_WIDTH = 88
/** A longer text is cut, so that one name doesn't take the whole table. */
const TEXT_MAX_WIDTH = 240
const NUMBER_HEAD_MAX_WIDTH = 160
/** A code such as "000470.SZ" and a time such as "12-25 14:30" say nothing without their end. */
const CODE = /^[A-Z\d./-]*\d[A-Z\d./-]*(?: \d\d:\d\d)?$/

export interface ColumnLayout {
  /** With the room that divides it from the next column. */
  widthPx: number
  /** How far a text may shrink in favour of the numbers beside it, which are never cut. */
  minWidthPx: number
  /** The longest fraction of its numbers. Shorter ones are filled up, so that the decimal points stand in line. */
  fraction: string
}

let context: CanvasRenderingContext2D | null | undefined

export function measureCellText(text: string, font: string): number {
  context ??= document.createElement('canvas').getContext('2d')
  if (!context) return text.length * 7
  if (context.font !== font) context.font = font
  return context.measureText(text).width
}

/** Only the longest text of a column is measured, because a table may have thousands. */
export function layoutColumns(
  columns: readonly AnswerTableColumn[],
  rows: readonly AnswerTableRow[],
  font: string,
  { breaksHeads = false } = {},
): ColumnLayout[] {
  return columns.map(({ label, numeric = false }, column) => {
    let [longest, longestUnits, fraction] = ['', 0, '']
    for (const row of rows) {
      const cell = row[column]
      if (!cell) continue
      const own = numeric ? fractionOf(cell.text) : ''
      if (own.length > fraction.length) fraction = own
      const text = (cell.tag ? `${cell.text} ${cell.tag}` : cell.text).replace(own, '')
      const units = widthUnits(text)
      if (units > longestUnits) [longest, longestUnits] = [text, units]
    }
    const isCode = !numeric && CODE.test(longest)
    // Codes of the same length differ in their letters, so each counts as the widest: "600519.SH" beside "000470.SZ".
    const measured = isCode ? longest.replaceAll(/[A-Z]/g, 'M') : longest + fraction
    const contentPx = Math.ceil(measureCellText(measured, font))
    const headParts = breaksHeads ? label.split(' ') : [label]
    const headPx = Math.ceil(Math.max(...headParts.map((part) => measureCellText(part, font))))
    const widthPx = numeric
      ? Math.max(contentPx, Math.min(headPx, NUMBER_HEAD_MAX_WIDTH), NUMBER_MIN_WIDTH)
      : Math.min(Math.max(contentPx, headPx), TEXT_MAX_WIDTH)
    return {
      widthPx: widthPx + CELL_GAP,
      minWidthPx: (numeric || isCode ? widthPx : Math.min(widthPx, TEXT_MIN_WIDTH)) + CELL_GAP,
      fraction,
    }
  })
}

/**
 * In a narrow table the texts take all room that the numbers leave, in a wide one the columns share it. Every row has
 * the same tracks, so that the columns stand in line.
 */
export function tracksOf(columns: readonly { numeric?: boolean; layout: ColumnLayout }[], isWide: boolean) {
  const isTight = !isWide && columns.some(({ numeric }) => !numeric)
  // The last column has none beside it to be divided from.
  const widths = columns.map(({ layout: { widthPx, minWidthPx } }, index) => {
    const gap = index === columns.length - 1 ? CELL_GAP : 0
    return { usual: widthPx - gap, least: minWidthPx - gap }
  })
  const tracks = widths.map(({ usual, least }, index) =>
    columns[index]!.numeric && isTight ? `${usual}px` : `minmax(${least}px, ${usual}fr)`,
  )
  const leastWidth = widths.reduce((sum, { least }) => sum + least, 0)
  return { '--tracks': tracks.join(' '), '--least-width': `${leastWidth}px` }
}

/** How many of the columns a table has room for. Fewer than two would say nothing, so these scroll if they must. */
export function countFitting(columns: readonly { layout: ColumnLayout }[], tableWidthPx: number): number {
  // The last column has none beside it to be divided from.
  let leftPx = tableWidthPx + CELL_GAP
  const beyond = columns.findIndex(({ layout }) => {
    leftPx -= layout.minWidthPx
    return leftPx < 0
  })
  return beyond < 0 ? columns.length : Math.max(2, beyond)
}

/** The decimal point with what follows it: ".50" of "−1.50%". */
export function fractionOf(text: string): string {
  return /\.\d+/.exec(text)?.[0] ?? ''
}

/** Chinese, Japanese and Korean characters are about twice as wide as the others. */
function widthUnits(text: string): number {
  let units = 0
  for (let index = 0; index < text.length; index++) units += text.charCodeAt(index) > 0x2e80 ? 2 : 1
  return units
}
