import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { DrawingRecord } from './DrawingRecord.ts'

type List = readonly DrawingRecord[]

export interface DrawingChanges {
  upserts: DrawingRecord[]
  deletedIds: string[]
}

/**
 * Joins two lists that both began as `base`. What was added, changed or deleted in `local` wins; everything else, the
 * order included, is as `cloud` has it.
 */
export function mergeDrawingsThreeWay(base: List, local: List, cloud: List): DrawingRecord[] {
  return applyDrawingChanges(cloud, diffDrawings(base, local))
}

export function diffDrawings(before: List, after: List): DrawingChanges {
  const left = byId(before)
  const upserts = after.filter((record) => {
    const earlier = left.get(record.id)
    left.delete(record.id)
    return !isSameJson(earlier, record)
  })
  return { upserts, deletedIds: [...left.keys()] }
}

/** A changed record keeps its place, and a new one goes on top. */
export function applyDrawingChanges(list: List, { upserts, deletedIds }: DrawingChanges): DrawingRecord[] {
  const records = byId([...list, ...upserts])
  for (const id of deletedIds) records.delete(id)
  return [...records.values()]
}

export function byId(list: List): Map<string, DrawingRecord> {
  return new Map(list.map((record) => [record.id, record]))
}
