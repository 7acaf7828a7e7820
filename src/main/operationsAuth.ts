import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { createMainLogger } from './logger.ts'
import type { SecureStoreWrapper } from './settings/SecureStoreWrapper.ts'

const log = createMainLogger('OperationsAuth')

export type OperationsAuth = ReturnType<typeof createOperationsAuth>

/**
 * The access token for the host's own requests to the services. The main window hands over the current one, which stays
 * in memory; until then the stored session's counts. It never comes from a place that keeps it in plain text.
 */
export function createOperationsAuth(getSecureStore: () => SecureStoreWrapper | null) {
  let ephemeralToken: string | null = null
  const changes = new Listeners<[]>('token', log)

  function setEphemeralOperationsAuthToken(token: string | null): void {
    const before = ephemeralToken
    ephemeralToken = trimmedText(token) || null
    if (ephemeralToken && ephemeralToken !== before) changes.emit()
  }

  function getOperationsAuthToken(): string | null {
    if (ephemeralToken) return ephemeralToken
    const secureStore = getSecureStore()
    if (!secureStore) {
      log.warn('[OperationsAuth] 安全存储不可用，拒绝读取落盘访问票据')
      return null
    }
    try {
      return secureStore.getOperationsAuthSession()?.accessToken ?? null
    } catch (error) {
      log.error('[OperationsAuth] 安全存储读取失败，拒绝降级到明文存储:', messageOf(error))
      return null
    }
  }

  /** A token that comes with a page's request wins. */
  function resolveOperationsAuthToken(requestToken: unknown): string | null {
    const own = getOperationsAuthToken()
    const offered = trimmedText(requestToken)
    if (!offered) return own
    if (own && own !== offered) {
      log.warn('[OperationsAuth] 落盘票据与渲染进程会话不一致，本次使用渲染进程票据')
    }
    return offered
  }

  return {
    setEphemeralOperationsAuthToken,
    getOperationsAuthToken,
    resolveOperationsAuthToken,
    /** Tells of every new token that the main window hands over. */
    onFreshToken: (listener: () => void) => changes.add(listener),
  }
}
