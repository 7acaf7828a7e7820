// Which dialogs of the WeChat sign-in this page needs. Their code loads with the first of them.
import { useEffect, useState } from 'react'
import { create } from 'zustand'
import { listen } from '#packages/core/lifetime/listen.ts'
import { WECHAT_FRESH_ACCOUNT_KEY, WECHAT_OAUTH_PENDING_KEY } from '#services/auth/api/wechatCalls.ts'
import { useRelaySignInOpen } from './relay/wechatRelayLogin.ts'
import { WECHAT_CLAIM_OPEN_EVENT } from './wechatClaim.ts'
import { isFlagSet } from './wechatSteps.ts'

export const useWechatDialogs = create(() => ({
  isFollowOpen: false,
  isClaimOpen: isFlagSet(WECHAT_FRESH_ACCOUNT_KEY),
}))

export const openWechatFollow = () => useWechatDialogs.setState({ isFollowOpen: true })
export const closeWechatFollow = () => useWechatDialogs.setState({ isFollowOpen: false })

/** Stays true from the first dialog on, so that one can close as it likes. */
export function useWechatDialogsNeeded(): boolean {
  const isRelayOpen = useRelaySignInOpen()
  const isFollowOpen = useWechatDialogs((state) => state.isFollowOpen)
  const isClaimOpen = useWechatDialogs((state) => state.isClaimOpen)
  const [isNeeded, setNeeded] = useState(() => isFlagSet(WECHAT_OAUTH_PENDING_KEY))
  useEffect(() => listen(window, WECHAT_CLAIM_OPEN_EVENT, () => useWechatDialogs.setState({ isClaimOpen: true })), [])
  if (!isNeeded && (isRelayOpen || isFollowOpen || isClaimOpen)) setNeeded(true)
  return isNeeded
}
