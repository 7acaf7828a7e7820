/*
 * Gathers the session calls, the WeChat calls and the remaining account calls into one client
 * object. Calls that must work without a session spread `PUBLIC` into their options, and the
 * others leave `requireAuth` at the default of `apiRequest`. Users, tickets, nonces and handoff
 * tokens are checked before they are returned, while other replies are only given a type, which
 * checks nothing at run time. Reads of the signed-in user are also tied to an auth operation, so a
 * reply that comes after the operation has lost its place is rejected.
 */
import { t } from '#app/i18n/i18n.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type {
  CodePurpose,
  DataExport,
  DataTicket,
  NotificationPreference,
  SignedInUser,
  SliderChallenge,
} from '#packages/core/wire/accounts.ts'
import type { DistributorCentreInfo } from '#packages/core/wire/distributor.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { assertAuthOperationCurrent, joinAuthOperation, type AuthOperation } from '#services/auth/credentials.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'
import { sessionHeaders } from '#services/http/operationsHeaders.ts'
import { buildAuthUser, checkServiceUser, type AuthUser } from './authReplies.ts'
import { sessionCalls } from './sessionCalls.ts'
import { wechatCalls } from './wechatCalls.ts'

/** For calls that somebody is waiting for in a form, signed in or not. */
const PUBLIC: ApiRequestOptions = { requireAuth: false, priority: 'high' }

const EXPORT_TIMEOUT_MS = 120_000

/**
 * The client of the service's account routes. Every failure is thrown with a text for the user. Screens use the
 * functions in `actions/`, which also change the session and return their failures as records.
 */
export const authApi = {
  ...sessionCalls,
  ...wechatCalls,

  sendVerificationCode,

  // Differs from `sendVerificationCode` only in that the purpose may be left out.
  sendContactVerificationCode: (target: string, purpose: CodePurpose = 'verify_contact') =>
    sendVerificationCode(target, purpose),

  /** The code stays good for the call that it was sent for. */
  async verifyContactCode(target: string, code: string, purpose: CodePurpose): Promise<void> {
    await apiRequest(OPERATIONS_ROUTES.verifyCode, { ...PUBLIC, method: 'POST', body: { target, code, purpose } })
  },

  getLoginCaptcha: getCaptcha,

  getRegistrationSliderCaptcha: getCaptcha,

  // `URLSearchParams` escapes the name, so 'a&b' is sent as `username=a%26b` and can't add a
  // second parameter.
  checkUsername: (username: string) =>
    apiRequest<{ available: boolean }>(
      `${OPERATIONS_ROUTES.checkUsername}?${new URLSearchParams({ username })}`,
      PUBLIC,
    ),

  // Works without a session, because the code stands as proof in place of the current password
  // that `changePassword` sends.
  async resetPassword(account: string, code: string, newPassword: string): Promise<void> {
    await apiRequest(OPERATIONS_ROUTES.resetPassword, {
      ...PUBLIC,
      method: 'POST',
      body: { account, code, newPassword },
    })
  },

  async changePassword(currentPassword: string, newPassword: string): Promise<void> {
    await apiRequest(OPERATIONS_ROUTES.password, { method: 'PUT', body: { currentPassword, newPassword } })
  },

  // The default is evaluated on each call, so a call without an argument joins a 'profile'
  // operation of its own. Pass an operation to make the read part of a longer flow.
  async getProfile(operation = joinAuthOperation('profile')): Promise<AuthUser> {
    return buildAuthUser(await readSignedInUser(operation))
  },

  /** Reads `users/me` with a token that need not be the page's yet. A refusal therefore neither refreshes nor ends anything. */
  getSessionUser: (userId: string, token: string, operation: AuthOperation) =>
    readSignedInUser(operation, { requireAuth: false, noRetry: true, headers: sessionHeaders(token, userId) }),

  async updateProfile(changes: { name: string }): Promise<AuthUser> {
    // The check comes first because `buildAuthUser` relies on an id: it is the last fallback for
    // the username.
    return buildAuthUser(checkServiceUser(await apiRequest(OPERATIONS_ROUTES.me, { method: 'PATCH', body: changes })))
  },

  // A reply without a usable ticket gives null, but a failed request still rejects, so callers
  // have to handle both.
  async fetchDataTicket({ signal }: { signal?: AbortSignal } = {}): Promise<DataTicket | null> {
    const reply = await apiRequest(OPERATIONS_ROUTES.dataTicket, { method: 'POST', signal })
    // The empty record lets a null or plain text reply end as "no ticket" instead of throwing
    // while it is taken apart.
    const { ticket, expiresIn } = isRecord(reply) ? reply : {}
    if (typeof ticket !== 'string' || !ticket) return null
    return typeof expiresIn === 'number' ? { ticket, expiresIn } : { ticket }
  },

  /** Good for one sign-in with Google or Apple. */
  async getLoginNonce(): Promise<string> {
    const reply = await apiRequest(OPERATIONS_ROUTES.loginNonce, { ...PUBLIC, method: 'POST' })
    // Trimmed before the check, so a nonce of spaces alone is refused as missing.
    const nonce = trimmedText(isRecord(reply) && reply['nonce'])
    if (!nonce) throw new Error(t('residualUi.auth.responseInvalid'))
    return nonce
  },

  async fetchSsoHandoff(): Promise<{ token: string }> {
    const reply = await apiRequest(OPERATIONS_ROUTES.ssoHandoff, { method: 'POST', priority: 'high' })
    const token = trimmedText(isRecord(reply) && reply['token'])
    // Fails here rather than hand out an empty token, which `exchangeSsoHandoff` would refuse
    // later.
    if (!token) throw new Error(t('residualUi.auth.ssoNoToken'))
    return { token }
  },

  getNotificationPreference: () => apiRequest<NotificationPreference>(OPERATIONS_ROUTES.notificationPreference),

  updateNotificationPreference: (body: NotificationPreference) =>
    apiRequest<NotificationPreference>(OPERATIONS_ROUTES.notificationPreference, { method: 'PUT', body }),

  requestDataExport: (body: { allowPartial: boolean }) =>
    apiRequest<DataExport>(OPERATIONS_ROUTES.dataExport, { method: 'POST', body, timeoutMs: EXPORT_TIMEOUT_MS }),

  /** Resolves to null for a staff account. */
  async getDistributorCenter(): Promise<DistributorCentreInfo | null> {
    // An undefined reply becomes null, so callers have one empty value to test for.
    return (await apiRequest<DistributorCentreInfo | undefined>(OPERATIONS_ROUTES.distributor)) ?? null
  },
}

async function sendVerificationCode(target: string, purpose: CodePurpose): Promise<void> {
  await apiRequest(OPERATIONS_ROUTES.sendCode, { ...PUBLIC, method: 'POST', body: { target, purpose } })
}

/**
 * Must stay a function declaration, like `sendVerificationCode`: `authApi` reads both while the
 * module loads, before this point is reached.
 */
function getCaptcha(): Promise<SliderChallenge> {
  // A challenge from the browser's cache could be one that was already used, so each call asks the
  // service.
  return apiRequest(OPERATIONS_ROUTES.captcha, { ...PUBLIC, cache: 'no-store' })
}

async function readSignedInUser(operation: AuthOperation, options?: ApiRequestOptions): Promise<SignedInUser> {
  // `options` comes last, so `getSessionUser` can set its own headers and turn off `requireAuth`.
  // A `signal` or `cache` passed in it would replace the ones given here.
  const reply = await apiRequest(OPERATIONS_ROUTES.me, { cache: 'no-store', signal: operation.signal, ...options })
  // The signal can't stop a reply that has already arrived. Without this check, the user of an
  // earlier session could be returned after a newer sign-in has begun.
  assertAuthOperationCurrent(operation)
  // Only the record and its id have been checked, and the cast vouches for the other fields.
  return checkServiceUser(reply) as SignedInUser
}
