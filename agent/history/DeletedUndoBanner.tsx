import { X } from 'lucide-react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import type { ConversationHistory } from './ConversationHistory.ts'

/** Takes back what was deleted last. */
export function DeletedUndoBanner({ history }: { history: ConversationHistory }) {
  const { t } = useI18n()
  const conversation = useStore(history.store, (state) => state.deletedConversation)
  const deletedProject = useStore(history.store, (state) => state.deletedProject)
  const isBusy = useStore(history.store, (state) => state.isBusy)
  if (!conversation && !deletedProject) return null
  const projectTextOf = ({ project: { title }, affected: count }: NonNullable<typeof deletedProject>) =>
    count > 0
      ? t('chartAgent.panel.projectDeletedMoved', { title, count })
      : t('chartAgent.panel.projectDeleted', { title })
  return (
    <div className="agent-undo" role="status">
      <p>{deletedProject ? projectTextOf(deletedProject) : t('chartAgent.panel.conversationDeleted')}</p>
      <Button
        size="sm"
        variant="ghost"
        disabled={isBusy}
        onClick={() =>
          void (deletedProject
            ? history.restoreProject()
            : history.mutateConversation(conversation!.conversationId, { kind: 'restore' }))
        }
      >
        {t(deletedProject ? 'chartAgent.common.undo' : 'chartAgent.panel.restoreConversation')}
      </Button>
      <IconButton
        size="sm"
        icon={<Icon icon={X} size="sm" />}
        aria-label={t('chartAgent.panel.dismiss')}
        onClick={() => history.dismissDeleted()}
      />
    </div>
  )
}
