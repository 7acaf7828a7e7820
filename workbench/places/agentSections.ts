import type { RightPanelTab } from '#state/workspace/ui/uiSlice.ts'

/** The parts of a pane that the agent can open by a name of their own. Its panes are those of the rail. */
export const AGENT_SECTIONS: readonly { id: string; host: RightPanelTab; section: string; labelKey: string }[] = [
  { id: 'orderflow', host: 'market', section: 'orderflow', labelKey: 'sweepUi.marketTab.scenes.orderflow' },
  { id: 'dragon', host: 'auction', section: 'dragon', labelKey: 'marketIntel.boards.segmentDragon' },
]
