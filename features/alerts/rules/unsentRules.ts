import type { Alert } from '#packages/core/alerts/Alert.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { isAnonymousNamespace } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { normalizeAlert } from './normalizeAlert.ts'

const KEY = 'alert-unsent-rules'

/**
 * The rules that the user has made or changed on this device, until the service has answered for them. The store's own
 * record is not enough, because another tab or device may replace that whole. Like `deletedClientIds`, they are read
 * from storage each time.
 */
export const unsentRules = {
  read(): Alert[] {
    const rules = listOf(readStoredJson(KEY)).filter((rule) => typeof fieldsOf(rule)['id'] === 'string')
    return (rules as Alert[]).map(normalizeAlert)
  },

  /** A guest's rules are sent nowhere. */
  put(rule: Alert): void {
    if (!isAnonymousNamespace(persistenceManager.getNamespace())) writeStoredJson(KEY, withRules(this.read(), [rule]))
  },

  settle(ids: readonly string[]): void {
    const waiting = this.read()
    const left = waiting.filter(({ id }) => !ids.includes(id))
    if (left.length < waiting.length) writeStoredJson(KEY, left)
  },
}

/** A rule takes the place of the one with its id, or else joins the end. */
export function withRules(list: readonly Alert[], rules: readonly Alert[]): Alert[] {
  return [...new Map([...list, ...rules].map((rule) => [rule.id, rule])).values()]
}
