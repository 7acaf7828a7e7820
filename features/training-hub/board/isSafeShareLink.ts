import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'

/** Pages that a shared link may open on this site. The services' own paths are for programs. */
const SERVICE_PATH = /^\/api(?:\/|$)/i

/**
 * Whether a link may be passed on to others: to a page of this site, or of the official one. It is judged as a browser
 * reads it, which drops tabs and line breaks and takes a backslash for a slash.
 */
export function isSafeShareLink(link: string | null | undefined, here = globalThis.location?.href): boolean {
  const text = (link ?? '').trim()
  const base = here ?? OFFICIAL_SITE_ORIGIN
  if (!text || !URL.canParse(text, base)) return false
  const { protocol, origin, host, pathname, username, password } = new URL(text, base)
  if ((protocol !== 'https:' && protocol !== 'http:') || username || password) return false
  if (origin === new URL(base).origin) return !SERVICE_PATH.test(pathname)
  return host === new URL(OFFICIAL_SITE_ORIGIN).host
}
