// Keeps the lists that the cloud does not have yet across a restart. It is written at once, ahead of any cloud save.
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { asStringList, fieldsOf, isJsonObject } from '#packages/core/records/readFields.ts'
import { readDrawingsMap, type DrawingsMap } from '#state/drawings/drawingKeys.ts'
import { KEY_PREFIX } from '#state/persistence/adapters/PageEntries.ts'
import type { Namespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { nameOf } from '#state/persistence/SyncCopies.ts'
import { RECOVERY_KEY } from './storageKeys.ts'
import { readRevisions } from './syncedLists.ts'

export interface DrawingRecoveryArea {
  /** The lists of the keys in `pending` and `conflicts`. */
  drawingsMap: DrawingsMap
  /** The revisions that those lists build on. */
  lastSavedVersions: Readonly<Record<string, number>>
  pending: string[]
  conflicts: string[]
}

interface DrawingDraft {
  /** Undefined when only the local cache has room for the list. */
  list: DrawingRecord[] | undefined
  baseline: number | undefined
  isInConflict: boolean
}

/**
 * Sets the draft of one key, or removes it. All tabs share the record, so the entries of other keys stay as they are
 * stored at this moment. A failure of the storage is thrown.
 */
export function writeDrawingRecoveryArea(namespace: string, key: string, draft: DrawingDraft | undefined): void {
  const { entries } = persistenceManager.storage
  const stored = readDrawingRecoveryArea(namespace)
  const keysWith = (keys: string[] = [], isIn?: boolean) => [
    ...keys.filter((other) => other !== key),
    ...(isIn ? [key] : []),
  ]
  const area = {
    drawingsMap: { ...stored?.drawingsMap, [key]: draft?.list },
    lastSavedVersions: { ...stored?.lastSavedVersions, [key]: draft?.baseline },
    pending: keysWith(stored?.pending, draft !== undefined),
    conflicts: keysWith(stored?.conflicts, draft?.isInConflict),
  }
  if (area.pending.length + area.conflicts.length === 0) entries.remove(entryName(namespace))
  else entries.set(entryName(namespace), JSON.stringify(area))
}

export function readDrawingRecoveryArea(namespace: Namespace): DrawingRecoveryArea | undefined {
  const stored = namespace && parseJson(persistenceManager.storage.entries.get(entryName(namespace)) ?? '')
  if (!isJsonObject(stored)) return undefined
  return {
    drawingsMap: readDrawingsMap(fieldsOf(stored['drawingsMap'])),
    lastSavedVersions: readRevisions(stored['lastSavedVersions']),
    pending: asStringList(stored['pending']),
    conflicts: asStringList(stored['conflicts']),
  }
}

function entryName(namespace: string): string {
  return nameOf(KEY_PREFIX, { namespace, key: RECOVERY_KEY })
}
