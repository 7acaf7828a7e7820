import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { tellNotificationReceiver } from './events/notifications.ts'
import { realtimeDataManager } from './realtimeDataManager.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The session ends. Closes both streams, if the page has loaded them. */
    'realtime:stop': undefined
  }
}

const log = createLogger('RealtimeReconnect')

let uninstall: Release | undefined

onStartFresh(() => {
  uninstall?.()
  uninstall = undefined
})

/** Whenever the stream connects, charts and the notification centre fetch what they missed. Later calls do nothing. */
export function installRealtimeReconnectNotifier(): void {
  // The manager's listeners hear changes only, so "connected" always follows another state.
  uninstall ??= releaseAll(
    realtimeDataManager.addDataStateListener((state) => {
      if (state !== 'connected' || !isSignedIn()) return
      log.info('Data 行情 WebSocket 已连接，广播 realtime:reconnected 让各 chart 自行 catchup')
      eventBus.emit('realtime:reconnected', { timestamp: Date.now() })
    }),
    realtimeDataManager.addStateListener((state) => {
      if (state === 'connected' && isSignedIn()) tellNotificationReceiver((receiver) => receiver.reloadAfterReconnect())
    }),
    eventBus.on('realtime:stop', () => realtimeDataManager.stopRealtimePolling()),
  )
}
