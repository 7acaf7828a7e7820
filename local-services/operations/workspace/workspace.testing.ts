import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { SYNCABLE_STORE_KEYS } from '#packages/core/storage/storeKeys.ts'
import { MAX_SYNCED_VALUE_BYTES } from '#packages/core/wire/storeSync.ts'

/** As large as an account's synced keys can be, and with the values that take the most time and memory to parse. */
export function fillSyncedKeys(docs: Documents): void {
  const records = Array.from({ length: Math.floor((MAX_SYNCED_VALUE_BYTES - 2) / '{},'.length) }, () => ({}))
  for (const key of SYNCABLE_STORE_KEYS) docs.put('store', key, records)
}
