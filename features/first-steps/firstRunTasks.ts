/*
 * Defines the tasks of the first steps and how the place of each is opened. The full table is
 * narrowed twice: once at load, by whether a place exists and the edition has the feature, and
 * again at each call of `tasksHere`, by the kind of window. A task's id is what gets recorded when
 * it is done, while its action type leads to its place.
 */
import { useMediaQueryMatch } from '#app/platform/device/useMediaQueryMatch.ts'
import { isPhoneLayout, usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { NARROW_WINDOW } from '#app/platform/device/viewportLayout.ts'
import { hasEditionFeature, type EditionFeature } from '#packages/core/markets/edition.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { ALL_GROUPS, HOLDINGS_TAB } from '#state/watchlist/watchlistSlice.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { FirstRunAction } from '#state/workspace/workspaceEvents.ts'
import type { GuideTarget } from './guide/guideGeometry.ts'

/**
 * The category type of a task is derived from this list, so a new category has to be added here
 * first.
 */
export const TASK_CATEGORIES = ['beginner', 'expert', 'advanced'] as const

type WindowKind = 'phone' | 'narrow' | 'wide'

export interface FirstRunTask {
  /** The action that ticks the task. */
  id: FirstRunAction
  labelKey: string
  descriptionKey: string
  category: (typeof TASK_CATEGORIES)[number]
  /**
   * The key into `TASK_PLACES`. It is a plain string, so the compiler does not notice a
   * misspelling: the task just drops out of the list.
   */
  actionType: string
  /** The controls to point at, from the outermost one to the one that completes the task. */
  guideTargets: GuideTarget[]
  /** An edition without this feature lacks the task. */
  surface?: EditionFeature
}

/**
 * Ticks are accepted for every id in this table, also for tasks that the edition or the window
 * leaves out of the list.
 */
export const FIRST_RUN_TASKS: readonly FirstRunTask[] = [
  task('pick-stock', 'beginner', 'open-stock-picker', 'stock-picker-btn'),
  task('add-watchlist', 'beginner', 'add-watchlist', 'add-watchlist-btn'),
  task('view-market', 'beginner', 'view-market', 'market-tab'),
  task('try-ai', 'beginner', 'open-ai-panel', '[data-tour-id="ai-analysis"]'),
  task('draw-trendline', 'beginner', 'draw-trendline', 'drawing-toolbar', 'trendline-btn'),
  task('add-indicator', 'beginner', 'add-indicator', 'indicator-btn'),
  task('create-alert', 'expert', 'open-alert-create', 'alerts-tab', 'alert-create-btn'),
  task('try-multiscreen', 'expert', 'open-multiscreen', 'layout-selector-btn'),
  task('use-replay', 'expert', 'open-replay', 'replay-btn'),
  task('open-review-workspace', 'expert', 'open-review-workspace', 'review-workspace-btn'),
  task('open-orderflow', 'advanced', 'open-orderflow-panel', 'market-tab'),
  { ...task('view-dragon-list', 'expert', 'view-dragon-list', 'auction-tab'), surface: 'dragon-tiger' },
  task('try-invert-scale', 'expert', 'toggle-invert-scale', 'invert-scale-btn'),
  task('try-reverse', 'advanced', 'open-reverse-scan', 'reverse-btn'),
  task('run-template', 'advanced', 'run-template', 'template-btn', 'run-btn', 'start-from-template'),
]

/**
 * By action type, how the place of a task is opened. A task without a row is not listed, so the list can always be
 * finished. A new screen adds its row, its guide targets and its call of `recordFirstRunAction`.
 */
export const TASK_PLACES: Record<string, { open?: () => void; missingIn?: readonly WindowKind[] }> = {
  'open-stock-picker': { open: () => eventBus.emit('open-stock-picker') },
  'add-watchlist': {
    open() {
      const { watchlistActiveGroup, setWatchlistActiveGroup } = useAppStore.getState()
      // The control stands beside the lists, not beside the holdings.
      if (watchlistActiveGroup === HOLDINGS_TAB) setWatchlistActiveGroup(ALL_GROUPS)
      // Emitted after the switch, so that whoever listens finds a list open and not the holdings.
      eventBus.emit('add-watchlist')
    },
  },
  'view-market': { open: () => eventBus.emit('view-market') },
  'open-orderflow-panel': { open: () => eventBus.emit('open-orderflow-panel') },
  'view-dragon-list': { open: () => eventBus.emit('view-dragon-list') },
  'open-ai-panel': { open: () => eventBus.emit('open-ai-panel') },
  'draw-trendline': {},
  'add-indicator': { open: () => eventBus.emit('indicator:open-picker') },
  'open-alert-create': { open: () => eventBus.emit('open-alert-create') },
  'open-multiscreen': { open: () => eventBus.emit('layout:open-selector'), missingIn: ['phone', 'narrow'] },
  'open-replay': { open: () => eventBus.emit('open-replay') },
  'open-review-workspace': { open: () => eventBus.emit('open-review-workspace'), missingIn: ['phone'] },
  'run-template': { open: () => eventBus.emit('open-script-editor') },
  'open-reverse-scan': { open: () => eventBus.emit('open-reverse-scan') },
  'toggle-invert-scale': { open: () => eventBus.emit('display-settings:open-menu') },
}

/**
 * Worked out once, when the module loads. An empty row counts as a place, which keeps
 * "draw-trendline" in the list although nothing opens for it.
 */
export const LISTED_TASKS = FIRST_RUN_TASKS.filter(
  ({ actionType, surface }) => actionType in TASK_PLACES && (!surface || hasEditionFeature(surface)),
)

/** The tasks that can be done in this window. */
export function tasksHere(): FirstRunTask[] {
  const windowKind = windowKindOf({ isPhone: isPhoneLayout(), isNarrow: matchMedia(NARROW_WINDOW).matches })
  // The row exists because `LISTED_TASKS` holds only tasks with one. A place without `missingIn`
  // is kept in every window. With all 15 tasks listed, a wide window has 15, a narrow one 14 and a
  // phone 13. Progress is counted against this result, so the steps can be over in one window and
  // not in another.
  return LISTED_TASKS.filter(({ actionType }) => !TASK_PLACES[actionType]!.missingIn?.includes(windowKind))
}

/**
 * The same decision as in `tasksHere`, but through hooks, for components that have to follow a
 * change of the window.
 */
export function useWindowKind(): WindowKind {
  return windowKindOf({ isPhone: usePhoneLayout(), isNarrow: useMediaQueryMatch(NARROW_WINDOW) })
}

function windowKindOf({ isPhone, isNarrow }: { isPhone: boolean; isNarrow: boolean }): WindowKind {
  // The phone is tested first, so a phone that also matches the narrow query is only "phone". A
  // place that both lack must name both in `missingIn`.
  return isPhone ? 'phone' : isNarrow ? 'narrow' : 'wide'
}

function task(
  id: FirstRunAction,
  category: FirstRunTask['category'],
  actionType: string,
  ...guideTargets: GuideTarget[]
): FirstRunTask {
  // "open-review-workspace" becomes "openReviewWorkspace", which gives the key
  // "platformUi.firstRunTask.tasks.openReviewWorkspace.label". Renaming an id therefore means
  // renaming its translations.
  const name = id.replaceAll(/-(\w)/g, (_, letter: string) => letter.toUpperCase())
  const key = `platformUi.firstRunTask.tasks.${name}`
  return { id, labelKey: `${key}.label`, descriptionKey: `${key}.description`, category, actionType, guideTargets }
}
