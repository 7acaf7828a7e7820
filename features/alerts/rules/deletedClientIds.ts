import { asStringList } from '#packages/core/records/readFields.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'

const KEY = 'alert-deleted-client-ids'

/**
 * The rules that the user has deleted on this device, until the service has accepted that. They are read from storage
 * each time, so that they are always the present user's, and no tab overwrites another's.
 */
export const deletedClientIds = {
  read(): string[] {
    return asStringList(readStoredJson(KEY))
  },

  add(ids: readonly string[]): void {
    writeStoredJson(KEY, [...new Set([...this.read(), ...ids])])
  },

  settle(ids: readonly string[]): void {
    const waiting = this.read()
    const left = waiting.filter((id) => !ids.includes(id))
    if (left.length < waiting.length) writeStoredJson(KEY, left)
  },
}
