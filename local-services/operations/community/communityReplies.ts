import { readWhole, type Query } from '#local-services/http/readRequest.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { COMMUNITY_LIMITS, type Pagination } from '#packages/core/wire/community.ts'

const DEFAULT_PAGE_SIZE = 20
const REPORT = 'communityReport'

const log = createLogger('Community')

/** Builds a reply whose fields stand beside `success`. */
export function envelope(fields: object): Response {
  return Response.json({ success: true, ...fields }, { headers: { 'Cache-Control': 'no-store' } })
}

/** Takes the page that the query asks for. A page past the end, as after a removal, gives the last one. */
export function pageOf<Item>(all: readonly Item[], query: Query): { items: Item[]; pagination: Pagination } {
  const pageSize = readWhole('pageSize', query['pageSize'], 1, COMMUNITY_LIMITS.pageSize) ?? DEFAULT_PAGE_SIZE
  const totalPages = Math.max(1, Math.ceil(all.length / pageSize))
  const page = Math.min(readWhole('page', query['page'], 1) ?? 1, totalPages)
  const items = all.slice((page - 1) * pageSize, page * pageSize)
  return { items, pagination: { page, pageSize, total: all.length, totalPages } }
}

/** Keeps a report for whoever runs the service, and tells them of it. */
export function recordReport({ community, database }: Operations, key: string, record: object): void {
  community.docs.put(REPORT, key, record)
  // As JSON, so that a line break or an escape sequence in the text cannot forge a line of the console.
  database.afterCommit(() => log.warn(`Something shared was reported: ${JSON.stringify(record)}`))
}
