/*
 * Mounts the WeChat dialogs together and governs the relay sheet, which shows only while the
 * store's relay isn't closed and nobody is signed in. The other dialogs decide for themselves
 * whether to show.
 */
import { useEffect } from 'react'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { clearRelayTicket, loadRelayTicket } from './relay/wechatRelayLogin.ts'
import { WechatRelayLoginSheet } from './relay/WechatRelayLoginSheet.tsx'
import { WechatBindPromptModal } from './WechatBindPromptModal.tsx'
import { WechatClaimExistingModal } from './WechatClaimExistingModal.tsx'
import { closeRelaySignIn, useWechatDialogs } from './wechatDialogs.ts'
import { WechatOfficialFollowModal } from './WechatOfficialFollowModal.tsx'
import './wechat.css'

export function WechatDialogs() {
  const relay = useWechatDialogs((state) => state.relay)
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  useEffect(() => {
    // Checked once at mount: a sheet marked as resumed is closed if no ticket can be loaded for
    // the present time, as it would have nothing to go on with.
    if (useWechatDialogs.getState().relay === 'resumed' && !loadRelayTicket(Date.now())) closeRelaySignIn()
  }, [])
  // A change of user mounts the page's dialogs anew, so the sheet may be gone before it has heard of its success.
  useEffect(() => {
    // Also runs at mount, so a user who is already signed in has any leftover ticket cleared.
    if (!isLoggedIn) return
    clearRelayTicket()
    closeRelaySignIn()
  }, [isLoggedIn])
  return (
    <>
      <WechatBindPromptModal />
      <WechatClaimExistingModal />
      <WechatOfficialFollowModal />
      {relay !== 'closed' && !isLoggedIn && <WechatRelayLoginSheet onClose={closeRelaySignIn} />}
    </>
  )
}
