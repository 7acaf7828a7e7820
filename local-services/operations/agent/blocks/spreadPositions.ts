/** Evenly spread positions in a series that has more than fit, the first and the last one among them. */
export function spreadPositions(length: number, maxCount: number): number[] {
  const count = Math.min(length, maxCount)
  return Array.from({ length: count }, (_, i) =>
    count > 1 ? Math.round((i * (length - 1)) / (count - 1)) : length - 1,
  )
}
