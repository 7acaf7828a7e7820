/*
 * Ties each dialog to a lazy screen, a hook that tells whether it is open, and a function that
 * closes it. The open state itself lives in the stores of the features: an opener changes the
 * store, the hook turns true and the screen is mounted, and `close` changes the store back.
 * `useIsOpen` is bound by the rules of hooks, while `close` is called outside a render. Screens
 * that another table or a preload may need are exported constants.
 */
import { closeAskAiMenu } from '#agent/asking/entry/askAi.ts'
import { useAskAiMenu } from '#agent/asking/entry/useAskAiMenu.ts'
import { closeDailyBriefs, useIsDailyBriefOpen } from '#features/daily-brief/briefEntry.ts'
import { closeTeachVideos, useTeachVideoRequest } from '#features/education/videos/teachVideoScreen.ts'
import { closeReviewLater } from '#features/review/openReview.ts'
import { useIsReviewOpen } from '#state/review/reviewWindow.ts'
import { closeIndicatorPicker, useIndicatorScreens } from '#features/indicators/indicatorScreens.ts'
import { closeInvite, useIsInviteOpen } from '#features/account/distributor/inviteStore.ts'
import { closeFirstMinute, useIsFirstMinuteOpen } from '#features/first-steps/first-minute/firstMinute.ts'
import { closeFirstSteps, useIsFirstStepsShown } from '#features/first-steps/firstSteps.ts'
import { closeSurvey, useIsSurveyOpen } from '#features/first-steps/survey/surveyStore.ts'
import { closeSettings, useIsSettingsOpen } from '#features/settings/openSettings.ts'
import { closeShortcuts, useShowShortcuts } from '#features/shortcuts/shortcutHelpStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { closeSupport, useSupportStore } from '#features/support/supportStore.ts'
import { useWhatsNewStore } from '#features/whats-new/whatsNewStore.ts'
import { closeScriptGallery, useGalleryStore } from '#scripts/gallery/galleryStore.ts'
import { lazyScreen, type Screen } from './lazyScreen.tsx'
import type { ModalProps, ModalRow } from './rows.ts'

/**
 * The last argument names the few texts that the screen needs, because its row lets the code load
 * while the page is idle, before anyone has opened it.
 */
export const STOCK_PICKER_SCREEN: Screen<ModalProps> = lazyScreen(
  () => import('#features/picker/StockPickerPopup.tsx'),
  'StockPickerPopup',
  'chartUi.picker.popupTitle',
  'view',
)

/**
 * Made once at module level, so that a preload through the export and the row below mean the same
 * component.
 */
export const SETTINGS_SCREEN: Screen<ModalProps> = lazyScreen(
  () => import('#features/settings/SettingsModal.tsx'),
  'SettingsModal',
  'settings.title',
)

export const DAILY_BRIEF_SCREEN: Screen<ModalProps> = lazyScreen(
  () => import('#features/daily-brief/DailyBriefDialog.tsx'),
  'DailyBriefDialog',
  'shellUi.dailyBrief.title',
)

/**
 * The second argument is the name of the module's export, here `TeachVideos`, and not that of the
 * file. The type of the loader makes a wrong name a compile error. The rail uses this screen as
 * well, to load it ahead.
 */
export const TEACH_VIDEO_SCREEN: Screen<ModalProps> = lazyScreen(
  () => import('#features/education/videos/TeachVideoModal.tsx'),
  'TeachVideos',
  'chrome.lazyFallbacks.teachVideo',
)

/**
 * Not exported, so no other table can load it ahead. The review button of the rail has a `run` but
 * no `opens`.
 */
const REVIEW_SCREEN: Screen<ModalProps> = lazyScreen(
  () => import('#features/review/window/ReviewFloatingWindow.tsx'),
  'ReviewFloatingWindow',
  'reviewFlow.panel.dailyReview',
)

export const INDICATOR_PICKER_SCREEN: Screen<ModalProps> = lazyScreen(
  () => import('#features/indicators/picker/IndicatorPicker.tsx'),
  'IndicatorPicker',
  'toolbar.topbar.indicatorPanel',
)

/** The dialogs that exist once in a window. */
export const MODALS: readonly ModalRow[] = [
  {
    id: 'settings',
    screen: SETTINGS_SCREEN,
    useIsOpen: useIsSettingsOpen,
    close: closeSettings,
    loadingKey: 'settings.title',
  },
  {
    id: 'ask-menu',
    screen: lazyScreen(() => import('#agent/asking/menu/AskAiMenu.tsx'), 'AskAiMenu', 'askAi.menu.title'),
    // The state of the menu is null while it is closed, and the comparison turns it into the
    // boolean that the row promises.
    useIsOpen: () => useAskAiMenu() !== null,
    close: closeAskAiMenu,
  },
  {
    id: 'first-minute',
    // The condition outranks the store: in a narrow frame the dialog stays away even while its
    // store says that it is open.
    when: ({ isNarrow }) => !isNarrow,
    screen: lazyScreen(
      () => import('#features/first-steps/first-minute/FirstMinuteFlow.tsx'),
      'FirstMinuteHost',
      'configUi.onboarding.firstMinuteTitle',
    ),
    useIsOpen: useIsFirstMinuteOpen,
    close: closeFirstMinute,
  },
  {
    id: 'first-steps',
    screen: lazyScreen(
      () => import('#features/first-steps/FirstStepsList.tsx'),
      'FirstSteps',
      'platformUi.firstRunTask.title',
    ),
    useIsOpen: useIsFirstStepsShown,
    close: closeFirstSteps,
  },
  {
    id: 'survey',
    screen: lazyScreen(
      () => import('#features/first-steps/survey/OnboardingSurveyDialog.tsx'),
      'OnboardingSurveyDialog',
      'shellUi.onboarding.title',
    ),
    useIsOpen: useIsSurveyOpen,
    close: closeSurvey,
  },
  {
    id: 'whats-new',
    screen: lazyScreen(
      () => import('#features/whats-new/WhatsNewDialog.tsx'),
      'WhatsNewDialog',
      'shellUi.whatsNew.title',
    ),
    // Selecting the one field means that other changes of this store cause no render here.
    useIsOpen: () => useWhatsNewStore((state) => state.isOpen),
    // A hook can't be called from a handler, so the action is taken from the store at the moment
    // of closing.
    close: () => useWhatsNewStore.getState().close(),
    loadingKey: 'shellUi.whatsNew.title',
  },
  {
    id: 'daily-brief',
    screen: DAILY_BRIEF_SCREEN,
    useIsOpen: useIsDailyBriefOpen,
    close: closeDailyBriefs,
    loadingKey: 'shellUi.dailyBrief.title',
  },
  {
    id: 'teach-videos',
    screen: TEACH_VIDEO_SCREEN,
    // There is no flag of its own: a pending request is what keeps the dialog open. When one
    // request replaces another the answer stays true, so the dialog isn't unmounted in between.
    useIsOpen: () => useTeachVideoRequest(({ request }) => request !== null),
    close: closeTeachVideos,
    loadingKey: 'chrome.lazyFallbacks.teachVideo',
  },
  {
    id: 'support',
    screen: lazyScreen(
      () => import('#features/support/FeedbackTab.tsx'),
      'SupportDialog',
      'panelExtras.feedback.title',
    ),
    useIsOpen: () => useSupportStore((state) => state.isOpen),
    close: closeSupport,
    loadingKey: 'panelExtras.feedback.title',
  },
  {
    id: 'invite',
    screen: lazyScreen(
      () => import('#features/account/distributor/InviteDialog.tsx'),
      'InviteDialog',
      'shellUi.invite.title',
    ),
    useIsOpen: useIsInviteOpen,
    close: closeInvite,
    loadingKey: 'shellUi.invite.title',
  },
  {
    id: 'indicators',
    // A phone has the page "/indicator" instead. The test is for the phone and not for the width:
    // a narrow desktop window has `isNarrow` true and `isPhone` false, and keeps this dialog.
    when: ({ isPhone }) => !isPhone,
    screen: INDICATOR_PICKER_SCREEN,
    useIsOpen: () => useIndicatorScreens(({ isPickerOpen }) => isPickerOpen),
    close: closeIndicatorPicker,
    loadingKey: 'toolbar.topbar.indicatorPanel',
  },
  {
    id: 'review',
    screen: REVIEW_SCREEN,
    useIsOpen: useIsReviewOpen,
    close: closeReviewLater,
  },
  {
    id: 'script-gallery',
    screen: lazyScreen(
      () => import('#scripts/gallery/ScriptGalleryModal.tsx'),
      'ScriptGallery',
      'shellUi.globalModals.fallbackScriptGallery',
    ),
    // As with the teaching videos, a request other than null means open, so the dialog goes only
    // once `request` is null again.
    useIsOpen: () => useGalleryStore(({ request }) => request !== null),
    close: closeScriptGallery,
    loadingKey: 'shellUi.globalModals.fallbackScriptGallery',
  },
  {
    id: 'stock-picker',
    screen: STOCK_PICKER_SCREEN,
    // This flag lives in the store of the whole workspace. Without the selector, each change of
    // the workspace would render the reader again.
    useIsOpen: () => useAppStore((state) => state.stockPickerOpen),
    close: () => useAppStore.getState().closeStockPicker(),
    loadingKey: 'chartUi.picker.popupTitle',
    loadsWhenIdle: true,
  },
  {
    id: 'shortcut-help',
    screen: lazyScreen(
      () => import('#features/shortcuts/KeyboardShortcuts.tsx'),
      'KeyboardShortcuts',
      'shortcutHelp.title',
    ),
    useIsOpen: useShowShortcuts,
    close: closeShortcuts,
  },
]
