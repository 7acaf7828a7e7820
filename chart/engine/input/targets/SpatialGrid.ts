import { contains, type Rect } from '#chart/engine/frames/Surface.ts'

const DEFAULT_CELL_PX = 80

interface SpatialItem<Data> extends Rect {
  data: Data
}

/** Finds the rectangles at a point without looking at all of them. Holds nothing until `reset` gives it a size. */
export class SpatialGrid<Data> {
  private cols = 0
  private rows = 0
  /** By row × cols + column. */
  private readonly cells = new Map<number, SpatialItem<Data>[]>()

  constructor(private readonly cellSize = DEFAULT_CELL_PX) {}

  /** An item that spans several cells counts once. */
  get totalItems(): number {
    return new Set([...this.cells.values()].flat()).size
  }

  reset(width: number, height: number): void {
    this.cols = Math.ceil(width / this.cellSize) || 1
    this.rows = Math.ceil(height / this.cellSize) || 1
    this.clear()
  }

  clear(): void {
    this.cells.clear()
  }

  insert(item: SpatialItem<Data>): void {
    const lastCol = Math.min(this.cols - 1, this.cellAt(item.x + item.width))
    const lastRow = Math.min(this.rows - 1, this.cellAt(item.y + item.height))
    for (let row = Math.max(0, this.cellAt(item.y)); row <= lastRow; row++) {
      for (let col = Math.max(0, this.cellAt(item.x)); col <= lastCol; col++) {
        const key = row * this.cols + col
        const cell = this.cells.get(key)
        if (cell) cell.push(item)
        else this.cells.set(key, [item])
      }
    }
  }

  insertCircle(data: Data, centerX: number, centerY: number, radius: number): void {
    this.insert({ data, x: centerX - radius, y: centerY - radius, width: 2 * radius, height: 2 * radius })
  }

  /** Returns everything in the point's cell, in the order of insertion. */
  queryPoint(x: number, y: number): readonly SpatialItem<Data>[] {
    const [col, row] = [this.cellAt(x), this.cellAt(y)]
    const isInside = col >= 0 && col < this.cols && row >= 0 && row < this.rows
    return (isInside && this.cells.get(row * this.cols + col)) || []
  }

  queryPointExact(x: number, y: number): Data[] {
    return this.queryPoint(x, y)
      .filter((item) => contains(item, { x, y }))
      .map((item) => item.data)
  }

  /** Takes each item for the circle inside its rectangle. */
  queryPointCircle(x: number, y: number): Data[] {
    return this.queryPoint(x, y)
      .filter((item) => Math.hypot(item.x + item.width / 2 - x, item.y + item.height / 2 - y) <= item.width / 2)
      .map((item) => item.data)
  }

  private cellAt(px: number): number {
    return Math.floor(px / this.cellSize)
  }
}
