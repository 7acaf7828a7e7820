// The calls that open, renew and end a session.
import { t } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { raceWithTimeout } from '#packages/core/lifetime/raceWithTimeout.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { LEGAL_CONSENT_VERSIONS, type SessionMode, type SessionTokens } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_API_ROOT, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { pendingInvitationCode, readStoredAttribution } from '#services/attribution/storedAttribution.ts'
import {
  assertAuthOperationCurrent,
  currentUserId,
  isAuthOperationCurrent,
  joinAuthOperation,
  setAccessToken,
  setCookieSessionActive,
  setRefreshToken,
  usesCookieSessions,
  type AuthOperation,
} from '#services/auth/credentials.ts'
import { persistAuthCredentials, readRefreshToken } from '#services/auth/storage/persistAuthCredentials.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'
import { clientType, sessionHeaders } from '#services/http/operationsHeaders.ts'
import { validateAuthResponse, type AuthSession } from './authReplies.ts'

const OLDER_REGISTRATION_PATH = `${OPERATIONS_API_ROOT}/users/register`
/** How long a sign-in waits for the answer to the sign-out before it. */
const SIGN_OUT_PATIENCE_MS = 5000

export interface LoginCaptcha {
  captchaId: string
  x: number
  y?: number
}

export interface RegistrationForm {
  username: string
  code: string
  password: string
  confirmPassword: string
  invitationCode?: string
  captchaId?: string
  captchaX?: number
}

export interface CodeLoginOptions {
  /** The user has agreed to the legal texts, so an unknown account may be created. */
  acceptLegal?: boolean
  captchaId?: string
  captchaX?: number
}

export interface SocialCredential {
  provider: 'google' | 'apple'
  idToken: string
  nonce: string
  authorizationCode?: string
  fullName?: string
}

interface RefreshedToken {
  token: string
  sessionMode: SessionMode
}

/** Resolves once the service has answered the last sign-out, or can't be reached. */
let lastSignOut: Promise<unknown> = Promise.resolve()
let refreshInFlight: { operation: AuthOperation; result: Promise<RefreshedToken> } | undefined

onStartFresh(() => void (lastSignOut = Promise.resolve()))

export const sessionCalls = {
  login(account: string, password: string, captcha?: LoginCaptcha) {
    const solution = captcha && { captchaId: captcha.captchaId, captchaX: captcha.x, captchaY: captcha.y }
    const body = { account, password, clientType: clientType(), ...solution }
    return openSession(OPERATIONS_ROUTES.login, joinAuthOperation('login'), { body })
  },

  registerByEmail: (form: RegistrationForm & { email: string }) => register(OPERATIONS_ROUTES.registerByEmail, form),

  registerByPhone: (form: RegistrationForm & { phone: string }) => register(OPERATIONS_ROUTES.registerByPhone, form),

  /** The older form, without a verification code. The local service has no route for it. */
  register: (username: string, email: string, password: string, invitationCode?: string) =>
    register(OLDER_REGISTRATION_PATH, { username, email, password, invitationCode }),

  loginWithCode(account: string, code: string, { acceptLegal, captchaId, captchaX }: CodeLoginOptions = {}) {
    const body = {
      account,
      code,
      clientType: clientType(),
      ...(acceptLegal && { legalConsents: LEGAL_CONSENT_VERSIONS, invitationCode: pendingInvitationCode() }),
      ...(captchaId && captchaX !== undefined && { captchaId, captchaX }),
    }
    return openSession(OPERATIONS_ROUTES.loginWithCode, joinAuthOperation('code-login'), { body })
  },

  loginWithSocial(credential: SocialCredential, { acceptLegal }: { acceptLegal?: boolean } = {}) {
    const { provider, idToken, nonce, authorizationCode, fullName } = credential
    const body = {
      idToken,
      nonce,
      clientType: clientType(),
      invitationCode: pendingInvitationCode(),
      ...(acceptLegal && { legalConsents: LEGAL_CONSENT_VERSIONS }),
      ...(provider === 'apple' && { authorizationCode, fullName }),
    }
    return openSession(`${OPERATIONS_ROUTES.login}/${provider}`, joinAuthOperation('social-login'), { body })
  },

  bindPhone: (phone: string, code: string, operation: AuthOperation) =>
    openSession(OPERATIONS_ROUTES.bindPhone, operation, { requireAuth: true, body: { phone, code } }),

  async exchangeSsoHandoff(handoffToken: string): Promise<AuthSession> {
    const token = handoffToken.trim()
    if (!token) throw new Error(t('residualUi.auth.ssoInvalid'))
    const headers = sessionHeaders(token, null)
    return openSession(OPERATIONS_ROUTES.ssoExchange, joinAuthOperation('sso'), { headers })
  },

  /** Renews the token of the page's session. Callers at the same time share one request. */
  refreshToken(): Promise<RefreshedToken> {
    if (refreshInFlight && isAuthOperationCurrent(refreshInFlight.operation)) return refreshInFlight.result
    const operation = joinAuthOperation('refresh')
    const result = refreshOwnSession(operation).finally(() => {
      if (refreshInFlight?.operation === operation) refreshInFlight = undefined
    })
    refreshInFlight = { operation, result }
    return result
  },

  /** Gets a token of the session that another tab has put into the shared cookie. This page's own stays as it is. */
  async fetchSharedSessionToken(userId: string, operation: AuthOperation): Promise<string> {
    return (await requestTokens(userId, null, operation)).token
  },

  /**
   * Goes out at once and carries its own token, because the page leaves the session without waiting for the answer.
   * The user's id keeps a tab that has no token from ending the session of another user in the shared cookie.
   */
  async logout(token: string | null): Promise<void> {
    const answer = apiRequest(OPERATIONS_ROUTES.logout, {
      method: 'POST',
      headers: sessionHeaders(token),
      requireAuth: false,
      skipThrottle: true,
      keepalive: true,
    })
    lastSignOut = answer.catch(() => {})
    await answer
  },
}

/** Rejects as stale, rather than return a session, when a newer sign-in or a sign-out has begun meanwhile. */
export async function openSession(
  path: string,
  operation: AuthOperation,
  options: ApiRequestOptions,
): Promise<AuthSession> {
  const { signal } = operation
  // The answer to a sign-out deletes the browser's session cookie. A late one would delete that of the next user.
  if (usesCookieSessions()) await raceWithTimeout(lastSignOut, SIGN_OUT_PATIENCE_MS)
  const reply = await apiRequest(path, { method: 'POST', priority: 'high', requireAuth: false, signal, ...options })
  return validateAuthResponse(reply, operation)
}

function register(path: string, form: object): Promise<AuthSession> {
  const body = { ...form, legalConsents: LEGAL_CONSENT_VERSIONS, trackingContext: readStoredAttribution() }
  return openSession(path, joinAuthOperation('register'), { body })
}

async function refreshOwnSession(operation: AuthOperation): Promise<RefreshedToken> {
  const usedToken = usesCookieSessions() ? null : await readRefreshToken()
  assertAuthOperationCurrent(operation)
  const { token, refreshToken, sessionMode } = await requestTokens(currentUserId(), usedToken, operation)
  // The old refresh token works until the new pair is first used, so the pair is used only once it is stored.
  const stored = await persistAuthCredentials(token, refreshToken, operation)
  assertAuthOperationCurrent(operation)
  if (!stored.ok) {
    throw new HttpError(t('residualUi.auth.refreshStorageUnavailable'), {
      status: 503,
      code: 'AUTH_STORAGE_UNAVAILABLE',
    })
  }
  setAccessToken(token)
  setRefreshToken(refreshToken)
  setCookieSessionActive(sessionMode === 'cookie')
  return { token, sessionMode }
}

async function requestTokens(userId: string | null, refreshToken: string | null, operation: AuthOperation) {
  if (!refreshToken && !usesCookieSessions()) {
    const message = t('residualUi.auth.refreshCredentialMissing')
    throw new HttpError(message, { status: 401, code: 'REFRESH_CREDENTIAL_MISSING' })
  }
  const reply = await apiRequest(OPERATIONS_ROUTES.refresh, {
    method: 'POST',
    headers: sessionHeaders(null, userId),
    body: refreshToken ? { refreshToken } : undefined,
    requireAuth: false,
    signal: operation.signal,
  })
  assertAuthOperationCurrent(operation)
  return checkRefreshReply(isRecord(reply) ? reply : {})
}

function checkRefreshReply(reply: Record<string, unknown>): SessionTokens {
  const { sessionMode } = reply
  const token = trimmedText(reply['token'])
  const refreshToken = trimmedText(reply['refreshToken'])
  if (sessionMode === 'cookie' && usesCookieSessions() && token && reply['refreshToken'] === null) {
    return { sessionMode, token, refreshToken: null }
  }
  if (sessionMode === 'bearer' && !usesCookieSessions() && token && refreshToken) {
    return { sessionMode, token, refreshToken }
  }
  const message = t(
    sessionMode === 'cookie' ? 'residualUi.auth.refreshResponseMode' : 'residualUi.auth.refreshResponseIncomplete',
  )
  throw new HttpError(message, { code: 'INVALID_REFRESH_RESPONSE' })
}
