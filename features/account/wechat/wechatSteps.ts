// What a WeChat sign-in leaves to the next page of this tab.
import { tabStore } from '#app/platform/browserStores.ts'
import { takeRelayResume } from './relay/wechatRelayLogin.ts'

/** "1" while a sign-in runs for the desktop client. */
export const WECHAT_DESKTOP_HANDOFF_KEY = 'ks_wechat_desktop_handoff'

export function isFlagSet(key: string): boolean {
  return tabStore.get(key) === '1'
}

/** Returns once where a sign-in on this device was to lead: to the page that confirms another device's. */
export function takePostSignInPath(): string | undefined {
  return takeRelayResume(Date.now())
}

/** Sent on the window when the user keeps the account that a WeChat sign-in has made. */
export const WECHAT_PROMPT_DISMISSED_EVENT = 'ks-wechat-bind-prompt-dismissed'
