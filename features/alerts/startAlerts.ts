import {
  handleNewNotification,
  refreshUnreadCount,
  reloadNotifications,
  resetNotifications,
  startPolling,
  stopPolling,
} from '#features/notifications/notificationActions.ts'
import { prefetchInstrumentLookups } from '#market-data/instruments/resolveInstrumentIdsBatch.ts'
import { registerNotificationReceiver } from '#market-data/live/events/notifications.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { currentUserId, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { keepSoundReady } from './delivery/alertSounds.ts'
import { useAlertStore } from './rules/AlertStore.ts'
import { cloudAlertSync } from './rules/CloudAlertSync.ts'
import { ingestAlertBusinessEvent } from './rules/ingestAlertBusinessEvent.ts'

/** Connects alerts and notices to the account and to the events stream. It may be called long after the sign-in. */
export function startAlerts(): Release {
  let userId: string | null = null
  let stopHearingHits: Release | undefined

  function changeTo(nextUserId: string | null): void {
    if (nextUserId === userId) return
    userId = nextUserId
    cloudAlertSync.stop()
    stopHearingHits?.()
    stopHearingHits = undefined
    stopPolling()
    resetNotifications()
    if (userId === null) return
    cloudAlertSync.expectStart()
    startPolling()
  }

  /** Session and storage change one after the other. In between they are nobody's, and nothing may run. */
  function followAccount(): void {
    changeTo(persistenceManager.getNamespace() === currentUserId() ? currentUserId() : null)
  }

  /** Until the first pull has ended, the store's record isn't kept. So rules and hits wait for it, however slow it is. */
  function startWhenReady(): void {
    followAccount()
    const isReady = useAppStore.getState().isFirstPullOver && useAlertStore.persist.hasHydrated()
    if (userId === null || !isReady) return
    cloudAlertSync.start()
    // This brings the hits of the last moments at once. By now, a rule that is new to this device can be looked up.
    stopHearingHits ??= realtimeDataManager.addTradeEventListener(ingestAlertBusinessEvent)
    lookUpInstruments()
  }

  /** So that every text about a rule or a hit has the catalogue's names and decimals at once. */
  function lookUpInstruments(): void {
    const { alerts, history } = useAlertStore.getState()
    if (userId !== null) void prefetchInstrumentLookups([...alerts, ...history].map(({ code }) => code))
  }

  const release = releaseAll(
    subscribeAuthIdentityChange(followAccount),
    onUserNamespaceChange(followAccount),
    useAppStore.subscribe(({ isFirstPullOver }, before) => {
      if (isFirstPullOver && !before.isFirstPullOver) startWhenReady()
    }),
    useAlertStore.persist.onFinishHydration(startWhenReady),
    useAlertStore.subscribe(lookUpInstruments),
    registerNotificationReceiver({
      handleNewNotification,
      reloadAfterReconnect() {
        void refreshUnreadCount()
        void reloadNotifications()
        cloudAlertSync.requestCatchUpAfterReconnect()
      },
    }),
    keepSoundReady(),
    () => changeTo(null),
  )
  startWhenReady()
  return release
}
