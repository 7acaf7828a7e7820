/*
 * Asks the service whether the signed-in user is subscribed, again whenever the user id changes,
 * and aborts the request that this replaces. The answer is kept with the id it was given for.
 */
import { useEffect, useState } from 'react'
import { fetchSubscribeStatus } from '#features/account/wechat/wechatOfficialApi.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

export type WechatSubscribeStatus = 'loading' | 'signed_out' | 'subscribed' | 'unsubscribed' | 'unavailable'

/** Whether the user follows the official account, through which alone WeChat messages can be sent. */
export function useWechatSubscribeStatus(): WechatSubscribeStatus {
  const userId = useAuthStore((state) => (state.isLoggedIn ? state.user?.id : undefined))
  const [answer, setAnswer] = useState<{ userId: string; status: WechatSubscribeStatus }>()
  useEffect(() => {
    if (!userId) return undefined
    const check = new AbortController()
    void fetchSubscribeStatus(check.signal)
      .then(
        (isSubscribed) => (isSubscribed ? 'subscribed' : 'unsubscribed'),
        () => 'unavailable' as const,
      )
      .then((status) => check.signal.aborted || setAnswer({ userId, status }))
    return () => check.abort()
  }, [userId])
  if (!userId) return 'signed_out'
  // An answer for another account counts as none: after a switch from A to B the status is
  // 'loading' until B's own answer arrives.
  return answer?.userId === userId ? answer.status : 'loading'
}
