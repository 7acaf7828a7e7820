import { readEntries, readRecord, readWhole } from '#local-services/http/readRequest.ts'
import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { joinStoredValues, MADE_LIST_KEYS } from '#packages/core/storage/madeLists.ts'
import { fromStoredForm } from '#packages/core/storage/storedForm.ts'
import { isSyncedKey, VIEW_STORE_KEYS, type SERVICE_READ_KEYS } from '#packages/core/storage/storeKeys.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_KEYS_PER_UPLOAD,
  MAX_SYNC_BODY_BYTES,
  MAX_SYNCED_VALUE_BYTES,
  WORKSPACE_CHANGED_EVENT,
  type CloudSyncPushResult,
  type WorkspaceChange,
} from '#packages/core/wire/storeSync.ts'
import { readJsonText } from './StoredTexts.ts'

export const STORE = 'store'

/**
 * A page writes some kB under each of the keys that the service itself reads. Parsing the largest value that an account
 * can store takes half a second, in which nobody else would be served.
 */
const MAX_READ_BYTES = 256 * 2 ** 10

/** Two accounts are joined once, so that may take longer. */
const MAX_JOINED_BYTES = 2 ** 20

/** What the pages have stored under a synced key. A value that is far too large for a page's own counts as none. */
export function readSyncedValue(docs: Documents, key: (typeof SERVICE_READ_KEYS)[number]): unknown {
  const json = docs.getText(STORE, key)?.json
  return json && json.length <= MAX_READ_BYTES ? fromStoredForm(JSON.parse(json.toString())) : undefined
}

/** Adds what another account has to the lists of things that people make. Of settings, the own ones stay. */
export function joinSyncedLists(docs: Documents, other: Documents, key: string): void {
  const texts = [docs, other].map((owner) => owner.getText(STORE, key)!.json)
  if (!MADE_LIST_KEYS.has(key) || texts.some(({ length }) => length > MAX_JOINED_BYTES)) return
  const [own, added] = texts.map((json) => JSON.parse(json.toString()) as unknown)
  const joined = joinStoredValues(key, own, added)
  if (joined !== own) docs.put(STORE, key, joined)
}

/** A value of a push, and how it compares with the stored one. */
interface PushedValue {
  json: Buffer
  /** The revision that the device has last seen. */
  base: number | undefined
  /** The stored revision with which it was compared. */
  comparedRevision: number | undefined
  isSame: boolean
}

export function addSyncRoutes(api: Api, operations: Operations): void {
  api.signedIn('GET', ROUTES.sync, readSnapshot)
  api.signedInWithWait('POST', ROUTES.sync, (call) => preparePush(call, operations), {
    maxBodyBytes: MAX_SYNC_BODY_BYTES,
    readsBody: true,
  })
}

/** Responds with a `CloudSyncSnapshot`. An account may have hundreds of MiB, so the stored texts are sent as they are. */
function readSnapshot(call: SignedInCall): Response {
  const { query, docs } = call
  const asked = query['keys']?.split(',').filter(isSyncedKey)
  return replyInPieces(call, writeSnapshot(docs, asked ? new Set(asked) : docs.keys(STORE)))
}

function* writeSnapshot(docs: Documents, keys: Iterable<string>): Generator<JsonPiece> {
  let separator = ''
  yield '{"stores":{'
  for (const key of keys) {
    const stored = docs.getText(STORE, key)
    if (!stored) continue
    yield `${separator}${JSON.stringify(key)}:{"data":`
    yield stored.json
    yield `,"updatedAt":${stored.rev}}`
    separator = ','
  }
  yield '}}'
}

/** Whatever can take long comes before the transaction. */
async function preparePush(call: SignedInCall, { texts, events }: Operations): Promise<() => CloudSyncPushResult> {
  const { docs, session } = call
  const body = await texts.readBody(call, ['stores', '*', 'data'])
  const values = new Map<string, PushedValue | undefined>()
  const turns = Turns.of(call.context)
  for (const [key, entry] of readEntries('stores', body['stores'], MAX_KEYS_PER_UPLOAD)) {
    if (turns.isOver) await turns.next()
    if (isSyncedKey(key)) {
      const { data, baseServerUpdatedAt } = readRecord(key, entry)
      const json = readJsonText(key, data)
      const base = readWhole('baseServerUpdatedAt', baseServerUpdatedAt)
      const stored = json.length > MAX_SYNCED_VALUE_BYTES ? undefined : docs.getText(STORE, key)
      const isSame = stored !== undefined && (await texts.isSame(session.userId, stored.json, json))
      values.set(key, { json, base, comparedRevision: stored?.rev, isSame })
    } else values.set(key, undefined)
  }
  return () => {
    const result = takePush(docs, values)
    const stores = result.updated.filter(
      (key) => result.serverUpdatedAt[key] !== values.get(key)?.comparedRevision && !VIEW_STORE_KEYS.has(key),
    )
    const change: WorkspaceChange = { sessionIdentity: session.id, stores }
    if (stores.length > 0) events.publish(session.userId, WORKSPACE_CHANGED_EVENT, change)
    return result
  }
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
  { json, base, comparedRevision, isSame }: PushedValue,
): { outcome: 'updated' | 'conflicts' | 'errored'; revision?: number } {
  if (json.length > MAX_SYNCED_VALUE_BYTES) return { outcome: 'errored' }

  const revision = docs.revisionOf(STORE, key)
  // Equal content keeps its revision, so that idle devices never make each other pull.
  if (isSame && revision === comparedRevision) return { outcome: 'updated', revision }
  if (revision !== undefined && revision !== base) return { outcome: 'conflicts', revision }
  return { outcome: 'updated', revision: docs.putText(STORE, key, json).rev }
}
