import { EVIDENCE_QUALITIES } from '#packages/core/agent/Turn.ts'
import { choiceOf, isText, textOf, type Guard } from '#packages/core/records/guards.ts'

/** What every item of `Turn.analysisEvidence` has, whatever its kind. */
export const EVIDENCE_FIELDS = {
  id: textOf({ maxLength: 200 }),
  source: isText,
  quality: choiceOf({ enum: EVIDENCE_QUALITIES }),
}

/** What evidence has besides when it was read from the live markets or worked out from their bars. */
export const READING_FIELDS = {
  instrumentId: isText,
  retrievedAt: isText,
  /** What the figures leave out, in the words of the answer. It may be empty. */
  scopeNote: isText,
}

export const isDateText = textOf({ pattern: String.raw`^\d{4}-\d{2}-\d{2}$` })

export function filledTextOf(maxLength: number): Guard<string> {
  return textOf({ maxLength, pattern: '[^]' })
}

/** Narrows a choice to one value, which then tells the kinds apart for the compiler. */
export function exactly<const Value extends string | number | boolean>(expected: Value): Guard<Value> {
  return (value): value is Value => value === expected
}

export function hasDistinct(values: readonly unknown[]): boolean {
  return new Set(values).size === values.length
}
