// The notices of the notification centre. The service stores the very item that a page builds from the pushed event.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isJsonObject, isOneOf, scalarText, type Fields } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

/**
 * A plain payload may name one of these as its `type`; whatever else it names becomes "system".
 */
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
  direction: 'direction',
  triggerEventId: 'triggerEventId',
}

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

/**
 * `userId` and `type` are omitted first because an interface can't widen inherited literal types
 * to `string`.
 */
export interface AppNotification extends Omit<PushedNotification, 'userId' | 'type'> {
  userId: string
  type: string
  read: boolean
  readAt: string | null
}

export interface NotificationPage {
  /** The notifications, newest first. */
  items: AppNotification[]
  pagination: { total: number; page: number; totalPages: number }
}

/**
 * The `event` field alone decides which payload fields are read. A payload with `type` "alert" but
 * another event keeps that type, yet takes its title, content and metadata from the plain fields.
 * Without a `createdAt` the present time is used, so two calls with one payload can differ.
 */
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
  // A plain notification shares the payload's own metadata object, so changing one changes the
  // other.
  if (!isAlert) return isJsonObject(payload['metadata']) ? payload['metadata'] : null
  // Values are kept as they came, under the new names: `type: 'price', price: 0` gives `alertType:
  // 'price', currentValue: 0`. The number test is what saves that 0, which is falsy.
  const entries = Object.entries(ALERT_METADATA_SOURCES)
    .map(([field, source]) => [field, payload[source]] as const)
    .filter(([, value]) => trimmedText(value) || isFiniteNumber(value))
  // Null, not an empty object, when no source field held anything usable.
  return entries.length > 0 ? Object.fromEntries(entries) : null
}
