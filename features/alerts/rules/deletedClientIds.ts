import { asStringList } from '#packages/core/records/readFields.ts'
import { readStoredJson, removeStoredJson, StoredEntries } from '#state/persistence/storedJson.ts'

const KEY = 'alert-deleted-client-ids'

const entries = new StoredEntries(KEY)

/**
 * The rules that the user has deleted on this device, until the service has accepted that. They are read from storage
 * each time, so that they are always the present user's, and no tab overwrites another's.
 */
export const deletedClientIds = {
  read(): string[] {
    return [...entries.read().keys()]
  },

  add(ids: readonly string[]): void {
    for (const id of ids) entries.put(id, true)
  },

  settle(ids: readonly string[]): void {
    entries.remove(ids)
  },

  /** Earlier versions kept one list, which a device that has been offline since may still hold. */
  takeOverEarlierList(): void {
    const earlier = asStringList(readStoredJson(KEY))
    if (earlier.length === 0) return
    this.add(earlier)
    removeStoredJson(KEY)
  },
}
