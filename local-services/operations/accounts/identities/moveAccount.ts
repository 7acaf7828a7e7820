import { RULE, type StoredRule } from '#local-services/operations/alerts/storedAlerts.ts'
import type { Operations } from '#local-services/operations/Operations.ts'

/** What tells of the account itself, and means nothing in another one. */
const OWN_KINDS = new Set(['account', 'wechatLink'])

/**
 * Gives every document of an account to another one that lacks it, and ends the first. Its row stays, because what it
 * has published still names it. Call it inside a transaction.
 */
export function moveAccount(
  { alerts, documentsOf, secrets, sessions }: Operations,
  fromId: string,
  toId: string,
): void {
  const [from, to] = [documentsOf(fromId), documentsOf(toId)]
  // First, because a rule that is stored again goes on at once and may send a webhook.
  alerts.secrets.moveAll(fromId, toId)
  for (const [kind, keys] of from.keysByKind()) {
    if (OWN_KINDS.has(kind)) continue
    for (const key of keys) {
      if (to.revisionOf(kind, key) !== undefined) continue
      if (kind === RULE) alerts.save({ ...from.get<StoredRule>(kind, key)!.body, owner: toId })
      else to.putText(kind, key, from.getText(kind, key)!.json)
      from.remove(kind, key)
    }
  }
  sessions.endAllOf(fromId, 'SESSION_REVOKED')
  secrets.revokeTokensOf(fromId)
}
