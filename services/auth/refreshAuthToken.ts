// One refresh of the access token at a time, shared by everybody who met a 401. The session lifecycle registers how
// to refresh and what to do when the service refuses, because both need the HTTP client, which needs this module.
import type { SessionEndCode } from '#packages/core/accounts/errorCodes.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { toSessionEndCode } from './authEvents.ts'
import {
  currentAccessToken,
  currentSessionEpoch,
  isAuthOperationCurrent,
  isSignedIn,
  joinAuthOperation,
  setAccessToken,
  usesCookieSessions,
  type AuthOperation,
} from './credentials.ts'

/** How long nobody asks again. A service that did not answer may be back at any moment. */
const COOL_DOWN_MS = { refused: 10_000, conflict: 2000, unanswered: 0 }

/** Resolves to the new access token. A cookie session has one too, for the data service, which gets no cookies. */
type TokenRefresher = () => Promise<string>
type RefreshFailureHandler = (cause: SessionEndCode) => void

let refresher: TokenRefresher | undefined
let onRefused: RefreshFailureHandler | undefined
let flight: { operation: AuthOperation; token: Promise<string | null> } | undefined
let lastFailure: { reason: keyof typeof COOL_DOWN_MS; sessionEpoch: number; at: number } | undefined

onStartFresh(() => (refresher = onRefused = flight = lastFailure = undefined))

export function registerTokenRefresher(registered: TokenRefresher): void {
  refresher = registered
}

/** The handler runs only when the service refuses a refresh for good, not when it cannot be reached. */
export function registerRefreshFailureHandler(handler: RefreshFailureHandler): void {
  onRefused = handler
}

/** Resolves to the new access token, or to null when nobody is signed in or the refresh fails. It never rejects. */
export async function refreshAuthToken(): Promise<string | null> {
  if (!isSignedIn()) return null
  if (!refresher) {
    onRefused?.('SESSION_EXPIRED')
    return null
  }
  if (flight && isAuthOperationCurrent(flight.operation)) return flight.token
  if (lastFailure && isCoolingDown(lastFailure.reason)) return null

  const operation = joinAuthOperation('refresh')
  const token = refresh(refresher, operation).finally(() => {
    if (flight?.operation === operation) flight = undefined
  })
  flight = { operation, token }
  return token
}

/** Resolves to the token at hand, else to a refreshed one. */
export async function obtainAccessToken(signal?: AbortSignal): Promise<string | null> {
  return currentAccessToken() ?? forceFreshAccessToken(signal)
}

/** Resolves to null as soon as the signal fires. The refresh goes on for its other callers. */
export async function forceFreshAccessToken(signal?: AbortSignal): Promise<string | null> {
  return signal?.aborted ? null : unlessAborted(refreshAuthToken(), signal).catch(() => null)
}

/** Whether a refresh has just found another user's session in the cookie. That tab's record will move this one. */
export function isRefreshInConflict(): boolean {
  return isCoolingDown('conflict')
}

/** Whether there is no token because the service did not answer, which says nothing about the session. */
export function isRefreshUnanswered(): boolean {
  return failedWith('unanswered')
}

/** Tells a refusal by the service from a failure that says nothing about the session. */
export function isDefiniteRefusal(failure: unknown): failure is HttpError {
  // An answer that is not JSON comes from a proxy or a captive portal, which knows nothing of the session.
  return failure instanceof HttpError && [401, 403].includes(failure.status) && failure.code !== 'INVALID_JSON'
}

async function refresh(run: TokenRefresher, operation: AuthOperation): Promise<string | null> {
  try {
    const token = await run()
    if (!isAuthOperationCurrent(operation)) return null
    lastFailure = undefined
    setAccessToken(token)
    eventBus.emit('auth:token-refreshed')
    eventBus.emit('auth:ws-auth-invalidated', {
      reason: usesCookieSessions() ? 'cookie-session-refreshed' : 'bearer-token-refreshed',
    })
    return token
  } catch (failure) {
    if (isAuthOperationCurrent(operation)) noteFailure(failure)
    return null
  }
}

function noteFailure(failure: unknown): void {
  const isConflict = failure instanceof HttpError && failure.status === 409
  const reason = isDefiniteRefusal(failure) ? 'refused' : isConflict ? 'conflict' : 'unanswered'
  lastFailure = { reason, sessionEpoch: currentSessionEpoch(), at: Date.now() }
  if (isDefiniteRefusal(failure)) onRefused?.(toSessionEndCode(failure.code))
}

function failedWith(reason: keyof typeof COOL_DOWN_MS): boolean {
  return lastFailure?.reason === reason && lastFailure.sessionEpoch === currentSessionEpoch()
}

function isCoolingDown(reason: keyof typeof COOL_DOWN_MS): boolean {
  return failedWith(reason) && Date.now() < lastFailure!.at + COOL_DOWN_MS[reason]
}
