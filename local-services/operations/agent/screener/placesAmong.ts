/** By the index of the stock. What is missing is NaN. */
export type Values = Float64Array

/** "percent" from 0 for the lowest to 100 for the highest, "position" from 1 for the highest on. */
export type PlaceKind = 'percent' | 'position'

/**
 * Where each stock stands in its group. Equals share a place. Of a stock in several groups the place counts that comes
 * first by `better`.
 */
export function placesAmong(
  values: Values,
  groups: Iterable<readonly number[]>,
  kind: PlaceKind,
  better: (one: number, other: number) => number = Math.max,
): Values {
  const places = new Float64Array(values.length).fill(NaN)
  for (const members of groups) {
    const known = members.filter((index) => !Number.isNaN(values[index]))
    const sorted = known.map((index) => values[index]!).toSorted((a, b) => a - b)
    const lower = new Map<number, number>()
    const upTo = new Map<number, number>()
    for (const [place, value] of sorted.entries()) {
      if (!lower.has(value)) lower.set(value, place)
      upTo.set(value, place + 1)
    }
    const last = Math.max(1, sorted.length - 1)
    for (const index of known) {
      const value = values[index]!
      const place = kind === 'percent' ? (100 * lower.get(value)!) / last : 1 + sorted.length - upTo.get(value)!
      places[index] = Number.isNaN(places[index]) ? place : better(places[index]!, place)
    }
  }
  return places
}
