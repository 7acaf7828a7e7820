import { readEntries, readRecord, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { fromStoredForm } from '#packages/core/storage/storedForm.ts'
import { isSyncedKey } from '#packages/core/storage/storeKeys.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_KEYS_PER_UPLOAD,
  MAX_SYNC_BODY_BYTES,
  MAX_SYNCED_VALUE_BYTES,
  type CloudSyncPushResult,
  type CloudSyncSnapshot,
} from '#packages/core/wire/storeSync.ts'

const KIND = 'store'

export function addSyncRoutes(api: Api): void {
  api.signedIn('GET', ROUTES.sync, readSnapshot)
  api.signedIn('POST', ROUTES.sync, takePush, { maxBodyBytes: MAX_SYNC_BODY_BYTES })
}

function readSnapshot({ query, docs }: SignedInCall): CloudSyncSnapshot {
  const keys = query['keys']?.split(',').filter(isSyncedKey)
  const stored = keys ? [...new Set(keys)].flatMap((key) => docs.get(KIND, key) ?? []) : docs.list(KIND)
  return { stores: Object.fromEntries(stored.map(({ key, rev, body }) => [key, { data: body, updatedAt: rev }])) }
}

/** Each key is judged by itself. */
function takePush({ body, docs }: SignedInCall): CloudSyncPushResult {
  const result: CloudSyncPushResult = {
    updated: [],
    skipped: [],
    conflicts: [],
    errored: [],
    invalidKeys: [],
    serverUpdatedAt: {},
  }
  for (const [key, entry] of readEntries('stores', body['stores'], MAX_KEYS_PER_UPLOAD)) {
    const { outcome, revision } = isSyncedKey(key) ? takeValue(docs, key, entry) : { outcome: 'invalidKeys' as const }
    result[outcome].push(key)
    if (revision !== undefined) result.serverUpdatedAt[key] = revision
  }
  return result
}

function takeValue(
  docs: Documents,
  key: string,
  entry: unknown,
): { outcome: 'updated' | 'conflicts' | 'errored'; revision?: number } {
  const { data, baseServerUpdatedAt } = readRecord(key, entry)
  if (data === undefined) throw new InvalidField(key, 'must have data')
  const base = readWhole('baseServerUpdatedAt', baseServerUpdatedAt)
  if (Buffer.byteLength(JSON.stringify(data)) > MAX_SYNCED_VALUE_BYTES) return { outcome: 'errored' }

  const stored = docs.get(KIND, key)
  // Equal content keeps its revision, so that idle devices never make each other pull.
  if (stored && isSameJson(fromStoredForm(stored.body), fromStoredForm(data)))
    return { outcome: 'updated', revision: stored.rev }
  if (stored && stored.rev !== base) return { outcome: 'conflicts', revision: stored.rev }
  return { outcome: 'updated', revision: docs.put(KIND, key, data).rev }
}
