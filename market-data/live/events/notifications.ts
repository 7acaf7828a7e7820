// How pushed notices reach the notifications store, which lies in a higher folder and registers itself here.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { PushedNotification } from '#packages/core/wire/notifications.ts'

const log = createLogger('RealtimeDataManager')

interface NotificationReceiver {
  handleNewNotification(item: PushedNotification): void
  /** The stream is back. The receiver reads its unread count and its first page again. */
  reloadAfterReconnect(): void
}

let receiver: NotificationReceiver | undefined

onStartFresh(() => (receiver = undefined))

/** Without a receiver, pushed notices are dropped. The service keeps them. */
export function registerNotificationReceiver(registered: NotificationReceiver): Release {
  receiver = registered
  return () => {
    if (receiver === registered) receiver = undefined
  }
}

export function tellNotificationReceiver(tell: (receiver: NotificationReceiver) => void): void {
  try {
    if (receiver) tell(receiver)
  } catch (error) {
    log.warn('notification listener failed', error)
  }
}
