// The door through which the service's account replies enter the page.
import { t } from '#app/i18n/i18n.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ServiceUser, SessionMode } from '#packages/core/wire/accounts.ts'
import { keepBrowserMarks } from '#services/auth/browserMarks.ts'
import {
  assertAuthOperationCurrent,
  setCookieSessionActive,
  usesCookieSessions,
  type AuthOperation,
} from '#services/auth/credentials.ts'
import { httpOriginOf } from '#services/config/address.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'

export interface AuthUser {
  id: string
  username: string
  nickname: string
  email?: string
  phone: string
  /** An address to show, or empty. */
  avatar: string
  /** Milliseconds since the epoch, or 0 when unknown. */
  createdAt: number
  role?: string
  isDistributor?: boolean
  distributorStatus?: string
  withdrawEnabled?: boolean
  inviteCode: string | null
  wechatBound?: boolean
}

export interface AuthSession {
  token: string
  /** Null in a cookie session. */
  refreshToken: string | null
  user: AuthUser
  sessionMode?: SessionMode
}

/** Throws a failure with a text for the user unless the reply holds a whole session of this client's kind. */
export function validateAuthResponse(reply: unknown, operation?: AuthOperation): AuthSession {
  if (!isRecord(reply)) throw new Error(t('residualUi.auth.responseInvalid'))
  const user = buildAuthUser(checkServiceUser(reply['user']))
  const token = trimmedText(reply['token'])
  const refreshToken = trimmedText(reply['refreshToken']) || null
  const sessionMode = (['cookie', 'bearer'] as const).find((mode) => mode === reply['sessionMode'])
  const isWhole = sessionMode === 'cookie' ? usesCookieSessions() && !refreshToken : refreshToken
  if (!token || !isWhole) throw new Error(t('residualUi.auth.dataIncomplete'))

  keepBrowserMarks(reply)
  if (operation) assertAuthOperationCurrent(operation)
  if (sessionMode === 'cookie') setCookieSessionActive(true)
  return { token, refreshToken, user, sessionMode }
}

export function checkServiceUser(user: unknown): ServiceUser {
  if (!isRecord(user) || !trimmedText(user['id'])) throw new Error(t('residualUi.auth.dataIncomplete'))
  return user as unknown as ServiceUser
}

export function buildAuthUser(user: ServiceUser): AuthUser {
  const { id, role, isDistributor, distributorStatus, withdrawEnabled, wechatBound } = user
  // A null here would make other tabs reject the stored record.
  const email = typeof user.email === 'string' ? user.email : undefined
  const username = trimmedText(user.username) || email?.split('@')[0] || id
  return {
    id,
    username,
    nickname: trimmedText(user.name) || username,
    email,
    phone: trimmedText(user.phone),
    avatar: normalizeAvatarUrl(user.avatar),
    createdAt: new Date(user.createdAt).getTime() || 0,
    role,
    isDistributor,
    distributorStatus,
    withdrawEnabled,
    inviteCode: user.inviteCode ?? null,
    ...(typeof wechatBound === 'boolean' && { wechatBound }),
  }
}

/** A path is the service's own, and an http(s) address stays as it is. Anything else shows no picture. */
export function normalizeAvatarUrl(avatar: unknown): string {
  const address = trimmedText(avatar)
  if (address.startsWith('/')) return resolveOperationsUrl(address)
  return httpOriginOf(address) ? address : ''
}
