import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'

export type BarSpan = readonly [first: number, last: number]

interface IndexedSpan<Item> {
  item: Item
  first: number
  last: number
  /** The latest end up to this entry. Unlike `last` it never decreases, so it can be searched. */
  reach: number
}

/** A result is never changed, so each of its lists is indexed once. */
const indexes = new WeakMap<readonly unknown[], IndexedSpan<unknown>[]>()

/**
 * Returns the items that touch the span, by their first bar, without visiting the others. A list must always come with
 * the same `spanOf`.
 */
export function findVisibleRange<Item>(
  items: readonly Item[],
  spanOf: (item: Item) => BarSpan,
  [from, to]: BarSpan,
): Item[] {
  if (!indexes.has(items)) indexes.set(items, indexSpans(items, spanOf))
  const index = indexes.get(items) as IndexedSpan<Item>[]
  const start = lastIndexWhere(index.length, (i) => index[i]!.reach < from) + 1
  const end = lastIndexWhere(index.length, (i) => index[i]!.first <= to)
  const visible: Item[] = []
  for (let i = start; i <= end; i++) if (index[i]!.last >= from) visible.push(index[i]!.item)
  return visible
}

function indexSpans<Item>(items: readonly Item[], spanOf: (item: Item) => BarSpan): IndexedSpan<Item>[] {
  const index = items.map((item) => {
    const [first, last] = spanOf(item)
    return { item, first, last, reach: last }
  })
  index.sort((a, b) => a.first - b.first)
  for (let i = 1; i < index.length; i++) index[i]!.reach = Math.max(index[i]!.last, index[i - 1]!.reach)
  return index
}
