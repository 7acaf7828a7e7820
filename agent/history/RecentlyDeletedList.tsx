/*
 * Lists deleted conversations page by page and lets the user bring one back. The load function
 * fills items and status, first on mount and then whenever the footer asks for a cursor; the
 * footer shows its progress or failure. Restoring runs apart from that, with its own error text
 * and with the id of the row in progress. A row leaves the list when its restore succeeds or when
 * the service says that the conversation no longer exists.
 */
import { ArrowLeft } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { agentErrorCodeOf, describeAgentError } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { CONVERSATION_KEPT_DAYS } from '#packages/core/agent/contract.ts'
import type { ConversationSummary } from '#packages/core/agent/conversations.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isUnanswered } from '#services/http/readThroughOutage.ts'
import { GroupFooter } from './GroupFooter.tsx'
import type { GroupStatus } from './ConversationHistory.ts'

interface RecentlyDeletedListProps {
  blocked: boolean
  onBack: () => void
  onRestored: (id: string) => void
}

/** The bin. What lies there longer than its days is gone for good. */
export function RecentlyDeletedList({ blocked, onBack, onRestored }: RecentlyDeletedListProps) {
  const { t } = useI18n()
  const [items, setItems] = useState<readonly ConversationSummary[]>([])
  const [status, setStatus] = useState<GroupStatus>({ state: 'loading', error: '' })
  const [restoringId, setRestoringId] = useState<string>()
  const [error, setError] = useState('')
  // Holds the controller of the latest load only. A restore is not tied to it, so neither a new
  // load nor unmounting cancels one.
  const requests = useRef<AbortController>(undefined)

  const load = useCallback(
    async (cursor?: string) => {
      // At most one load counts at a time. Without this abort, a slow older answer could append
      // its page after a newer load had replaced the list.
      requests.current?.abort()
      const { signal } = (requests.current = new AbortController())
      try {
        const page = await chartAgentApi.conversations(cursor, signal, { deleted: true })
        // The answer may arrive although its load was aborted, so the signal is checked again
        // before any state is written.
        if (signal.aborted) return
        // Rows without a deletion time are dropped here, which is what lets the list below use
        // deletedAt! when it counts the days.
        const deleted = page.items.filter(({ deletedAt }) => deletedAt)
        setItems((shown) => (cursor === undefined ? deleted : [...shown, ...deleted]))
        // A page that names its own cursor as the next one would be loaded over and over, so such
        // a cursor counts as the end of the list.
        setStatus({ state: 'ready', error: '', nextCursor: page.nextCursor === cursor ? undefined : page.nextCursor })
      } catch (failure) {
        if (signal.aborted) return
        const error = t('chartAgent.conversationLogic.historyFailed')
        // Keeps the cursor of the page that failed, not the one after it, so that a further load
        // can ask for the same page. For the first page it is undefined.
        setStatus({ state: 'error', error, isOutage: isUnanswered(failure), nextCursor: cursor })
      }
    },
    [t],
  )
  // load changes with t, so a new translation function aborts the running request and starts again
  // from the first page, which replaces the rows.
  useEffect(() => {
    void load()
    return () => requests.current?.abort()
  }, [load])

  const leave = (id: string) => setItems((shown) => shown.filter(({ conversationId }) => conversationId !== id))
  async function restore(id: string): Promise<void> {
    // While an id is set, the restore buttons of all rows are disabled, so two restores can't
    // overlap and share the one error text.
    setRestoringId(id)
    setError('')
    try {
      await chartAgentApi.restoreConversation(id)
      leave(id)
      onRestored(id)
    } catch (failure) {
      // Gone can be told by the agent's error code or by a plain 404. Either way the row is
      // removed, since another try could not succeed, but the user still gets a message.
      const isGone =
        agentErrorCodeOf(failure) === 'CHART_AGENT_CONVERSATION_NOT_FOUND' ||
        (failure instanceof HttpError && failure.status === 404)
      if (isGone) leave(id)
      const text = isGone
        ? t('chartAgent.history.restoreGone')
        : describeAgentError(failure, t('chartAgent.conversationLogic.updateFailed')).text
      setError(text)
    } finally {
      setRestoringId(undefined)
    }
  }

  return (
    <>
      <Button
        autoFocus
        size="sm"
        variant="ghost"
        className="agent-history__back"
        icon={<Icon icon={ArrowLeft} size="sm" />}
        aria-label={t('chartAgent.history.recentlyDeletedBack')}
        onClick={onBack}
      >
        {t('chartAgent.history.recentlyDeleted')}
      </Button>
      <p className="agent-history__hint">
        {t('chartAgent.history.recentlyDeletedHint', { days: CONVERSATION_KEPT_DAYS })}
      </p>
      <ul className="agent-history__list" aria-label={t('chartAgent.history.recentlyDeleted')}>
        {items.map(({ conversationId: id, title, deletedAt }) => (
          <li key={id} className="agent-history__row">
            <span className="agent-history__title" title={title}>
              {title}
            </span>
            <span className="agent-history__aside">
              {t('chartAgent.history.restoreDaysLeft', { count: daysLeft(deletedAt!) })}
            </span>
            <Button
              size="sm"
              variant="ghost"
              aria-label={t('chartAgent.history.restoreAria', { name: title })}
              disabled={blocked || restoringId !== undefined}
              onClick={() => void restore(id)}
            >
              {t('chartAgent.history.restore')}
            </Button>
          </li>
        ))}
      </ul>
      <GroupFooter
        status={status}
        isEmpty={items.length === 0}
        emptyText={t('chartAgent.history.recentlyDeletedEmpty')}
        onLoad={(cursor) => {
          // load does not set this state itself. Replacing the status also drops the old cursor
          // and error while the next page is on its way.
          setStatus({ state: 'loading', error: '' })
          void load(cursor)
        }}
      />
      {error && (
        <p className="agent-history__error" role="alert">
          {error}
        </p>
      )}
    </>
  )
}

function daysLeft(deletedAt: string): number {
  // Part of a day counts as a whole one, and an overdue row shows 0 instead of a negative number.
  // If 30 days were kept, a row deleted 36 hours ago would have 28.5 left and show 29.
  const endMs = Date.parse(deletedAt) + CONVERSATION_KEPT_DAYS * DAY_MS
  return Math.max(0, Math.ceil((endMs - Date.now()) / DAY_MS))
}
