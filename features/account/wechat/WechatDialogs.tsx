import { closeRelaySignIn, useRelaySignInOpen } from './relay/wechatRelayLogin.ts'
import { WechatRelayLoginSheet } from './relay/WechatRelayLoginSheet.tsx'
import { WechatBindPromptModal } from './WechatBindPromptModal.tsx'
import { WechatClaimExistingModal } from './WechatClaimExistingModal.tsx'
import { WechatOfficialFollowModal } from './WechatOfficialFollowModal.tsx'
import './wechat.css'

export function WechatDialogs() {
  const isRelayOpen = useRelaySignInOpen()
  return (
    <>
      <WechatBindPromptModal />
      <WechatClaimExistingModal />
      <WechatOfficialFollowModal />
      {isRelayOpen && <WechatRelayLoginSheet onClose={closeRelaySignIn} />}
    </>
  )
}
