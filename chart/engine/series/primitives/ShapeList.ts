import type { Rect } from '#chart/engine/frames/Surface.ts'

/** The shapes of one colour as a flat list of CSS coordinates. Emptying it keeps its storage for the next frame. */
export class ShapeList {
  values = new Float64Array(0)
  length = 0

  clear(): void {
    this.length = 0
  }

  /** The two ends may come in either order. */
  addWick(x: number, fromY: number, toY: number): void {
    const at = this.extend(3)
    this.values[at] = x
    this.values[at + 1] = fromY < toY ? fromY : toY
    this.values[at + 2] = fromY < toY ? toY : fromY
  }

  addRect({ x, y, width, height }: Rect): void {
    this.addBox(x, y, width, height)
  }

  /** Adds four strips along the inside of the rectangle, or the whole rectangle if they would leave no hole. */
  addFrame({ x, y, width, height }: Rect, thickness: number): void {
    if (Math.min(width, height) <= 2 * thickness + 1e-6) return this.addBox(x, y, width, height)
    this.addBox(x, y, width, thickness)
    this.addBox(x, y + height - thickness, width, thickness)
    this.addBox(x, y + thickness, thickness, height - 2 * thickness)
    this.addBox(x + width - thickness, y + thickness, thickness, height - 2 * thickness)
  }

  addBox(x: number, y: number, width: number, height: number): void {
    const at = this.extend(4)
    this.values[at] = x
    this.values[at + 1] = y
    this.values[at + 2] = width
    this.values[at + 3] = height
  }

  private extend(count: number): number {
    const at = this.length
    this.length += count
    if (this.length > this.values.length) {
      const grown = new Float64Array(this.length * 2)
      grown.set(this.values)
      this.values = grown
    }
    return at
  }
}
