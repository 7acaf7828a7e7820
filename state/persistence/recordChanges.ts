// Changes of a stored record: each entry that differs, by its new value. A record within it is changed by its own
// entries, and undefined removes an entry. So does null, which stands for it in JSON.
import { isPlainRecord } from '#packages/core/records/isRecord.ts'

export type RecordChanges = Readonly<Record<string, unknown>>

export function changesBetween(before: RecordChanges, after: RecordChanges): RecordChanges {
  const names = new Set([...Object.keys(before), ...Object.keys(after)])
  const changed = [...names].filter((name) => before[name] !== after[name])
  return Object.fromEntries(
    changed.map((name) => {
      const [old, next] = [before[name], after[name]]
      return [name, isPlainRecord(old) && isPlainRecord(next) ? changesBetween(old, next) : next]
    }),
  )
}

/** A stored value that is no record counts as an empty one. */
export function withChanges(stored: unknown, changes: RecordChanges): Record<string, unknown> {
  const before = isPlainRecord(stored) ? stored : {}
  const changed = Object.entries(changes).map(([name, next]) => [
    name,
    isPlainRecord(next) ? withChanges(Object.hasOwn(before, name) ? before[name] : {}, next) : (next ?? undefined),
  ])
  const entries = Object.entries({ ...before, ...Object.fromEntries(changed) })
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined))
}

/** Changes that JSON can carry without losing the removals. */
export function asJsonRecord(changes: RecordChanges): RecordChanges {
  return Object.fromEntries(
    Object.entries(changes).map(([name, next]) => [name, isPlainRecord(next) ? asJsonRecord(next) : (next ?? null)]),
  )
}
