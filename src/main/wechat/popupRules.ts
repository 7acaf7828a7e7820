// Where the login window may go.
import { isSiteHost, type DesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import { isOwnLink, parseWechatHandoffDeepLink } from './handoffLink.ts'

export interface PopupEnvironment {
  packaged: boolean
  edition: DesktopEditionConfig
}

/** WeChat's own hosts, for its page and for what the page loads. They are empty where WeChat can't be reached. */
export const WECHAT_POPUP_EXTRA_HOSTS: readonly string[] = []

const LOCAL_HOSTS = ['localhost', '127.0.0.1', '[::1]', '::1']

export function isAllowedWechatPopupUrl(url: string, { packaged, edition }: PopupEnvironment): boolean {
  if (!URL.canParse(url)) return false
  const { protocol, hostname } = new URL(url)
  const isLocal = !packaged && LOCAL_HOSTS.includes(hostname)
  if (protocol === 'http:') return isLocal
  return (
    protocol === 'https:' && (isLocal || isSiteHost(hostname, edition) || WECHAT_POPUP_EXTRA_HOSTS.includes(hostname))
  )
}

export type PopupNavigation = { action: 'allow' | 'block' } | { action: 'handoff'; token: string }

export function resolveWechatPopupNavigation(url: string, environment: PopupEnvironment): PopupNavigation {
  if (isOwnLink(url, environment.edition.deepLinkScheme)) {
    const token = parseWechatHandoffDeepLink(url, environment.edition)
    return token ? { action: 'handoff', token } : { action: 'block' }
  }
  return { action: isAllowedWechatPopupUrl(url, environment) ? 'allow' : 'block' }
}

export interface WechatCallback {
  origin: string
  code: string
  state: string
}

/** Returns what WeChat sends back to the site, and undefined for any other address. */
export function parseWechatCallbackNavigation(url: string, environment: PopupEnvironment): WechatCallback | undefined {
  if (!isAllowedWechatPopupUrl(url, environment)) return undefined
  const { origin, hostname, pathname, searchParams } = new URL(url)
  const isOurs = LOCAL_HOSTS.includes(hostname) || isSiteHost(hostname, environment.edition)
  const [code = '', state = ''] = ['code', 'state'].map((name) => searchParams.get(name)?.trim())
  return isOurs && pathname === WECHAT_PATHS.callback && code && state ? { origin, code, state } : undefined
}

/** A site may refuse a program's own window, so the window looks like the browser that it is. */
export function buildWechatPopupUserAgent(userAgent: string): string {
  const products = /\s*\b(?:Electron|KestruneDesktop|Kestrune)\/[\d.]+[\w.-]*/gi
  return userAgent.replace(products, '').replace(/\s+/g, ' ').trim()
}
