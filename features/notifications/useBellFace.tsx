/*
 * Turns the unread count of the notification store into the texts and icon of a title bar button,
 * and into an empty object when nothing is unread.
 */
import { Bell } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { useNotificationStore } from './NotificationStore.ts'
import './useBellFace.css'

const MAX_SHOWN_COUNT = 99

/** The bell of the title bar, with the number of unread notices. */
export function useBellFace() {
  const { t } = useI18n()
  const count = useNotificationStore((state) => state.unreadCount)
  if (count === 0) return {}
  // The texts carry the full count while the badge stops at 99: 120 unread notices show as "99+".
  return {
    value: t('shellUi.notification.newCount', { count }),
    ariaLabel: t('shellUi.notification.title') + t('shellUi.notification.unreadSuffix', { count }),
    icon: (
      <span className="bell">
        <Icon icon={Bell} />
        <span className="bell__count" aria-hidden>
          {count > MAX_SHOWN_COUNT ? `${MAX_SHOWN_COUNT}+` : count}
        </span>
      </span>
    ),
  }
}
