// A tombstone says that a drawing was deleted here, so that a cloud list which still holds it does not bring it back.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'

const MAX_TOMBSTONES = 200
const TOMBSTONE_LIFETIME_MS = 7 * DAY_MS

const log = createLogger('DrawingsStore')

export interface Tombstones {
  /** The ids of deleted drawings by instrument key, oldest first. */
  deletedDrawingIds: Readonly<Record<string, string[]>>
  /** The time of each deletion, by instrument key and drawing id. */
  tombstoneTimestamps: Readonly<Record<string, Readonly<Record<string, number>>>>
}

type CurrentTombstones = Tombstones & { drawingsKey: string }

export function addDrawingTombstones(state: CurrentTombstones, ids: string[]): Partial<Tombstones> {
  const { drawingsKey: key, deletedDrawingIds, tombstoneTimestamps } = state
  const known = deletedDrawingIds[key] ?? []
  const added = ids.filter((id) => !known.includes(id))
  if (!key || added.length === 0) return {}
  const times = { ...tombstoneTimestamps[key], ...Object.fromEntries(added.map((id) => [id, Date.now()])) }
  return {
    deletedDrawingIds: { ...deletedDrawingIds, [key]: [...known, ...added].slice(-MAX_TOMBSTONES) },
    tombstoneTimestamps: { ...tombstoneTimestamps, [key]: times },
  }
}

export function removeDrawingTombstones(state: CurrentTombstones, ids: string[]): Partial<Tombstones> {
  return keepTombstones(state, state.drawingsKey, (id) => !ids.includes(id)) ?? {}
}

/** Returns nothing when no tombstone has expired. */
export function expireDrawingTombstones(
  deletedDrawingIds: Tombstones['deletedDrawingIds'],
  tombstoneTimestamps: Tombstones['tombstoneTimestamps'],
): Tombstones | undefined {
  let result: Tombstones | undefined
  for (const [key, times] of Object.entries(tombstoneTimestamps)) {
    const isAlive = (id: string) => !(Date.now() - (times[id] ?? Infinity) >= TOMBSTONE_LIFETIME_MS)
    result = keepTombstones(result ?? { deletedDrawingIds, tombstoneTimestamps }, key, isAlive) ?? result
  }
  if (result) log.info('tombstone 过期清理完成')
  return result
}

/** Returns nothing when all of the key's tombstones are kept. A key that keeps none leaves both maps. */
export function keepTombstones(state: Tombstones, key: string, keeps: (id: string) => boolean): Tombstones | undefined {
  const { [key]: ids = [], ...deletedDrawingIds } = state.deletedDrawingIds
  const { [key]: times = {}, ...tombstoneTimestamps } = state.tombstoneTimestamps
  const kept = ids.filter(keeps)
  if (kept.length === ids.length) return undefined
  if (kept.length === 0) return { deletedDrawingIds, tombstoneTimestamps }
  const keptTimes = Object.fromEntries(Object.entries(times).filter(([id]) => kept.includes(id)))
  return {
    deletedDrawingIds: { ...deletedDrawingIds, [key]: kept },
    tombstoneTimestamps: { ...tombstoneTimestamps, [key]: keptTimes },
  }
}

export function readTombstones(stored: unknown): Tombstones {
  const { deletedDrawingIds, tombstoneTimestamps } = fieldsOf(stored)
  return {
    deletedDrawingIds: mapFields(deletedDrawingIds, asStringList),
    tombstoneTimestamps: mapFields(tombstoneTimestamps, (times) => mapFields(times, (time) => Number(time) || 0)),
  }
}

function mapFields<Value>(stored: unknown, read: (value: unknown) => Value): Record<string, Value> {
  return Object.fromEntries(Object.entries(fieldsOf(stored)).map(([key, value]) => [key, read(value)]))
}
