// The one order in which the page leaves a session.
import { t } from '#app/i18n/i18n.ts'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { tabStore } from '#app/platform/browserStores.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { WECHAT_FRESH_ACCOUNT_KEY } from '#services/auth/api/wechatCalls.ts'
import { SIGNED_OUT_STATE, useAuthStore } from '#services/auth/AuthStore.ts'
import {
  announceAuthIdentityChange,
  assertAuthOperationCurrent,
  beginAuthOperation,
  clearInMemoryCredentials,
  currentUserId,
  isAuthOperationCurrent,
  usesCookieSessions,
  type AuthOperation,
} from '#services/auth/credentials.ts'
import { findSessionHost } from '#services/auth/SessionHost.ts'
import { persistAuthCredentials } from '#services/auth/storage/persistAuthCredentials.ts'
import { amendRecordedSession } from '#services/auth/storage/sessionRecord.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { openWorkspace } from './completeLogin.ts'

const log = createLogger('AuthStore')

/**
 * Signs the page out. On the desktop it rejects, and the user stays signed in, when the stored tokens cannot be
 * deleted. In a browser it has finished by the time it returns.
 */
export async function clearAuthAndResetStores(operation = beginAuthOperation('session-invalidated')): Promise<void> {
  assertAuthOperationCurrent(operation)
  log.warn(`[Auth] clearAuthAndResetStores 被调用 @ ${new Date().toISOString()}`)
  log.debug('[Auth] clearAuthAndResetStores 调用栈：', new Error().stack)
  if (!usesCookieSessions() && !isDetachedChartWindow()) await deleteStoredCredentials(operation)
  assertAuthOperationCurrent(operation)
  leaveSession()
}

/** Ends a session that cannot go on, even when its stored tokens cannot be deleted. It never rejects. */
export async function abandonSession(operation = beginAuthOperation('session-invalidated')): Promise<void> {
  try {
    await clearAuthAndResetStores(operation)
  } catch {
    if (isAuthOperationCurrent(operation)) leaveSession()
  }
}

/**
 * Ends an action that leaves the session as it found it. If the action interrupted a session that was still being
 * opened, it finishes that work, since the page would otherwise stay on its boot screen.
 */
export async function keepSession(operation: AuthOperation): Promise<void> {
  if (!isAuthOperationCurrent(operation)) return
  const { user, isRestoring } = useAuthStore.getState()
  if (!user || !isRestoring) return useAuthStore.setState({ isLoading: false, isRestoring: false })
  useAuthStore.setState({ isLoading: false })
  await openWorkspace(user.id, operation).catch(() => abandonSession(operation))
}

async function deleteStoredCredentials(operation: AuthOperation): Promise<void> {
  const { ok, stage, errorCode } = await persistAuthCredentials(null, null, operation)
  assertAuthOperationCurrent(operation)
  if (ok || !isDesktopHost()) return
  log.warn('[Auth] 登出凭据原子删除失败，保留当前本地会话', { stage, errorCode })
  throw new Error(t('residualUi.store.logoutCredentialFailed'))
}

function leaveSession(): void {
  const host = findSessionHost()
  const userId = currentUserId()
  // The handlers of these two events still work in the namespace, and with the token, of the user who leaves.
  eventBus.emit('kestrune:auth-logout-drawing-flush', { reason: 'logout' })
  eventBus.emit('auth:logout', { timestamp: Date.now() })
  host?.stopCloudSync()

  clearInMemoryCredentials()
  tabStore.remove(WECHAT_FRESH_ACCOUNT_KEY)
  announceAuthIdentityChange('logout')
  host?.stopRealtimePolling()
  useAuthStore.setState(SIGNED_OUT_STATE)

  // A page that never got as far as a user still shows the anonymous workspace, which must not be cleaned up.
  if (!userId) return
  amendRecordedSession(userId, null)
  host?.leaveUserNamespace().catch((failure: unknown) => log.warn('登出后恢复匿名本地状态失败:', messageOf(failure)))
}
