// Follows the sign-ins of other tabs through the stored session record. A sign-out is not followed: this tab keeps its
// session until the service refuses it.
import { isValidAuthStorageRecord } from '#packages/core/accounts/isValidAuthStorageRecord.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import type { ServiceUser } from '#packages/core/wire/accounts.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { buildAuthUser, type AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { assertAuthOperationCurrent, beginAuthOperation, isAuthOperationCurrent } from '#services/auth/credentials.ts'
import { AUTH_STORAGE_KEY, signedInUserOf } from '#services/auth/storage/sessionRecord.ts'
import { abandonSession } from './clearAuthAndResetStores.ts'
import { applySession, identityOf, openWorkspace, settleWorkspace } from './completeLogin.ts'

const PROFILE_FIELDS = ['nickname', 'avatar', 'role'] as const

const log = createLogger('AuthStore')

export function installCrossTabAuthSync(): Release {
  return listen(window, 'storage', ({ key, newValue }: StorageEvent) => {
    if (key === AUTH_STORAGE_KEY && newValue) followRecord(newValue)
  })
}

/** Makes the user whom another tab has signed in this tab's user too. If that fails, this tab ends signed out. */
export async function applyIdentityTransition(userId: string, reason: 'cross-tab-login' | 'cross-tab-switch') {
  const operation = beginAuthOperation('identity-transition')
  try {
    settleWorkspace(reason)
    const token = await authApi.fetchSharedSessionToken(userId, operation)
    const profile = await authApi.getSessionUser(userId, token, operation)
    assertAuthOperationCurrent(operation)
    applySession({ user: buildBasicUser(profile), token }, `identity-transition:${reason}`)
    await openWorkspace(userId, operation, identityOf(profile), { isFollowing: true })
  } catch (failure) {
    if (!isAuthOperationCurrent(operation)) return
    log.warn(`跨标签页身份切换（${reason}）失败，fail-closed 清理会话:`, messageOf(failure))
    await abandonSession(operation)
  }
}

function buildBasicUser(profile: ServiceUser): AuthUser {
  const user = buildAuthUser(profile)
  return { ...user, email: user.email ?? '' }
}

/** Nothing here writes the record back, so two tabs never answer each other in a loop. */
function followRecord(text: string): void {
  const record = parseJson(text)
  if (!isValidAuthStorageRecord(record)) {
    return log.warn(record === undefined ? '解析跨标签页认证数据失败: not JSON' : '跨标签页认证数据结构无效，已忽略')
  }
  const theirs = signedInUserOf(record)
  if (!theirs) return
  const { user } = useAuthStore.getState()
  if (user?.id !== theirs.id) void applyIdentityTransition(theirs.id, user ? 'cross-tab-switch' : 'cross-tab-login')
  else if (PROFILE_FIELDS.some((field) => theirs[field] !== user[field])) useAuthStore.setState({ user: theirs })
}
