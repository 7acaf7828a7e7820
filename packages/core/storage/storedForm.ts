// The value of a synced key is stored with the time of its last change, by which devices decide whose value wins. A
// record gets the time as a further field, a list is wrapped in a record, and any other value is stored without one.
import { isPlainRecord, isRecord } from '#packages/core/records/isRecord.ts'
import { isSyncedKey } from './storeKeys.ts'

export function toStoredForm(key: string, value: unknown, nowMs: number): unknown {
  if (!isSyncedKey(key) || !isRecord(value)) return value
  return Array.isArray(value) ? { __data: value, __updatedAt: nowMs } : { ...value, __updatedAt: nowMs }
}

/** Returns the value as it was given. With its times it would differ from every equal value, and be written again. */
export function fromStoredForm(stored: unknown): unknown {
  if (!isRecord(stored)) return stored
  if (Array.isArray(stored['__data'])) return stored['__data']
  if (!('__updatedAt' in stored || '__serverUpdatedAt' in stored)) return stored
  const { __updatedAt: _local, __serverUpdatedAt: _server, ...value } = stored
  return value
}

/** Returns 0 for a value without a time. */
export function updateTimeOf(stored: unknown): number {
  return isRecord(stored) && typeof stored['__updatedAt'] === 'number' ? stored['__updatedAt'] : 0
}

/** The desktop host reports a missing value as null. */
export function isMissing(value: unknown): value is null | undefined {
  return value === undefined || value === null
}

/** Two stored values have equal content when these texts are equal: JSON with sorted keys, and without the times. */
export function contentSnapshot(stored: unknown): string {
  return JSON.stringify(fromStoredForm(stored) ?? null, (_key, value: unknown) =>
    isPlainRecord(value) ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))) : value,
  )
}

/** Stands for a stored value's content: its length, and two 32-bit hashes with different multipliers. */
export function contentHash(stored: unknown): string {
  const text = contentSnapshot(stored)
  let first = 0x81_1c_9d_c5
  let second = 0
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index)
    first = Math.imul(first ^ code, 0x01_00_01_93)
    second = Math.imul(second ^ code ^ (second >>> 15), 0x5b_d1_e9_95)
  }
  return [text.length, first >>> 0, second >>> 0].map((part) => part.toString(36)).join('.')
}

/** An empty value holds no user data. False and 0 are values. */
export function isEmptyValue(stored: unknown): boolean {
  const value = fromStoredForm(stored)
  return isMissing(value) || value === '' || (isRecord(value) && Object.keys(value).length === 0)
}
