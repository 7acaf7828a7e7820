import { RULE, type StoredRule } from '#local-services/operations/alerts/storedAlerts.ts'
import { moveComments } from '#local-services/operations/community/commentRoutes.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { DAY, joinDays, snapshotKindsOf } from '#local-services/operations/review/StoredDays.ts'
import { CAPITAL, joinCapital } from '#local-services/operations/review/StoredLedger.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { DRAWINGS, joinDrawings } from '#local-services/operations/workspace/drawingRoutes.ts'
import { joinSyncedLists, STORE } from '#local-services/operations/workspace/syncRoutes.ts'
import { joinWatchlists, WATCHLIST } from '#local-services/operations/workspace/watchlistRoutes.ts'

/** What tells of the account itself, and means nothing in another one. */
const OWN_KINDS = new Set(['account', 'wechatLink'])

/** Adds to a document what another account's has. Of the kinds that aren't named here, each account keeps its own. */
const JOINS: Record<string, (own: Documents, other: Documents, key: string) => void> = {
  [CAPITAL]: joinCapital,
  [DAY]: joinDays,
  [DRAWINGS]: joinDrawings,
  [STORE]: joinSyncedLists,
  [WATCHLIST]: joinWatchlists,
}

/**
 * Gives everything that an account has to another one, and ends the first: its documents, its place among those who
 * train, and what it has shared. Where both have a document, their lists, drawings and reviews are joined. The first
 * account's row stays, because reports still name it. Call it inside a transaction.
 */
export function moveAccount(operations: Operations, fromId: string, toId: string): void {
  const { alerts, community, documentsOf, drills, secrets, sessions, skills } = operations
  const [from, to] = [documentsOf(fromId), documentsOf(toId)]
  // First, because a rule that is stored again goes on at once and may send a webhook.
  alerts.secrets.moveAll(fromId, toId)
  for (const store of [drills, community, skills]) store.moveAll(fromId, toId)
  moveComments(community, fromId, toId)
  // Snapshots are numbered within their day, so those of a day that both have would mix.
  const leftKinds = new Set([...OWN_KINDS, ...snapshotKindsOf(to)])
  for (const [kind, keys] of from.keysByKind()) {
    if (leftKinds.has(kind)) continue
    for (const key of keys) {
      if (to.revisionOf(kind, key) !== undefined) {
        JOINS[kind]?.(to, from, key)
        continue
      }
      if (kind === RULE) alerts.save({ ...from.get<StoredRule>(kind, key)!.body, owner: toId })
      else to.putText(kind, key, from.getText(kind, key)!.json)
      from.remove(kind, key)
    }
  }
  sessions.endAllOf(fromId, 'SESSION_REVOKED')
  secrets.revokeTokensOf(fromId)
}
