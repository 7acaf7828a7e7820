/*
 * Offers an undo for what ConversationHistory deleted last. It draws from the history store, and a
 * strip stands as long as its field there is set, so a conversation and a project can be shown
 * together. A restore that succeeds clears the field, which takes the strip away; one that is
 * refused or fails leaves it for another try. Dismissing clears the field alone and sends nothing
 * to the service.
 */
import { X } from 'lucide-react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import type { ConversationHistory } from './ConversationHistory.ts'

interface DeletedUndoBannerProps {
  history: ConversationHistory
  /** An answer is being written, and no conversation can be changed until it is complete. */
  isPending: boolean
}

/** Takes back the conversation and the project that were deleted last. */
export function DeletedUndoBanner({ history, isPending }: DeletedUndoBannerProps) {
  const { t } = useI18n()
  const conversation = useStore(history.store, (state) => state.deletedConversation)
  // `affected` picks the text: with 3 conversations the strip says that they were moved, with 0 it
  // names the project alone.
  const deletedProject = useStore(history.store, (state) => state.deletedProject)
  // ConversationHistory would refuse an undo during another change. `isPending` holds back the
  // conversation only, since `restoreProject` doesn't ask whether the panel is occupied.
  const isBusy = useStore(history.store, (state) => state.isBusy)
  return (
    <>
      {conversation && (
        <Deleted
          text={t('chartAgent.panel.conversationDeleted')}
          undoLabel={t('chartAgent.panel.restoreConversation')}
          disabled={isBusy || isPending}
          onUndo={() => void history.mutateConversation(conversation.conversationId, { kind: 'restore' })}
          onDismiss={() => history.dismissDeleted('deletedConversation')}
        />
      )}
      {deletedProject && (
        <Deleted
          text={t(
            deletedProject.affected > 0 ? 'chartAgent.panel.projectDeletedMoved' : 'chartAgent.panel.projectDeleted',
            {
              title: deletedProject.project.title,
              count: deletedProject.affected,
            },
          )}
          undoLabel={t('chartAgent.common.undo')}
          disabled={isBusy}
          onUndo={() => void history.restoreProject()}
          onDismiss={() => history.dismissDeleted('deletedProject')}
        />
      )}
    </>
  )
}

interface DeletedProps {
  text: string
  undoLabel: string
  disabled: boolean
  onUndo: () => void
  onDismiss: () => void
}

/**
 * `disabled` applies to the undo alone, so a strip can still be dismissed while a change is being
 * made.
 */
function Deleted({ text, undoLabel, disabled, onUndo, onDismiss }: DeletedProps) {
  const { t } = useI18n()
  return (
    <div className="agent-undo" role="status">
      <p>{text}</p>
      <Button size="sm" variant="ghost" disabled={disabled} onClick={onUndo}>
        {undoLabel}
      </Button>
      <IconButton
        size="sm"
        icon={<Icon icon={X} size="sm" />}
        aria-label={t('chartAgent.panel.dismiss')}
        onClick={onDismiss}
      />
    </div>
  )
}
