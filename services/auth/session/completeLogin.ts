// The one order in which a session becomes the page's own. Every step that follows a wait checks its operation, so a
// sign-out or a newer sign-in stops an older one before its next step.
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { SignedInUser } from '#packages/core/wire/accounts.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { buildAuthUser, type AuthSession, type AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import {
  adoptCredentials,
  announceAuthIdentityChange,
  assertAuthOperationCurrent,
  currentUserId,
  isSignedIn,
  type AuthOperation,
} from '#services/auth/credentials.ts'
import { findSessionHost, type SessionIdentity } from '#services/auth/SessionHost.ts'
import {
  persistAuthCredentials,
  retryPersistAuthCredentialsInBackground,
  type AuthPersistResult,
} from '#services/auth/storage/persistAuthCredentials.ts'
import { recordSession } from '#services/auth/storage/sessionRecord.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { ANALYTICS_EVENTS, trackEvent } from '#services/reporting/trackEvent.ts'
import { forgetSignInStarted } from './handoffLink.ts'

const log = createLogger('AuthStore')

interface LoginSteps {
  operation: AuthOperation
  /** From this call on, a failure leaves a half-opened session, which the caller must roll back. */
  onLoggedInApplied?: () => void
}

/** When the profile cannot be read, the session's own user stands in, and `profileLogText` is logged. */
export async function completeLogin(
  session: AuthSession,
  profileLogText: string,
  { operation, onLoggedInApplied }: LoginSteps,
): Promise<AuthUser> {
  assertAuthOperationCurrent(operation)
  const stored = await persistAuthCredentials(session.token, session.refreshToken, operation)
  assertAuthOperationCurrent(operation)

  const profile = await authApi.getSessionUser(session.user.id, session.token, operation).catch((failure: unknown) => {
    assertAuthOperationCurrent(operation)
    log.warn(profileLogText, messageOf(failure))
  })
  assertAuthOperationCurrent(operation)
  const user = profile ? buildAuthUser(profile) : session.user

  applySession({ ...session, user }, 'login')
  onLoggedInApplied?.()
  recordSession(user)
  followUpCredentialWrite(stored, session, operation)
  await openWorkspace(user.id, operation, profile ? identityOf(profile) : undefined)
  finishLogin()
  return user
}

/**
 * Makes user and tokens the page's own in one step. Until here a sign-in uses its token only for its own calls, so
 * one that is superseded half-way leaves nothing behind.
 */
export function applySession(
  { user, token, refreshToken }: { user: AuthUser; token: string | null; refreshToken?: string | null },
  reason: string,
): void {
  if (isSignedIn() && currentUserId() !== user.id) settleWorkspace(reason)
  adoptCredentials(user.id, token, refreshToken)
  useAuthStore.setState({ user, token, isLoggedIn: true, isLoading: false, isRestoring: true })
  announceAuthIdentityChange(reason)
}

/** Saves what is pending for the current user and stops their cloud sync, before another user takes over. */
export function settleWorkspace(reason: string): void {
  const host = findSessionHost()
  try {
    host?.flushPendingWritesSync()
  } catch (failure) {
    log.warn(`身份切换（${reason}）刷盘 pending 失败:`, messageOf(failure))
  }
  host?.stopCloudSync()
}

/** Switches to the user's namespace, starts the post-login pipeline and ends the restoring phase. */
export async function openWorkspace(
  userId: string,
  operation: AuthOperation,
  identity?: SessionIdentity,
  { isFollowing = false, isUnreachable = false }: { isFollowing?: boolean; isUnreachable?: boolean } = {},
) {
  const host = findSessionHost()
  assertAuthOperationCurrent(operation)
  await host?.enterUserNamespace(userId, { isFollowing })
  assertAuthOperationCurrent(operation)
  host?.bindCloudSync(userId, identity)
  host?.startPostLoginPipeline(userId, { isUnreachable })
  assertAuthOperationCurrent(operation)
  useAuthStore.setState({ isRestoring: false })
}

export function finishLogin(): void {
  forgetSignInStarted()
  eventBus.emit('auth:login')
}

export function identityOf({ id, sessionIdentity }: SignedInUser): SessionIdentity | undefined {
  return sessionIdentity ? { userId: id, sessionIdentity } : undefined
}

/** A session whose tokens could not be stored goes on in memory while the write is tried again. */
function followUpCredentialWrite(stored: AuthPersistResult, session: AuthSession, operation: AuthOperation): void {
  if (stored.stage === 'skipped') return
  if (stored.ok) return trackWrite({ ...stored, errorCode: '' })
  log.warn('登录凭据本地安全存储未确认，降级为内存会话并后台重试持久化', {
    stage: stored.stage,
    errorCode: stored.errorCode,
  })
  trackWrite({ ...stored, fallback: 'memory_session' })
  retryPersistAuthCredentialsInBackground(session.token, session.refreshToken, operation, {
    onRecovered() {
      log.info('登录凭据后台重试持久化成功，恢复持久登录')
      trackWrite({ ok: true, stage: 'success', errorCode: 'RECOVERED_BY_RETRY' })
    },
    onGiveUp: (last) => trackWrite({ ...last, fallback: 'retry_exhausted' }),
  })
}

function trackWrite(outcome: AuthPersistResult & { fallback?: string }): void {
  void trackEvent(ANALYTICS_EVENTS.AUTH_TOKEN_PERSIST, 'error', { ...outcome })
}
