import { readEntries, readList, readText, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import { tooLarge, type Api, type SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_DRAWING_BYTES_OF_ACCOUNT,
  MAX_DRAWING_DOCUMENT_BYTES,
  MAX_KEYS_PER_UPLOAD,
  MAX_SYNC_BODY_BYTES,
  type DrawingBatchResult,
} from '#packages/core/wire/storeSync.ts'

const KIND = 'drawings'
const LARGE_BODY = { maxBodyBytes: MAX_SYNC_BODY_BYTES }

export function addDrawingRoutes(api: Api): void {
  api.signedIn('GET', ROUTES.drawings, readAll)
  api.signedIn('POST', ROUTES.drawings, createMany, LARGE_BODY)
  api.signedIn('GET', `${ROUTES.drawings}/:key`, readOne)
  api.signedIn('PUT', `${ROUTES.drawings}/:key`, saveOne, LARGE_BODY)
}

/** Responds with `DrawingDocuments`, in the stored texts. */
function readAll({ docs, context }: SignedInCall): Response {
  return replyInPieces(context, writeAll(docs))
}

function* writeAll(docs: Documents): Generator<JsonPiece> {
  const revisions: string[] = []
  yield '{"success":true,"data":{"drawingsMap":{'
  for (const key of docs.keys(KIND)) {
    const stored = docs.getText(KIND, key)
    if (!stored) continue
    const name = JSON.stringify(key)
    yield `${revisions.length > 0 ? ',' : ''}${name}:`
    yield stored.json
    revisions.push(`${name}:${stored.rev}`)
  }
  yield `},"updatedAtMap":{${revisions.join()}}}}`
}

/** Responds with a `DrawingDocument`. */
function readOne({ params, docs, context }: SignedInCall): Response {
  const stored = docs.getText(KIND, readKey(params['key']))
  const drawings = stored?.json ?? '[]'
  return replyInPieces(context, [
    '{"success":true,"data":{"drawings":',
    drawings,
    `,"updatedAt":${stored?.rev ?? null}}}`,
  ])
}

/** An emptied document stays, so that its revision still guards against a device that has not seen the deletion. */
function saveOne({ params, body, docs }: SignedInCall): { updatedAt: number } {
  const key = readKey(params['key'])
  const drawings = readDrawings(body['drawings'])
  const base = readWhole('baseUpdatedAt', body['baseUpdatedAt'] ?? null)
  if (base !== (docs.revisionOf(KIND, key) ?? 0)) throw new Failure('DRAWING_CONFLICT')
  return withinLimit(docs, () => ({ updatedAt: docs.put(KIND, key, drawings).rev }))
}

function createMany({ body, docs }: SignedInCall): DrawingBatchResult {
  const created: [string, number][] = []
  const existingKeys: string[] = []
  const documents = readEntries('drawingsMap', body['drawingsMap'], MAX_KEYS_PER_UPLOAD)
  withinLimit(docs, () => {
    for (const [key, list] of documents) {
      const drawings = readDrawings(list)
      if (docs.revisionOf(KIND, readKey(key)) !== undefined) existingKeys.push(key)
      else created.push([key, docs.put(KIND, key, drawings).rev])
    }
  })
  return { updatedAtMap: Object.fromEntries(created), existingKeys }
}

/** Refuses writes that leave the account above its limit, unless they make it smaller. The refusal undoes them. */
function withinLimit<Result>(docs: Documents, write: () => Result): Result {
  const bytesBefore = docs.bytesOf(KIND)
  const result = write()
  const bytes = docs.bytesOf(KIND)
  if (bytes > Math.max(bytesBefore, MAX_DRAWING_BYTES_OF_ACCOUNT)) throw tooLarge(MAX_DRAWING_BYTES_OF_ACCOUNT)
  return result
}

function readKey(value: unknown): string {
  const key = readText('key', value)
  if (key === '') throw new InvalidField('key', 'must not be empty')
  return key
}

function readDrawings(value: unknown): unknown[] {
  const drawings = readList('drawings', value)
  if (Buffer.byteLength(JSON.stringify(drawings)) > MAX_DRAWING_DOCUMENT_BYTES)
    throw tooLarge(MAX_DRAWING_DOCUMENT_BYTES)
  return drawings
}
