/**
 * Zero, negative numbers, NaN and infinities also give the fallback.
 */
export function positiveOr(value: number | undefined, fallback: number): number {
  return value !== undefined && Number.isFinite(value) && value > 0 ? value : fallback
}
