/*
 * Draws the bar at the top of the panel: a way back where one is given, the name of the
 * conversation, and buttons for a new chat and a tutorial. For a signed-in user the name is a
 * button that opens the history, in a bottom sheet on a phone and in a popover elsewhere. Others
 * get a fixed title and no new-chat button. What is shown comes from the controller's store and
 * its history store, and a new conversation is started through the same controller.
 */
import { ArrowLeft, ChevronDown, CirclePlay, MessageSquarePlus } from 'lucide-react'
import { useStore } from 'zustand'
import { HistoryPanel } from '#agent/history/HistoryPanel.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { playTeachVideo, teachVideoCategoryState } from '#features/education/videos/teachVideoScreen.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { TurnController } from './TurnController.ts'

interface AgentPanelHeaderProps {
  controller: TurnController
  /** Leaves a panel that fills the screen. */
  onBack?: (() => void) | undefined
}

/** Names the conversation. A press on its name leads to the others. */
export function AgentPanelHeader({ controller, onBack }: AgentPanelHeaderProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  // A new conversation can't be started from here while a turn is pending.
  const isPending = useStore(controller.store, (state) => state.isPending)
  // An empty one in a project differs from a new one, which is in none.
  const isNew = useStore(
    controller.store,
    ({ conversation: { turns, projectId } }) => turns.length === 0 && projectId === undefined,
  )
  // The new-chat button is both disabled and left without a handler, so a press does nothing
  // however IconButton presents its disabled state. The tutorial button is hidden only for the
  // state 'empty' and shows for every other one.
  return (
    <PanelHeader
      leading={
        onBack && <IconButton icon={<Icon icon={ArrowLeft} />} aria-label={t('shellUi.common.back')} onClick={onBack} />
      }
      title={isSignedIn ? <ConversationSwitcher controller={controller} /> : t('chartAgent.title')}
      actions={
        <>
          {isSignedIn && (
            <Tooltip content={t('chartAgent.panel.newChat')}>
              <IconButton
                icon={<Icon icon={MessageSquarePlus} />}
                aria-label={t('chartAgent.panel.newChat')}
                disabled={isPending || isNew}
                onClick={isPending || isNew ? undefined : () => controller.newConversation()}
              />
            </Tooltip>
          )}
          {teachVideoCategoryState('agent') !== 'empty' && <TutorialButton />}
        </>
      }
    />
  )
}

function TutorialButton() {
  const { t } = useI18n()
  // One text serves as the tooltip and as the accessible name, so the two can't drift apart.
  const name = t('chartAgent.panel.tutorial')
  return (
    <Tooltip content={name}>
      <IconButton
        icon={<Icon icon={CirclePlay} />}
        aria-label={name}
        aria-haspopup="dialog"
        onClick={() => playTeachVideo('agent')}
      />
    </Tooltip>
  )
}

/** The list is as wide as the panel that it belongs to. */
function widthBesideOf(switcher: Element | null): number | undefined {
  // The search goes upwards from the button, so the width is that of the panel that holds it,
  // whatever else is on the page.
  const panel = switcher?.closest('.agent-panel')
  // Without a mounted button, as on the first render, or outside such a panel, no width is set on
  // the list.
  if (!panel || !switcher) return undefined
  // Measures from the button's left edge to the panel's right edge, then divides by the zoom
  // factor to get a length for the style. A right edge at 1200, a left edge at 900 and a factor of
  // 1.25 give 300 / 1.25 = 240.
  return (panel.getBoundingClientRect().right - switcher.getBoundingClientRect().left) / readZoomFactor()
}

function ConversationSwitcher({ controller }: { controller: TurnController }) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const ownTitle = useStore(controller.store, ({ conversation }) => conversation.title)
  // An empty title falls back to the text for a new conversation as well, which `??` would not do.
  const title = ownTitle || t('chartAgent.conversationLogic.newTitle')
  const projectId = useStore(controller.store, ({ conversation }) => conversation.projectId)
  // Finds nothing when the conversation is in no project or its project is not in the loaded list,
  // and then the title stands alone. Otherwise a project "Metals" and a title "Gold" read "Metals
  // / Gold". The selector returns the stored object itself, so the result stays the same until
  // that object changes.
  const project = useStore(controller.history.store, ({ projects }) =>
    projects.find((known) => known.projectId === projectId),
  )
  // One element serves both containers below, of which only one is rendered. Its onDone closes
  // whichever is open, because both take their state from the same dropdown.
  const list = <HistoryPanel controller={controller} onDone={dropdown.onClose} />
  const isPhone = usePhoneLayout()
  return (
    <>
      <button
        {...button}
        type="button"
        className="agent-panel__switcher"
        title={title}
        aria-label={t('chartAgent.panel.historyWithTitle', { title })}
        aria-haspopup="dialog"
      >
        <span>{project ? `${project.title} / ${title}` : title}</span>
        <Icon icon={ChevronDown} size="sm" />
      </button>
      {isPhone ? (
        <BottomSheet open={dropdown.isOpen} onClose={dropdown.onClose} title={t('chartAgent.panel.history')} noPadding>
          {list}
        </BottomSheet>
      ) : (
        <DropdownPortal
          {...dropdown}
          role="dialog"
          autoFocus
          ariaLabel={t('chartAgent.panel.history')}
          className="ks-popover agent-panel__history"
          placement="bottom-start"
          style={{ width: widthBesideOf(button.ref.current) }}
        >
          {list}
        </DropdownPortal>
      )}
    </>
  )
}
