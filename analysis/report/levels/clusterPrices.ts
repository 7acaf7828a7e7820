interface TouchedPrice {
  price: number
  /** How much it counts. */
  touches: number
}

export interface PriceCluster<Item> extends TouchedPrice {
  items: Item[]
}

/** Joins prices that lie within `tolerance`, as a share of the price, of the mean of those below them. */
export function clusterPrices<Item extends TouchedPrice>(items: Item[], tolerance: number): PriceCluster<Item>[] {
  const clusters: PriceCluster<Item>[] = []
  items.sort((a, b) => a.price - b.price)
  for (const item of items) {
    const last = clusters.at(-1)
    if (last && (item.price - last.price) / last.price <= tolerance) {
      last.touches += item.touches
      last.price += ((item.price - last.price) * item.touches) / last.touches
      last.items.push(item)
    } else clusters.push({ price: item.price, touches: item.touches, items: [item] })
  }
  return clusters
}
