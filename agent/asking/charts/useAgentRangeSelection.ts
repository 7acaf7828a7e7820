/*
 * Ties the shared range selection to the life of a panel: which conversation it shows, whether it
 * is visible, and whether choosing is allowed. The state lives in `agentRangeSelection`, so it
 * outlasts the component, and each effect hands back its cleanup where there is one.
 */
import { use, useEffect, useEffectEvent } from 'react'
import { useStore } from 'zustand'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { PageShownContext } from '#app/platform/phone/pageContexts.ts'
import { agentRangeSelection, type SelectedBars } from './AgentRangeSelection.ts'

interface RangeSelectionControls {
  selection: SelectedBars | null
  selecting: boolean
  error: string
  begin: () => void
  cancel: () => void
  clear: () => void
}

const begin = () => agentRangeSelection.begin()
const cancel = () => agentRangeSelection.cancel()
const clear = () => agentRangeSelection.clear()

/** The choice of bars in the panel that is shown. A running choice ends when `disabled` becomes true. */
export function useAgentRangeSelection(
  conversationKey: string,
  disabled: boolean,
  onSelected: () => void,
): RangeSelectionControls {
  const view = useStore(agentRangeSelection.store)
  // Calls the newest `onSelected` without attaching again at every render.
  const announceSelected = useEffectEvent(onSelected)
  useEffect(() => agentRangeSelection.attach(() => announceSelected()), [])
  // The phone's page stays mounted while another one shows.
  const isShown = use(PageShownContext)
  useEffect(() => (isShown ? agentRangeSelection.showPanel() : undefined), [isShown])
  useEffect(() => agentRangeSelection.showConversation(conversationKey), [conversationKey])
  useEffect(() => {
    if (disabled) agentRangeSelection.cancel()
  }, [disabled])
  useEscapeClose(cancel, view.selecting)
  // While disabled, `begin` does nothing, but `cancel` and `clear` still work, so an earlier
  // choice can be removed.
  return { ...view, begin: disabled ? ignore : begin, cancel, clear }
}

function ignore(): void {}
