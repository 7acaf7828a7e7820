// Whose session this page holds, its tokens, and the two epochs that keep slow work from outliving it.
//
// The authentication epoch changes when a sign-in or sign-out begins, so that the newest one wins. The session epoch
// changes when the page's session is actually replaced or cleared. The HTTP client and the authentication store both
// build on this module, so it imports neither.
import { t } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isDesktopHost, isNativeShell } from '#services/config/shell.ts'
import { EventBus } from '#services/events/EventBus.ts'

export const AUTH_OPERATION_STALE = 'AUTH_OPERATION_STALE'
/** The customary status of a request that the client itself gave up. Nobody retries it or reads it as a refusal. */
const CLIENT_CLOSED_STATUS = 499

export interface AuthOperation {
  readonly kind: string
  readonly epoch: number
  /** Fires when a newer operation begins. */
  readonly signal: AbortSignal
  /** The session that a joined operation works for. One that was begun may replace the session, and has none. */
  readonly sessionEpoch?: number
}

interface Credentials {
  userId: string | null
  accessToken: string | null
  refreshToken: string | null
  isCookieSessionActive: boolean
}

const SIGNED_OUT: Credentials = { userId: null, accessToken: null, refreshToken: null, isCookieSessionActive: false }

let credentials = { ...SIGNED_OUT }
let sessionEpoch = 0
let authEpoch = 0
let operations = new AbortController()
const announcements = new EventBus<{ identity: string }>()

onStartFresh(() => {
  beginAuthOperation('session-invalidated')
  clearInMemoryCredentials()
  announcements.clear()
})

/** True as soon as a stored session is being restored, which may be before it has a token. */
export function isSignedIn(): boolean {
  return credentials.userId !== null
}

export function currentUserId(): string | null {
  return credentials.userId
}

export function currentAccessToken(): string | null {
  return credentials.accessToken
}

export function currentRefreshToken(): string | null {
  return credentials.refreshToken
}

export function setAccessToken(token: string | null): void {
  credentials.accessToken = token
}

export function setRefreshToken(token: string | null): void {
  credentials.refreshToken = token
}

/** Browsers keep their session in a cookie. The desktop and the phone hold a refresh token and send no cookies. */
export function usesCookieSessions(): boolean {
  return !isDesktopHost() && !isNativeShell()
}

export function isCookieSessionActive(): boolean {
  return credentials.isCookieSessionActive
}

export function setCookieSessionActive(isActive: boolean): void {
  credentials.isCookieSessionActive = isActive
}

/** Replaces user and tokens in one step, so that no call can pair one user's data with another's token. */
export function adoptCredentials(userId: string, accessToken: string | null, refreshToken: string | null = null): void {
  credentials = { userId, accessToken, refreshToken, isCookieSessionActive: usesCookieSessions() }
  sessionEpoch++
}

export function clearInMemoryCredentials(): void {
  credentials = { ...SIGNED_OUT }
  sessionEpoch++
}

export function currentSessionEpoch(): number {
  return sessionEpoch
}

/** The listener runs after every sign-in, sign-out and change of account, and gets the reason. */
export function subscribeAuthIdentityChange(listener: (reason: string) => void): Release {
  return announcements.on('identity', listener)
}

export function announceAuthIdentityChange(reason: string): void {
  announcements.emit('identity', reason)
}

/** Begins an operation that supersedes every earlier one. */
export function beginAuthOperation(kind: string): AuthOperation {
  const superseded = operations
  operations = new AbortController()
  const operation = { kind, epoch: ++authEpoch, signal: operations.signal }
  superseded.abort()
  return operation
}

/**
 * Supersedes nothing. The operation also goes stale when the session changes within its epoch: otherwise a refresh
 * for A that began while B's sign-in was under way could put A's token into B's session.
 */
export function joinAuthOperation(kind: string): AuthOperation {
  return { kind, epoch: authEpoch, signal: operations.signal, sessionEpoch }
}

export function isAuthOperationCurrent(operation: AuthOperation): boolean {
  return operation.epoch === authEpoch && (operation.sessionEpoch ?? sessionEpoch) === sessionEpoch
}

export function assertAuthOperationCurrent(operation: AuthOperation): void {
  if (!isAuthOperationCurrent(operation)) throw staleFailure()
}

export function staleFailure(): HttpError {
  return new HttpError(t('stateUi.auth.superseded'), { status: CLIENT_CLOSED_STATUS, code: AUTH_OPERATION_STALE })
}
