// How pushed notices reach the notifications store, which lies in a higher folder and registers itself here.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isJsonObject, isOneOf, scalarText, type Fields } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const NOTIFICATION_TYPES = ['alert', 'system'] as const

/** Each field of an alert's metadata, and the field of the payload that it is taken from. */
const ALERT_METADATA_SOURCES = {
  alertId: 'alertId',
  alertType: 'type',
  alertName: 'alertName',
  symbol: 'symbol',
  currentValue: 'price',
  triggeredAt: 'timestamp',
  source: 'source',
  triggerEventId: 'triggerEventId',
}

const log = createLogger('RealtimeDataManager')

export interface PushedNotification {
  /** Empty when the service gave none. */
  id: string
  userId: 'server'
  type: (typeof NOTIFICATION_TYPES)[number]
  title: string
  content: string
  relatedType: string | null
  relatedId: string | null
  createdAt: string
  metadata: Fields | null
}

export interface NotificationReceiver {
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

export function toPushedNotification(payload: Fields): PushedNotification {
  const isAlert = payload['event'] === 'alert_triggered'
  const text = (field: string) => scalarText(payload[field])
  const { type } = payload
  return {
    id: text('id') ?? '',
    userId: 'server',
    type: isAlert ? 'alert' : isOneOf(type, NOTIFICATION_TYPES) ? type : 'system',
    title: (isAlert ? (text('alertName') ?? text('symbol')) : text('title')) ?? '',
    content: text(isAlert ? 'message' : 'content') ?? '',
    relatedType: isAlert ? 'alert' : (text('relatedType') ?? null),
    relatedId: isAlert ? text('alertId') || null : (text('relatedId') ?? null),
    createdAt: text('createdAt') ?? new Date().toISOString(),
    metadata: alertNotificationMetadata(payload, isAlert),
  }
}

function alertNotificationMetadata(payload: Fields, isAlert: boolean): Fields | null {
  if (!isAlert) return isJsonObject(payload['metadata']) ? payload['metadata'] : null
  const entries = Object.entries(ALERT_METADATA_SOURCES)
    .map(([field, source]) => [field, payload[source]] as const)
    .filter(([, value]) => trimmedText(value) || isFiniteNumber(value))
  return entries.length > 0 ? Object.fromEntries(entries) : null
}
