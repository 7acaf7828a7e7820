/**
 * Turns counts keyed by names such as rise_five_to_seven into labelled rows, along with the
 * largest single count, which is 1 for empty input.
 */
const NUMBERS: Record<string, number> = { two: 2, three: 3, five: 5, seven: 7, ten: 10 }
const BUCKET = /^(rise|fall)_(?:(more|less)_than_(\w+)|(\w+)_to_(\w+))$/

interface BreadthRow {
  /** The size of the moves, such as "5~7%". */
  label: string
  order: number
  rise?: number
  fall?: number
}

/** Puts the rises and falls of one size into one row, the largest moves first. */
export function groupBreadthRows(buckets: Readonly<Record<string, number>>): { rows: BreadthRow[]; largest: number } {
  const rows = new Map<string, BreadthRow>()
  for (const [key, count] of Object.entries(buckets)) {
    const found = BUCKET.exec(key)
    if (!found) continue
    const [, side, bound, limit = '', from = '', to = ''] = found
    // The order is the lower bound, here 5, while 1007 puts more_than_seven above the ranges and
    // -1 puts less_than_two last.
    const [label, order] =
      bound === 'more'
        ? [`>${NUMBERS[limit]}%`, 1000 + NUMBERS[limit]!]
        : bound === 'less'
          ? [`0~${NUMBERS[limit]}%`, -1]
          : [`${NUMBERS[from]}~${NUMBERS[to]}%`, NUMBERS[from]!]
    // Spreading the known row first keeps the side that an earlier key has set.
    rows.set(label, { ...(rows.get(label) ?? { label, order }), [side!]: count })
  }
  const sorted = [...rows.values()].sort((a, b) => b.order - a.order)
  return { rows: sorted, largest: Math.max(1, ...sorted.flatMap(({ rise = 0, fall = 0 }) => [rise, fall])) }
}
