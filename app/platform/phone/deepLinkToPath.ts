import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'
import { mobileTabForPath } from './mobileTabs.ts'

const PRODUCT_SCHEMES = ['kestrune:', 'lanqisou:']
const WEB_SCHEMES = ['http:', 'https:']
const WEB_HOSTS = [new URL(OFFICIAL_SITE_ORIGIN).host]
const START_PATH = '/app'

/** Returns the page's own address for a link from outside, or null for a link that leads to no page of the product. */
export function deepLinkToPath(link: string): string | null {
  if (!URL.canParse(link)) return null
  const { protocol, host, pathname, search, hash } = new URL(link)
  const isOwnScheme = PRODUCT_SCHEMES.includes(protocol)
  if (!isOwnScheme && !(WEB_SCHEMES.includes(protocol) && WEB_HOSTS.includes(host))) return null
  const segments = `${isOwnScheme ? host : ''}/${pathname}`.split('/').filter(Boolean)
  const path = `/${segments.join('/')}`
  return path === START_PATH || mobileTabForPath(path) ? path + search + hash : null
}
