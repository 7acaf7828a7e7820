/** Evenly spread positions in a series that has more than fit, the last one among them. */
export function spreadPositions(length: number, maxCount: number): number[] {
  const step = Math.max(1, Math.ceil(length / maxCount))
  return Array.from({ length }, (_, i) => i).filter((i) => (length - 1 - i) % step === 0)
}
