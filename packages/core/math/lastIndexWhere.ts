/**
 * Returns the last index at which `holds` is true, or -1, by binary search. `holds` must be true up to some index and
 * false from there on.
 */
export function lastIndexWhere(length: number, holds: (index: number) => boolean): number {
  let low = 0
  let high = length
  while (low < high) {
    const middle = (low + high) >>> 1
    if (holds(middle)) low = middle + 1
    else high = middle
  }
  return low - 1
}
