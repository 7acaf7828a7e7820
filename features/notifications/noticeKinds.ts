import type { Translate } from '#app/i18n/i18n.ts'
import { showAlertsTab } from '#features/alerts/alertsTab.ts'
import { alertNoticeName, alertNoticeText } from '#features/alerts/list/hitTexts.ts'
import { ticketNoticeText } from '#features/support/supportStore.ts'
import {
  drillNoticeText,
  drillNoticeTitle,
  openDrillNotice,
  parseDrillNotice,
} from '#features/training-hub/drillNotices.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import type { AppNotification } from '#packages/core/wire/notifications.ts'

/** How the hosted service begins the title of a hit that has no other facts. */
const CHINESE_TITLE_PREFIX = /^(?:实时|云端)?预警触发[:：]\s*/

interface NoticeKind {
  matches: (notice: AppNotification) => boolean
  labelKey: string
  title: (notice: AppNotification, t: Translate) => string
  /** The text of a notice that brings none, because the service does not know the reader's language. */
  word?: (notice: AppNotification) => string
  /** `word` also replaces a text that the notice brings, which is in the language of the day when it was written. */
  isReworded?: boolean
  /** A click leads there and closes the panel. Without it, a click unfolds the notice. */
  open?: (notice: AppNotification) => void
}

const plainTitle = ({ title }: AppNotification) => title.trim()

/** The first row that matches counts. A subsystem with notices of its own adds one. */
const NOTICE_KINDS: NoticeKind[] = [
  {
    matches: ({ metadata }) => metadata?.['event'] === 'alert_delivery_stopped',
    labelKey: 'shellUi.notification.typeAlert',
    title: (notice, t) => t('shellUi.notification.alertStopped', { label: alertNoticeName(notice) }),
    word: alertNoticeText,
    open: () => showAlertsTab('manage'),
  },
  {
    matches: ({ type, relatedType }) => [type, relatedType].some((kind) => lowerText(kind) === 'alert'),
    labelKey: 'shellUi.notification.typeAlert',
    title: alertTitle,
    word: alertNoticeText,
    open: () => showAlertsTab('history'),
  },
  {
    matches: (notice) => parseDrillNotice(notice) !== null,
    labelKey: 'miscUi.appShell.training',
    title: drillNoticeTitle,
    word: drillNoticeText,
    open: openDrillNotice,
  },
  {
    matches: ({ relatedType }) => relatedType === 'ticket',
    labelKey: 'shellUi.notification.typeSystem',
    title: plainTitle,
    word: ticketNoticeText,
    isReworded: true,
  },
  { matches: () => true, labelKey: 'shellUi.notification.typeSystem', title: plainTitle },
]

export function kindOf(notice: AppNotification): NoticeKind {
  return NOTICE_KINDS.find(({ matches }) => matches(notice))!
}

export function notificationTitle(notice: AppNotification, t: Translate): string {
  return kindOf(notice).title(notice, t)
}

function alertTitle(notice: AppNotification, t: Translate): string {
  const label = alertNoticeName(notice)
  if (label) return t('shellUi.notification.alertTriggered', { label })
  const title = plainTitle(notice)
  return EDITION === 'cn' ? title.replace(CHINESE_TITLE_PREFIX, t('shellUi.notification.alertTriggeredPrefix')) : title
}
