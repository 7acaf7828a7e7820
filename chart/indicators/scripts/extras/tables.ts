/*
 * Draws the tables of scripts over the price pane, with a note that names the bar they describe
 * when a time slice is set. Each table is measured once into boxes relative to its own corner, and
 * that layout is kept for later frames. Every frame then finds the table's place from its position
 * name, the legend and the tables already stacked there, and paints the cells in view. Text
 * colours are adapted unless the cell has an opaque ground of its own.
 */
import { t } from '#app/i18n/i18n.ts'
import { barTimeText } from '#chart/engine/axes/time/barTimeText.ts'
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { overlaps, type Rect, type Surface } from '#chart/engine/frames/Surface.ts'
import { drawBox } from '#chart/engine/series/primitives/drawBox.ts'
import { inkOf, isOpaque, type Pane } from '#chart/indicators/scripts/Pane.ts'
import type { PineTableCellOutput } from '#packages/core/scripts/pineOutputs.ts'
import type { ScriptTable } from '#packages/core/scripts/ScriptOutputBatch.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { parseRgba } from '#packages/core/theme/colorText.ts'
import { relativeLuminance } from '#packages/core/theme/relativeLuminance.ts'

/** CSS px, like all lengths here. */
const ROW_HEIGHT = 20
const MIN_COLUMN_WIDTH = 50
const CELL_PADDING = 20
const MARGIN = 10
const STACK_GAP = 8
/** The prices of the bar under the pointer run along the top of the pane. */
const PRICE_ROW_HEIGHT = 28
const DEFAULT_TEXT_COLOR = '#d4d1cc'
const MIN_TEXT_LUMINANCE = 0.05

const LOOKS = {
  light: { ground: 'rgba(255, 255, 255, 0.94)', border: 'rgba(0,0,0,0.06)', chip: 'rgba(71, 85, 105, 0.9)' },
  dark: { ground: 'rgba(8, 8, 14, 0.92)', border: 'rgba(91, 94, 244, 0.08)', chip: 'rgba(148, 163, 184, 0.8)' },
}

interface TableLayout {
  width: number
  height: number
  /** The boxes count from the table's top left. */
  cells: { cell: PineTableCellOutput; box: Rect }[]
}

/** A table may have thousands of cells, and is drawn in every frame. */
const layouts = new WeakMap<ScriptTable, TableLayout>()

/** Tables keep inside the price pane's plot. Several at one position stack towards its middle. */
export function drawScriptTables(pane: Pane): void {
  const { ctx, context, plot, metrics } = pane
  const stacked = new Map<string, number>()
  for (const table of context.scriptTables) {
    // The table object is the key, so changed contents need a new object; one altered in place
    // would keep its old layout. The weak map lets go of tables that are no longer used.
    if (!layouts.has(table)) layouts.set(table, layOutTable(ctx, table))
    const layout = layouts.get(table)!
    if (layout.cells.length === 0) continue
    // An unknown position name falls back to the top left.
    const [row, column] = /^(middle|bottom|top)_(center|right|left)$/.exec(table.position)?.slice(1) ?? ['top', 'left']
    const offset = stacked.get(table.position) ?? 0
    // Zero for a table wider than the plot, which then starts at the left margin. In a plot 800 px
    // wide, a 200 px table has 580 to spare: at the right it starts at 590 and ends at 790, 10
    // short of the edge.
    const spareX = Math.max(0, plot.width - 2 * MARGIN - layout.width)
    const x = plot.x + MARGIN + spareX * (column === 'left' ? 0 : column === 'right' ? 1 : 0.5)
    const top = plot.y + MARGIN + legendHeightAt(pane, x)
    const lowest = plot.y + plot.height - MARGIN - layout.height
    // Bottom tables stack upwards, the others downwards. In a plot from 0 to 400, a bottom table
    // 40 high starts at 350; the next, 60 high, starts at 330 - 48 = 282 and ends 8 px above it.
    const wishedY = row === 'top' ? top + offset : row === 'bottom' ? lowest - offset : (plot.y + lowest) / 2 + offset
    const rect = {
      x: metrics.edgeX(x),
      y: metrics.edgeY(Math.max(top, wishedY)),
      width: layout.width,
      height: layout.height,
    }
    drawTable(pane, table, layout, rect)
    // An empty map marks the first table drawn, so this has to come before the entry is set. The
    // 10 px added below leave room for the chip.
    if (stacked.size === 0) drawLookbackChip(pane, rect, row === 'top')
    stacked.set(
      table.position,
      offset + layout.height + STACK_GAP + (stacked.size === 0 && context.scriptTablesTimeSlice ? 10 : 0),
    )
  }
}

function layOutTable(ctx: Surface, table: ScriptTable): TableLayout {
  const { columns, rows, mergedCells = [] } = table
  const widths = Array.from({ length: columns }, () => MIN_COLUMN_WIDTH)
  const spans = table.cells.flatMap((cell) => {
    const { col, row } = cell
    const area = mergedCells.find(
      (at) => col >= at.startCol && col <= at.endCol && row >= at.startRow && row <= at.endRow,
    )
    // Cells outside the grid are dropped, and of a merged area only the top left cell stays. Areas
    // are cut off at the grid's edge, so the indexes below stay valid.
    if (row >= rows || col >= columns || (area && (col !== area.startCol || row !== area.startRow))) return []
    return [
      { cell, endCol: Math.min(area?.endCol ?? col, columns - 1), endRow: Math.min(area?.endRow ?? row, rows - 1) },
    ]
  })
  for (const { cell, endCol } of spans) {
    const needed = Math.ceil(measureTextInFont(ctx, canvasFont(12), cell.text)) + CELL_PADDING
    // The slice has at least one entry, because each remaining span ends at or after its own
    // column; reduce without a start value relies on that.
    const shortfall = needed - widths.slice(cell.col, endCol + 1).reduce((sum, width) => sum + width)
    // The columns of a span share what is missing equally: a text that needs 130 over two columns
    // of 50 makes both 65. Widths only grow, so cells fitted earlier still fit.
    for (let col = cell.col; shortfall > 0 && col <= endCol; col++) widths[col]! += shortfall / (endCol - cell.col + 1)
  }
  // Holds one entry more than there are columns, so that the right edge of the last column can be
  // looked up too.
  const lefts = [0]
  for (const width of widths) lefts.push(lefts.at(-1)! + width)
  const cells = spans.map(({ cell, endCol, endRow }) => {
    const x = lefts[cell.col]!
    const height = (endRow - cell.row + 1) * ROW_HEIGHT
    return { cell, box: { x, y: cell.row * ROW_HEIGHT, width: lefts[endCol + 1]! - x, height } }
  })
  return { width: lefts.at(-1)!, height: rows * ROW_HEIGHT, cells }
}

/** The legend's further rows lie in the left half of the pane. */
function legendHeightAt({ context, plot }: Pane, x: number): number {
  if (x > plot.x + plot.width / 2) return PRICE_ROW_HEIGHT
  return Math.max(PRICE_ROW_HEIGHT, context.legendTopInset)
}

function lookOf({ context }: Pane) {
  return LOOKS[isLightTheme(context.theme) ? 'light' : 'dark']
}

function drawTable(pane: Pane, table: ScriptTable, { cells }: TableLayout, { x, y, width, height }: Rect): void {
  const { ctx, plot } = pane
  const look = lookOf(pane)
  const border = inkOf(pane, table.borderColor, 'line') ?? look.border
  const frame = { x: x - 2, y: y - 2, width: width + 4, height: height + 4 }
  drawBox(ctx, frame, { radius: 4, fill: look.ground, fillAlpha: 1, border, borderWidth: table.borderWidth || 1 })

  // The plot is moved into the table's coordinates, in which the cell boxes are stored, to skip
  // cells out of view.
  const inView = { ...plot, x: plot.x - x, y: plot.y - y }
  ctx.font = canvasFont(12)
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  for (const { cell, box } of cells) {
    if (!overlaps(box, inView)) continue
    const ground = inkOf(pane, cell.bgColor, 'fill')
    if (ground) {
      ctx.fillStyle = ground
      ctx.fillRect(x + box.x, y + box.y, box.width, box.height)
    }
    // On an opaque ground the script's text colour is used as it is. Over a translucent one or
    // none, the table's own ground shows, so the colour is checked against the theme.
    ctx.fillStyle = (ground && isOpaque(ground) && cell.textColor) || readableTextColor(pane, cell.textColor)
    ctx.fillText(cell.text, x + box.x + box.width / 2, y + box.y + box.height / 2 + 0.5)
  }
}

/** A cell's text is black unless the script says otherwise, and nobody could read that on a dark table. */
function readableTextColor(pane: Pane, color: string): string {
  const rgba = parseRgba(color)
  const isLost =
    rgba && !isLightTheme(pane.context.theme) && relativeLuminance(rgba.r, rgba.g, rgba.b) < MIN_TEXT_LUMINANCE
  return inkOf(pane, !color || isLost ? DEFAULT_TEXT_COLOR : color, 'text') ?? 'transparent'
}

/** Says which bar the tables describe, while that is not the newest. Above a table at the top lies the legend. */
function drawLookbackChip(pane: Pane, table: Rect, isAtTop: boolean): void {
  const { ctx, context, plot } = pane
  if (!context.scriptTablesTimeSlice) return
  const time = barTimeText(context, context.scriptTablesTimeSlice.time)
  const text = t('renderUi.chart.scriptLookbackChip', { time })
  // The furthest right the note may start and still end within the margin.
  const lastX = plot.x + plot.width - MARGIN - measureTextInFont(ctx, canvasFont(10), text)
  ctx.font = canvasFont(10)
  ctx.fillStyle = lookOf(pane).chip
  ctx.textAlign = 'left'
  ctx.textBaseline = 'alphabetic'
  ctx.fillText(text, Math.min(table.x, lastX), isAtTop ? table.y + table.height + 13 : table.y - 8)
}
