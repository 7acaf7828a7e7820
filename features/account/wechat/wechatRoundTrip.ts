// Where a sign-in with WeChat ends: on a path of this page, or in the desktop client.
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { DESKTOP_EDITION } from '#packages/core/desktop/desktopEdition.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isDesktopHandoffReturn } from '#packages/core/wire/identities.ts'
import { loginWithSsoHandoff } from '#services/auth/actions/accountActions.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { APP_PATH } from '#services/auth/api/wechatCalls.ts'
import { askAboutHandoff, isHandoffExpected } from '#services/auth/session/handoffLink.ts'

const MAX_RETURN_PATH_LENGTH = 128
const FAILURE_TOAST_MS = 6000

const log = createLogger('Wechat')

/** Returns a path of this origin: any other value could lead the user to another site. */
export function sanitizeReturnPath(value: string | null | undefined): string {
  const path = value?.trim() ?? ''
  const isOwnPath = /^\/(?!\/)[^\\\p{Cc}]*$/u.test(path)
  return isOwnPath && path.length <= MAX_RETURN_PATH_LENGTH ? path : APP_PATH
}

export function resolveWechatCallbackLanding(returnPath: string | null | undefined, isPending: boolean): string {
  const path = sanitizeReturnPath(returnPath)
  if (isDesktopHandoffReturn(path)) return path
  return !isPending && path.startsWith(APP_PATH) ? path : APP_PATH
}

/** Passes this page's session to the desktop client. Resolves to whether its link was opened. */
export async function handOffToDesktopClient(): Promise<boolean> {
  try {
    const { token } = await authApi.fetchSsoHandoff()
    location.assign(`${DESKTOP_EDITION.deepLinkScheme}://wechat-login?token=${encodeURIComponent(token)}`)
    return true
  } catch (failure) {
    log.warn('The session could not be handed to the desktop client:', messageOf(failure))
    return false
  }
}

let isAsking = false

/** A web page can open a hundred links at once. Those that come while the question is open are dropped. */
async function askOnce(): Promise<boolean> {
  if (isAsking) return false
  isAsking = true
  return askAboutHandoff().finally(() => (isAsking = false))
}

/** Any web page can open such a link, so one that nobody here has asked for is confirmed first. */
export async function takeOverHandoff(handed: unknown): Promise<void> {
  const token = typeof handed === 'string' ? handed.trim() : ''
  if (!token || !(isHandoffExpected() || (await askOnce()))) return
  const { success, error } = await loginWithSsoHandoff(token)
  if (success) return void notify.success(t('platformUi.services.wechat.loginSuccess'))
  log.error('微信登录回传兑换失败:', error)
  notify.error(error || t('platformUi.services.wechat.loginFailed'), { duration: FAILURE_TOAST_MS })
}
