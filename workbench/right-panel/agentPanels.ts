// The panes beside the charts, and the windows over them, for the agent that opens one and returns to the former.
import { provideAgentPanels, type AgentPanel, type PanelSnapshot } from '#agent/registry/agentPanels.ts'
import { isChartFeatureOn } from '#packages/core/chart/chartUiFeatures.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { rightPanelSectionStore } from '#state/workspace/ui/rightPanelSectionStore.ts'
import { AGENT_SECTIONS } from '#workbench/places/agentSections.ts'
import type { RailRow } from '#workbench/places/rows.ts'
import { isPaneOpen, isPaneRow } from './rightPanelCommands.ts'

/**
 * The getter itself, not a snapshot: each `workspace()` reads the state of that moment.
 */
const workspace = useAppStore.getState
const sectionOf = (host: string) => rightPanelSectionStore.getState().sections[host]

/**
 * Registers panes, their named sections and floating windows with the agent, and returns the
 * release from that registration. Features are checked once, at this call, while each `isOpen`
 * asks for the current state.
 */
export function offerPanesToAgent(rows: readonly RailRow[], { isNarrow }: { isNarrow: boolean }): Release {
  // Passing panes are left out, and with them any section they host, since `sectionsIn` looks for
  // hosts in this list.
  const panes = rows.filter((row) => isPaneRow(row) && !row.isPassing && isChartFeatureOn(row.feature))
  const panels = panes.map((row): AgentPanel => ({
    id: row.id,
    labelKey: row.labelKey,
    isOpen: () => isPaneOpen(row, isNarrow),
    open: () => open(row.id),
  }))
  // Takes rows that are no panes and have `floats`. Unlike panes they bring a `close` of their
  // own.
  const windows = rows.flatMap((row): AgentPanel[] => {
    if (isPaneRow(row) || !row.floats) return []
    const { isShown, close } = row.floats
    return [{ id: row.id, labelKey: row.labelKey, isOpen: isShown, open: () => open(row.id), close }]
  })
  return provideAgentPanels({
    panels: [...panels, ...sectionsIn(panels), ...windows],
    showsOneChart: isNarrow,
    capture,
    restore,
  })
}

function open(tab: string): void {
  eventBus.emit('switch-right-panel-tab', { tab })
}

/** The parts of these panes that have names of their own. */
export function sectionsIn(panes: readonly AgentPanel[]): AgentPanel[] {
  return AGENT_SECTIONS.flatMap(({ id, host, section, labelKey }): AgentPanel[] => {
    const pane = panes.find((panel) => panel.id === host)
    // The `!` holds because this function is handed out only when `pane` was found. A section
    // counts as open when its host shows it and the host itself is open.
    const isOpen = () => sectionOf(host) === section && pane!.isOpen()
    return pane ? [{ id, labelKey, isOpen, open: () => open(id) }] : []
  })
}

/**
 * Records the tab and the collapsed flag, and for a panel that is a section also which section its
 * host showed before. For other panels `host` is undefined and the spread adds nothing.
 */
function capture(panelId: string): PanelSnapshot {
  const { rightPanelActiveTab: rightTab, rightPanelCollapsed: rightCollapsed } = workspace()
  const host = AGENT_SECTIONS.find(({ id }) => id === panelId)?.host
  return { rightTab, rightCollapsed, ...(host && { rightSection: { host, section: sectionOf(host) } }) }
}

function restore({ rightTab, rightCollapsed = false, rightSection }: PanelSnapshot, panelId: string): void {
  // The section goes back only if the host still shows the one that was opened. Say the host
  // showed A and the agent opened B: B now returns to A, but a later choice of C stays.
  const opened = AGENT_SECTIONS.find(({ id }) => id === panelId)?.section
  // Another section by now is the user's.
  if (rightSection?.section && sectionOf(rightSection.host) === opened) {
    rightPanelSectionStore.getState().setSection(rightSection.host, rightSection.section)
  }
  // Comes before the collapsed flag because a tab request opens a collapsed panel. With a saved
  // 'watchlist' and `true`, the request selects the tab and the next line closes the panel again;
  // the other way round it would end up open.
  if (rightTab) eventBus.emit('switch-right-panel-tab', { tab: rightTab })
  workspace().setRightPanelCollapsed(rightCollapsed)
}
