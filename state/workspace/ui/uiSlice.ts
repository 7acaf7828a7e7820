import { useThemeStore, type ThemeState } from '#app/kit/theme/useThemeStore.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import type { SliceAccess } from '#state/workspace/AppState.ts'
import { rightPanelSectionStore } from './rightPanelSectionStore.ts'

export const UI_ZOOM_BOUNDS = { min: 80, max: 150 }
export const UI_ZOOM_OPTIONS = [80, 90, 100, 110, 125, 150] as const

const RIGHT_PANEL_TABS = ['watchlist', 'agent', 'market', 'auction', 'news', 'education', 'alerts'] as const
export const WORKSPACE_MODES = ['observe', 'decide'] as const
export const STOCK_PICKER_MODES = ['select', 'watchlist', 'chart-override'] as const

export type RightPanelTab = (typeof RIGHT_PANEL_TABS)[number]

/** Other names by which stored workspaces, links and screens ask for a tab. Some stand for one section of it. */
const RIGHT_PANEL_ALIASES = new Map<string, { tab: RightPanelTab; section?: string }>([
  ['ai', { tab: 'agent' }],
  ['orderflow', { tab: 'market', section: 'orderflow' }],
  ['dragon', { tab: 'auction', section: 'dragon' }],
])

export type WorkspaceMode = (typeof WORKSPACE_MODES)[number]
type StockPickerMode = (typeof STOCK_PICKER_MODES)[number]

/** The layout of the workbench, which is stored, and its open dialogs, which are not. */
export interface UiSlice extends Pick<ThemeState, 'setTheme' | 'toggleTheme'> {
  themeOverrides: Record<string, string>
  /** The zoom in percent. */
  uiZoom: number
  sidebarCollapsed: boolean
  rightPanelVisible: boolean
  rightPanelActiveTab: RightPanelTab
  rightPanelCollapsed: boolean
  watchlistPanelSide: 'left' | 'right'
  workspaceMode: WorkspaceMode
  extendedPinnedTimeframesEnabled: boolean
  /** Maps an action's id to its binding, or to `UNBOUND_SHORTCUT`. */
  customShortcuts: Record<string, string>
  stockPickerMode: StockPickerMode
  /** The category on which the picker was last left. */
  stockPickerTab: string | null
  stockPickerChartIndex: number | null

  /** A pane that has the right panel for a while. The stored tab, or the collapsed panel, returns after it. */
  passingPane: string | null
  stockPickerOpen: boolean
  bottomWorkspaceTab: string | null
  settingsModalVisible: boolean
  settingsModalInitialTab: string | null
  accountModalVisible: boolean
  accountModalInitialTab: string | null

  /** An entry without a value removes its override. */
  setThemeOverrides: (overrides: Record<string, string | null | undefined>) => void
  setUiZoom: (percent: number) => void
  toggleSidebar: () => void
  /** Shows the panel when it is hidden. It never hides it. */
  toggleRightPanel: () => void
  /** An id that names no tab changes nothing. */
  setRightPanelActiveTab: (tab: string) => void
  setRightPanelCollapsed: (isCollapsed: boolean) => void
  setPassingPane: (id: string | null) => void
  setWatchlistPanelSide: (side: 'left' | 'right') => void
  setWorkspaceMode: (mode: WorkspaceMode) => void
  setExtendedPinnedTimeframesEnabled: (isEnabled: boolean) => void
  setCustomShortcut: (actionId: string, binding: string) => void
  removeCustomShortcut: (actionId: string) => void
  resetAllShortcuts: () => void
  openStockPicker: (mode: StockPickerMode, chartIndex?: number | null, tab?: string) => void
  closeStockPicker: () => void
  setStockPickerTab: (tab: string) => void
  setBottomWorkspaceTab: (tab: string | null) => void
  toggleBottomWorkspace: (tab: string) => void
  setSettingsModalVisible: (isVisible: boolean) => void
  setSettingsModalInitialTab: (tab: string | null) => void
  setAccountModalVisible: (isVisible: boolean) => void
  setAccountModalInitialTab: (tab: string | null) => void
  /** A user who is signed out sees the sign-in form there. */
  openAccountModal: (tab?: string) => void
}

export function createUiSlice({ get, set, save }: SliceAccess): UiSlice {
  function patchRecord(key: 'themeOverrides' | 'customShortcuts', patch: Record<string, string | null | undefined>) {
    const entries = Object.entries({ ...get()[key], ...patch }).filter(([, value]) => typeof value === 'string')
    const record = Object.fromEntries(entries)
    if (!isSameStoredValue(record, get()[key])) save({ [key]: record })
  }

  return {
    themeOverrides: {},
    uiZoom: 100,
    sidebarCollapsed: false,
    rightPanelVisible: true,
    rightPanelActiveTab: 'watchlist',
    rightPanelCollapsed: false,
    watchlistPanelSide: 'right',
    workspaceMode: 'observe',
    extendedPinnedTimeframesEnabled: false,
    customShortcuts: {},
    stockPickerMode: 'select',
    stockPickerTab: null,
    stockPickerChartIndex: null,
    passingPane: null,
    stockPickerOpen: false,
    bottomWorkspaceTab: null,
    settingsModalVisible: false,
    settingsModalInitialTab: null,
    accountModalVisible: false,
    accountModalInitialTab: null,

    setTheme: (id) => useThemeStore.getState().setTheme(id),
    toggleTheme: () => useThemeStore.getState().toggleTheme(),
    setThemeOverrides: (overrides) => patchRecord('themeOverrides', overrides),
    setUiZoom(percent) {
      if (!Number.isNaN(percent)) save({ uiZoom: clamp(percent, UI_ZOOM_BOUNDS.min, UI_ZOOM_BOUNDS.max) })
    },
    toggleSidebar: () => save({ sidebarCollapsed: !get().sidebarCollapsed }),
    toggleRightPanel: () => save({ rightPanelVisible: true }),
    setRightPanelActiveTab(tab) {
      showAliasSection(tab)
      save({ rightPanelActiveTab: normalizeRightPanelTab(tab) ?? get().rightPanelActiveTab })
    },
    setRightPanelCollapsed: (rightPanelCollapsed) => save({ rightPanelCollapsed }),
    setPassingPane: (passingPane) => set({ passingPane }),
    setWatchlistPanelSide: (watchlistPanelSide) => save({ watchlistPanelSide }),
    setWorkspaceMode: (workspaceMode) => save({ workspaceMode }),
    setExtendedPinnedTimeframesEnabled: (isEnabled) => save({ extendedPinnedTimeframesEnabled: isEnabled }),

    setCustomShortcut: (actionId, binding) => patchRecord('customShortcuts', { [actionId]: binding }),
    removeCustomShortcut: (actionId) => patchRecord('customShortcuts', { [actionId]: null }),
    resetAllShortcuts: () => save({ customShortcuts: {} }),

    openStockPicker: (stockPickerMode, stockPickerChartIndex = null, tab) =>
      save(
        { stockPickerMode, stockPickerChartIndex, stockPickerTab: tab ?? get().stockPickerTab },
        { stockPickerOpen: true },
      ),
    closeStockPicker: () => set({ stockPickerOpen: false }),
    setStockPickerTab: (stockPickerTab) => save({ stockPickerTab }),

    setBottomWorkspaceTab: (bottomWorkspaceTab) => set({ bottomWorkspaceTab }),
    toggleBottomWorkspace: (tab) => set({ bottomWorkspaceTab: get().bottomWorkspaceTab === tab ? null : tab }),
    setSettingsModalVisible: (settingsModalVisible) => set({ settingsModalVisible }),
    setSettingsModalInitialTab: (settingsModalInitialTab) => set({ settingsModalInitialTab }),
    setAccountModalVisible: (accountModalVisible) => set({ accountModalVisible }),
    setAccountModalInitialTab: (accountModalInitialTab) => set({ accountModalInitialTab }),
    openAccountModal: (tab) => set({ accountModalVisible: true, accountModalInitialTab: tab ?? null }),
  }
}

/** Returns the current name of a tab, or undefined for an id that names none. */
export function normalizeRightPanelTab(id: unknown): RightPanelTab | undefined {
  const current = typeof id === 'string' ? (RIGHT_PANEL_ALIASES.get(id)?.tab ?? id) : undefined
  return RIGHT_PANEL_TABS.find((tab) => tab === current)
}

/** Brings a tab to the section that the alias stands for. Any other id changes nothing. */
export function showAliasSection(id: string): void {
  const { tab, section } = RIGHT_PANEL_ALIASES.get(id) ?? {}
  if (tab && section) rightPanelSectionStore.getState().setSection(tab, section)
}
