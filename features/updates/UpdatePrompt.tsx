/*
 * Shows the state of an UpdatePromptController and passes the user's clicks back to it. The
 * controller is made once per mount and listens for announcements while the component is mounted;
 * the component renders nothing while the state is idle. A forced upgrade appears as a modal
 * dialog without a snooze button, a normal one as a status box beside the page's content. All
 * timing stays in the controller, so the markup follows from the store alone.
 */
import { useEffect, useId, useState, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { joinSentences } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { useFocusTrap } from '#app/kit/focus/useFocusTrap.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { stopWebUpgradeReload } from '#state/notices/webUpgradeReload.ts'
import { leaveUnasked } from '#services/updates/unsavedContentRegistry.ts'
import { performAppUpgrade } from './startUpdates.ts'
import { UpdatePromptController, type PromptState } from './UpdatePromptController.ts'
import './UpdatePrompt.css'

/**
 * Counting has no entry, because its text also depends on busy work and on whether the upgrade is
 * forced. Body handles it before it looks here.
 */
const BODY_KEYS = {
  blocked: 'shellUi.updatePrompt.bodyBlocked',
  upgrading: 'shellUi.updatePrompt.bodyUpgrading',
  manual: 'shellUi.updatePrompt.bodyManual',
}

/** From the moment it mounts, it alone decides when the page reloads for an upgrade. */
export function UpdatePrompt() {
  // The hooks stand before the return for idle, since React needs the same hooks in the same order
  // at every render.
  const { t } = useI18n()
  const controller = useUpdatePromptController()
  const titleId = useId()
  const state = useStore(controller.store)
  if (state.status === 'idle') return null
  const { status, detail } = state
  const canApply = status === 'counting' || status === 'manual'
  const awaited = status === 'blocked' ? state.unsavedDescriptions : status === 'counting' ? state.busyDescriptions : []
  const content = (
    <>
      <h2 id={titleId}>{t(detail.forced ? 'shellUi.updatePrompt.forcedTitle' : 'shellUi.updatePrompt.normalTitle')}</h2>
      <Body state={state} />
      {detail.forced && detail.forcedReason && <p>{detail.forcedReason}</p>}
      {awaited.length > 0 && (
        <ul>
          {awaited.map((description) => (
            <li key={description}>{description}</li>
          ))}
        </ul>
      )}
      <footer>
        {!detail.forced && (
          <Button size="sm" disabled={status === 'upgrading'} onClick={() => controller.snoozeLater()}>
            {t('shellUi.updatePrompt.snooze')}
          </Button>
        )}
        <Tooltip content={t('shellUi.updatePrompt.blockedApplyTitle')} disabled={status !== 'blocked'}>
          <Button
            variant="primary"
            size={detail.forced ? 'md' : 'sm'}
            disabled={!canApply}
            onClick={() => controller.applyNow()}
          >
            {t(status === 'manual' ? 'shellUi.updatePrompt.download' : 'shellUi.updatePrompt.apply')}
          </Button>
        </Tooltip>
      </footer>
    </>
  )
  // The two frames differ in type, so React mounts the content anew when a forced upgrade replaces
  // a normal one.
  if (detail.forced) return <ForcedFrame titleId={titleId}>{content}</ForcedFrame>
  return (
    <div role="status" className="update-prompt">
      {content}
    </div>
  )
}

function useUpdatePromptController(): UpdatePromptController {
  // The initializer form keeps one controller across renders. A new one for each render would
  // start from idle and lose the countdown.
  const [controller] = useState(
    () =>
      new UpdatePromptController({
        performUpgrade: performAppUpgrade,
        // Runs only when performUpgrade has neither resolved nor failed after 8 seconds.
        reload: () => leaveUnasked(() => location.reload()),
      }),
  )
  useEffect(() => {
    stopWebUpgradeReload()
    // The returned release is the effect's cleanup: it ends the subscription and clears the timer
    // that is pending at that moment.
    return controller.start()
  }, [controller])
  return controller
}

/**
 * The negative tabIndex lets a script focus the dialog itself without making it a stop for the Tab
 * key.
 */
function ForcedFrame({ titleId, children }: { titleId: string; children: ReactNode }) {
  return (
    <div className="update-prompt-backdrop">
      <div
        ref={useFocusTrap({ enabled: true })}
        role="alertdialog"
        aria-modal
        aria-live="assertive"
        aria-labelledby={titleId}
        tabIndex={-1}
        className="update-prompt"
      >
        {children}
      </div>
    </div>
  )
}

function Body({ state }: { state: Exclude<PromptState, { status: 'idle' }> }) {
  const { t } = useI18n()
  if (state.status !== 'counting') return <p>{t(BODY_KEYS[state.status])}</p>
  // Busy work hides the seconds, because the countdown would only start over at its end. A forced
  // upgrade never gets here with descriptions, and after a day of deferrals a normal one has none
  // either, so the seconds show again.
  if (state.busyDescriptions.length > 0) return <p>{t('shellUi.updatePrompt.bodyBusy')}</p>
  // A screen reader hears the prompt once, and not every second.
  const seconds = <b aria-live="off">{state.remainingSec}</b>
  return state.detail.forced ? (
    <p>
      {seconds}
      {joinSentences(t('shellUi.updatePrompt.forcedCountdownSuffix'), t('shellUi.updatePrompt.forcedReason'))}
    </p>
  ) : (
    <p>
      {t('shellUi.updatePrompt.detectedPrefix')} {seconds} {t('shellUi.updatePrompt.refreshSuffix')}
    </p>
  )
}
