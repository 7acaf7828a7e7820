import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { isWechatPlaceholderEmail } from '#packages/core/wire/identities.ts'

/** Opens the dialog in which the owner of a placeholder account claims an existing one. */
export const WECHAT_CLAIM_OPEN_EVENT = 'ks-wechat-claim-open'

/** Whether a WeChat sign-in has made this account, and nothing else leads into it yet. */
export function isWechatPlaceholderUser(user: Pick<AuthUser, 'email' | 'phone'> | null | undefined): boolean {
  return isWechatPlaceholderEmail(user?.email) && !user?.phone?.trim()
}

export function openWechatClaim(): void {
  window.dispatchEvent(new Event(WECHAT_CLAIM_OPEN_EVENT))
}
