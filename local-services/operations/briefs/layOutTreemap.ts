export interface Area {
  x: number
  y: number
  width: number
  height: number
}

/**
 * Divides an area among items in proportion to their weights, which must be positive, in fields that are as close to
 * squares as possible. The first items get the upper left, so they should be the heaviest.
 */
export function layOutTreemap<Item>(
  items: readonly Item[],
  weightOf: (item: Item) => number,
  area: Area,
): { item: Item; area: Area }[] {
  const fields: { item: Item; area: Area }[] = []
  let rest = area
  let restWeight = items.reduce((sum, item) => sum + weightOf(item), 0)
  for (let start = 0; start < items.length;) {
    const side = Math.min(rest.width, rest.height)
    // One unit of weight has this much room.
    const scale = (rest.width * rest.height) / restWeight
    let end = start + 1
    let weight = weightOf(items[start]!)
    let worst = ratioOf(weight, weightOf(items[start]!), side, scale)
    for (; end < items.length; end++) {
      const next = weightOf(items[end]!)
      const ratio = Math.max(
        ratioOf(weight + next, weightOf(items[start]!), side, scale),
        ratioOf(weight + next, next, side, scale),
      )
      if (ratio > worst) break
      weight += next
      worst = ratio
    }

    const isColumn = rest.width >= rest.height
    const depth = (weight * scale) / side
    let offset = 0
    for (const item of items.slice(start, end)) {
      const length = (weightOf(item) / weight) * side
      fields.push({
        item,
        area: isColumn
          ? { x: rest.x, y: rest.y + offset, width: depth, height: length }
          : { x: rest.x + offset, y: rest.y, width: length, height: depth },
      })
      offset += length
    }
    rest = isColumn
      ? { ...rest, x: rest.x + depth, width: rest.width - depth }
      : { ...rest, y: rest.y + depth, height: rest.height - depth }
    restWeight -= weight
    start = end
  }
  return fields
}

/** How far a field is from a square, in a row of this weight along a side: 1 for a square, more for anything else. */
function ratioOf(rowWeight: number, weight: number, side: number, scale: number): number {
  const depth = (rowWeight * scale) / side
  const length = (weight / rowWeight) * side
  return Math.max(depth / length, length / depth)
}
