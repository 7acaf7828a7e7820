/*
 * Draws the notices that the notification store holds, with an error line, loading rows, an empty
 * state and a pager. Clicks do not change the store here: they call the notification actions, and
 * the result comes back through the store as a new render. `kindOf` decides how a notice is named
 * and worded and where a click on it leads. The only state kept here is which notice is unfolded.
 */
import { Bell, Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { describeDateTime, formatShortDateTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Pager } from '#app/kit/button/Pager.tsx'
import { useBeginAtTop } from '#app/kit/loading/useBeginAtTop.ts'
import { parseSafeMarkup } from '#app/kit/markup/sanitizeHtmlTree.ts'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { StatusLine } from '#app/kit/status/StatusLine.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { AppNotification } from '#packages/core/wire/notifications.ts'
import { alertTriggerFromNotification, askAiAboutAlertTrigger } from '#features/alerts/list/askAboutTrigger.ts'
import { kindOf, notificationTitle } from './noticeKinds.ts'
import { loadNotifications, markAllRead, markRead, remove, setPanelOpen } from './notificationActions.ts'
import { useNotificationStore } from './NotificationStore.ts'
import './NotificationCenter.css'

/** The panel under the bell. It is mounted while it is open. */
export function NotificationCenter({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const { items, unreadCount, loading, error, failedPage, page } = useNotificationStore()
  const [expandedId, setExpandedId] = useState<string>()
  const list = useBeginAtTop<HTMLUListElement>(page)
  // The error takes the place of the rows, unless they are those of the page that could not be read again.
  const shown = failedPage === null || failedPage === page ? items : []
  // The actions need to know that the panel is open: opening reads the first page and the unread
  // count, and a page that failed is retried without a click only while the flag is set. As the
  // panel is mounted only while open, the cleanup covers every way of closing it.
  useEffect(() => {
    setPanelOpen(true)
    return () => setPanelOpen(false)
  }, [])

  function choose(notice: AppNotification): void {
    const { open } = kindOf(notice)
    // Not awaited, since the panel may be gone before the answer comes. A refusal is logged by the
    // action itself.
    if (!notice.read) void markRead(notice.id)
    // Only one notice is unfolded at a time. With `a` unfolded, choosing `a` folds it, and
    // choosing `b` folds `a` as well.
    if (!open) return setExpandedId(expandedId === notice.id ? undefined : notice.id)
    onClose()
    open(notice)
  }

  // Loading rows and the empty state depend on `items`, not on `shown`, so rows hidden by an error
  // do not look like an empty list. If page 3 fails while page 2 is held, the rows go and retry
  // asks for 3. That call clears `failedPage`, so the rows of page 2 are back while it runs.
  return (
    <div className="notices">
      <PanelHeader
        title={t('shellUi.notification.title')}
        actions={
          unreadCount > 0 && (
            <Button size="sm" variant="ghost" onClick={() => void markAllRead()}>
              {t('shellUi.notification.markAllRead')}
            </Button>
          )
        }
      />
      {error && (
        <StatusLine
          isFailure
          action={{ label: t('shellUi.common.retry'), onClick: () => void loadNotifications(failedPage ?? page) }}
        >
          {error}
        </StatusLine>
      )}
      {items.length === 0 && loading && <SkeletonRows count={3} label={t('shellUi.notification.loading')} />}
      {items.length === 0 && !loading && !error && (
        <EmptyState icon={<Icon icon={Bell} size="lg" />} title={t('shellUi.notification.empty')} />
      )}
      <ul ref={list} className="notices__list" aria-busy={loading}>
        {shown.map((notice) => (
          <Notice
            key={notice.id}
            notice={notice}
            isExpanded={notice.id === expandedId}
            onChoose={() => choose(notice)}
            onClose={onClose}
          />
        ))}
      </ul>
      <NoticePager />
    </div>
  )
}

function Notice({
  notice,
  isExpanded,
  onChoose,
  onClose,
}: {
  notice: AppNotification
  /**
   * Sets attributes only. The text is rendered whether the notice is folded or not.
   */
  isExpanded: boolean
  onChoose: () => void
  onClose: () => void
}) {
  const { t } = useI18n()
  const { labelKey, word, isReworded, open } = kindOf(notice)
  // An empty string selects the kind's own wording below. A ticket notice gets it even if it
  // brings a text, a drill notice only if its content is blank. A kind without `word` then leaves
  // the paragraph empty.
  const markup = isReworded ? '' : notice.content.trim()
  const trigger = alertTriggerFromNotification(notice)
  // The inline `ref` is a new function at each render, so React calls it again each time.
  // `replaceChildren` therefore swaps the parsed nodes instead of adding them twice, and `?.`
  // covers the call with null on removal. `aria-expanded` is left out for kinds that lead
  // elsewhere, as they do not unfold.
  return (
    <li className="notice" data-unread={notice.read ? undefined : ''} data-expanded={isExpanded ? '' : undefined}>
      <div className="notice__head">
        <Badge size="sm">{t(labelKey)}</Badge>
        <time dateTime={notice.createdAt} title={describeDateTime(notice.createdAt)}>
          {formatShortDateTime(notice.createdAt, { autoYear: true })}
        </time>
        <span className="notice__actions">
          {trigger && (
            <AskAiButton
              mark
              scene="alert.triggered"
              target={trigger.alertName}
              onAsk={() => askAiAboutAlertTrigger(trigger, onClose)}
            />
          )}
          <Tooltip content={t('shellUi.notification.deleteTooltip')}>
            <IconButton
              size="sm"
              icon={<Icon icon={Trash2} size="sm" />}
              aria-label={t('shellUi.notification.deleteAria')}
              onClick={() => void remove(notice.id)}
            />
          </Tooltip>
        </span>
      </div>
      <button type="button" className="notice__title" aria-expanded={open ? undefined : isExpanded} onClick={onChoose}>
        <span>{notificationTitle(notice, t)}</span>
        {!notice.read && <span className="notice__dot" role="img" aria-label={t('shellUi.notification.unread')} />}
      </button>
      {markup ? (
        <div className="notice__content" ref={(element) => element?.replaceChildren(...parseSafeMarkup(markup))} />
      ) : (
        <p className="notice__content">{word?.(notice)}</p>
      )}
    </li>
  )
}

function NoticePager() {
  const { t } = useI18n()
  const page = useNotificationStore((state) => state.page)
  // The store keeps `askedPage` after a failure, so it counts only during a read. Going from 2 to
  // 3 gives 3 while loading, and 2 again if the read fails.
  const askedPage = useNotificationStore((state) => (state.loading ? state.askedPage : state.page))
  const totalPages = useNotificationStore((state) => state.totalPages)
  return (
    <Pager
      className="notices__pager"
      page={page}
      askedPage={askedPage}
      pageCount={totalPages}
      previousLabel={t('shellUi.notification.prevPage')}
      nextLabel={t('shellUi.notification.nextPage')}
      onPage={(wanted) => void loadNotifications(wanted)}
    />
  )
}
