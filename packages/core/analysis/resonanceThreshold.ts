import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

/** The share of the voters that must agree. */
export const DEFAULT_RESONANCE_THRESHOLD = 0.7

export function clampResonanceThreshold(threshold: unknown): number {
  return isFiniteNumber(threshold) ? clamp(threshold, 0.5, 1) : DEFAULT_RESONANCE_THRESHOLD
}
