import { t } from '#app/i18n/i18n.ts'
import { isSessionEndCode, type SessionEndCode } from '#packages/core/accounts/errorCodes.ts'

export type CredentialStoreOperation = 'storeGet' | 'storeSet' | 'storeDelete'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Sent right before "auth:logout", as the last chance to save drawings for the user who leaves. */
    'kestrune:auth-logout-drawing-flush': { reason: 'logout' }
    /** The user is leaving. Their namespace is still in use while the handlers run. */
    'auth:logout': { timestamp: number }
    'auth:token-refreshed': undefined
    /** Streams that were opened with the old token should be given the new one. */
    'auth:ws-auth-invalidated': { reason: 'cookie-session-refreshed' | 'bearer-token-refreshed' }
    /** A stream says that the session was ended. The page confirms that by a refresh before it signs out. */
    'auth:force-logout': { reason: string; title?: string; message?: string; timestamp?: number }
    /** The service refused a call because its session has ended. */
    'auth:session-expired': { cause: SessionEndCode }
    'auth:token-persist-failed': { operation: CredentialStoreOperation; reason: string }
  }
}

const SESSION_END_TEXTS: Record<SessionEndCode, { toast: string; title: string; message: string }> = {
  SESSION_EXPIRED: {
    toast: 'residualUi.auth.sessionExpired.expired',
    title: 'stateUi.auth.sessionExpiredTitle',
    message: 'stateUi.auth.sessionExpiredMessage',
  },
  SESSION_REVOKED: {
    toast: 'residualUi.auth.sessionExpired.revoked',
    title: 'residualUi.auth.forceLogout.sessionRevoked.title',
    message: 'residualUi.auth.forceLogout.sessionRevoked.message',
  },
  PASSWORD_CHANGED: {
    toast: 'residualUi.auth.sessionExpired.passwordReset',
    title: 'residualUi.auth.forceLogout.passwordChange.title',
    message: 'residualUi.auth.forceLogout.passwordChange.message',
  },
  SIGNED_IN_ELSEWHERE: {
    toast: 'residualUi.auth.sessionExpired.otherLogin',
    title: 'residualUi.auth.forceLogout.otherLogin.title',
    message: 'residualUi.auth.forceLogout.otherLogin.message',
  },
}

/** Returns the title and message of an "auth:force-logout" event. */
export function forceLogoutNoticeText(reason: string): { title: string; message: string } {
  const { title, message } = SESSION_END_TEXTS[toSessionEndCode(reason)]
  return { title: t(title), message: t(message) }
}

export function sessionEndToastText(cause: SessionEndCode): string {
  return t(SESSION_END_TEXTS[cause].toast)
}

/** A refusal that names no cause, such as a missing cookie, reads to the user as an expired session. */
export function toSessionEndCode(code: unknown): SessionEndCode {
  return isSessionEndCode(code) ? code : 'SESSION_EXPIRED'
}
