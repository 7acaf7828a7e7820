import { readDrawingRecords, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { applyDrawingChanges, byId } from '#packages/core/drawings/drawingLists.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { readDrawingsMap, type DrawingsMap } from '#state/drawings/drawingKeys.ts'
import { NEVER_SENT } from './syncedLists.ts'

/** Stored forms: of the drawings, of what a page could not write any more, and of what the cloud doesn't have yet. */
interface KeptDrawings {
  lists: unknown
  unwritten?: unknown
  recovery?: unknown
  revisions?: unknown
}

/**
 * Adds the lines that a guest has drawn to an account's, by id within their instrument. Without the revisions that they
 * had, the next load joins these lists with the cloud's, in place of taking the cloud's for newer versions of them.
 */
export function joinGuestDrawings(guest: KeptDrawings, account: KeptDrawings) {
  const lists: Record<string, unknown> = { ...fieldsOf(account.lists) }
  const revisions: Record<string, unknown> = { ...fieldsOf(account.revisions) }
  const drafts: Record<string, unknown> = { ...fieldsOf(fieldsOf(account.recovery)['drawingsMap']) }
  for (const [key, drawn] of Object.entries(withUnwritten(guest))) {
    if (drawn.length === 0) continue
    lists[key] = withMissing(readDrawingRecords(lists[key]), drawn)
    revisions[key] = NEVER_SENT
    // A draft replaces the list at the next start.
    if (Object.hasOwn(drafts, key)) drafts[key] = withMissing(readDrawingRecords(drafts[key]), drawn)
  }
  return { lists, revisions, recovery: account.recovery && { ...fieldsOf(account.recovery), drawingsMap: drafts } }
}

/** Adds the records whose ids the list lacks. Returns the list itself when there are none. */
export function withMissing(list: DrawingRecord[], others: readonly DrawingRecord[]): DrawingRecord[] {
  const known = byId(list)
  const missing = others.filter(({ id }) => !known.has(id))
  return missing.length === 0 ? list : [...list, ...missing]
}

function withUnwritten({ lists, unwritten }: KeptDrawings): DrawingsMap {
  const drawn: Record<string, DrawingRecord[]> = { ...readDrawingsMap(lists) }
  for (const [key, changes] of Object.entries(fieldsOf(unwritten))) {
    const { upserts, deletedIds } = fieldsOf(changes)
    const read = { upserts: readDrawingRecords(upserts), deletedIds: asStringList(deletedIds) }
    drawn[key] = applyDrawingChanges(drawn[key] ?? [], read)
  }
  return drawn
}
