/*
 * Puts the agent's panel together around one TurnController, whose store feeds the header, the
 * conversation, the composer and the consent dialog. The availability of the charts yields one
 * blocked flag, which holds back the conversation, the composer, bar selection, entry requests and
 * the use of skills alike. The composer's text field is passed up through a callback ref, so that
 * other parts can put the focus into it. Effects open the controller, publish whether consent is
 * awaited and bring the chart into view when bars are to be chosen.
 */
import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import { AgentConsentDialog } from '#agent/answers/evidence/AgentConsentDialog.tsx'
import { ChartAgentAnnouncer } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import { useAgentAvailability } from '#agent/asking/charts/agentChartState.ts'
import { useIsConsentAwaited } from '#agent/asking/entry/agentRequests.ts'
import { useAgentRangeSelection } from '#agent/asking/charts/useAgentRangeSelection.ts'
import { DeletedUndoBanner } from '#agent/history/DeletedUndoBanner.tsx'
import { useSkillHub } from '#agent/skills/community/SkillHub.ts'
import { closeSkillEditor, useSkillEditor } from '#agent/skills/editor/skillEditor.ts'
import { useLocalScreenRecords } from '#agent/screener/results/useLocalScreenRecords.tsx'
import { putSkill } from '#agent/skills/putSkill.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { clientUpgradeNeed, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { AgentPanelHeader } from './AgentPanelHeader.tsx'
import { agentController } from './agentController.ts'
import { ClientUpgradeNotice } from './ClientUpgradeNotice.tsx'
import { Composer } from './Composer.tsx'
import { Conversation } from './Conversation.tsx'
import { ReplayGateNotice } from './ReplayGateNotice.tsx'
import { useAgentEntryRequests, useEntryAskBridge } from './useAgentEntryRequests.ts'
import './ChartAgentPanel.css'

/**
 * The code of these dialogs is fetched when they are first rendered, which the panel puts off
 * until one of them has been opened.
 */
const SkillDialogs = lazyWithRetry(() => import('#agent/skills/SkillDialogs.tsx'), 'SkillDialogs', {
  displayKey: 'agentCards.skills.entry',
})

interface ChartAgentPanelProps {
  /** Leaves a panel that fills the screen. */
  onBack?: () => void
  /** Shows the chart where the panel covers it. The user is about to choose bars there, and the panel comes back. */
  onOpenChart?: () => void
}

/** Where the user asks the agent about the charts, and reads its answers. */
export function ChartAgentPanel({ onBack, onOpenChart }: ChartAgentPanelProps) {
  // The function itself is passed, not its result, so React calls it for the first render and
  // keeps that controller for as long as the panel is mounted.
  const [controller] = useState(agentController)
  const conversation = useStore(controller.store, (state) => state.conversation)
  const screens = useLocalScreenRecords(conversation)
  const isPending = useStore(controller.store, (state) => state.isPending)
  const isConsentNeeded = useStore(controller.store, (state) => state.isConsentNeeded)
  // Copies the flag into a store of its own, where code outside this panel can read it without the
  // controller.
  useEffect(() => useIsConsentAwaited.setState(isConsentNeeded), [isConsentNeeded])
  const consent = useAgentPolicy(({ policy }) => policy?.consent)
  const upgradeNeed = useAgentPolicy(({ policy }) => clientUpgradeNeed(policy))
  const { state: charts, blocked } = useAgentAvailability(useAgentPolicy(({ policy }) => policy))
  const skillDialogs = useSkillDialogs()
  // Kept in state rather than in a ref, so that the arrival of the text field renders the panel
  // again and gives focusInput the element.
  const [input, setInput] = useState<HTMLTextAreaElement | null>(null)
  // Does nothing until the field is mounted. Its identity changes only with the element.
  const focusInput = useCallback(() => input?.focus(), [input])
  // Bar selection is tied to the key of the conversation, and is held back while a turn is pending
  // or the agent is blocked.
  const bars = useAgentRangeSelection(conversation.key, isPending || blocked, focusInput)
  useEntryAskBridge()
  const notice = useAgentEntryRequests({ controller, isBlocked: blocked, focusInput })
  // An effect event sees the latest onOpenChart without being a dependency. If the callback were a
  // dependency, a parent that passes a new function on each render would make the chart open again
  // during one selection.
  const showChart = useEffectEvent(() => onOpenChart?.())
  // Whatever `open` returns is handed to React as the cleanup of this effect, so the braceless
  // arrow matters.
  useEffect(() => controller.open(), [controller])
  useEffect(() => {
    // Acts only when selecting turns true. The end of a selection does not call back.
    if (bars.selecting) showChart()
  }, [bars.selecting])
  return (
    <div className="agent-panel">
      <AgentPanelHeader controller={controller} onBack={onBack} />
      <ReplayGateNotice state={charts} />
      {upgradeNeed && <ClientUpgradeNotice need={upgradeNeed} />}
      <Conversation
        controller={controller}
        isBlocked={blocked}
        screens={screens}
        focusInput={focusInput}
        onOpenChart={onOpenChart}
      />
      <DeletedUndoBanner history={controller.history} isPending={isPending} />
      {notice && (
        <p className="agent-panel__entry-notice" role="status">
          {notice}
        </p>
      )}
      <Composer controller={controller} inputRef={setInput} isBlocked={blocked} bars={bars} onScreened={screens.show} />
      <AgentConsentDialog
        consent={consent}
        open={isConsentNeeded}
        onClose={() => controller.closeConsent()}
        onAccepted={() => void controller.goOnWithConsent()}
      />
      {skillDialogs.wasOpen && (
        <LateBoundary screen={SkillDialogs} onEscape={skillDialogs.isOpen ? closeSkillDialogs : undefined}>
          <SkillDialogs canUse={!blocked} onUse={(text) => putSkill(controller, text)} />
        </LateBoundary>
      )}
      <ChartAgentAnnouncer />
    </div>
  )
}

/** `wasOpen` is true from the first of these dialogs on, so that one can fade out. */
function useSkillDialogs(): { isOpen: boolean; wasOpen: boolean } {
  // Both hooks sit in an array so that both run on every render. Joined with `||`, the second
  // would be skipped while the hub is open, and React requires the same hooks in the same order
  // each time.
  const isOpen = [useSkillHub((hub) => hub.isOpen), useSkillEditor(({ draft }) => draft !== null)].includes(true)
  const [wasOpen, setWasOpen] = useState(isOpen)
  // Setting state during render is allowed here because the condition is false on the next pass.
  // Nothing sets it back, so the dialogs stay mounted after they close.
  if (isOpen && !wasOpen) setWasOpen(true)
  return { isOpen, wasOpen: isOpen || wasOpen }
}

/**
 * Closes both without asking which one is open, since Escape can come while either is still
 * loading.
 */
function closeSkillDialogs(): void {
  useSkillHub.getState().closeDialog()
  closeSkillEditor()
}
