import { readEntries, readRecord, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import { Turns } from '#local-services/http/turns.ts'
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
} from '#packages/core/wire/storeSync.ts'

const KIND = 'store'

interface PushedValue {
  data: unknown
  /** The revision that the device has last seen. */
  base: number | undefined
  isTooLarge: boolean
}

export function addSyncRoutes(api: Api): void {
  api.signedIn('GET', ROUTES.sync, readSnapshot)
  api.signedInWithWait('POST', ROUTES.sync, preparePush, { maxBodyBytes: MAX_SYNC_BODY_BYTES })
}

/** Responds with a `CloudSyncSnapshot`. An account may have hundreds of MiB, so the stored texts are sent as they are. */
function readSnapshot({ query, docs, context }: SignedInCall): Response {
  const asked = query['keys']?.split(',').filter(isSyncedKey)
  return replyInPieces(context, writeSnapshot(docs, asked ? new Set(asked) : docs.keys(KIND)))
}

function* writeSnapshot(docs: Documents, keys: Iterable<string>): Generator<JsonPiece> {
  let separator = ''
  yield '{"success":true,"data":{"stores":{'
  for (const key of keys) {
    const stored = docs.getText(KIND, key)
    if (!stored) continue
    yield `${separator}${JSON.stringify(key)}:{"data":`
    yield stored.json
    yield `,"updatedAt":${stored.rev}}`
    separator = ','
  }
  yield '}}}'
}

/** Measuring a large value takes as long as storing it, so it gets a turn of its own before the transaction. */
async function preparePush({ body, docs }: SignedInCall): Promise<() => CloudSyncPushResult> {
  // These turns go on after a hang-up, because a closing page does not wait for the answer to its last push.
  const values = await new Turns().map(
    readEntries('stores', body['stores'], MAX_KEYS_PER_UPLOAD),
    ([key, entry]) => [key, isSyncedKey(key) ? readValue(key, entry) : undefined] as const,
  )
  return () => takePush(docs, new Map(values))
}

function readValue(key: string, entry: unknown): PushedValue {
  const { data, baseServerUpdatedAt } = readRecord(key, entry)
  if (data === undefined) throw new InvalidField(key, 'must have data')
  const base = readWhole('baseServerUpdatedAt', baseServerUpdatedAt)
  return { data, base, isTooLarge: Buffer.byteLength(JSON.stringify(data)) > MAX_SYNCED_VALUE_BYTES }
}

/** Each key is judged by itself. A key that is not synced has no value. */
function takePush(docs: Documents, values: Map<string, PushedValue | undefined>): CloudSyncPushResult {
  const result: CloudSyncPushResult = {
    updated: [],
    skipped: [],
    conflicts: [],
    errored: [],
    invalidKeys: [],
    serverUpdatedAt: {},
  }
  for (const [key, value] of values) {
    const { outcome, revision } = value ? takeValue(docs, key, value) : { outcome: 'invalidKeys' as const }
    result[outcome].push(key)
    if (revision !== undefined) result.serverUpdatedAt[key] = revision
  }
  return result
}

function takeValue(
  docs: Documents,
  key: string,
  { data, base, isTooLarge }: PushedValue,
): { outcome: 'updated' | 'conflicts' | 'errored'; revision?: number } {
  if (isTooLarge) return { outcome: 'errored' }

  const stored = docs.get(KIND, key)
  // Equal content keeps its revision, so that idle devices never make each other pull.
  if (stored && isSameJson(fromStoredForm(stored.body), fromStoredForm(data)))
    return { outcome: 'updated', revision: stored.rev }
  if (stored && stored.rev !== base) return { outcome: 'conflicts', revision: stored.rev }
  return { outcome: 'updated', revision: docs.put(KIND, key, data).rev }
}
