/*
 * Turns amounts given in yuan, wan or yi into text for the current locale. The value is first
 * brought to plain yuan, then shortened, then given its sign; netAmount adds a tone that follows
 * the raw value.
 */
import { EMPTY_VALUE } from '#agent/answers/blocks/answerNumbers.ts'
import { toned } from '#agent/answers/evidence/cards/evidenceNumbers.ts'
import { getLocale } from '#app/i18n/i18n.ts'
import type { DragonTigerEvidence } from '#packages/core/agent/evidence/marketEvidence.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatMagnitude, WAN } from '#packages/core/numbers/magnitudes.ts'

/**
 * Factors to plain yuan: 2.5 wan_yuan becomes 25,000 yuan before it is shortened.
 */
const YUAN: Record<DragonTigerEvidence['amountUnit'], number> = { yuan: 1, wan_yuan: WAN, yi_yuan: WAN * WAN }

/** An amount that comes in a unit of its own, in the words of the reader's language. */
export function amountText(value: number | null, unit: DragonTigerEvidence['amountUnit'], signed = false): string {
  if (!isFiniteNumber(value)) return EMPTY_VALUE
  const text = withRealMinus(formatMagnitude(value * YUAN[unit], getLocale()))
  // Only the plus depends on signed. A negative amount keeps its minus either way, and zero has no
  // sign.
  return signed && value > 0 ? `+${text}` : text
}

export function netAmount(value: number | null, unit: DragonTigerEvidence['amountUnit']) {
  return toned(amountText(value, unit, true), value)
}
