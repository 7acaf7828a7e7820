import { readEntries, readText, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import { tooLarge, type Api, type SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_DRAWING_BYTES_OF_ACCOUNT,
  MAX_DRAWING_DOCUMENT_BYTES,
  MAX_KEYS_PER_UPLOAD,
  MAX_SYNC_BODY_BYTES,
  WORKSPACE_CHANGED_EVENT,
  type DrawingBatchResult,
  type WorkspaceChange,
} from '#packages/core/wire/storeSync.ts'
import { readJsonText, type StoredTexts } from './StoredTexts.ts'

/** The drawings of an instrument are one list, under the key that the page has for it. */
export const DRAWINGS = 'drawings'
const LARGE_BODY = { maxBodyBytes: MAX_SYNC_BODY_BYTES, readsBody: true }
const LIST_START = '['.charCodeAt(0)

export function addDrawingRoutes(api: Api, operations: Operations): void {
  const { texts } = operations
  api.signedIn('GET', ROUTES.drawings, readAll)
  api.signedInWithWait('POST', ROUTES.drawings, (call) => createMany(call, texts), LARGE_BODY)
  api.signedIn('GET', `${ROUTES.drawings}/:key`, readOne)
  api.signedInWithWait('PUT', `${ROUTES.drawings}/:key`, (call) => saveOne(call, operations), LARGE_BODY)
}

/** Responds with `DrawingDocuments`, in the stored texts. */
function readAll(call: SignedInCall): Response {
  return replyInPieces(call, writeAll(call.docs))
}

function* writeAll(docs: Documents): Generator<JsonPiece> {
  const revisions: string[] = []
  yield '{"drawingsMap":{'
  for (const key of docs.keys(DRAWINGS)) {
    const stored = docs.getText(DRAWINGS, key)
    if (!stored) continue
    const name = JSON.stringify(key)
    yield `${revisions.length > 0 ? ',' : ''}${name}:`
    yield stored.json
    revisions.push(`${name}:${stored.rev}`)
  }
  yield `},"updatedAtMap":{${revisions.join()}}}`
}

/** Responds with a `DrawingDocument`. */
function readOne(call: SignedInCall): Response {
  const { params, docs } = call
  const stored = docs.getText(DRAWINGS, readKey(params['key']))
  const drawings = stored?.json ?? '[]'
  return replyInPieces(call, ['{"drawings":', drawings, `,"updatedAt":${stored?.rev ?? null}}`])
}

/** An emptied document stays, so that its revision still guards against a device that has not seen the deletion. */
async function saveOne(call: SignedInCall, { texts, events }: Operations): Promise<() => { updatedAt: number }> {
  const { params, docs, session } = call
  const body = await texts.readBody(call, ['drawings'])
  const key = readKey(params['key'])
  const drawings = readList(body['drawings'])
  const base = readWhole('baseUpdatedAt', body['baseUpdatedAt'] ?? null)
  return () => {
    if (base !== (docs.revisionOf(DRAWINGS, key) ?? 0)) throw new Failure('DRAWING_CONFLICT')
    // The lists of two accounts that were joined may be too large together, and can then still become smaller.
    if (isTooLarge(drawings) && drawings.length > (docs.getText(DRAWINGS, key)?.json.length ?? 0)) {
      throw tooLarge(MAX_DRAWING_DOCUMENT_BYTES)
    }
    const change: WorkspaceChange = { sessionIdentity: session.id, drawings: key }
    events.publish(session.userId, WORKSPACE_CHANGED_EVENT, change)
    return withinLimit(docs, () => ({ updatedAt: docs.putText(DRAWINGS, key, drawings).rev }))
  }
}

async function createMany(call: SignedInCall, texts: StoredTexts): Promise<() => DrawingBatchResult> {
  const { docs } = call
  const body = await texts.readBody(call, ['drawingsMap', '*'])
  const documents = readEntries('drawingsMap', body['drawingsMap'], MAX_KEYS_PER_UPLOAD).map(
    ([key, drawings]) => [readKey(key), readList(drawings)] as const,
  )
  if (documents.some(([, drawings]) => isTooLarge(drawings))) throw tooLarge(MAX_DRAWING_DOCUMENT_BYTES)
  return () =>
    withinLimit(docs, () => {
      const existingKeys = documents.map(([key]) => key).filter((key) => docs.revisionOf(DRAWINGS, key) !== undefined)
      const created = documents.filter(([key]) => !existingKeys.includes(key))
      const revisions = created.map(([key, drawings]) => [key, docs.putText(DRAWINGS, key, drawings).rev])
      return { updatedAtMap: Object.fromEntries(revisions), existingKeys }
    })
}

/**
 * Adds another account's drawings of an instrument. Those that a visitor once drew may be in both accounts, and would be
 * on the chart twice.
 */
export function joinDrawings(docs: Documents, other: Documents, key: string): void {
  const drawingsOf = (owner: Documents) => owner.get<unknown[]>(DRAWINGS, key)!.body
  const idOf = (drawing: unknown) => fieldsOf(drawing)['id']
  const own = drawingsOf(docs)
  const known = new Set(own.map(idOf))
  const added = drawingsOf(other).filter((drawing) => idOf(drawing) === undefined || !known.has(idOf(drawing)))
  if (added.length > 0) docs.put(DRAWINGS, key, [...own, ...added])
}

/** Refuses writes that leave the account above its limit, unless they make it smaller. The refusal undoes them. */
function withinLimit<Result>(docs: Documents, write: () => Result): Result {
  const bytesBefore = docs.bytesOf(DRAWINGS)
  const result = write()
  const bytes = docs.bytesOf(DRAWINGS)
  if (bytes > Math.max(bytesBefore, MAX_DRAWING_BYTES_OF_ACCOUNT)) throw tooLarge(MAX_DRAWING_BYTES_OF_ACCOUNT)
  return result
}

function readKey(value: unknown): string {
  const key = readText('key', value)
  if (key === '') throw new InvalidField('key', 'must not be empty')
  return key
}

/** Returns the list's JSON text. */
function readList(value: unknown): Buffer {
  const drawings = readJsonText('drawings', value)
  if (drawings[0] !== LIST_START) throw new InvalidField('drawings', 'must be a list')
  return drawings
}

function isTooLarge(drawings: Buffer): boolean {
  return drawings.length > MAX_DRAWING_DOCUMENT_BYTES
}
