import { useEffect, useState } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { OPERATIONS_ROUTES, type CommunityGroupQr } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

/** The picture that is shown until the service names one. No edition comes with a chat group. */
export const DEFAULT_COMMUNITY_QR = byEdition({ cn: '', global: '' })
export const COMMUNITY_QR_REFRESH_MS = 5000
const TIMEOUT_MS = 5000

const log = createLogger('CommunityQr')

const communityGroupQrApi = {
  getActive: (signal: AbortSignal) =>
    apiRequest<CommunityGroupQr>(OPERATIONS_ROUTES.groupQr, {
      requireAuth: false,
      priority: 'low',
      timeoutMs: TIMEOUT_MS,
      noRetry: true,
      signal,
    }),
}

/**
 * Returns the address of the chat group's QR code, or the empty text. A new picture replaces the last one only once it
 * has loaded, so a broken one is never shown. Without `keepsFresh` the service is asked a single time.
 */
export function useActiveCommunityQr(enabled = true, { keepsFresh = true } = {}): string {
  const [address, setAddress] = useState(DEFAULT_COMMUNITY_QR)
  useEffect(() => {
    if (!enabled) return undefined
    const lifetime = new AbortController()
    let isRefreshing = false
    async function refresh(): Promise<void> {
      if (isRefreshing) return
      isRefreshing = true
      try {
        const named = trimmedText((await communityGroupQrApi.getActive(lifetime.signal)).imageUrl)
        if (named) await Object.assign(new Image(), { src: named }).decode()
        if (named && !lifetime.signal.aborted) setAddress(named)
      } catch (failure) {
        log.debug('交流群二维码图片加载失败', failure)
      }
      isRefreshing = false
    }
    void refresh()
    if (!keepsFresh) return () => lifetime.abort()
    const timer = setInterval(() => void refresh(), COMMUNITY_QR_REFRESH_MS)
    const stopListening = listen(window, 'focus', () => void refresh())
    return () => {
      lifetime.abort()
      clearInterval(timer)
      stopListening()
    }
  }, [enabled, keepsFresh])
  return address
}
