/*
 * Paints the shown columns as crosses and rings over faint row lines. The rows are first cut to
 * those inside the price range, so the work depends on what is in view and not on how tall the
 * columns are. Row lines come first and lie beneath the marks; then each type of mark is gathered
 * into one path and stroked once in its colour.
 */
import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { DerivedDisplayBar } from '#chart/engine/series/derived/DerivedDisplayCache.ts'
import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { rowOf, type PointFigureColumn } from './buildPointFigureColumns.ts'

const GRID = { color: 'rgba(128, 128, 128, 0.08)', widthPx: 0.5, minRowPx: 3 }
const MARK_LINE_PX = 1.4
/** An X or an O takes this share of its slot's width. */
const MARK_SHARE = 0.82
/** Marks in flatter rows would run together, and a tiny box size makes millions of them. */
const MIN_MARKED_ROW_PX = 1

interface Scene {
  ctx: Surface
  viewport: ReadonlyViewport
  theme: ThemeConfig
  /** The columns to draw. There is at least one. */
  columns: readonly DerivedDisplayBar<PointFigureColumn>[]
  /**
   * Must be the size the columns were built with, since each row is turned back into a price by
   * it.
   */
  boxSize: number
}

/** A range of rows, including both ends. */
interface Rows {
  lowest: number
  highest: number
}

export function drawPointFigure(scene: Scene): void {
  const { ctx, theme } = scene
  const rows = rowsInView(scene)
  ctx.save()
  drawRowLines(scene, rows)
  ctx.lineWidth = MARK_LINE_PX
  ctx.lineCap = 'round'
  drawMarks(scene, rows, 'X', theme.colors.bullish)
  drawMarks(scene, rows, 'O', theme.colors.bearish)
  ctx.restore()
}

/** Returns the rows of the shown columns that reach into the plot. */
function rowsInView({ viewport, columns, boxSize }: Scene): Rows {
  let lowest = Infinity
  let highest = -Infinity
  for (const { bar } of columns) {
    lowest = Math.min(lowest, bar.startRow, bar.endRow)
    highest = Math.max(highest, bar.startRow, bar.endRow)
  }
  const { minPrice, maxPrice } = viewport.getRange()
  // Columns over rows 3 to 40 in a range of rows 10 to 25 give 10 to 25. If no column reaches the
  // range, `lowest` ends up above `highest`, which both drawing steps take as nothing to draw.
  return { lowest: Math.max(lowest, rowOf(minPrice, boxSize)), highest: Math.min(highest, rowOf(maxPrice, boxSize)) }
}

function drawRowLines({ ctx, viewport, columns, boxSize }: Scene, { lowest, highest }: Rows): void {
  const heightPx = Math.abs(viewport.priceToY((highest + 1) * boxSize) - viewport.priceToY(lowest * boxSize))
  // Compares the average row height: 20 rows in 50 px are 2.5 px each and get no lines. The
  // negated form also returns for NaN, which 0 / 0 gives when there are no rows.
  if (!(heightPx / (highest + 1 - lowest) >= GRID.minRowPx)) return
  const { x, width } = columns[0]!
  // The lines run across all slots as one block, which takes the slots to be adjacent and as wide
  // as the first.
  const left = x - width / 2
  const metrics = crispLineMetrics(ctx)
  const line = metrics.lineWidth(GRID.widthPx)
  ctx.beginPath()
  // One more line than there are rows, because 4 rows have 5 edges.
  for (let n = 0; n <= highest + 1 - lowest; n++) {
    const y = metrics.lineY(viewport.priceToY((lowest + n) * boxSize), line.deviceWidth)
    ctx.moveTo(left, y)
    ctx.lineTo(left + columns.length * width, y)
  }
  ctx.strokeStyle = GRID.color
  ctx.lineWidth = line.cssWidth
  ctx.globalAlpha = Math.min(1, line.alphaScale)
  ctx.stroke()
  // The marks are drawn within the same saved state and would otherwise be faded too.
  ctx.globalAlpha = 1
}

function drawMarks({ ctx, viewport, columns, boxSize }: Scene, rows: Rows, type: 'X' | 'O', color: string): void {
  const halfWidth = Math.max(1, (columns[0]!.width / 2) * MARK_SHARE)
  const addMark = type === 'X' ? addCross : addRing
  // The fill colour is for columns too dense for single marks, which become solid blocks.
  ctx.strokeStyle = ctx.fillStyle = color
  ctx.beginPath()
  for (const { bar, x } of columns) {
    if (bar.type !== type) continue
    const lowest = Math.max(rows.lowest, Math.min(bar.startRow, bar.endRow))
    const count = Math.min(rows.highest, Math.max(bar.startRow, bar.endRow)) + 1 - lowest
    if (count < 1) continue
    let edgeY = viewport.priceToY(lowest * boxSize)
    const endY = viewport.priceToY((lowest + count) * boxSize)
    const heightPx = Math.abs(endY - edgeY)
    // For example, 400 rows in 300 px become one block. The extra pixel at each end keeps it
    // visible even when its height is close to zero.
    if (heightPx < count * MIN_MARKED_ROW_PX) {
      ctx.fillRect(x - halfWidth, Math.min(edgeY, endY) - 1, 2 * halfWidth, heightPx + 2)
      continue
    }
    for (let n = 1; n <= count; n++) {
      const nextY = viewport.priceToY((lowest + n) * boxSize)
      // The centre is the middle in pixels, as rows need not be equally tall. A mark is never
      // taller than wide: with a half width of 4.1, a 20 px row gives a half height of 4.1, and a
      // 4 px row gives 2.
      addMark(ctx, x, (edgeY + nextY) / 2, halfWidth, Math.min(halfWidth, Math.max(1, Math.abs(nextY - edgeY) / 2)))
      edgeY = nextY
    }
  }
  ctx.stroke()
}

function addCross(ctx: Surface, x: number, y: number, halfWidth: number, halfHeight: number): void {
  ctx.moveTo(x - halfWidth, y - halfHeight)
  ctx.lineTo(x + halfWidth, y + halfHeight)
  ctx.moveTo(x + halfWidth, y - halfHeight)
  ctx.lineTo(x - halfWidth, y + halfHeight)
}

function addRing(ctx: Surface, x: number, y: number, halfWidth: number, halfHeight: number): void {
  // Moves to where the ellipse begins, at angle 0; otherwise a line would join it to the previous
  // ring.
  ctx.moveTo(x + halfWidth, y)
  ctx.ellipse(x, y, halfWidth, halfHeight, 0, 0, 2 * Math.PI)
}
