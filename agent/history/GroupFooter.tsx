import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { useReturnRetry } from '#app/kit/loading/useReturnRetry.ts'
import type { GroupStatus } from './ConversationHistory.ts'

interface GroupFooterProps {
  status: GroupStatus
  isEmpty: boolean
  emptyText: string
  /** Reads the page again that failed, or the next one. */
  onLoad: (cursor?: string) => void
}

/** What stands below a list that comes in pages. A page that failed is read again when the service is back. */
export function GroupFooter({ status, isEmpty, emptyText, onLoad }: GroupFooterProps) {
  const { state, error, isOutage, nextCursor } = status
  const { t } = useI18n()
  useReturnRetry(state === 'loading' ? undefined : state === 'error' && isOutage === true, () => onLoad(nextCursor))
  if (state === 'loading') return <p className="agent-history__hint">{t('chartAgent.common.loadingConversations')}</p>
  if (state === 'error') {
    return (
      <p className="agent-history__error" role="alert">
        {error}
        <Button size="sm" variant="ghost" onClick={() => onLoad(nextCursor)}>
          {t('agentCards.error.action.retry')}
        </Button>
      </p>
    )
  }
  if (state === 'ready' && nextCursor !== undefined) {
    return (
      <Button size="sm" variant="ghost" fullWidth onClick={() => onLoad(nextCursor)}>
        {t('chartAgent.common.loadMore')}
      </Button>
    )
  }
  return state === 'ready' && isEmpty && <p className="agent-history__hint">{emptyText}</p>
}
