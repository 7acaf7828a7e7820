import { boundsOverlap, type DrawingBounds } from '#chart/drawings/model/geometry.ts'

const MAX_ITEMS = 10
const MAX_DEPTH = 8

interface Item<Data> {
  bbox: DrawingBounds
  data: Data
}

/**
 * Finds the boxes near a place without looking at all of them. An item lies in the smallest node that holds it whole,
 * and one outside the root's area is never found.
 */
export class QuadTree<Data> {
  private items: Item<Data>[] = []
  /** Top left, top right, bottom left, bottom right. */
  private children: QuadTree<Data>[] = []

  constructor(
    private readonly area: DrawingBounds,
    private readonly depth = 0,
  ) {}

  insert(bbox: DrawingBounds, data: Data): void {
    if (!boundsOverlap(this.area, bbox)) return
    const child = this.childHolding(bbox)
    if (child) return child.insert(bbox, data)
    this.items.push({ bbox, data })
    if (this.children.length === 0 && this.items.length > MAX_ITEMS && this.depth < MAX_DEPTH) this.split()
  }

  query(box: DrawingBounds, found: Data[] = []): Data[] {
    if (!boundsOverlap(this.area, box)) return found
    for (const { bbox, data } of this.items) if (boundsOverlap(bbox, box)) found.push(data)
    for (const child of this.children) child.query(box, found)
    return found
  }

  private split(): void {
    const { minX, maxX, minY, maxY } = this.area
    const [midX, midY] = [(minX + maxX) / 2, (minY + maxY) / 2]
    this.children = [
      { minX, maxX: midX, minY, maxY: midY },
      { minX: midX, maxX, minY, maxY: midY },
      { minX, maxX: midX, minY: midY, maxY },
      { minX: midX, maxX, minY: midY, maxY },
    ].map((area) => new QuadTree(area, this.depth + 1))
    const { items } = this
    this.items = []
    for (const { bbox, data } of items) this.insert(bbox, data)
  }

  private childHolding({ minX, maxX, minY, maxY }: DrawingBounds): QuadTree<Data> | undefined {
    const middle = this.children[0]?.area
    if (!middle) return undefined
    const column = maxX < middle.maxX ? 0 : minX >= middle.maxX ? 1 : -1
    const row = maxY < middle.maxY ? 0 : minY >= middle.maxY ? 1 : -1
    return column < 0 || row < 0 ? undefined : this.children[2 * row + column]
  }
}
