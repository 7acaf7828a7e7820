import { useEffect } from 'react'
import { tabStore } from '#app/platform/browserStores.ts'
import { isFlagSet, takePostSignInPath, WECHAT_DESKTOP_HANDOFF_KEY } from '#features/account/wechat/wechatSteps.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { WECHAT_BOUND_EVENT, WECHAT_OAUTH_PENDING_KEY } from '#services/auth/api/wechatCalls.ts'
import { isNativeShell, isWeb } from '#services/config/shell.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** A desktop client has opened this page, to sign in with a provider that only a browser can show. */
let isForDesktop = new URLSearchParams(globalThis.location?.search).get('for') === 'desktop'

interface SessionState {
  /** The stored session has been restored, or there is none. */
  isSettled: boolean
  userId: string | undefined
}

async function handOff(): Promise<void> {
  const { handOffToDesktopClient } = await import('#features/account/wechat/wechatRoundTrip.ts')
  await handOffToDesktopClient()
}

/** In a browser, a sign-in may have begun on another page, on another device or in the desktop client. */
export function useWechatSteps({ isSettled, userId }: SessionState): void {
  useEffect(() => {
    if (!isSettled || !isWeb() || isNativeShell()) return
    if (!userId) {
      if (isFlagSet(WECHAT_OAUTH_PENDING_KEY)) useAppStore.getState().setAccountModalVisible(true)
      return
    }
    const path = takePostSignInPath()
    if (path) return location.replace(path)
    if (isForDesktop) void handOff()
    isForDesktop = false
  }, [isSettled, userId])

  useEffect(() => {
    if (!isWeb() || isNativeShell() || !isFlagSet(WECHAT_DESKTOP_HANDOFF_KEY)) return undefined
    return listen(window, WECHAT_BOUND_EVENT, () => {
      tabStore.remove(WECHAT_DESKTOP_HANDOFF_KEY)
      void handOff()
    })
  }, [])
}
