import { provideAgentPanels, type AgentPanel } from '#agent/registry/agentPanels.ts'
import { openIndicatorPicker } from '#features/indicators/indicatorScreens.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { CHART_PATH, openMarketData, openMarketView, openPage } from './phoneRoutes.ts'
import { useMobileShellStore } from './useMobileShellStore.ts'
import { normalizeRightPanelTab, showAliasSection } from '#state/workspace/ui/uiSlice.ts'
import { recordFirstRunAction } from '#state/workspace/workspaceEvents.ts'
import { handleReplayRequest } from '#workbench/toolbar/replayCommands.ts'
import { isPaneRow } from '#workbench/right-panel/rightPanelCommands.ts'
import type { ActionRow, PhoneScreenRow, RailRow } from '#workbench/places/rows.ts'
import { sectionsIn } from '#workbench/right-panel/agentPanels.ts'

/**
 * What other screens ask of the phone's shell. An event that the workbench answers too has only this effect here, while
 * all other actions stay as they are.
 */
export function phoneActionsOf(
  actions: readonly ActionRow[],
  pages: readonly PhoneScreenRow[],
  rail: readonly RailRow[],
): ActionRow[] {
  const openPane = (tab: string) => {
    const id = normalizeRightPanelTab(tab) ?? tab
    showAliasSection(tab)
    // Another name of the market's tab stands for one of its sections, which only the full data has.
    if (id === 'market') return id === tab ? openMarketView() : openMarketData()
    const row = rail.find((candidate) => candidate.id === id)
    if (row?.firstRunAction) recordFirstRunAction(row.firstRunAction)
    const page = pages.find(({ pane, path }) => pane === id || path === `/${id}`)
    if (page) openPage(page.path)
    else if (row && !isPaneRow(row)) row.run()
  }
  const phoneActions: ActionRow[] = [
    { event: 'switch-right-panel-tab', run: (payload) => openPane((payload as { tab: string }).tab) },
    { event: 'workspace:symbol-opened', run: () => openPage(CHART_PATH) },
    { event: 'education:highlightPattern', run: () => openPage(CHART_PATH) },
    {
      event: 'show-chart',
      run: (payload) => {
        if (payload) Object.assign(payload, { wasCovered: location.pathname !== CHART_PATH })
        openPage(CHART_PATH)
      },
    },
    {
      // The list of indicators has the analyses too. Its way back leads to the chart, where the chosen one shows.
      event: 'advanced-indicators:open-menu',
      run() {
        openPage(CHART_PATH)
        openIndicatorPicker()
      },
    },
    { event: 'open-replay', run: () => handleReplayRequest() && openPage(CHART_PATH) },
    { event: 'add-watchlist', run: () => openPane('watchlist') },
    { event: 'view-market', run: openMarketView },
    { event: 'open-ai-panel', run: () => openPane('agent') },
    { event: 'toggle-ai-panel', run: () => openPane('agent') },
  ]
  const replaced = actions.map((action) => ({
    ...action,
    ...phoneActions.find(({ event }) => event !== undefined && event === action.event),
  }))
  return [...replaced, ...phoneActions.filter(({ event }) => !actions.some((action) => action.event === event))]
}

/**
 * A phone shows one page at a time, so opening another one leaves the agent's, and an undo returns to it. The market has no
 * page, but a sheet over the chart.
 */
export function offerPagesToAgent(pages: readonly PhoneScreenRow[], rail: readonly RailRow[]): Release {
  const panels = pages.flatMap(({ path, pane }): AgentPanel[] => {
    const row = rail.find(({ id }) => id === pane)
    if (!row) return []
    return [
      { id: row.id, labelKey: row.labelKey, isOpen: () => location.pathname === path, open: () => openPage(path) },
    ]
  })
  const market = rail.find(({ id }) => id === 'market')
  if (market) {
    const isOpen = () => location.pathname === CHART_PATH && useMobileShellStore.getState().openSheet === 'market'
    panels.push({ id: market.id, labelKey: market.labelKey, isOpen, open: openMarketView })
  }
  return provideAgentPanels({
    showsOneChart: true,
    panels: [...panels, ...sectionsIn(panels)],
    capture: () => ({ mobileReturn: location.pathname }),
    restore: ({ mobileReturn = CHART_PATH }) => openPage(mobileReturn),
  })
}
