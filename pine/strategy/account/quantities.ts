// Quantities are floats, so every step and difference has to allow for their rounding errors.
import { decimalSum } from '#packages/core/math/Decimal.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { TradeDirection } from '#packages/core/scripts/PineStrategyCommand.ts'

/** Keeps 2.9999999999 steps from falling to 2. */
export const QTY_EPSILON = 1e-9
/** A rest below this share of the quantities involved is a rounding error. */
const DUST_SHARE = 1e-12
const MAX_DECIMALS = 12

/** Rounds down to whole steps. */
export function quantizeQtyToStep(qty: number, qtyStep: number): number {
  const step = positiveOr(qtyStep, 1)
  const steps = Math.floor(positiveOr(qty, 0) / step + QTY_EPSILON)
  return roundToDecimalsOf(steps * step, step)
}

/** Removes the rounding error from a multiple of `step`: 3 × 0.1 becomes 0.3. */
export function roundToDecimalsOf(multiple: number, step: number): number {
  if (Number.isInteger(step)) return multiple
  let decimals = 1
  while (decimals < MAX_DECIMALS && Number(step.toFixed(decimals)) !== step) decimals++
  return Number(multiple.toFixed(decimals))
}

/** What is left of `qty`, never below 0. A rounding error must not be left over as a position that never closes. */
export function restOf(qty: number, taken: number): number {
  const rest = decimalSum(qty, -taken)
  return rest > qty * DUST_SHARE ? rest : 0
}

export function signOf(direction: TradeDirection): 1 | -1 {
  return direction === 'long' ? 1 : -1
}

export function oppositeOf(direction: TradeDirection): TradeDirection {
  return direction === 'long' ? 'short' : 'long'
}
