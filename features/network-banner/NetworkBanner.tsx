import { useEffect, useState, useSyncExternalStore } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { isOffline, onReachabilityChange } from '#services/http/reachability.ts'
import './NetworkBanner.css'

/** Prices that take longer than this to arrive are worth a word. */
const LOADING_DELAY_MS = 8000

const TEXT_KEYS = {
  offline: 'miscUi.mobile.offline',
  'ws-stale': 'miscUi.mobile.marketStalledLong',
  'ws-loading': 'miscUi.mobile.marketLoadingLong',
}

interface NetworkBannerProps {
  /** Has a short text for a stalled stream, and none while prices load. */
  compactWs?: boolean
  /** Tells of the network only. The chart says itself how its prices are. */
  suppressWs?: boolean
}

/** A line above the page, while the services can't be reached or prices don't move. */
export function NetworkBanner({ compactWs = false, suppressWs = false }: NetworkBannerProps) {
  const { t } = useI18n()
  const isCutOff = useSyncExternalStore(onReachabilityChange, isOffline)
  const isSignedIn = useAuthStore((auth) => auth.isLoggedIn)
  const isStalled = useSyncExternalStore(
    (listener) => eventBus.on('market:stream-health', listener),
    () => eventBus.getLastEvent('market:stream-health')?.stalled === true,
  )
  const isLoading = useIsLoadingLong(isSignedIn)

  function kindOf(): keyof typeof TEXT_KEYS | null {
    if (isCutOff) return 'offline'
    if (suppressWs || !isSignedIn) return null
    if (isStalled) return 'ws-stale'
    return isLoading && !compactWs ? 'ws-loading' : null
  }
  const kind = kindOf()
  if (!kind) return null
  const key = kind === 'ws-stale' && compactWs ? 'miscUi.mobile.marketStalled' : TEXT_KEYS[kind]
  return (
    <div className="network-banner" role="status" data-kind={kind}>
      {t(key)}
    </div>
  )
}

/** Whether a signed-in user has been waiting for the first prices for long. */
function useIsLoadingLong(isSignedIn: boolean): boolean {
  const isVisible = useSyncExternalStore(
    (listener) => eventBus.on('market:data-visible', listener),
    () => eventBus.getLastEvent('market:data-visible') !== undefined,
  )
  const isWaiting = isSignedIn && !isVisible
  const [hasWaited, setHasWaited] = useState(false)
  useEffect(() => {
    if (!isWaiting) return undefined
    const timer = setTimeout(() => setHasWaited(true), LOADING_DELAY_MS)
    return () => {
      clearTimeout(timer)
      setHasWaited(false)
    }
  }, [isWaiting])
  return isWaiting && hasWaited
}
