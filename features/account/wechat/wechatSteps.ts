// What a WeChat sign-in leaves to the next page of this tab.
import { tabStore } from '#app/platform/browserStores.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isDesktopHost } from '#services/config/shell.ts'

const log = createLogger('Wechat')

/** "1" while a sign-in runs for the desktop client. */
export const WECHAT_DESKTOP_HANDOFF_KEY = 'ks_wechat_desktop_handoff'

/** Hold what the two pages of a relay sign-in remember. `wechatRelayLogin.ts` reads them, and loads with such a page. */
export const RELAY_TICKET_KEY = 'ks_wechat_relay_ticket'
export const RELAY_RESUME_KEY = 'ks_wechat_relay_resume'

export function isFlagSet(key: string): boolean {
  return tabStore.get(key) === '1'
}

/** Sent on the window when the user keeps the account that a WeChat sign-in has made. */
export const WECHAT_PROMPT_DISMISSED_EVENT = 'ks-wechat-bind-prompt-dismissed'

/**
 * In the desktop client: signs in with the session that a browser or the sign-in window hands over. The host sends one
 * as soon as the page has loaded, so it must be heard from the start. What happens then loads with the first.
 */
export function subscribeWechatDesktopHandoff(): Release {
  if (!isDesktopHost()) return () => {}
  const { onWechatDesktopHandoff } = getDesktopBridge()
  if (!onWechatDesktopHandoff) {
    log.warn('The desktop host has no channel for a handed-over sign-in.')
    return () => {}
  }
  return onWechatDesktopHandoff((token) => void takeOver(token))
}

async function takeOver(token: unknown): Promise<void> {
  const { takeOverHandoff } = await import('./wechatRoundTrip.ts')
  await takeOverHandoff(token)
}
