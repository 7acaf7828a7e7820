// The state of the notification centre. The bell needs only this; what changes it is in `notificationActions.ts`.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import type { AppNotification } from '#packages/core/wire/notifications.ts'

interface NotificationState {
  /** The service's notices of the present page, and those that exist only on this device. Newest first. */
  items: AppNotification[]
  /** What the bell shows: the service's count and the unread local items. */
  unreadCount: number
  serverUnreadCount: number
  total: number
  page: number
  /** The page that is being read, or was read last. */
  askedPage: number
  totalPages: number
  loading: boolean
  error: string | null
  failedPage: number | null
  panelOpen: boolean
}

export const useNotificationStore = create<NotificationState>(() => ({
  items: [],
  unreadCount: 0,
  serverUnreadCount: 0,
  total: 0,
  page: 1,
  askedPage: 1,
  totalPages: 1,
  loading: false,
  error: null,
  failedPage: null,
  panelOpen: false,
}))
storeStartsFresh(useNotificationStore)
