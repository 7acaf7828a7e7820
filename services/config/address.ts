/**
 * Address helpers that answer with undefined or an empty text where parsing fails, instead of
 * throwing.
 */
const LOCAL_HOST_NAMES = ['localhost', '127.0.0.1', '::1', '[::1]']

export function parseAddress(text: string): URL | undefined {
  return URL.canParse(text) ? new URL(text) : undefined
}

/** The origin of an http(s) address; empty for anything else. */
export function httpOriginOf(text: string): string {
  const address = parseAddress(text)
  return address?.protocol === 'http:' || address?.protocol === 'https:' ? address.origin : ''
}

/**
 * Expects a bare host name without a port. `URL.hostname` keeps the brackets of an IPv6 address,
 * hence both spellings.
 */
export function isLocalHostName(hostName: string): boolean {
  return LOCAL_HOST_NAMES.includes(hostName)
}

export function withoutTrailingSlashes(text: string): string {
  return text.replace(/\/+$/, '')
}
