import { parseTypedNumber } from '#packages/core/numbers/parseTypedNumber.ts'
import { toCents } from '#packages/core/training/position.ts'
import type { ScaleKind, TrainingPosition } from '#packages/core/training/TrainingRun.ts'
import { isPrice, isSize } from '#packages/core/training/validateTrainingPlan.ts'

/** A change of an open position, in percent of the account. */
export interface ScaleTarget {
  target: number
  range: { min: number; max: number }
  currentPercent: number
  changed: boolean
  /** What the command takes: the share of the account that joins, or the share of the position that is closed. */
  fraction: number
}

/** `chosen` is the size after the change, or null while nothing is chosen. */
export function scaleTargetOf(kind: ScaleKind, { size }: TrainingPosition, chosen: number | null): ScaleTarget {
  const currentPercent = Math.round(size * 100)
  const target = chosen ?? currentPercent
  const fraction = kind === 'add' ? target / 100 - size : target === 0 ? 1 : 1 - target / 100 / size
  return {
    target,
    range: kind === 'add' ? { min: currentPercent, max: 100 } : { min: 0, max: currentPercent },
    currentPercent,
    changed: target !== currentPercent && isSize(fraction),
    fraction,
  }
}

/** Between the exits: a price beyond them would end the trade before the order. */
export function scaleOrderBounds({ stopCents, targetCents }: TrainingPosition) {
  if (!stopCents) return { min: 1, max: Number.MAX_SAFE_INTEGER }
  return { min: Math.min(stopCents, targetCents) + 1, max: Math.max(stopCents, targetCents) - 1 }
}

/** Reads a typed price into whole price units. Null for anything that is no price. */
export function parseCents(text: string, priceScale: number): number | null {
  const price = parseTypedNumber(text)
  const cents = price === null ? NaN : toCents(price, priceScale)
  return isPrice(cents) ? cents : null
}
