/*
 * Describes the rail of the right panel. A row with a `pane` opens inside the panel, and one with
 * a `run` acts by itself: it opens the review window, the teaching videos or a separate chart
 * window. The label and the icon come with this module, while the code of a pane loads through its
 * lazy screen. The last button also takes a face from the workspace, which switches it off when
 * the chart can't be popped out.
 */
import {
  Activity,
  AlarmClock,
  BookOpen,
  CirclePlay,
  ClipboardCheck,
  GraduationCap,
  List,
  ListOrdered,
  MessageSquareText,
  Newspaper,
  PictureInPicture2,
} from 'lucide-react'
import { t } from '#app/i18n/i18n.ts'
import { isChartWindowSupported, popOutChart } from '#features/chart-windows/openChartWindow.ts'
import { hasTeachVideos } from '#features/education/videos/teachVideoScreen.ts'
import { closeReviewLater, openReviewLater, REVIEW_WINDOW_ID } from '#features/review/openReview.ts'
import { isReviewShown, useIsReviewOpen, useIsReviewShown } from '#state/review/reviewWindow.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { selectCurrentStock, selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import { WATCHLIST_PANE } from './firstScreens.ts'
import { lazyScreen } from './lazyScreen.tsx'
import { TEACH_VIDEO_SCREEN } from './modals.ts'
import type { Face, RailRow } from './rows.ts'

interface RailGroup {
  /**
   * Rows refer to this in their `group`. That field is a plain string, so the compiler doesn't
   * catch a group that is missing here.
   */
  id: string
  /**
   * 'markets' and 'study' share the top, so a line stands between them. 'support' is alone at the
   * bottom and needs none.
   */
  zone: 'top' | 'bottom'
  labelKey: string
}

/** The groups in display order. A line divides the groups of a zone. */
export const RAIL_GROUPS: readonly RailGroup[] = [
  { id: 'markets', zone: 'top', labelKey: 'chrome.rightPanelMarketsAria' },
  { id: 'study', zone: 'top', labelKey: 'chrome.rightPanelStudyAria' },
  { id: 'support', zone: 'bottom', labelKey: 'chrome.rightPanelSupportAria' },
]

/** The panes of the right panel, and the other buttons of its rail. Without a row, neither takes any room. */
export const RAIL: readonly RailRow[] = [
  {
    id: 'training',
    isPassing: true,
    group: 'markets',
    // All three must hold: a wide frame, the training mode, and a cursor that is set. With the
    // mode on and the cursor still null there is no pane. The comparison is with null, so a cursor
    // of 0 would count as set. Once one of them fails, the row goes and, as `isPassing` says, the
    // pane from before returns.
    when: ({ workspace, isNarrow }) => !isNarrow && workspace.replayTrainingMode && workspace.replayCursorTime !== null,
    labelKey: 'miscUi.appShell.training',
    icon: GraduationCap,
    workspaceMode: 'observe',
    pane: lazyScreen(
      () => import('#features/training/dock/TrainingBottomDock.tsx'),
      'TrainingPane',
      'miscUi.appShell.training',
    ),
  },
  {
    id: 'watchlist',
    group: 'markets',
    labelKey: 'rightPanel.watchlist.title',
    icon: List,
    shortcutId: 'OPEN_WATCHLIST_F6',
    workspaceMode: 'observe',
    pane: WATCHLIST_PANE,
  },
  {
    id: 'market',
    group: 'markets',
    labelKey: 'rightPanel.market.title',
    icon: Activity,
    shortcutId: 'OPEN_FUNDAMENTALS_F10',
    guideTarget: 'market-tab',
    firstRunAction: 'view-market',
    workspaceMode: 'observe',
    pane: lazyScreen(() => import('#features/market/MarketTab.tsx'), 'MarketPane', 'rightPanel.market.title'),
  },
  {
    id: 'auction',
    group: 'markets',
    labelKey: 'chrome.rightTabs.auction.label',
    icon: ListOrdered,
    guideTarget: 'auction-tab',
    staysMounted: true,
    workspaceMode: 'observe',
    pane: lazyScreen(
      () => import('#features/rankings/RankingsTab.tsx'),
      'RankingsTab',
      'chrome.rightTabs.auction.label',
    ),
  },
  {
    id: 'news',
    group: 'markets',
    labelKey: 'news.title',
    icon: Newspaper,
    staysMounted: true,
    workspaceMode: 'observe',
    pane: lazyScreen(() => import('#features/news/NewsTab.tsx'), 'NewsTab', 'news.title'),
  },
  {
    id: 'alerts',
    group: 'markets',
    moreGroup: 'alerts',
    labelKey: 'alertsPanel.title',
    icon: AlarmClock,
    guideTarget: 'alerts-tab',
    workspaceMode: 'observe',
    pane: lazyScreen(() => import('#features/alerts/AlertsPanel.tsx'), 'AlertsPanel', 'alertsPanel.title'),
  },
  {
    id: 'agent',
    group: 'study',
    labelKey: 'chartAgent.title',
    icon: MessageSquareText,
    shortcutId: 'TOGGLE_AI_PANEL',
    tourId: 'ai-analysis',
    workspaceMode: 'observe',
    pane: lazyScreen(() => import('#workbench/right-panel/AgentPane.tsx'), 'AgentPane', 'chartAgent.title'),
  },
  {
    id: 'review',
    group: 'study',
    // Asks for the phone and not for the width, so a narrow desktop window keeps the review. On a
    // phone the path "/review" has a page of its own.
    when: ({ isPhone }) => !isPhone,
    labelKey: 'reviewFlow.panel.dailyReview',
    icon: ClipboardCheck,
    shortcutId: 'RIGHT_PANEL_REVIEW',
    guideTarget: 'review-workspace-btn',
    firstRunAction: 'open-review-workspace',
    run: openReviewLater,
    floats: {
      elementId: REVIEW_WINDOW_ID,
      useIsOpen: useIsReviewOpen,
      useIsShown: useIsReviewShown,
      isShown: isReviewShown,
      close: closeReviewLater,
    },
  },
  {
    id: 'education',
    group: 'study',
    labelKey: 'eduPanel.panel.title',
    icon: BookOpen,
    firstRunAction: 'view-education',
    workspaceMode: 'observe',
    pane: lazyScreen(() => import('#features/education/EducationPanel.tsx'), 'EducationPanel', 'eduPanel.panel.title'),
  },
  {
    id: 'teachVideo',
    group: 'support',
    when: hasTeachVideos,
    labelKey: 'chrome.lazyFallbacks.teachVideo',
    icon: CirclePlay,
    // Sends the same event as the entry in the help menu. `opens` below doesn't open anything: it
    // only lets the code load when the button is pointed at, and it is the very screen that the
    // dialog's row mounts.
    run: () => eventBus.emit('open-teach-video-modal'),
    opens: TEACH_VIDEO_SCREEN,
  },
  {
    id: 'pop-out',
    group: 'support',
    when: isChartWindowSupported,
    labelKey: 'configUi.layout.popoutTooltip',
    titleKey: 'configUi.layout.popoutTooltipDetail',
    icon: PictureInPicture2,
    useFace: usePopOutFace,
    run: () => void popOutChart(),
  },
]

/** The instrument of a training question exists only there, and the window would tell what comes in a replay. */
function usePopOutFace(): Face {
  // The selector boils the workspace down to a boolean, so the button renders again only when the
  // answer flips and not at each step of a replay.
  const isDisabled = useAppStore((state) => {
    // Two cases switch the button off: there is no current stock, or there is one and it is being
    // replayed. The null test comes first, so `isReplayed` gets a stock in any case.
    const stock = selectCurrentStock(state)
    return stock === null || isReplayed(state, stock)
  })
  // A second question, about what is shown and not about what is current. It tells an empty chart
  // from one whose stock merely can't be taken along.
  const isEmpty = useAppStore((state) => selectShownStock(state) === null)
  // Spreading `false` adds no field. In a replay the result is `isDisabled: true` with the
  // tooltip, on an empty chart it has no tooltip, and otherwise it is just `isDisabled: false`.
  // The field is left out, not set to undefined, so the text of the row stays in force.
  return { isDisabled, ...(isDisabled && !isEmpty && { tooltip: t('configUi.layout.popoutInReplay') }) }
}
