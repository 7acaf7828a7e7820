/*
 * Describes the chart toolbar as data: an ordered list of groups, and rows that name their group
 * by its id. Most rows give an icon with a `menu` or a `run`, while a few bring a whole `Control`
 * instead. Conditions on the frame swap rows in and out, so the full list holds alternatives that
 * are not meant to show together. Three rows also name a page event in `openEvent`, and those
 * names are added to the event types here.
 */
import {
  ChartCandlestick,
  ChartLine,
  CodeXml,
  GitCompareArrows,
  GraduationCap,
  LayoutGrid,
  Pencil,
  Rewind,
  SlidersHorizontal,
  Telescope,
} from 'lucide-react'
import { openIndicatorPicker } from '#features/indicators/indicatorScreens.ts'
import { TRAINING_LOBBY_ANCHOR } from '#features/training/trainingScreens.ts'
import { useChartTypeFace } from '#workbench/toolbar/chartTypes.tsx'
import { useCompareFace } from '#workbench/toolbar/compare/useCompareFace.ts'
import { InstrumentButton } from '#workbench/toolbar/InstrumentButton.tsx'
import { useLayoutFace } from '#workbench/toolbar/layoutLabel.ts'
import { toggleReplay, toggleTraining, useReplayFace, useTrainingFace } from '#workbench/toolbar/replayCommands.ts'
import { PinnedTimeframes } from '#workbench/toolbar/timeframes/PinnedTimeframes.tsx'
import { lazyScreen, type Screen } from './lazyScreen.tsx'
import { STRATEGY_MENU } from './menus.ts'
import { INDICATOR_PICKER_SCREEN } from './modals.ts'
import type { ControlRow, MenuButtonRow, MenuProps } from './rows.ts'

/**
 * Merges three names into the `PageEvents` interface of that module, for the type checker only,
 * with nothing left at run time. Each name returns as the `openEvent` of a row below, so a renamed
 * event has to change in both places. The payload type `undefined` says that the event carries no
 * data.
 */
declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'layout:open-selector': undefined
    'display-settings:open-menu': undefined
    'advanced-indicators:open-menu': undefined
  }
}

/**
 * Kept apart from the list because it goes in twice: once as it stands, and once as a copy with
 * another `when` and `menu`. A change to the labels, icon or face here reaches both.
 */
const COMPARE: MenuButtonRow = {
  id: 'compare',
  group: 'chart',
  // The copy in `TOOLBAR` tests the reverse, so one of the pair passes in any frame: 'wide' gives
  // the popover, 'narrow' and 'phone' give the sheet.
  when: ({ isNarrow }) => !isNarrow,
  moreGroup: 'chart',
  labelKey: 'chartScaleCompare.compare.title',
  icon: GitCompareArrows,
  showsLabel: true,
  useFace: useCompareFace,
  menuRole: 'dialog',
  menu: lazyScreen(
    () => import('#workbench/toolbar/compare/ComparePopover.tsx'),
    'ComparePopover',
    'chartScaleCompare.compare.title',
  ),
}

/**
 * Takes the place of the popover in the narrow copy of `COMPARE`. Both screens have their own
 * dynamic import, so a frame that shows one has no need to load the other.
 */
const COMPARE_SHEET: Screen<MenuProps> = lazyScreen(
  () => import('#workbench/phone/MobileCompareSection.tsx'),
  'MobileCompareSection',
  'chartScaleCompare.compare.title',
)

/** In display order, with a line between them. The group "canvas" stands at the right edge. */
export const TOOLBAR_GROUPS: readonly { id: string; labelKey?: string }[] = [
  { id: 'instrument' },
  { id: 'timeframes' },
  { id: 'chart' },
  { id: 'replay' },
  { id: 'canvas', labelKey: 'configUi.toolbarMore.canvasControlsAria' },
]

/**
 * The id 'compare' occurs twice here, so ids are unique only after the `when` conditions have been
 * applied; a lookup by id in the raw list finds the wide row first. A `feature` may also be
 * shared: 'replay' and 'training' both name 'header.replay' and go together when it is off.
 * Filtering keeps the order of this list, so moving a row within its group moves it among the rows
 * that are shown.
 */
export const TOOLBAR: readonly ControlRow[] = [
  {
    id: 'instrument',
    feature: 'header.symbol_search',
    group: 'instrument',
    narrow: 'headline',
    Control: InstrumentButton,
  },
  { id: 'timeframes', feature: 'header.resolutions', group: 'timeframes', narrow: 'top', Control: PinnedTimeframes },
  {
    id: 'chart-type',
    feature: 'header.chart_type',
    group: 'chart',
    moreGroup: 'chart',
    labelKey: 'toolbar.chartTypes.title',
    icon: ChartCandlestick,
    guideTarget: 'chart-type-btn',
    showsChevron: true,
    useFace: useChartTypeFace,
    menu: lazyScreen(
      () => import('#workbench/toolbar/menus/ChartTypeMenu.tsx'),
      'ChartTypeMenu',
      'toolbar.chartTypes.title',
    ),
  },
  {
    id: 'indicators',
    feature: 'header.indicators',
    group: 'chart',
    narrow: 'top',
    labelKey: 'toolbar.topbar.indicatorPanel',
    tooltipKey: 'toolbar.topbar.indicatorTooltip',
    icon: ChartLine,
    shortcutId: 'OPEN_INDICATOR_PICKER',
    guideTarget: 'indicator-btn',
    showsLabel: true,
    run: openIndicatorPicker,
    opens: INDICATOR_PICKER_SCREEN,
  },
  {
    id: 'research',
    group: 'chart',
    moreGroup: 'study',
    labelKey: 'toolbar.moreMenu.researchTools',
    tooltipKey: 'toolbar.moreMenu.ariaLabel',
    menuLabelKey: 'toolbar.moreMenu.ariaLabel',
    icon: Telescope,
    guideTarget: 'advanced-indicators-btn',
    showsLabel: true,
    showsChevron: true,
    menu: lazyScreen(
      () => import('#workbench/toolbar/menus/tableMenus.tsx'),
      'AdvancedIndicatorsMenu',
      'toolbar.moreMenu.researchTools',
    ),
    placement: 'bottom-end',
    openEvent: 'advanced-indicators:open-menu',
  },
  COMPARE,
  { ...COMPARE, when: ({ isNarrow }) => isNarrow, menu: COMPARE_SHEET },
  {
    id: 'strategy',
    feature: 'advanced.pine_script',
    group: 'chart',
    // Read each time the rows are filtered, not once at load. An empty `STRATEGY_MENU` removes the
    // button even while its feature is on, so that it can't open a menu without entries.
    when: () => STRATEGY_MENU.length > 0,
    moreGroup: 'study',
    labelKey: 'toolbar.topbar.strategyLabel',
    tooltipKey: 'toolbar.topbar.strategyTooltip',
    ariaLabelKey: 'toolbar.topbar.openStrategy',
    menuLabelKey: 'toolbar.topbar.strategyMenu',
    icon: CodeXml,
    guideTarget: 'template-btn',
    showsLabel: true,
    showsChevron: true,
    menu: lazyScreen(
      () => import('#workbench/toolbar/menus/tableMenus.tsx'),
      'StrategyMenu',
      'toolbar.topbar.strategyLabel',
    ),
    placement: 'bottom-end',
  },
  {
    id: 'replay',
    group: 'replay',
    feature: 'header.replay',
    moreGroup: 'study',
    labelKey: 'chartUi.replay.title',
    icon: Rewind,
    guideTarget: 'replay-btn',
    showsLabel: true,
    useFace: useReplayFace,
    run: toggleReplay,
  },
  {
    id: 'training',
    group: 'replay',
    feature: 'header.replay',
    moreGroup: 'study',
    labelKey: 'toolbar.topbar.training',
    icon: GraduationCap,
    guideTarget: 'training-btn',
    anchors: TRAINING_LOBBY_ANCHOR,
    showsLabel: true,
    useFace: useTrainingFace,
    leadsOn: true,
    run: toggleTraining,
  },
  {
    id: 'layout',
    group: 'canvas',
    // Mirror image of 'drawing-tools' below: the 'canvas' group holds this row in the wide frame
    // and that one in the two others, while 'display' has no condition on the frame.
    when: ({ isNarrow }) => !isNarrow,
    labelKey: 'configUi.layout.canvasSplit',
    icon: LayoutGrid,
    guideTarget: 'layout-selector-btn',
    showsLabel: true,
    showsChevron: true,
    useFace: useLayoutFace,
    menu: lazyScreen(
      () => import('#workbench/toolbar/menus/LayoutSelector.tsx'),
      'LayoutSelector',
      'configUi.layout.canvasSplit',
    ),
    placement: 'bottom-end',
    openEvent: 'layout:open-selector',
  },
  {
    id: 'drawing-tools',
    feature: 'sidebar.drawings',
    group: 'canvas',
    narrow: 'top',
    // `isNarrow` covers the phone as well as the folded window, because `useShownRows` sets it for
    // any frame but 'wide'.
    when: ({ isNarrow }) => isNarrow,
    labelKey: 'shellUi.mainLayout.drawingToolbarAria',
    icon: Pencil,
    guideTarget: 'drawing-toolbar',
    menuRole: 'dialog',
    menu: lazyScreen(
      () => import('#features/drawings/phone/MobileDrawingControls.tsx'),
      'MobileDrawingControls',
      'shellUi.mainLayout.drawingToolbarAria',
    ),
  },
  {
    id: 'display',
    feature: 'header.settings',
    group: 'canvas',
    moreGroup: 'chart',
    labelKey: 'configUi.toolbarMore.chartSettingsLabel',
    tooltipKey: 'configUi.toolbarMore.displaySettings',
    ariaLabelKey: 'configUi.toolbarMore.openDisplaySettingsAria',
    menuLabelKey: 'configUi.toolbarMore.displaySettings',
    icon: SlidersHorizontal,
    showsLabel: true,
    menu: lazyScreen(
      () => import('#workbench/toolbar/menus/DisplaySettingsMenu.tsx'),
      'DisplaySettingsMenu',
      'configUi.toolbarMore.displaySettings',
    ),
    openEvent: 'display-settings:open-menu',
    placement: 'bottom-end',
  },
]
