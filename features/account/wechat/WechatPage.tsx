/*
 * Chooses a page by the exact path of the address and leaves for the app if there is none. It
 * mounts its own hosts for toasts and confirm dialogs, so the pages it shows can use both.
 */
import { useEffect, type ComponentType } from 'react'
import { ConfirmDialog } from '#app/kit/dialog/confirm/ConfirmDialogHost.tsx'
import { ToastHost } from '#app/kit/toast/ToastHost.tsx'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import { APP_PATH } from '#services/auth/api/wechatCalls.ts'
import { DesktopWechatLoginPage, WechatOAuthCallbackPage, WechatOfficialOAuthCallbackPage } from './callbackPages.tsx'
import { WechatRelayConfirmPage } from './relay/WechatRelayConfirmPage.tsx'
import { WechatLinkPage } from './WechatLinkPage.tsx'

const PAGES: Record<string, ComponentType> = {
  [WECHAT_PATHS.callback]: WechatOAuthCallbackPage,
  [WECHAT_PATHS.officialCallback]: WechatOfficialOAuthCallbackPage,
  [WECHAT_PATHS.desktop]: DesktopWechatLoginPage,
  [WECHAT_PATHS.relay]: WechatRelayConfirmPage,
  [WECHAT_PATHS.link]: WechatLinkPage,
}

/** The pages around a sign-in with WeChat, which show no workspace. */
export function WechatPage() {
  // Undefined for a path that isn't listed; the hosts below still render until the browser has
  // left.
  const Page = PAGES[location.pathname]
  useEffect(() => {
    document.getElementById('app-skeleton')?.remove()
    // Replacing keeps the unknown address out of the history, so Back doesn't lead into the same
    // redirect.
    if (!Page) location.replace(APP_PATH)
  }, [Page])
  return (
    <>
      {Page && <Page />}
      <ToastHost />
      <ConfirmDialog />
    </>
  )
}
