// How the page's session begins: by a hand-off link, or from what the last visit stored.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { HANDOFF_TOKEN_PATTERN, type SignedInUser } from '#packages/core/wire/accounts.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { buildAuthUser, type AuthUser } from '#services/auth/api/authReplies.ts'
import { updateUser, useAuthStore } from '#services/auth/AuthStore.ts'
import {
  assertAuthOperationCurrent,
  beginAuthOperation,
  currentAccessToken,
  isAuthOperationCurrent,
  setAccessToken,
  setRefreshToken,
  usesCookieSessions,
  type AuthOperation,
} from '#services/auth/credentials.ts'
import { isDefiniteRefusal } from '#services/auth/refreshAuthToken.ts'
import {
  persistAuthCredentials,
  readStoredAuthSession,
  retryPersistAuthCredentialsInBackground,
} from '#services/auth/storage/persistAuthCredentials.ts'
import { readRecordedUser, recordSession } from '#services/auth/storage/sessionRecord.ts'
import { abandonSession } from './clearAuthAndResetStores.ts'
import { applySession, finishLogin, identityOf, openWorkspace } from './completeLogin.ts'
import { askAboutHandoff, isHandoffExpected, takeHandoffToken } from './handoffLink.ts'
import { renewSessionToken } from './sessionLifecycle.ts'

/** The boot screen waits this long for the service. After that the page opens with what is stored. */
const CONFIRM_PATIENCE_MS = 3000
/**
 * A migration needs both entries. With one of them alone, migrateLegacyLoginCache returns early
 * and leaves it in place.
 */
const LEGACY_TOKEN_KEY = 'kestrune_token'
const LEGACY_USER_KEY = 'kestrune_user'

const log = createLogger('AuthStore')

/** Reads the stored record into the store at once, and resolves when the restore has ended. It never rejects. */
export async function restoreSession(): Promise<void> {
  // The steps down to the store update run without an await, so startSession, which does not wait
  // for the restore, returns with the store already filled.
  refuseTokenInQuery()
  const handoffToken = takeHandoffToken()
  // A sign-in or sign-out that begins later makes this operation stale. Code that resumes after an
  // await checks it before it touches the session.
  const operation = beginAuthOperation(handoffToken ? 'sso' : 'restore')
  const recordedUser = readRecordedUser()
  if (recordedUser) applySession({ user: recordedUser, token: null }, 'restore')
  // A legacy login is applied after the recorded user and takes precedence, so the id confirmed
  // below is the legacy one when both exist.
  const user = migrateLegacyLoginCache() ?? recordedUser
  useAuthStore.setState({ isHydrated: true, isRestoring: Boolean(user ?? handoffToken) })

  // True means that the hand-off has settled the session, either signed in or signed out again
  // after a late failure.
  if (handoffToken && (await restoreByHandoff(handoffToken, operation))) return
  // False also comes back when a newer operation has taken over, and then the stored session must
  // be left alone.
  if (!isAuthOperationCurrent(operation)) return
  // A declined hand-off with no stored user ends in the else branch, which takes back the
  // isRestoring that the token had set.
  if (user) await restoreStoredSession(user.id, operation)
  else useAuthStore.setState({ isRestoring: false })
}

/** Signs in with what older versions left in storage, and removes it. */
export function migrateLegacyLoginCache(): AuthUser | undefined {
  const token = deviceStore.get(LEGACY_TOKEN_KEY)
  const userText = deviceStore.get(LEGACY_USER_KEY)
  if (!token || !userText) return undefined
  // Both entries go before the text is parsed, so an unusable one is dropped once and does not
  // return at the next start.
  deviceStore.remove(LEGACY_TOKEN_KEY)
  deviceStore.remove(LEGACY_USER_KEY)

  const stored = parseJson(userText)
  if (!isRecord(stored) || !trimmedText(stored['id'])) {
    // Text that is not JSON gets the first message. Valid JSON without a usable id, such as
    // {"name":"Ada"}, gets the second.
    log.warn(stored === undefined ? '解析旧版用户数据失败: not JSON' : '旧版用户数据结构无效，已清除')
    return undefined
  }
  const text = (field: string) => trimmedText(stored[field])
  const { createdAt } = stored
  // An empty name with the nickname "Ada" gives "Ada". A numeric createdAt is kept as it is, while
  // text goes through Date.parse. Unreadable text gives NaN, which is falsy and becomes the
  // current time, and so does "1970-01-01", which parses to 0.
  const user: AuthUser = {
    id: text('id'),
    username: text('username'),
    nickname: text('name') || text('nickname') || text('username'),
    email: text('email'),
    phone: text('phone'),
    avatar: text('avatar'),
    createdAt: typeof createdAt === 'number' ? createdAt : Date.parse(text('createdAt')) || Date.now(),
    inviteCode: null,
  }
  applySession({ user, token }, 'restore')
  // The old entries are gone by now, so this record is what readRecordedUser can find on the next
  // visit.
  recordSession(user)
  log.info('旧版官网登录缓存迁移成功:', user.username)
  return user
}

/**
 * Drops the parameter without using its value. replaceState rewrites the current history entry, so
 * no entry is added and the other parameters stay.
 */
function refuseTokenInQuery(): void {
  const address = new URL(location.href)
  if (!address.searchParams.has('token')) return
  address.searchParams.delete('token')
  history.replaceState(history.state, '', address.href)
  log.warn('已拒绝 URL ?token= JWT 自动登录入口，并从地址栏清除 token 参数')
}

/** Resolves to false when the link was declined or refused, and the stored session should be tried. */
async function restoreByHandoff(handoffToken: string, operation: AuthOperation): Promise<boolean> {
  const mustAsk = !isHandoffExpected()
  // The pattern is tested first, so a malformed token is turned down without a question to the
  // user.
  if (!HANDOFF_TOKEN_PATTERN.test(handoffToken) || (mustAsk && !(await askAboutHandoff()))) return false
  let isApplied = false
  try {
    // The user may have taken long to answer, so the operation is checked again before the
    // exchange is sent.
    assertAuthOperationCurrent(operation)
    const session = await authApi.exchangeSsoHandoff(handoffToken)
    // A failed write is reported through ok, and the sign-in goes on in memory. A superseded write
    // also gives ok: false, which is why the operation is checked before ok is looked at.
    const { ok, stage, errorCode } = await persistAuthCredentials(session.token, session.refreshToken, operation)
    assertAuthOperationCurrent(operation)
    applySession(session, 'login')
    // This marks the point of no return. An earlier failure yields false and the stored session is
    // tried; a later one, for instance in openWorkspace, signs out and yields true.
    isApplied = true
    recordSession(session.user)
    if (!ok) {
      log.warn('SSO 会话凭据本地安全存储未确认，降级为内存会话并后台重试持久化', { stage, errorCode })
      retryPersistAuthCredentialsInBackground(session.token, session.refreshToken, operation)
    }
    await openWorkspace(session.user.id, operation)
    finishLogin()
    return true
  } catch (failure) {
    if (!isAuthOperationCurrent(operation)) return false
    log.warn('官网 SSO handoff 交换失败（无效或已过期），回退本地会话恢复:', messageOf(failure))
    // A user who was asked and agreed hears of the failure. Without a question it goes to the log
    // alone.
    if (mustAsk) notify.warning(describeHandoffFailure(failure))
    // The exchange has replaced the stored session's cookie or tokens, so there is nothing to fall back to.
    if (isApplied) await abandonSession(operation)
    return isApplied
  }
}

function describeHandoffFailure(failure: unknown): string {
  if (isDefiniteRefusal(failure)) return t('stateUi.auth.handoff.expired')
  return failure instanceof HttpError ? failure.message : t('stateUi.auth.actionFailed')
}

/**
 * Confirms the stored user and opens the workspace. A missing profile means that the service gave
 * no usable answer, and the workspace then opens as unreachable. A rejection, from openWorkspace
 * too, signs the page out.
 */
async function restoreStoredSession(userId: string, operation: AuthOperation): Promise<void> {
  try {
    const profile = await confirmUnlessUnreachable(userId, operation)
    assertAuthOperationCurrent(operation)
    if (profile) updateUser(userId, buildAuthUser(profile))
    await openWorkspace(userId, operation, profile && identityOf(profile), { isUnreachable: !profile })
  } catch (failure) {
    if (!isAuthOperationCurrent(operation)) return
    log.warn('The stored session could not be restored:', messageOf(failure))
    await abandonSession(operation)
  }
}

/** Rejects only when the service refuses. A service that is down or slow says nothing about the session. */
async function confirmUnlessUnreachable(userId: string, operation: AuthOperation): Promise<SignedInUser | undefined> {
  try {
    // The timeout ends the waiting but not the work, because confirmSession gets no signal. A
    // profile that arrives after 3500 ms is discarded, though tokens loaded or renewed on the way
    // remain.
    return await unlessAborted(confirmSession(userId, operation), AbortSignal.timeout(CONFIRM_PATIENCE_MS))
  } catch (failure) {
    // A 409 is passed on like a definite refusal and so ends the session, whereas a timeout
    // becomes undefined and keeps it.
    const isAnotherUser = failure instanceof HttpError && failure.status === 409
    if (isDefiniteRefusal(failure) || isAnotherUser) throw failure
    return undefined
  }
}

/**
 * Tries the token at hand, then renews once if there was none or the service answered 401. A
 * second 401 is not caught here and reaches the caller.
 */
async function confirmSession(userId: string, operation: AuthOperation): Promise<SignedInUser> {
  if (!usesCookieSessions() && !currentAccessToken()) await loadStoredTokens(operation)
  const token = currentAccessToken()
  try {
    if (token) return await authApi.getSessionUser(userId, token, operation)
  } catch (failure) {
    if (!(failure instanceof HttpError && failure.status === 401)) throw failure
  }
  assertAuthOperationCurrent(operation)
  return authApi.getSessionUser(userId, await renewSessionToken(), operation)
}

async function loadStoredTokens(operation: AuthOperation): Promise<void> {
  const pair = await readStoredAuthSession()
  // The storage read may outlast the operation, and its pair must not overwrite the credentials of
  // a newer session.
  assertAuthOperationCurrent(operation)
  // Another call may have refreshed during the read, and its pair is the newer one.
  if (!pair || currentAccessToken()) return
  setAccessToken(pair.accessToken)
  setRefreshToken(pair.refreshToken)
  useAuthStore.setState({ token: pair.accessToken })
}
