/*
 * Carries out a proposed change to the owner's notices and takes a marking back. Execution returns
 * the ids it really changed and undo works from those alone, so notices that were read before stay
 * read.
 */
import { markNotice, noticesOf, removeReadNotices } from '#local-services/operations/notices/notices.ts'
import type { ServiceAction } from './ServiceAction.ts'

export const notificationChange: ServiceAction = {
  execute({ notificationChange: change }, { operations, owner }) {
    const docs = operations.documentsOf(owner)
    if (change!.op === 'delete_read') {
      return { notificationChange: { ...change!, appliedCount: removeReadNotices(docs) }, undoable: false }
    }
    const wanted = change!.items.map(({ id }) => id)
    // An empty `items` means every unread notice. With ids given, those already read are not
    // counted.
    const unread = noticesOf(docs).filter(({ id, read }) => !read && (wanted.length === 0 || wanted.includes(id)))
    for (const notice of unread) markNotice(operations, docs, notice, true)
    return { notificationChange: { ...change!, appliedCount: unread.length }, objectIds: unread.map(({ id }) => id) }
  },
  undo({ objectIds = [] }, { operations, owner }) {
    const docs = operations.documentsOf(owner)
    for (const notice of noticesOf(docs)) if (objectIds.includes(notice.id)) markNotice(operations, docs, notice, false)
  },
}
