// Signing in with WeChat, and linking it to an account. These actions return their failures and never reject.
import { tabStore } from '#app/platform/browserStores.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { markAttributionPending } from '#services/attribution/installAttribution.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import {
  APP_PATH,
  WECHAT_BOUND_EVENT,
  WECHAT_FRESH_ACCOUNT_KEY,
  WECHAT_LINK_PENDING_KEY,
  WECHAT_OAUTH_PENDING_KEY,
  WECHAT_OAUTH_RETURN_TO_KEY,
  type ClaimCredential,
  type WechatFlow,
} from '#services/auth/api/wechatCalls.ts'
import { updateUser, useAuthStore } from '#services/auth/AuthStore.ts'
import { beginAuthOperation, currentUserId, type AuthOperation } from '#services/auth/credentials.ts'
import { isWechatBrowser } from '#services/config/shell.ts'
import { hasErrorCode } from '#services/http/failures.ts'
import { failedResult, giveUp, runSignIn, type AuthActionResult } from './runSignIn.ts'

export type WechatRelayLoginResult =
  | { status: 'pending' | 'expired' | 'confirmed' }
  | { status: 'failed'; error?: string; retryable: boolean }

export function preferredWechatFlow(): WechatFlow {
  return isWechatBrowser() ? 'official' : 'website'
}

/** On success the page is leaving for WeChat, and `isLoading` stays true. */
export function loginWithWechat(): Promise<AuthActionResult> {
  useAuthStore.setState({ isLoading: true })
  // The API function is passed uncalled, because `leaveForWechat` first begins the operation that
  // it needs.
  return leaveForWechat(authApi.startWechatLogin)
}

export function loginWithWechatOfficial(): Promise<AuthActionResult> {
  useAuthStore.setState({ isLoading: true })
  return leaveForWechat(authApi.startWechatOfficialLogin, authApi.startWechatLogin)
}

export async function startWechatLink(): Promise<AuthActionResult> {
  // `linkBy` fixes the flow and leaves the operation open, which gives the shape that
  // `leaveForWechat` expects. In WeChat's own browser the official flow comes first and the
  // website flow is the fallback.
  const linkBy = (flow: WechatFlow) => (operation: AuthOperation) => authApi.startWechatLink(flow, operation)
  const result = await leaveForWechat(linkBy(preferredWechatFlow()), linkBy('website'))
  // After a success the mark stays for the way back from WeChat. After a failure nobody is
  // leaving, and it would be taken for a link still under way.
  if (!result.success) tabStore.remove(WECHAT_LINK_PENDING_KEY)
  return result
}

export async function completeWechatLink(code: string, state: string, flow?: WechatFlow): Promise<AuthActionResult> {
  // Read before the request, so the flag goes to the user who was signed in when the link was
  // completed, even if another has taken over by the time the reply comes.
  const userId = currentUserId()
  try {
    const { returnTo } = await authApi.completeWechatLink(code, state, flow)
    if (userId) updateUser(userId, { wechatBound: true })
    return { success: true, returnTo }
  } catch (failure) {
    return failedResult(failure)
  }
}

export async function completeWechatLogin(code: string, state: string, flow?: WechatFlow): Promise<AuthActionResult> {
  // Filled from inside the callback, because `runSignIn` returns the result of the sign-in and not
  // the service's reply.
  let outcome: Pick<AuthActionResult, 'wechatPending' | 'registered' | 'returnTo'> = {}
  const result = await runSignIn('wechat', async (operation) => {
    const reply = await authApi.completeWechatLogin(code, state, operation, flow)
    // Without an issued session `registered` is false, so neither the attribution nor the mark of
    // a fresh account is set.
    const registered = reply.sessionIssued && reply.registered
    outcome = { wechatPending: reply.wechatPending, registered, returnTo: reply.returnTo }
    if (registered) markAttributionPending()
    // Undefined tells `runSignIn` that there is no session to apply. It then keeps the present
    // state and still reports success.
    return reply.sessionIssued ? reply : undefined
  })
  // The marks below are written after the session has been applied, so a failed or overtaken
  // callback leaves none of them.
  if (!result.success) return result

  if (outcome.wechatPending) {
    tabStore.set(WECHAT_OAUTH_PENDING_KEY, '1')
    // An address outside the app is replaced: "//evil.example" doesn't start with "/app/", so
    // "/app/" is stored.
    tabStore.set(WECHAT_OAUTH_RETURN_TO_KEY, outcome.returnTo?.startsWith(APP_PATH) ? outcome.returnTo : APP_PATH)
  }
  if (outcome.registered) tabStore.set(WECHAT_FRESH_ACCOUNT_KEY, '1')
  return { success: true, ...outcome }
}

export async function claimExistingWechat(account: string, credential: ClaimCredential): Promise<AuthActionResult> {
  const result = await runSignIn('claim', async (operation) => {
    // A refused claim rejects here, before the marks are removed, so the question stays open for
    // another try.
    const session = await authApi.claimExistingWechat(account, credential, operation)
    // The change of user mounts the page's dialogs anew, and these flags would open the question again.
    for (const key of [WECHAT_FRESH_ACCOUNT_KEY, WECHAT_OAUTH_PENDING_KEY, WECHAT_OAUTH_RETURN_TO_KEY]) {
      tabStore.remove(key)
    }
    return session
  })
  // Sent after `runSignIn` has finished, so listeners find the claimed account already in place.
  if (result.success) window.dispatchEvent(new Event(WECHAT_BOUND_EVENT))
  return result
}

/** Polling begins no operation, so it can run beside a form. Only a confirmed relay starts a sign-in. */
export async function pollWechatRelayLogin(relayId: string, pollToken: string): Promise<WechatRelayLoginResult> {
  try {
    const poll = await authApi.pollWechatRelay(relayId, pollToken)
    // Any other status than these two counts as still waiting, so "scanned" becomes "pending".
    if (poll.status !== 'confirmed') return { status: poll.status === 'expired' ? 'expired' : 'pending' }
    const result = await runSignIn('wechatRelay', (operation) => authApi.completeWechatRelaySession(poll, operation))
    // `runSignIn` returns its failures, so they end here and not in the `catch`. They are final
    // whatever the cause, even a lost connection.
    return result.success ? { status: 'confirmed' } : { status: 'failed', error: result.error, retryable: false }
  } catch (failure) {
    // What isn't an `HttpError`, a status from 500 up, and 0, 408 or 429 may pass, so the caller
    // can poll again. A 400 such as "WECHAT_RELAY_USED" is final.
    const retryable = !(failure instanceof HttpError) || failure.status >= 500 || [0, 408, 429].includes(failure.status)
    return { status: 'failed', error: messageOf(failure), retryable }
  }
}

type WechatStart = (operation: AuthOperation) => Promise<void>

/** `fallBack` is tried when the service has no official account to sign in through. */
async function leaveForWechat(start: WechatStart, fallBack?: WechatStart): Promise<AuthActionResult> {
  // One operation covers both attempts, so the fallback doesn't supersede the start it replaces.
  const operation = beginAuthOperation('wechat-login')
  try {
    // This `catch` belongs to the first start. If `fallBack` fails as well, its rejection goes to
    // the outer one.
    await start(operation).catch((failure: unknown) => {
      if (!fallBack || !hasErrorCode(failure, 'WECHAT_OFFICIAL_OAUTH_UNAVAILABLE')) throw failure
      return fallBack(operation)
    })
    return { success: true }
  } catch (failure) {
    // Settles the state again, which takes back the `isLoading` set by the callers, unless a newer
    // operation has taken over.
    return giveUp(operation, failure)
  }
}
