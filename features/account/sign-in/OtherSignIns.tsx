/*
 * Offers sign-in through WeChat and social accounts below the login form, as far as the configured
 * methods and the host allow. The WeChat button picks one of four routes by the environment it
 * runs in and shows an error line when the route reports failure. Depending on the route, success
 * may mean only that a popup or dialog was opened, so nothing here treats it as a finished
 * sign-in.
 */
import { MessageCircle } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { leaveLogin } from '#features/account/requestLogin.ts'
import { SocialLoginSection } from '#features/account/social/SocialLoginSection.tsx'
import { openRelaySignIn } from '#features/account/wechat/wechatDialogs.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import type { AuthActionResult } from '#services/auth/actions/runSignIn.ts'
import { loginWithWechat, loginWithWechatOfficial } from '#services/auth/actions/wechatActions.ts'
import { noteSignInStarted } from '#services/auth/session/handoffLink.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { isDesktopHost, isNativeShell, isWechatBrowser } from '#services/config/shell.ts'
import { useSignInMethods } from '#services/config/signInMethods.ts'

const PHONE = /Android|iPhone|iPad|iPod|Mobile/

interface OtherSignInsProps {
  isLoading: boolean
  showWechatLogin: boolean
}

/** The ways to sign in with an account from elsewhere. Without any, nothing shows. */
export function OtherSignIns({ isLoading, showWechatLogin }: OtherSignInsProps) {
  const { t } = useI18n()
  const { wechat, google, apple } = useSignInMethods()
  // WeChat needs both the configured method and the caller's permission, while Google or Apple
  // count only outside the native shell.
  const hasWechat = wechat && showWechatLogin
  const hasSocial = !isNativeShell() && Boolean(google || apple)
  // Leaves before the divider is drawn, so it never stands above an empty space.
  if (!hasWechat && !hasSocial) return null
  return (
    <>
      <p className="auth-form__divider">{t('configUi.auth.social.divider')}</p>
      {hasWechat && <WechatButton isLoading={isLoading} />}
      <SocialLoginSection disabled={isLoading} onSuccess={leaveLogin} />
    </>
  )
}

function WechatButton({ isLoading }: { isLoading: boolean }) {
  const { t } = useI18n()
  const [error, setError] = useState<string>()
  async function start(): Promise<void> {
    // Clears the message of an earlier attempt, so that it does not stay up while the new one
    // runs.
    setError(undefined)
    const { success, error: reason } = await startWechatSignIn()
    // An empty or absent reason falls back to the general text; the desktop route, for one, gives
    // no reason.
    if (!success) setError(reason || t('platformUi.services.wechat.loginFailed'))
  }
  return (
    <>
      <Button
        fullWidth
        size="lg"
        icon={<Icon icon={MessageCircle} size="sm" />}
        disabled={isLoading}
        onClick={() => void start()}
      >
        {t('configUi.auth.byWechat')}
      </Button>
      {error && <ErrorLine>{error}</ErrorLine>}
    </>
  )
}

/** A phone's browser can't open WeChat's page, and a desktop window can't leave for it. */
async function startWechatSignIn(): Promise<AuthActionResult> {
  // The order of these checks matters. WeChat's own browser on a phone also carries a phone's user
  // agent, so it has to be recognized before the `PHONE` test would send it to the relay dialog.
  if (isWechatBrowser()) return loginWithWechatOfficial()
  if (isDesktopHost()) {
    noteSignInStarted()
    // A desktop bridge without this method yields undefined, and the strict comparison below turns
    // that into a failure instead of a silent success.
    const isOpened = await getDesktopBridge().openWechatLoginPopup?.(resolveOperationsUrl(WECHAT_PATHS.desktop))
    return { success: isOpened === true }
  }
  if (!PHONE.test(navigator.userAgent)) return loginWithWechat()
  // Success here says only that the dialog was asked to open; the sign-in itself goes on there.
  openRelaySignIn()
  return { success: true }
}
