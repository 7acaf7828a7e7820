export interface SuperTrendState {
  finalUpper: number
  finalLower: number
  /** The direction as scripts expect it: 1 while falling, −1 while rising. */
  direction: 1 | -1
  close: number
  /** The band that trails the price. */
  line: number
}

/** One bar of SuperTrend. Without a previous state a new series begins, always falling. */
export function superTrendStep(
  previous: SuperTrendState | undefined,
  { high, low, close }: { high: number; low: number; close: number },
  atr: number,
  multiplier: number,
): SuperTrendState {
  const middle = (high + low) / 2
  let finalUpper = middle + multiplier * atr
  let finalLower = middle - multiplier * atr
  if (!previous) return { finalUpper, finalLower, direction: 1, close, line: finalUpper }

  // A band moves away from the price only after a close has broken it.
  if (previous.close >= previous.finalLower) finalLower = Math.max(finalLower, previous.finalLower)
  if (previous.close <= previous.finalUpper) finalUpper = Math.min(finalUpper, previous.finalUpper)

  let { direction } = previous
  if (direction === 1 && close > finalUpper) direction = -1
  else if (direction === -1 && close < finalLower) direction = 1
  return { finalUpper, finalLower, direction, close, line: direction === -1 ? finalLower : finalUpper }
}
