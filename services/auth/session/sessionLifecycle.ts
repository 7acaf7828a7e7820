// The ways in which a session ends without the user asking for it. A stream or another tab may only claim that it has
// ended; the page believes that once the service refuses a refresh. The user is told once, by a dialog or a toast.
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import type { SessionEndCode } from '#packages/core/accounts/errorCodes.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { sessionEndToastText, toSessionEndCode, type CredentialStoreOperation } from '#services/auth/authEvents.ts'
import { useAuthStore, type AuthStore } from '#services/auth/AuthStore.ts'
import {
  assertAuthOperationCurrent,
  isAuthOperationCurrent,
  isSignedIn,
  joinAuthOperation,
} from '#services/auth/credentials.ts'
import {
  isDefiniteRefusal,
  refreshAuthToken,
  registerRefreshFailureHandler,
  registerTokenRefresher,
} from '#services/auth/refreshAuthToken.ts'
import { findSessionHost } from '#services/auth/SessionHost.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { abandonSession } from './clearAuthAndResetStores.ts'
import { RevocationChannel } from './RevocationChannel.ts'

const PERSIST_WARNING_MS = 8000

const log = createLogger('AuthStore')

/** Must run before the session is restored, because the first call may already need a refresh. */
export function installSessionLifecycleHandlers(): Owner {
  return new SessionLifecycle()
}

/** Refreshes the token and puts it into the store. */
export async function renewSessionToken(): Promise<string> {
  const operation = joinAuthOperation('refresh')
  try {
    const { token } = await authApi.refreshToken()
    assertAuthOperationCurrent(operation)
    useAuthStore.setState({ token })
    return token
  } catch (failure) {
    log.warn('刷新 token 失败:', messageOf(failure))
    throw failure
  }
}

class SessionLifecycle extends Owner {
  private readonly otherTabs = this.own(new RevocationChannel((cause) => void this.checkRevocation(cause)))
  private isSigningOut = false
  /** While a forced sign-out waits for its refresh, it tells the user of a refusal itself, with its dialog. */
  private forcedChecks = 0
  private hasWarnedOfStorage = false

  constructor() {
    super()
    registerTokenRefresher(renewSessionToken)
    registerRefreshFailureHandler((cause) => this.endSession(cause))
    // The desktop host has requests of its own, and a service has refused their token.
    const stopListening = getDesktopBridge().onRealtimeAuthFailure?.(() => void refreshAuthToken())
    if (stopListening) this.own(stopListening)
    this.own(eventBus.on('auth:force-logout', (notice) => void this.forceLogout(notice)))
    this.own(eventBus.on('auth:session-expired', ({ cause }) => this.endSession(cause)))
    this.own(eventBus.on('auth:token-persist-failed', ({ operation, reason }) => this.warnOfStorage(operation, reason)))
  }

  private endSession(cause: SessionEndCode): void {
    if (this.isSigningOut || this.forcedChecks > 0) return
    if (useAuthStore.getState().isLoading) {
      const operation = joinAuthOperation('refresh')
      void whenAccountActionEnds().then(() => isAuthOperationCurrent(operation) && this.endSession(cause))
      return
    }
    if (isSignedIn()) {
      this.otherTabs.announce(cause)
      this.signOutWithToast(cause)
    }
    findSessionHost()?.closeAccountDialog()
  }

  private async forceLogout({ reason, title, message }: { reason: string; title?: string; message?: string }) {
    if (!isSignedIn()) return
    const operation = joinAuthOperation('refresh')
    this.forcedChecks++
    const isRefused = await isRefreshRefused()
    this.forcedChecks--
    // Several claims may share one refresh, and the first of them has then signed the page out already.
    if (!isRefused || !isAuthOperationCurrent(operation)) return

    log.warn('强制下线:', reason)
    void confirmDialog({
      title: title || t('stateUi.auth.sessionExpiredTitle'),
      message: message || reason || t('stateUi.auth.sessionExpiredMessage'),
      confirmText: t('stateUi.auth.acknowledged'),
      cancelText: '',
      variant: 'warning',
    })
    this.otherTabs.announce(toSessionEndCode(reason))
    this.signOut()
  }

  private async checkRevocation(cause: SessionEndCode): Promise<void> {
    if (!isSignedIn()) return
    const operation = joinAuthOperation('refresh')
    if (!(await isRefreshRefused()) || !isAuthOperationCurrent(operation) || this.forcedChecks > 0) return
    this.signOutWithToast(cause)
    findSessionHost()?.closeAccountDialog()
  }

  private signOutWithToast(cause: SessionEndCode): void {
    this.signOut()
    notify.warning(sessionEndToastText(cause))
  }

  private signOut(): void {
    this.isSigningOut = true
    void abandonSession().finally(() => (this.isSigningOut = false))
  }

  private warnOfStorage(operation: CredentialStoreOperation, reason: string): void {
    log.warn(`登录态本地持久化失败 (${operation}): ${reason || 'unknown'}`)
    if (this.hasWarnedOfStorage) return
    this.hasWarnedOfStorage = true
    const detail =
      operation === 'storeSet' ? 'stateUi.auth.tokenPersistStoreSetDetail' : 'stateUi.auth.tokenPersistDeleteDetail'
    notify.warning(t('stateUi.auth.tokenPersistWarningTitle'), { description: t(detail), duration: PERSIST_WARNING_MS })
  }
}

/**
 * A refusal signs out only after the account action that is running. The service ends the old session before a sign-in's
 * answer has brought the new one, and a sign-out in between would lose both.
 */
function whenAccountActionEnds(): Promise<void> {
  return new Promise((resolve) => {
    const check = ({ isLoading }: AuthStore) => {
      if (isLoading) return
      release()
      resolve()
    }
    const release = useAuthStore.subscribe(check)
    check(useAuthStore.getState())
  })
}

async function isRefreshRefused(): Promise<boolean> {
  const isRefused = await renewSessionToken().then(() => false, isDefiniteRefusal)
  if (isRefused) await whenAccountActionEnds()
  return isRefused
}
