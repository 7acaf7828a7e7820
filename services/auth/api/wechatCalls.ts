// Signing in with WeChat: by a round trip of this browser, or by a relay, whose QR code is confirmed on a phone.
import { t } from '#app/i18n/i18n.ts'
import { tabStore } from '#app/platform/browserStores.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { LEGAL_CONSENT_VERSIONS } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { pendingInvitationCode } from '#services/attribution/storedAttribution.ts'
import { assertAuthOperationCurrent, joinAuthOperation, type AuthOperation } from '#services/auth/credentials.ts'
import { noteSignInStarted } from '#services/auth/session/handoffLink.ts'
import { keepLeftAddress } from '#services/auth/leftAddress.ts'
import { httpOriginOf } from '#services/config/address.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'
import { sessionHeaders } from '#services/http/operationsHeaders.ts'
import { validateAuthResponse, type AuthSession } from './authReplies.ts'
import { openSession } from './sessionCalls.ts'

/** Sent on the window when the WeChat identity of this session has come to belong to an existing account. */
export const WECHAT_BOUND_EVENT = 'ks-wechat-bound'
/** Set in this tab while a round trip links WeChat to an account. The callback page reads it to tell that from a sign-in. */
export const WECHAT_LINK_PENDING_KEY = 'ks_wechat_link_pending'
export const WECHAT_OAUTH_PENDING_KEY = 'ks_wechat_oauth_pending'
export const WECHAT_OAUTH_RETURN_TO_KEY = 'ks_wechat_oauth_return_to'
export const WECHAT_FRESH_ACCOUNT_KEY = 'ks_wechat_fresh_account'

export const APP_PATH = '/app/'
/** WeChat carries no longer `state` through a round trip. */
const MAX_RETURN_PATH_LENGTH = 128

/** "official" is the sign-in through the official account, inside WeChat's own browser. */
export type WechatFlow = 'website' | 'official'

const ROOT = OPERATIONS_ROUTES.wechat
const FLOW_ROOTS: Record<WechatFlow, string> = { website: ROOT, official: `${ROOT}/official` }
const CALLBACKS: Record<WechatFlow, string> = {
  website: OPERATIONS_ROUTES.wechatCallback,
  official: `${FLOW_ROOTS.official}/callback`,
}

type WechatCallbackResult = { wechatPending: boolean; returnTo: string | null } & (
  | { sessionIssued: false; intent: 'link' | 'login' }
  | ({ sessionIssued: true; registered: boolean } & AuthSession)
)

export type ClaimCredential = { code: string } | { password: string }

interface WechatRelay {
  relayId: string
  pollToken: string
  /** A path under this origin. */
  confirmPath: string
  /** The lifetime in seconds. */
  expiresIn: number
}

/** A confirmed poll also carries the fields of a session. */
interface WechatRelayPoll {
  status: 'pending' | 'expired' | 'confirmed'
}

export const wechatCalls = {
  startWechatLogin: (operation: AuthOperation) => startWechatOAuth('website', operation),

  startWechatOfficialLogin: (operation: AuthOperation) => startWechatOAuth('official', operation),

  startWechatLink(flow: WechatFlow, operation: AuthOperation) {
    tabStore.set(WECHAT_LINK_PENDING_KEY, '1')
    return startWechatOAuth(flow, operation, { link: true })
  },

  /** A session with `wechatPending` belongs to a placeholder account, which still waits for a phone or a claim. */
  async completeWechatLogin(
    code: string,
    state: string,
    operation = joinAuthOperation('wechat-login'),
    flow: WechatFlow = 'website',
  ): Promise<WechatCallbackResult> {
    const options = { requireAuth: false, signal: operation.signal }
    const reply = await callBack(CALLBACKS[flow], code, state, options)
    const fields = isRecord(reply) ? reply : {}
    const common = { wechatPending: fields['wechatPending'] === true, returnTo: trimmedText(fields['state']) || null }
    if (common.wechatPending && !('user' in fields)) {
      assertAuthOperationCurrent(operation)
      return { ...common, sessionIssued: false, intent: fields['intent'] === 'link' ? 'link' : 'login' }
    }
    const session = validateAuthResponse(reply, operation)
    return { ...common, ...session, sessionIssued: true, registered: fields['registered'] === true }
  },

  async completeWechatLink(code: string, state: string, flow: WechatFlow = 'website') {
    const reply = await callBack(`${FLOW_ROOTS[flow]}/link/callback`, code, state)
    if (!isRecord(reply) || reply['wechatPending'] !== true || reply['intent'] !== 'link') {
      throw new Error(t('accountUi.auth.link.failed'))
    }
    await apiRequest(`${ROOT}/link`, { method: 'POST' })
    return { returnTo: trimmedText(reply['state']) || null }
  },

  claimExistingWechat(account: string, credential: ClaimCredential, operation = joinAuthOperation('login')) {
    const proof = 'code' in credential ? { code: credential.code.trim() } : { password: credential.password }
    const body = { account: account.trim(), ...proof }
    return openSession(`${ROOT}/claim-existing`, operation, { headers: sessionHeaders(), body })
  },

  async dismissPendingWechat(): Promise<void> {
    await apiRequest(`${ROOT}/dismiss`, { method: 'POST' })
  },

  createWechatRelay: () => callRelay<WechatRelay>('create'),

  getWechatRelayMiniLinks: (relayId: string) => callRelay<{ scheme?: string; urlLink?: string }>('links', { relayId }),

  pollWechatRelay: (relayId: string, pollToken: string) => callRelay<WechatRelayPoll>('poll', { relayId, pollToken }),

  completeWechatRelaySession: async (confirmed: WechatRelayPoll, operation: AuthOperation) =>
    validateAuthResponse(confirmed, operation),

  /** For visitors too, who are then asked to sign in. */
  inspectWechatRelay: (reference: string) =>
    callRelay<{ device: string; sameNetwork: boolean; status: string }>('inspect', { reference }),

  confirmWechatRelay: (reference: string) => callRelay<void>('confirm', { reference }, { requireAuth: true }),

  cancelWechatRelay: (reference: string) => callRelay<void>('cancel', { reference }, { requireAuth: true }),
}

/** Sends the page to WeChat. It resolves while the page is leaving. */
export async function startWechatOAuth(
  flow: WechatFlow,
  operation: AuthOperation,
  { link = false, returnTo = currentReturnPath() }: { link?: boolean; returnTo?: string } = {},
): Promise<void> {
  if (!link) tabStore.remove(WECHAT_LINK_PENDING_KEY)
  const invitationCode = pendingInvitationCode()
  const query = new URLSearchParams({
    termsOfServiceVersion: LEGAL_CONSENT_VERSIONS.TERMS_OF_SERVICE,
    privacyPolicyVersion: LEGAL_CONSENT_VERSIONS.PRIVACY_POLICY,
    legalDisclaimerVersion: LEGAL_CONSENT_VERSIONS.LEGAL_DISCLAIMER,
    state: returnTo,
    ...(link ? { intent: 'link' } : invitationCode && { invitationCode }),
  })
  const reply = await apiRequest(`${FLOW_ROOTS[flow]}/authorize?${query}`, {
    requireAuth: link,
    signal: operation.signal,
  })
  assertAuthOperationCurrent(operation)
  const url = trimmedText(isRecord(reply) && reply['url'])
  if (!httpOriginOf(url)) throw new Error(t('residualUi.auth.wechatUnavailable'))
  if (!link) {
    noteSignInStarted()
    keepLeftAddress()
  }
  location.assign(url)
}

function currentReturnPath(): string {
  const path = location.pathname + location.search + location.hash
  return path.startsWith(APP_PATH) && path.length <= MAX_RETURN_PATH_LENGTH ? path : APP_PATH
}

/** WeChat's code works once, so the request is never repeated. */
function callBack(path: string, code: string, state: string, options?: ApiRequestOptions): Promise<unknown> {
  const query = new URLSearchParams({ code: code.trim(), state: state.trim() })
  return apiRequest(`${path}?${query}`, { noRetry: true, ...options })
}

/** The relay's secrets travel in the body, which keeps them out of logged addresses. */
function callRelay<Reply>(action: string, body?: object, { requireAuth = false } = {}): Promise<Reply> {
  return apiRequest(`${ROOT}/relay/${action}`, { method: 'POST', body, requireAuth })
}
