// The record by which a reload, and every other tab, learns who is signed in. Any script of the page can read it, so
// its `token` is always null.
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import { isValidAuthStorageRecord, type AuthStorageRecord } from '#packages/core/accounts/isValidAuthStorageRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'

export const AUTH_STORAGE_KEY = 'auth-storage'
const RECORD_VERSION = 0
const MAX_DISPLAY_NAME_LENGTH = 64

export function readRecordedUser(): AuthUser | null {
  const record = deviceStore.getRecord(AUTH_STORAGE_KEY)
  return isValidAuthStorageRecord(record) ? signedInUserOf(record) : null
}

export function signedInUserOf({ state: { user, isLoggedIn } }: AuthStorageRecord): AuthUser | null {
  if (!user?.id || isLoggedIn === false) return null
  return { nickname: user.username, phone: '', avatar: '', createdAt: 0, inviteCode: null, ...user }
}

export function readPersistedUserDisplayName(): string | undefined {
  const user = readRecordedUser()
  const name = trimmedText(user?.username) || trimmedText(user?.nickname)
  return Array.from(name).slice(0, MAX_DISPLAY_NAME_LENGTH).join('') || undefined
}

export function recordSession(user: AuthUser | null): void {
  if (isDetachedChartWindow()) return
  const record = { state: { user, token: null, isLoggedIn: user !== null }, version: RECORD_VERSION }
  // When storage is full, no record is better than one that names the wrong user.
  if (!deviceStore.set(AUTH_STORAGE_KEY, JSON.stringify(record)) && readRecordedUser()?.id !== user?.id) {
    deviceStore.remove(AUTH_STORAGE_KEY)
  }
}

/** Writes only while the record names this user: a tab that lags behind must not undo another tab's sign-in or sign-out. */
export function amendRecordedSession(userId: string, user: AuthUser | null): void {
  if (readRecordedUser()?.id === userId) recordSession(user)
}
