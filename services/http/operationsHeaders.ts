// What every request to the operations service says about its sender, whether or not it goes through `apiRequest`.
import { getLocale } from '#app/i18n/i18n.ts'
import { LOCALE_LANGUAGE_TAGS } from '#app/i18n/locale.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { OPERATIONS_HEADERS, type ClientType } from '#packages/core/wire/operationsRoutes.ts'
import { currentAccessToken, currentUserId, usesCookieSessions } from '#services/auth/credentials.ts'
import { env } from '#services/config/env.ts'
import { isDesktopHost, isNativeShell } from '#services/config/shell.ts'

/** The first match decides: phones also name the desktop systems that they descend from. */
const PLATFORMS: [RegExp, string][] = [
  [/android/i, 'android'],
  [/iphone|ipad|ipod/i, 'ios'],
  [/windows/i, 'windows'],
  [/mac os/i, 'macos'],
  [/linux/i, 'linux'],
]

export function clientType(): ClientType {
  return isNativeShell() ? 'mobile' : isDesktopHost() ? 'desktop' : 'web'
}

/** The user's name never belongs here: one character outside Latin-1 in a header makes `fetch` throw. */
export function operationsClientHeaders(): Record<string, string> {
  const userAgent = globalThis.navigator?.userAgent ?? ''
  return {
    [OPERATIONS_HEADERS.clientType]: clientType(),
    [OPERATIONS_HEADERS.clientVersion]: env.APP_VERSION,
    [OPERATIONS_HEADERS.clientPlatform]: PLATFORMS.find(([pattern]) => pattern.test(userAgent))?.[1] ?? 'unknown',
    [OPERATIONS_HEADERS.pageLanguage]: LOCALE_LANGUAGE_TAGS[getLocale()],
  }
}

export function operationsCredentialsMode(): 'include' | 'omit' {
  return usesCookieSessions() ? 'include' : 'omit'
}

export function buildAcceptLanguageHeaders(): Record<string, string> {
  return EDITION === 'global' ? { 'Accept-Language': LOCALE_LANGUAGE_TAGS[getLocale()] } : {}
}

/**
 * Names the token and the user that it should belong to. Tabs share one cookie, so without the id a tab could act in
 * the account that another tab has just signed in to.
 */
export function sessionHeaders(token = currentAccessToken(), userId = currentUserId()): Record<string, string> {
  return {
    ...(token && { Authorization: `Bearer ${token}` }),
    ...(userId && { [OPERATIONS_HEADERS.expectedUserId]: userId }),
  }
}

/** Completes the options of a request that is sent with `fetch` directly. The caller's own headers win. */
export function withOperationsAuthorization(init: RequestInit = {}): RequestInit {
  const headers = new Headers({ ...operationsClientHeaders(), ...buildAcceptLanguageHeaders(), ...sessionHeaders() })
  new Headers(init.headers).forEach((value, name) => headers.set(name, value))
  return { credentials: operationsCredentialsMode(), ...init, headers }
}
