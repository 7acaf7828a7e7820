// Which pane the right panel shows, and the ways to change it.
import { create } from 'zustand'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { normalizeRightPanelTab, showAliasSection } from '#state/workspace/ui/uiSlice.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import type { PaneRow, RailRow } from '#workbench/places/rows.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** Asks for a pane, or for another button of the rail. It only closes an open pane when it `toggles`. */
    'switch-right-panel-tab': { tab: string; toggles?: true }
    /**
     * Something has begun on or under the chart that its user wants to see. `wasCovered` is set where another page hid it.
     * The bus is synchronous, so the emitter can read it at once.
     */
    'show-chart': { wasCovered?: boolean } | undefined
  }
}

/** In a narrow window a pane covers the chart. Every start shows the chart, so this is not stored. */
const useNarrowStore = create(() => ({ coversChart: false }))

onStartFresh(showChart)

export function isPaneRow(row: RailRow): row is PaneRow {
  return 'pane' in row
}

/** A stored tab that has no row shows the first pane, and stays stored. */
export function useActivePane(rows: readonly RailRow[]): PaneRow | undefined {
  const storedTab = useAppStore((state) => state.rightPanelActiveTab)
  const passing = usePassingPane(rows)
  const panes = rows.filter((row) => isPaneRow(row) && !row.isPassing) as PaneRow[]
  return passing ?? panes.find(({ id }) => id === storedTab) ?? panes[0]
}

/** None while the panel is collapsed. */
export function useOpenPane(rows: readonly RailRow[]): PaneRow | undefined {
  const isCollapsed = useAppStore((state) => state.rightPanelCollapsed || !state.rightPanelVisible)
  const [active, passing] = [useActivePane(rows), usePassingPane(rows)]
  return isCollapsed ? passing : active
}

function usePassingPane(rows: readonly RailRow[]): PaneRow | undefined {
  const passingId = useAppStore((state) => state.passingPane)
  return rows.filter(isPaneRow).find(({ id, isPassing }) => isPassing && id === passingId)
}

export function useCoversChart(): boolean {
  return useNarrowStore((state) => state.coversChart)
}

function showPane({ id, workspaceMode, isPassing }: PaneRow): void {
  const workspace = useAppStore.getState()
  workspace.setPassingPane(isPassing ? id : null)
  if (isPassing) return
  workspace.toggleRightPanel()
  workspace.setRightPanelActiveTab(id)
  workspace.setWorkspaceMode(workspaceMode)
  workspace.setRightPanelCollapsed(false)
  useNarrowStore.setState({ coversChart: true })
}

export function showChart(): void {
  useNarrowStore.setState({ coversChart: false })
}

/** A click on the button of the open pane collapses the panel. */
export function handleTabClick(row: RailRow, openPane: PaneRow | undefined): void {
  useAppStore.getState().closeStockPicker()
  if (row === openPane) closePane()
  else openRow(row)
}

/** Serves the requests of other screens, and returns to the chart when the user has chosen something to see there. */
export function followTabRequests(rows: readonly RailRow[], { isNarrow = false } = {}): Release {
  return releaseAll(
    eventBus.on('switch-right-panel-tab', ({ tab, toggles }) => {
      const row = rows.find(({ id }) => id === (normalizeRightPanelTab(tab) ?? tab))
      if (row && toggles && isPaneOpen(row, isNarrow)) return closePane()
      showAliasSection(tab)
      if (row) openRow(row)
    }),
    eventBus.on('workspace:symbol-opened', showChart),
    eventBus.on('education:highlightPattern', showChart),
    eventBus.on('advanced-indicators:open-menu', showChart),
    eventBus.on('show-chart', (request) => {
      if (request) request.wasCovered = isNarrow && useNarrowStore.getState().coversChart
      showChart()
    }),
  )
}

/** Opens the row's pane, or does what its button does, and ticks it off the first steps. */
export function openRow(row: RailRow): void {
  if (row.firstRunAction) recordFirstRunAction(row.firstRunAction)
  if (isPaneRow(row)) showPane(row)
  else row.run()
}

export function isPaneOpen({ id }: Pick<RailRow, 'id'>, isNarrow: boolean): boolean {
  const { passingPane, rightPanelActiveTab, rightPanelCollapsed, rightPanelVisible } = useAppStore.getState()
  if (passingPane && !isNarrow) return id === passingPane
  const isPanelOpen = isNarrow ? useNarrowStore.getState().coversChart : rightPanelVisible && !rightPanelCollapsed
  return isPanelOpen && id === rightPanelActiveTab
}

function closePane(): void {
  const { passingPane, setPassingPane, setRightPanelCollapsed } = useAppStore.getState()
  if (passingPane) setPassingPane(null)
  else setRightPanelCollapsed(true)
  showChart()
}
