import type { Alert } from '#packages/core/alerts/Alert.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { isAnonymousNamespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { StoredEntries } from '#state/persistence/storedJson.ts'
import { normalizeAlert } from './normalizeAlert.ts'

const entries = new StoredEntries('alert-unsent-rules')

/**
 * The rules that the user has made or changed on this device, until the service has answered for them. The store's own
 * record is not enough, because another tab or device may replace that whole. Like `deletedClientIds`, they are read
 * from storage each time.
 */
export const unsentRules = {
  /** Oldest first. */
  read(): Alert[] {
    const rules = [...entries.read().values()].filter((rule) => typeof fieldsOf(rule)['id'] === 'string') as Alert[]
    return rules.map(normalizeAlert).sort((a, b) => a.createdAt - b.createdAt)
  },

  /** A guest's rules are sent nowhere. */
  put(rule: Alert): void {
    if (!isAnonymousNamespace(persistenceManager.getNamespace())) entries.put(rule.id, rule)
  },

  settle(ids: readonly string[]): void {
    entries.remove(ids)
  },
}

/** A rule takes the place of the one with its id, or else joins the end. */
export function withRules(list: readonly Alert[], rules: readonly Alert[]): Alert[] {
  return [...new Map([...list, ...rules].map((rule) => [rule.id, rule])).values()]
}
