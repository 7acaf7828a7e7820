/*
 * Describes as data the buttons of one group, 'global', and renders nothing itself. A row either
 * calls `run` on a click or names a `menu`, whose module stands behind a dynamic import and so
 * stays out of the first download. `useFace` hands over a hook for the parts of a button that
 * change while it is shown. In `useShownRows`, a row stays when its `feature` is on and its `when`
 * holds, and a missing `when` counts as true.
 */
import { Bell, CircleHelp, LayoutDashboard, Palette, Settings, User } from 'lucide-react'
import { requestLogin } from '#features/account/requestLogin.ts'
import { openDailyBriefs, useBriefFace } from '#features/daily-brief/briefEntry.ts'
import { useBellFace } from '#features/notifications/useBellFace.tsx'
import { openSettings, useSettingsFace } from '#features/settings/openSettings.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { useAccountFace } from '#workbench/title-bar/UserAvatar.tsx'
import { lazyScreen } from './lazyScreen.tsx'
import { DAILY_BRIEF_SCREEN, SETTINGS_SCREEN } from './modals.ts'
import type { ControlRow } from './rows.ts'

/** The buttons at the right of the title bar. On a phone the tab "Me" leads to theme, settings and account. */
export const TITLE_ACTIONS: readonly ControlRow[] = [
  {
    id: 'help',
    group: 'global',
    moreGroup: 'help',
    labelKey: 'configUi.onboarding.guideTitle',
    tooltipKey: 'configUi.onboarding.help',
    ariaLabelKey: 'configUi.onboarding.openMenuAria',
    menuLabelKey: 'configUi.onboarding.menuAria',
    icon: CircleHelp,
    showsLabel: true,
    guideTarget: 'education-tab',
    menu: lazyScreen(() => import('#workbench/title-bar/HelpMenu.tsx'), 'HelpMenu', 'configUi.onboarding.guideTitle'),
    placement: 'bottom-end',
  },
  {
    id: 'daily-brief',
    group: 'global',
    // The phone's chart has a button of its own.
    when: ({ isPhone }) => hasEditionFeature('daily-brief') && !isPhone,
    moreGroup: 'markets',
    labelKey: 'shellUi.dailyBrief.title',
    ariaLabelKey: 'shellUi.dailyBrief.openAria',
    icon: LayoutDashboard,
    useFace: useBriefFace,
    opens: DAILY_BRIEF_SCREEN,
    run: openDailyBriefs,
  },
  {
    id: 'theme',
    group: 'global',
    // `isPhone` is true for the frame 'phone' alone, so a narrow window keeps this button.
    when: ({ isPhone }) => !isPhone,
    labelKey: 'chrome.themeColor',
    ariaLabelKey: 'chrome.chooseThemeColor',
    icon: Palette,
    menu: lazyScreen(() => import('#workbench/title-bar/ThemePicker.tsx'), 'ThemePicker', 'chrome.themeColor'),
    placement: 'bottom-end',
  },
  {
    id: 'settings',
    group: 'global',
    when: ({ isPhone }) => !isPhone,
    labelKey: 'chrome.settings',
    ariaLabelKey: 'chrome.openSettings',
    icon: Settings,
    useFace: useSettingsFace,
    opens: SETTINGS_SCREEN,
    // The arrow drops whatever the caller passes to `run`, so `openSettings` runs with no
    // argument.
    run: () => openSettings(),
  },
  {
    id: 'notifications',
    group: 'global',
    // Without a test for `isPhone`, a signed-in phone keeps the bell, unlike the rows around it.
    when: ({ isSignedIn }) => isSignedIn,
    moreGroup: 'alerts',
    labelKey: 'shellUi.notification.title',
    icon: Bell,
    useFace: useBellFace,
    menu: lazyScreen(
      () => import('#features/notifications/NotificationCenter.tsx'),
      'NotificationCenter',
      'shellUi.notification.title',
    ),
    menuRole: 'dialog',
    placement: 'bottom-end',
  },
  {
    id: 'sign-in',
    group: 'global',
    // Exact counterpart of the row 'account': off the phone one of the two shows, on the phone
    // neither. `useShownRows` needs both the login flag and a user for `isSignedIn`, so a set flag
    // with a null user still gives this button.
    when: ({ isSignedIn, isPhone }) => !isSignedIn && !isPhone,
    labelKey: 'shellUi.userStatus.login',
    tooltipKey: 'shellUi.userStatus.loginTooltip',
    ariaLabelKey: 'shellUi.userStatus.loginAria',
    icon: User,
    showsLabel: true,
    run: () => requestLogin(),
  },
  {
    id: 'account',
    group: 'global',
    // Must stay the opposite of 'sign-in' in `isSignedIn`, or both buttons or none would stand in
    // the bar.
    when: ({ isSignedIn, isPhone }) => isSignedIn && !isPhone,
    labelKey: 'shellUi.userStatus.menuAria',
    ariaLabelKey: 'shellUi.userStatus.menuAria',
    icon: User,
    showsLabel: true,
    showsChevron: true,
    useFace: useAccountFace,
    menu: lazyScreen(
      () => import('#workbench/title-bar/UserStatusMenu.tsx'),
      'UserStatusMenu',
      'shellUi.userStatus.menuAria',
    ),
    placement: 'bottom-end',
  },
]
