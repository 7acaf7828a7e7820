import { useEffect, useState } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { OPERATIONS_ROUTES, type CommunityGroupQr } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest } from '#services/http/apiRequest.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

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
 * has loaded, so a broken one is never shown. Without `keepsFresh` the service is asked until it has answered once.
 */
export function useActiveCommunityQr(enabled = true, { keepsFresh = true } = {}): string {
  const [address, setAddress] = useState(DEFAULT_COMMUNITY_QR)
  useEffect(() => {
    if (!enabled) return undefined
    const show = (named: string) => named && setAddress(named)
    const note = (failure: unknown) => log.debug('交流群二维码图片加载失败', failure)
    if (!keepsFresh) return readThroughOutage(readLoadedPicture, show, note)
    const lifetime = new AbortController()
    let isRefreshing = false
    async function refresh(): Promise<void> {
      if (isRefreshing) return
      isRefreshing = true
      try {
        const named = await readLoadedPicture(lifetime.signal)
        if (!lifetime.signal.aborted) show(named)
      } catch (failure) {
        note(failure)
      }
      isRefreshing = false
    }
    void refresh()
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

/** Resolves to the address that the service names, once its picture has loaded, or to the empty text. */
async function readLoadedPicture(signal: AbortSignal): Promise<string> {
  const named = trimmedText((await communityGroupQrApi.getActive(signal)).imageUrl)
  if (named) await Object.assign(new Image(), { src: named }).decode()
  return named
}
