import { getLocale } from '#app/i18n/i18n.ts'
import { LOCALE_LANGUAGE_TAGS } from '#app/i18n/locale.ts'
import { HANDOFF_FRAGMENT_KEY } from '#packages/core/wire/accounts.ts'
import { env } from '#services/config/env.ts'
import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'

/**
 * Returns the absolute address of a page of the official site, which opens in the language of this page. A hand-off
 * token signs its holder in, so it is added only when the address really is the site's, and only in the fragment, which
 * no server gets to see.
 */
export function buildSiteUrl(target: string, handoffToken?: string): string {
  const site = new URL(env.OFFICIAL_SITE_URL)
  const address = URL.canParse(target, site) ? new URL(target, site) : site
  if (address.origin !== site.origin) return address.href
  address.searchParams.set('lang', LOCALE_LANGUAGE_TAGS[getLocale()])
  if (handoffToken) {
    const field = `${HANDOFF_FRAGMENT_KEY}=${encodeURIComponent(handoffToken)}`
    address.hash = address.hash ? `${address.hash}&${field}` : field
  }
  return address.href
}

export function buildInviteLink(code: string): string {
  const invitation = code.trim().toUpperCase()
  return invitation ? `${OFFICIAL_SITE_ORIGIN}/?code=${encodeURIComponent(invitation)}` : OFFICIAL_SITE_ORIGIN
}

/** Empty for a script without an id. */
export function buildScriptShareLink(scriptId: string, baseOrigin = OFFICIAL_SITE_ORIGIN): string {
  const id = scriptId.trim()
  return id ? `${baseOrigin}/app/?script=${encodeURIComponent(id)}` : ''
}
