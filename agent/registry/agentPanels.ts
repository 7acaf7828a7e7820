// The panels that the agent can open. The frame around the charts provides those that it has, from its own tables.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export interface AgentPanel {
  /** The agent's name for it, which travels with each question. */
  id: string
  labelKey: string
  isOpen: () => boolean
  open: () => void
  /** Of a panel that opens beside the others. An undo closes it, and leaves the others as they are. */
  close?: () => void
}

/** What the frame showed before. It is kept as plain data until an undo. */
export interface PanelSnapshot {
  rightTab?: string
  rightCollapsed?: boolean
  /** The section that the pane showed. */
  rightSection?: { host: string; section: string | undefined }
  /** The page to return to on a phone. */
  mobileReturn?: string
  /** Of a panel that has a `close`. */
  closes?: true
}

interface AgentPanels {
  panels: readonly AgentPanel[]
  /** The frame has room for the active chart alone, whatever grid is stored. */
  showsOneChart?: boolean
  capture: (panelId: string) => PanelSnapshot
  restore: (before: PanelSnapshot, panelId: string) => void
}

const NONE: AgentPanels = { panels: [], capture: () => ({}), restore: () => {} }

let provided = NONE
onStartFresh(() => (provided = NONE))

export function provideAgentPanels(panels: AgentPanels): Release {
  provided = panels
  return () => {
    if (provided === panels) provided = NONE
  }
}

export function providedAgentPanels(): AgentPanels {
  return provided
}
