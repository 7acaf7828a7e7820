import { readEntries, readList, readText, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { tooLarge, type Api, type SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_DRAWING_DOCUMENT_BYTES,
  MAX_KEYS_PER_UPLOAD,
  MAX_SYNC_BODY_BYTES,
  type DrawingBatchResult,
  type DrawingDocument,
  type DrawingDocuments,
} from '#packages/core/wire/storeSync.ts'

const KIND = 'drawings'
const LARGE_BODY = { maxBodyBytes: MAX_SYNC_BODY_BYTES }

export function addDrawingRoutes(api: Api): void {
  api.signedIn('GET', ROUTES.drawings, readAll)
  api.signedIn('POST', ROUTES.drawings, createMany, LARGE_BODY)
  api.signedIn('GET', `${ROUTES.drawings}/:key`, readOne)
  api.signedIn('PUT', `${ROUTES.drawings}/:key`, saveOne, LARGE_BODY)
}

function readAll({ docs }: SignedInCall): DrawingDocuments {
  const stored = docs.list<unknown[]>(KIND)
  return {
    drawingsMap: Object.fromEntries(stored.map(({ key, body }) => [key, body])),
    updatedAtMap: Object.fromEntries(stored.map(({ key, rev }) => [key, rev])),
  }
}

function readOne({ params, docs }: SignedInCall): DrawingDocument {
  const stored = docs.get<unknown[]>(KIND, readKey(params['key']))
  return { drawings: stored?.body ?? [], updatedAt: stored?.rev ?? null }
}

/** An emptied document stays, so that its revision still guards against a device that has not seen the deletion. */
function saveOne({ params, body, docs }: SignedInCall): { updatedAt: number } {
  const key = readKey(params['key'])
  const drawings = readDrawings(body['drawings'])
  const base = readWhole('baseUpdatedAt', body['baseUpdatedAt'] ?? null)
  if (base !== (docs.get(KIND, key)?.rev ?? 0)) throw new Failure('DRAWING_CONFLICT')
  return { updatedAt: docs.put(KIND, key, drawings).rev }
}

function createMany({ body, docs }: SignedInCall): DrawingBatchResult {
  const created: [string, number][] = []
  const existingKeys: string[] = []
  for (const [key, list] of readEntries('drawingsMap', body['drawingsMap'], MAX_KEYS_PER_UPLOAD)) {
    const drawings = readDrawings(list)
    if (docs.get(KIND, readKey(key))) existingKeys.push(key)
    else created.push([key, docs.put(KIND, key, drawings).rev])
  }
  return { updatedAtMap: Object.fromEntries(created), existingKeys }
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
