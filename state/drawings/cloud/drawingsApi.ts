import { readDrawingRecords, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { OPERATIONS_HEADERS, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { DrawingBatchResult, DrawingDocument, DrawingDocuments } from '#packages/core/wire/storeSync.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'
import type { DrawingsMap } from '#state/drawings/drawingKeys.ts'

/** The source of work that nobody waits for. Any other is "startup", or the index of the chart that asks. */
export const BACKGROUND = 'bg'

/** The signed-in user's drawings at the operations service. An answer of another form is a failure, never an empty list. */
export const drawingsApi = {
  async getDocument(key: string, source?: string): Promise<DrawingDocument<DrawingRecord>> {
    const { drawings, updatedAt } = await call(`/${encodeURIComponent(key)}`, source)
    if (!Array.isArray(drawings)) throw unreadableAnswer()
    return { drawings: readDrawingRecords(drawings), updatedAt: updatedAt === null ? null : readRevision(updatedAt) }
  },

  /** Resolves to the new revision. It fails with status 409 when the document's revision is not `baseRevision`. */
  async save(
    key: string,
    drawings: readonly DrawingRecord[],
    baseRevision: number,
    { source, userId }: { source?: string; userId: string },
  ): Promise<number> {
    const { updatedAt } = await call(`/${encodeURIComponent(key)}`, source, {
      method: 'PUT',
      body: { drawings, baseUpdatedAt: baseRevision },
      headers: { [OPERATIONS_HEADERS.expectedUserId]: userId },
    })
    return readRevision(updatedAt)
  },

  /** The lists are unchecked, since most of them are known already and will not be read. */
  async getAllDocuments(source: string): Promise<DrawingDocuments> {
    const { drawingsMap, updatedAtMap } = await call('', source)
    if (!drawingsMap) throw unreadableAnswer()
    return {
      drawingsMap: fieldsOf(drawingsMap) as DrawingDocuments['drawingsMap'],
      updatedAtMap: readRevisions(updatedAtMap),
    }
  },

  /** Creates the documents that do not exist yet. */
  async batchSave(drawingsMap: DrawingsMap, source: string): Promise<DrawingBatchResult> {
    const { updatedAtMap, existingKeys } = await call('', source, { method: 'POST', body: { drawingsMap } })
    return { updatedAtMap: readRevisions(updatedAtMap), existingKeys: asStringList(existingKeys) }
  },
}

async function call(subPath: string, source: string | undefined, options?: ApiRequestOptions) {
  const priority = source === BACKGROUND ? 'low' : 'normal'
  return fieldsOf(await apiRequest(OPERATIONS_ROUTES.drawings + subPath, { priority, ...options }))
}

function readRevisions(raw: unknown): Record<string, number> {
  return Object.fromEntries(Object.entries(fieldsOf(raw)).map(([key, revision]) => [key, readRevision(revision)]))
}

function readRevision(raw: unknown): number {
  if (!isFiniteNumber(raw)) throw unreadableAnswer()
  return raw
}

function unreadableAnswer(): Error {
  return new Error('The drawings service sent an answer of another form.')
}
