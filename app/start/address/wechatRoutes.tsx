import { Suspense, type ReactNode } from 'react'
import { useLocaleStore } from '#app/i18n/useI18n.ts'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { BootScreen } from '#app/start/boot/BootScreen.tsx'

const ROOT = '/app/auth/wechat/'

const WechatPage = lazyWithRetry(() => import('#features/account/wechat/WechatPage.tsx'), 'WechatPage', {
  displayKey: 'miscUi.appShell.accountCenter',
})

/** Returns the page that a sign-in with WeChat passes through, or undefined on every other path. */
export function renderWechatAuthRoute(): ReactNode {
  return location.pathname.startsWith(ROOT) ? <WechatRoute /> : undefined
}

function WechatRoute() {
  const hasTexts = useLocaleStore((state) => state.catalogReady)
  if (!hasTexts) return <BootScreen />
  return (
    <Suspense fallback={<BootScreen />}>
      <WechatPage />
    </Suspense>
  )
}
