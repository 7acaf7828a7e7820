/** Keeps the lists that the cloud does not have yet across a restart. It is written at once, ahead of any cloud save. */
import { parseJson } from '#packages/core/records/parseJson.ts'
import { asStringList, fieldsOf, isJsonObject } from '#packages/core/records/readFields.ts'
import { readDrawingsMap, type DrawingsMap } from '#state/drawings/drawingKeys.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import type { Namespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { nameOf } from '#state/persistence/SyncCopies.ts'

export interface DrawingRecoveryArea {
  /** The lists of the keys in `pending` and `conflicts`. */
  drawingsMap: DrawingsMap
  lastSavedVersions: Readonly<Record<string, number>>
  pending: string[]
  conflicts: string[]
}

/** Deletes the record when nothing is unsaved, unless `force` is set. A failure of the storage is thrown. */
export function writeDrawingRecoveryArea(namespace: Namespace, record: DrawingRecoveryArea, force = false): void {
  if (!namespace) return
  const { entries } = persistenceManager.storage
  const keys = [...record.pending, ...record.conflicts]
  if (keys.length === 0 && !force) return entries.remove(entryName(namespace))
  const drawingsMap = Object.fromEntries(keys.map((key) => [key, record.drawingsMap[key] ?? []]))
  entries.set(entryName(namespace), JSON.stringify({ ...record, drawingsMap }))
}

export function readDrawingRecoveryArea(namespace: Namespace): DrawingRecoveryArea | undefined {
  const stored = namespace && parseJson(persistenceManager.storage.entries.get(entryName(namespace)) ?? '')
  if (!isJsonObject(stored)) return undefined
  const versions = Object.entries(fieldsOf(stored['lastSavedVersions'])).filter(([, value]) => Number.isFinite(value))
  return {
    drawingsMap: readDrawingsMap(stored['drawingsMap']),
    lastSavedVersions: Object.fromEntries(versions) as Record<string, number>,
    pending: asStringList(stored['pending']),
    conflicts: asStringList(stored['conflicts']),
  }
}

function entryName(namespace: string): string {
  return nameOf(KEY_PREFIX, { namespace, key: 'drawing-recovery' })
}
