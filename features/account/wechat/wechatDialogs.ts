// Which dialogs of the WeChat sign-in this page needs. Their code loads with the first of them.
import { useEffect, useState } from 'react'
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { WECHAT_FRESH_ACCOUNT_KEY, WECHAT_OAUTH_PENDING_KEY } from '#services/auth/api/wechatCalls.ts'
import { WECHAT_CLAIM_OPEN_EVENT } from './wechatClaim.ts'
import { isFlagSet, RELAY_TICKET_KEY } from './wechatSteps.ts'

interface WechatDialogsState {
  isFollowOpen: boolean
  isClaimOpen: boolean
  /** After a reload the relay that was shown goes on, if its ticket still lives. */
  relay: 'closed' | 'requested' | 'resumed'
}

export const useWechatDialogs = create<WechatDialogsState>(() => ({
  isFollowOpen: false,
  isClaimOpen: isFlagSet(WECHAT_FRESH_ACCOUNT_KEY),
  relay: deviceStore.get(RELAY_TICKET_KEY) === null ? 'closed' : 'resumed',
}))
storeStartsFresh(useWechatDialogs)

export const openWechatFollow = () => useWechatDialogs.setState({ isFollowOpen: true })
export const closeWechatFollow = () => useWechatDialogs.setState({ isFollowOpen: false })

export const openRelaySignIn = () => useWechatDialogs.setState({ relay: 'requested' })
export const closeRelaySignIn = () => useWechatDialogs.setState({ relay: 'closed' })

/** Stays true from the first dialog on, so that one can close as it likes. */
export function useWechatDialogsNeeded(): boolean {
  const isRelayOpen = useWechatDialogs((state) => state.relay !== 'closed')
  const isFollowOpen = useWechatDialogs((state) => state.isFollowOpen)
  const isClaimOpen = useWechatDialogs((state) => state.isClaimOpen)
  const [isNeeded, setNeeded] = useState(() => isFlagSet(WECHAT_OAUTH_PENDING_KEY))
  useEffect(() => listen(window, WECHAT_CLAIM_OPEN_EVENT, () => useWechatDialogs.setState({ isClaimOpen: true })), [])
  if (!isNeeded && (isRelayOpen || isFollowOpen || isClaimOpen)) setNeeded(true)
  return isNeeded
}
