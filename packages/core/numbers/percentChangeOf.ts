import type { MaybeNumber } from './decimals.ts'

/** The change since `before`. A smaller loss counts as a rise. Null where there is nothing to compare with. */
export function percentChangeOf(value: MaybeNumber, before: MaybeNumber): number | null {
  if (value === null || value === undefined || !before) return null
  return (100 * (value - before)) / Math.abs(before)
}
