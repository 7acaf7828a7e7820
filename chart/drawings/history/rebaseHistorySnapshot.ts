import { byId } from '#packages/core/drawings/drawingLists.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'

/** A whole list. It costs one reference a drawing, since lists share the records of what has not changed. */
export type Snapshot = readonly DrawingRecord[]

/**
 * Returns the function that carries the step from `current` to `incoming` into a snapshot, so that an undo does not
 * take back what was done elsewhere. What only the snapshot holds, having been deleted here since, stays in it.
 */
export function rebaseHistorySnapshot(current: Snapshot, incoming: Snapshot): (snapshot: Snapshot) => Snapshot {
  const [before, after] = [byId(current), byId(incoming)]
  const added = incoming.filter(({ id }) => !before.has(id))
  const replacements = new Map<string, DrawingRecord | undefined>()
  for (const [id, record] of before) if (!isSameJson(record, after.get(id))) replacements.set(id, after.get(id))

  return (snapshot) => {
    const missing = byId(added)
    const kept: DrawingRecord[] = []
    for (const record of snapshot) {
      missing.delete(record.id)
      const rebased = replacements.has(record.id) ? replacements.get(record.id) : record
      if (rebased) kept.push(rebased)
    }
    return [...kept, ...missing.values()]
  }
}
