// How the hub reads a field of an answer. A value of the wrong type counts as absent, and nothing is thrown.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

export function numberOrNull(value: unknown): number | null {
  return isFiniteNumber(value) ? value : null
}

/** A whole number, rounded down, of at least 0. */
export function countOf(value: unknown): number {
  return Math.max(0, Math.floor(numberOrNull(value) ?? 0))
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** A number is a text too: an id or a stock's code may come as one. */
export function nameOf(value: unknown): string {
  return typeof value === 'number' ? String(value) : textOf(value)
}

export function placeOf(value: unknown): number | null {
  const place = Math.floor(numberOrNull(value) ?? 0)
  return place >= 1 ? place : null
}

/** Reads each item, drops those that are none, and keeps the first of each identity. */
export function readUnique<Item>(
  list: readonly unknown[],
  read: (value: unknown) => Item | null,
  identityOf: (item: Item) => unknown,
): Item[] {
  const items = new Map<unknown, Item>()
  for (const value of list) {
    const item = read(value)
    if (item && !items.has(identityOf(item))) items.set(identityOf(item), item)
  }
  return [...items.values()]
}
