// The shapes of the rows by which a screen joins the workbench. The tables stand beside this file, one for each place.
import type { ComponentType, ReactNode } from 'react'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import type { MobileTab } from '#app/platform/phone/mobileTabs.ts'
import type { ChartFeatureKey } from '#packages/core/chart/chartUiFeatures.ts'
import type { PageEvents } from '#services/events/pageEvents.ts'
import type { ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import type { RightPanelTab, WorkspaceMode } from '#state/workspace/ui/uiSlice.ts'
import type { FirstRunAction } from '#state/workspace/workspaceEvents.ts'
import type { Screen } from './lazyScreen.tsx'

export interface Situation {
  workspace: AppState
  isSignedIn: boolean
  /** The frame has no room for bars and rail: a narrow window's, and the phone's. */
  isNarrow: boolean
  /** The phone's own shell, with its tabs. */
  isPhone: boolean
}

/** When a row shows. */
export interface Conditions {
  /** The row shows only while this feature is on. */
  feature?: ChartFeatureKey
  /** The row shows only while this holds. It is asked at every change of the workspace, so it should only read fields. */
  when?: (situation: Situation) => boolean
}

export interface Row extends Conditions {
  id: string
}

/** What a button is painted from, before any code of its screen has loaded. */
interface ButtonRow extends Row {
  labelKey: string
  icon: Glyph
  /** Only shown as a hint. The key is registered by a row of the actions. */
  shortcutId?: ShortcutId
  /** The name by which a guide finds the button. */
  guideTarget?: string
  /** Marks the button for a surface that opens at it without being its menu. */
  anchors?: `data-${string}`
}

/** What follows the state of a button's subject. Each field replaces what the row says. */
export interface Face {
  label?: string
  ariaLabel?: string
  tooltip?: string
  icon?: ReactNode
  isOn?: boolean
  isDisabled?: boolean
  hasBadge?: boolean
  /** Stands behind the label in a bar. A word repeats what the tooltip says in full. */
  count?: number | string | undefined
  /** A count or the current choice. It shows in the sheet "More" only. */
  value?: string
}

export interface MenuProps {
  onClose: () => void
}

/** The parts of the sheet "More", in display order. */
export const MORE_GROUPS = ['alerts', 'chart', 'study', 'markets', 'help'] as const
export type MoreGroup = (typeof MORE_GROUPS)[number]

interface Placed {
  /** Neighbours of one group stand together. */
  group: string
  /** In a narrow frame: the first line, the line of the timeframes, or the sheet "More", which is the default. */
  narrow?: 'headline' | 'top' | 'more'
  /** The part of that sheet. */
  moreGroup?: MoreGroup
}

interface ControlButtonRow extends ButtonRow, Placed {
  /** The label stands beside the icon while there is room. */
  showsLabel?: boolean
  tooltipKey?: string
  ariaLabelKey?: string
  useFace?: () => Face
}

export interface CommandRow extends ControlButtonRow {
  run: () => void
  /** The screen that the command shows. Its code starts to load when the button is pointed at. */
  opens?: Pick<Screen, 'preload'>
  /** The command shows a screen that cannot load ahead. Like `opens`, it gives the row an arrow in the sheet "More". */
  leadsOn?: true
}

export interface MenuButtonRow extends ControlButtonRow {
  /** The content alone. The frame puts it into a drop-down, or into a sheet in a narrow window. */
  menu: Screen<MenuProps>
  menuLabelKey?: string
  /** "dialog" is for content that is more than a list of menu items. */
  menuRole?: 'menu' | 'dialog'
  placement?: 'bottom-start' | 'bottom-end'
  showsChevron?: boolean
  /** The bus event that opens the menu. */
  openEvent?: keyof PageEvents
}

/** A control that paints itself. Its code is part of the first load. */
interface CustomControlRow extends Row, Placed {
  Control: ComponentType
}

export type ControlRow = CommandRow | MenuButtonRow | CustomControlRow

export interface MenuItemRow extends ButtonRow {
  descriptionKey: string
  /** A line stands above it, unless it is the first. */
  startsGroup?: boolean
  /** It runs after the menu has closed. */
  run: () => void
}

export interface HelpRow extends MenuItemRow {
  /** A hook for a condition that `when` cannot read from the workspace. */
  useIsOffered?: () => boolean
}

export interface AnalysisRow extends Omit<MenuItemRow, 'run'> {
  indicatorType: string
}

interface RailButtonRow extends ButtonRow {
  /** The group must be one of `RAIL_GROUPS`. */
  group: string
  /** The rail reads only whether the button is off, and the tooltip. The rest is for the sheet "More". */
  useFace?: () => Face
  /** Only read in that sheet. */
  moreGroup?: MoreGroup
  /** A longer text for the tooltip. */
  titleKey?: string
  tourId?: string
  firstRunAction?: FirstRunAction
}

export interface PaneRow extends RailButtonRow {
  id: RightPanelTab | 'training'
  /** The pane belongs to something that ends by itself. It is never stored, and what was open before returns. */
  isPassing?: true
  /** On a phone it lives on while another page shows, and then asks for nothing. */
  staysMounted?: true
  pane: Screen
  workspaceMode: WorkspaceMode
}

/** A button of the rail that opens something other than a pane. */
interface RailCommandRow extends RailButtonRow, Pick<CommandRow, 'run' | 'opens'> {
  /** The window that it opens over the workbench. While minimized it is open, but not shown. */
  floats?: {
    elementId: string
    useIsOpen: () => boolean
    useIsShown: () => boolean
    isShown: () => boolean
    close: () => void
  }
}

export type RailRow = PaneRow | RailCommandRow

export interface PhoneScreenProps {
  /** Returns to the page before. */
  onBack: () => void
  openChart: () => void
}

/** A page of the phone's shell. */
export interface PhoneScreenRow extends Conditions {
  /** Its route, such as "/education". */
  path: string
  screen: Screen<PhoneScreenProps>
  /** The button of the tab bar that is lit, for a path that `mobileTabForPath` does not know. */
  tab?: MobileTab
  /** It lives on while another page shows. */
  staysMounted?: boolean
  /** The pane of `RAIL` that it stands for. A pane without a page of its own opens under its id, such as "/alerts". */
  pane?: PaneRow['id']
}

export interface DockRow extends Row {
  side: 'left' | 'bottom'
  labelKey: string
  /** Shown in place of a dock that has failed. */
  failureKey?: string
  screen: Screen
  /** A dock without it is always open. */
  useIsOpen?: () => boolean
}

export interface ModalProps {
  open: boolean
  onClose: () => void
}

export interface ModalRow extends Row {
  /** It is mounted while it is open, and brings its own dialog. */
  screen: Screen<ModalProps>
  useIsOpen: () => boolean
  close: () => void
  /** Names the placeholder that shows while the code loads. */
  loadingKey?: string
  /** The code loads ahead, when the page has nothing else to do. */
  loadsWhenIdle?: boolean
}

export interface StatusItemRow extends Row {
  group: 'status' | 'actions'
  Item: ComponentType
}

/** Something that the workbench does on request, with the ways to ask for it. */
export interface ActionRow {
  event?: keyof PageEvents
  deepLinkTarget?: string
  shortcutId?: ShortcutId
  /** There is a payload only when an event triggered the call. An answer of false leaves a key to the browser. */
  run(payload?: unknown): unknown
}

export interface DutyRow extends Row {
  useDuty: () => void
}
