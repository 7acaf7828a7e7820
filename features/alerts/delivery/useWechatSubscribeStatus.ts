import { useEffect, useState } from 'react'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

const STATUS_PATH = '/api/v1/wechat/official/subscribe-status'
const TIMEOUT_MS = 8000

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
  return answer?.userId === userId ? answer.status : 'loading'
}

async function fetchSubscribeStatus(signal: AbortSignal): Promise<boolean> {
  const options = { signal, noRetry: true, timeoutMs: TIMEOUT_MS, cache: 'no-store' } as const
  return (await apiRequest<{ subscribed?: unknown }>(STATUS_PATH, options)).subscribed === true
}
