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

const COOL_DOWN_MS = { refused: 10_000, conflict: 2000 }

/** Resolves to the new access token. A cookie session has one too, for the data service, which gets no cookies. */
type TokenRefresher = () => Promise<string>
type RefreshFailureHandler = (cause: SessionEndCode) => void

let refresher: TokenRefresher | undefined
let onRefused: RefreshFailureHandler | undefined
let flight: { operation: AuthOperation; token: Promise<string | null> } | undefined
let coolDown: { reason: keyof typeof COOL_DOWN_MS; sessionEpoch: number; until: number } | undefined

onStartFresh(() => (refresher = onRefused = flight = coolDown = undefined))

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
  if (coolDownReason()) return null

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
  return coolDownReason() === 'conflict'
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
  if (isDefiniteRefusal(failure)) {
    startCoolDown('refused')
    onRefused?.(toSessionEndCode(failure.code))
  } else if (failure instanceof HttpError && failure.status === 409) {
    startCoolDown('conflict')
  }
}

function startCoolDown(reason: keyof typeof COOL_DOWN_MS): void {
  coolDown = { reason, sessionEpoch: currentSessionEpoch(), until: Date.now() + COOL_DOWN_MS[reason] }
}

function coolDownReason(): keyof typeof COOL_DOWN_MS | undefined {
  return coolDown?.sessionEpoch === currentSessionEpoch() && Date.now() < coolDown.until ? coolDown.reason : undefined
}
