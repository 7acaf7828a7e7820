// Lenient readers of JSON from outside: a value of the wrong kind counts as absent, and nothing is thrown.
import { trimmedText } from './trimmedText.ts'

export type Fields = Record<string, unknown>

/** Unlike `isRecord`, it is false for a list. */
export function isJsonObject(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function fieldsOf(value: unknown): Fields {
  return isJsonObject(value) ? value : {}
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** Returns the trimmed texts of a list, without the empty ones. Order and repetitions stay. */
export function asStringList(value: unknown): string[] {
  return listOf(value).map(trimmedText).filter(Boolean)
}

/** Reads a scalar as `Number` does. A list or a record is never a number. */
export function numericReading(value: unknown): number {
  return typeof value === 'object' && value !== null ? NaN : Number(value)
}

/** Returns a text, a number or a flag as text, and undefined for anything else. */
export function scalarText(value: unknown): string | undefined {
  if (typeof value === 'string') return value
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : undefined
}

export function isOneOf<Choice>(value: unknown, choices: readonly Choice[]): value is Choice {
  return choices.includes(value as Choice)
}
