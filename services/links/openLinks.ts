// Opens addresses outside the page, in the way each platform allows and without naming the page as the referrer.
// Nothing here rejects: the result says whether the address was opened, and the caller decides what to show.
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { httpOriginOf } from '#services/config/address.ts'
import { findShellBrowser, isDesktopHost, isNativeShell, isWechatBrowser } from '#services/config/shell.ts'
import { buildSiteUrl } from './siteLinks.ts'

const log = createLogger('Links')

/** Opens http(s) addresses only. A `javascript:` address would run with this page's rights. */
export async function openExternalUrl(address: string, isStillWanted = () => true): Promise<boolean> {
  if (!httpOriginOf(address) || !isStillWanted()) return false
  if (isNativeShell()) return (await openInShell(address)) || (isStillWanted() && openInNewWindow(address))
  if (isDesktopHost()) return openInSystemBrowser(address)
  return !isRestrictedBrowserContext() && openInNewWindow(address)
}

/** Opens a page of the official site, without signing in there. */
export function navigateTo(target: string): Promise<boolean> {
  return openExternalUrl(buildSiteUrl(target))
}

/** Where no other window can be opened, the page itself goes to the address, unless the caller knows a better way. */
export async function openLinkWithFallback(path: string, fallBack = (address: string) => location.assign(address)) {
  const address = buildSiteUrl(path)
  try {
    if (httpOriginOf(address) && !(await navigateTo(path))) fallBack(address)
  } catch (failure) {
    log.warn('The link could not be opened:', messageOf(failure))
  }
}

/** With the feature "noopener", `open` would return null whether or not it was blocked. So the opener is cut by hand. */
export function openBlankWindow(): Window | null {
  const blank = window.open('', '_blank')
  if (blank) blank.opener = null
  return blank
}

/** Sends a blank window to an http(s) address, and returns whether it is on its way. */
export function openUrlWithoutReferrer(blank: Window, address: string): boolean {
  if (!httpOriginOf(address)) return false
  try {
    const { document } = blank
    const meta = Object.assign(document.createElement('meta'), { name: 'referrer', content: 'no-referrer' })
    const link = Object.assign(document.createElement('a'), {
      href: address,
      rel: 'noreferrer noopener',
      referrerPolicy: 'no-referrer',
    })
    document.head.append(meta)
    document.body.append(link)
    link.click()
    return true
  } catch {
    // The window has been closed, or shows another origin's page by now.
    return false
  }
}

/** WeChat's own browser and an iOS home-screen app cannot open another browser. */
export function isRestrictedBrowserContext(): boolean {
  if (typeof navigator === 'undefined') return false
  const { userAgent, platform, maxTouchPoints } = navigator
  const isAppleHandheld = /iPhone|iPad|iPod/.test(userAgent) || (platform === 'MacIntel' && maxTouchPoints > 1)
  return isWechatBrowser() || (isAppleHandheld && isStandalone())
}

function isStandalone(): boolean {
  return (
    ('standalone' in navigator && navigator.standalone === true) || matchMedia('(display-mode: standalone)').matches
  )
}

async function openInShell(url: string): Promise<boolean> {
  try {
    const browser = findShellBrowser()
    await browser?.open({ url })
    return browser !== undefined
  } catch (failure) {
    log.warn('The in-app browser failed:', messageOf(failure))
    return false
  }
}

async function openInSystemBrowser(address: string): Promise<boolean> {
  const { openExternal } = getDesktopBridge()
  if (!openExternal) return openInNewWindow(address)
  const reply = await openExternal(address).catch(() => false)
  return reply !== false && !isIpcErrorReply(reply)
}

function openInNewWindow(address: string): boolean {
  const blank = openBlankWindow()
  return blank !== null && openUrlWithoutReferrer(blank, address)
}
