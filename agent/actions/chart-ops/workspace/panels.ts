import { ChartOpError } from '#agent/actions/chart-ops/ChartOpError.ts'
import { providedAgentPanels, type AgentPanel, type PanelSnapshot } from '#agent/registry/agentPanels.ts'
import { isPhoneSurfaceShown } from '#app/platform/phone/isPhoneSurfaceShown.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'

/** The editor opens below the charts, beside whichever pane is open. */
const SCRIPT_EDITOR: AgentPanel = {
  id: 'script_editor',
  labelKey: 'scriptStudio.editor.title',
  isOpen: () => useScriptStore.getState().editorVisible,
  open: () => useScriptStore.getState().setEditorVisible(true),
  close: () => useScriptStore.getState().setEditorVisible(false),
}

/** All that can be opened on this surface. */
export function agentPanels(): readonly AgentPanel[] {
  const { panels } = providedAgentPanels()
  return isPhoneSurfaceShown() ? panels : [...panels, SCRIPT_EDITOR]
}

export function findAgentPanel(panelId: string): AgentPanel | undefined {
  return agentPanels().find(({ id }) => id === panelId)
}

export function openAgentPanel(panelId: string): PanelSnapshot {
  const panel = findAgentPanel(panelId)
  if (!panel) throw new ChartOpError('panel_unavailable')
  if (panel.isOpen()) throw new ChartOpError('view_no_change')
  const { capture, restore } = providedAgentPanels()
  const before: PanelSnapshot = panel.close ? { closes: true } : capture(panelId)
  panel.open()
  if (panel.isOpen()) return before
  if (!panel.close) restore(before, panelId)
  throw new ChartOpError('panel_unavailable')
}

/** The way to the Undo button may lead back to what was shown before, and then there is nothing left to close. */
export function restoreAgentPanel(before: PanelSnapshot, panelId: string): void {
  const panel = findAgentPanel(panelId)
  if (before.closes) return panel?.isOpen() ? panel.close?.() : undefined
  const { capture, restore } = providedAgentPanels()
  const now = capture(panelId)
  const isBack = now.rightTab === before.rightTab && now.rightCollapsed === before.rightCollapsed
  // On a phone, only the agent's own page has the button.
  if (!panel?.isOpen() && !isBack && before.mobileReturn === undefined) throw new ChartOpError('chart_changed')
  restore(before, panelId)
}
