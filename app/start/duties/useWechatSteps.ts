import { useEffect } from 'react'
import { deviceStore, tabStore } from '#app/platform/browserStores.ts'
import { isFlagSet, RELAY_RESUME_KEY, WECHAT_DESKTOP_HANDOFF_KEY } from '#features/account/wechat/wechatSteps.ts'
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

/** In a browser, a sign-in may have begun on another page, on another device or in the desktop client. */
export function useWechatSteps({ isSettled, userId }: SessionState): void {
  useEffect(() => {
    if (!isSettled || !isWeb() || isNativeShell()) return
    if (!userId) {
      if (isFlagSet(WECHAT_OAUTH_PENDING_KEY)) useAppStore.getState().setAccountModalVisible(true)
      return
    }
    void leadOn()
  }, [isSettled, userId])

  useEffect(() => {
    if (!isWeb() || isNativeShell() || !isFlagSet(WECHAT_DESKTOP_HANDOFF_KEY)) return undefined
    return listen(window, WECHAT_BOUND_EVENT, () => {
      tabStore.remove(WECHAT_DESKTOP_HANDOFF_KEY)
      void handOff()
    })
  }, [])
}

/** The sign-in may have been for the page that confirms another device's, or for the desktop client. */
async function leadOn(): Promise<void> {
  const wasForDesktop = isForDesktop
  isForDesktop = false
  if (deviceStore.get(RELAY_RESUME_KEY) !== null) {
    const { takeRelayResume } = await import('#features/account/wechat/relay/wechatRelayLogin.ts')
    const path = takeRelayResume(Date.now())
    if (path) return location.replace(path)
  }
  if (wasForDesktop) await handOff()
}

async function handOff(): Promise<void> {
  const { handOffToDesktopClient } = await import('#features/account/wechat/wechatRoundTrip.ts')
  await handOffToDesktopClient()
}
