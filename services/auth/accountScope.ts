import { useAuthStore } from './AuthStore.ts'
import { currentSessionEpoch, currentUserId, subscribeAuthIdentityChange } from './credentials.ts'

/** The account that a piece of work was begun for. */
export interface AccountScope {
  readonly userId: string
  readonly sessionEpoch: number
  /** Fires when the account signs out or another one signs in. */
  readonly signal: AbortSignal
}

let latest: AccountScope | undefined

/**
 * Slow work takes the scope when it begins, asks `isAccountScopeCurrent` after every wait, and drops its result when
 * the account has changed. There is no scope while nobody is signed in, or while the session is still being restored.
 */
export function captureAccountScope(): AccountScope | undefined {
  const userId = currentUserId()
  if (!userId || useAuthStore.getState().isRestoring) return undefined
  if (!latest || !isAccountScopeCurrent(latest)) latest = openScope(userId)
  return latest
}

export function isAccountScopeCurrent(scope: AccountScope): boolean {
  return scope.sessionEpoch === currentSessionEpoch() && scope.userId === currentUserId()
}

function openScope(userId: string): AccountScope {
  const session = new AbortController()
  const scope = { userId, sessionEpoch: currentSessionEpoch(), signal: session.signal }
  const release = subscribeAuthIdentityChange(() => {
    if (isAccountScopeCurrent(scope)) return
    release()
    session.abort()
  })
  return scope
}
