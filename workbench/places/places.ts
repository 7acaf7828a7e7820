/*
 * Gathers the tables of the workbench into the one object `PLACES`. Docks, status items and duties
 * are written here, the other tables are imported. The status items and the duty hooks are static
 * imports, so their code arrives with this module, while the screens of the docks load lazily. A
 * duty may have a condition that changes while the page is open, so its hook can't simply be
 * called or skipped within one shared component: React needs the same hooks in the same order at
 * each render.
 */
import { CommunityQrButton } from '#features/account/community/CommunityQrButton.tsx'
import { useAlertMenuDuty, useAlertsDuty } from '#features/alerts/useAlertsDuty.ts'
import { useChartWindowMainHost } from '#features/chart-windows/useChartWindowMainHost.ts'
import { useDrawingConflictNotice } from '#features/drawings/useDrawingConflictNotice.ts'
import { useFirstMinuteDuty } from '#features/first-steps/first-minute/firstMinute.ts'
import { useFirstStepsDuty } from '#features/first-steps/firstSteps.ts'
import { FirstStepsItem } from '#features/first-steps/FirstStepsItem.tsx'
import { useSurveyAutoOpen } from '#features/first-steps/survey/surveyStore.ts'
import { useOfficialBadgeDuty } from '#features/training-hub/official/useOfficialLobbyBadge.ts'
import { useWhatsNewAutoOpen } from '#features/whats-new/whatsNewStore.ts'
import { useIsStudioOpen } from '#scripts/studio/studioDock.ts'
import { useDesktopScriptShareLanding } from '#scripts/gallery/scriptShareLanding.ts'
import { ACTIONS } from './actions.ts'
import { DRAWING_TOOLBAR } from './firstScreens.ts'
import { lazyScreen } from './lazyScreen.tsx'
import { MODALS } from './modals.ts'
import { RAIL } from './rail.ts'
import type { DockRow, DutyRow, StatusItemRow } from './rows.ts'
import { TITLE_ACTIONS } from './titleActions.ts'
import { TOOLBAR } from './toolbar.ts'
import { DataSourceItem } from '#workbench/status-bar/DataSourceItem.tsx'
import { FreshnessItem, SignInForLivePrices, ZoomItem } from '#workbench/status-bar/statusItems.tsx'

/** What lies left of the charts and below them. */
const DOCKS: readonly DockRow[] = [
  {
    id: 'drawing-tools',
    side: 'left',
    // This dock has no `useIsOpen`, so the width alone decides: it is open whenever the frame is
    // wide. The script studio below also asks its store.
    when: ({ isNarrow }) => !isNarrow,
    labelKey: 'shellUi.mainLayout.drawingToolbarAria',
    screen: DRAWING_TOOLBAR,
  },
  {
    id: 'script-studio',
    side: 'bottom',
    feature: 'advanced.pine_script',
    labelKey: 'scriptStudio.editor.title',
    failureKey: 'scriptStudio.editor.loadFailed',
    screen: lazyScreen(() => import('#scripts/studio/ScriptEditor.tsx'), 'ScriptEditor', 'scriptStudio.editor.title'),
    useIsOpen: useIsStudioOpen,
  },
]

/**
 * The first two rows have opposite conditions, so exactly one of them shows: `FreshnessItem` when
 * signed in, `SignInForLivePrices` when signed out. The item `first-steps` is dropped in a narrow
 * frame, although the duty of the same id has no condition and runs there too.
 */
const STATUS_ITEMS: readonly StatusItemRow[] = [
  { id: 'freshness', group: 'status', Item: FreshnessItem, when: ({ isSignedIn }) => isSignedIn },
  { id: 'live-prices', group: 'status', Item: SignInForLivePrices, when: ({ isSignedIn }) => !isSignedIn },
  { id: 'data-source', group: 'status', Item: DataSourceItem },
  { id: 'community', group: 'actions', Item: CommunityQrButton },
  { id: 'first-steps', group: 'actions', Item: FirstStepsItem, when: ({ isNarrow }) => !isNarrow },
  { id: 'zoom', group: 'actions', Item: ZoomItem },
]

/** Hooks that run as long as the workbench is shown, and show nothing. */
const DUTIES: readonly DutyRow[] = [
  { id: 'chart-windows', useDuty: useChartWindowMainHost },
  { id: 'first-minute', when: ({ isNarrow }) => !isNarrow, useDuty: useFirstMinuteDuty },
  { id: 'first-steps', useDuty: useFirstStepsDuty },
  { id: 'whats-new', useDuty: useWhatsNewAutoOpen },
  { id: 'script-link', useDuty: useDesktopScriptShareLanding },
  { id: 'drawing-conflicts', useDuty: useDrawingConflictNotice },
  { id: 'survey', useDuty: useSurveyAutoOpen },
  { id: 'alerts', when: ({ isSignedIn }) => isSignedIn, useDuty: useAlertsDuty },
  { id: 'alert-menu', useDuty: useAlertMenuDuty },
  { id: 'official-question', when: ({ isSignedIn }) => isSignedIn, useDuty: useOfficialBadgeDuty },
]

/** Everything that the frame shows and does. */
export const PLACES = {
  titleActions: TITLE_ACTIONS,
  toolbar: TOOLBAR,
  rail: RAIL,
  docks: DOCKS,
  modals: MODALS,
  statusItems: STATUS_ITEMS,
  actions: ACTIONS,
  duties: DUTIES,
}

/**
 * Derived from the object, so a table added to `PLACES` enters the type by itself. The tables
 * declared above keep their annotated row types, so an `id` reads as a string and not as a
 * literal.
 */
export type Places = typeof PLACES
