import { useEffect } from 'react'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { clearRelayTicket, closeRelaySignIn, useRelaySignInOpen } from './relay/wechatRelayLogin.ts'
import { WechatRelayLoginSheet } from './relay/WechatRelayLoginSheet.tsx'
import { WechatBindPromptModal } from './WechatBindPromptModal.tsx'
import { WechatClaimExistingModal } from './WechatClaimExistingModal.tsx'
import { WechatOfficialFollowModal } from './WechatOfficialFollowModal.tsx'
import './wechat.css'

export function WechatDialogs() {
  const isRelayOpen = useRelaySignInOpen()
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  // A change of user mounts the page's dialogs anew, so the sheet may be gone before it has heard of its success.
  useEffect(() => {
    if (!isLoggedIn) return
    clearRelayTicket()
    closeRelaySignIn()
  }, [isLoggedIn])
  return (
    <>
      <WechatBindPromptModal />
      <WechatClaimExistingModal />
      <WechatOfficialFollowModal />
      {isRelayOpen && !isLoggedIn && <WechatRelayLoginSheet onClose={closeRelaySignIn} />}
    </>
  )
}
