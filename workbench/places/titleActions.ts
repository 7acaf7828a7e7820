import { Palette, Settings, User } from 'lucide-react'
import { openSettings, useSettingsFace } from '#features/settings/openSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useAccountFace } from '#workbench/title-bar/UserAvatar.tsx'
import { lazyScreen } from './lazyScreen.tsx'
import { SETTINGS_SCREEN } from './modals.ts'
import type { ControlRow } from './rows.ts'

/** The buttons at the right of the title bar. */
export const TITLE_ACTIONS: readonly ControlRow[] = [
  {
    id: 'theme',
    group: 'global',
    labelKey: 'chrome.themeColor',
    ariaLabelKey: 'chrome.chooseThemeColor',
    icon: Palette,
    menu: lazyScreen(() => import('#workbench/title-bar/ThemePicker.tsx'), 'ThemePicker', 'chrome.themeColor'),
    placement: 'bottom-end',
  },
  {
    id: 'settings',
    group: 'global',
    labelKey: 'chrome.settings',
    ariaLabelKey: 'chrome.openSettings',
    icon: Settings,
    guideTarget: 'settings-btn',
    useFace: useSettingsFace,
    opens: SETTINGS_SCREEN,
    run: () => openSettings(),
  },
  {
    id: 'sign-in',
    group: 'global',
    when: ({ isSignedIn }) => !isSignedIn,
    labelKey: 'shellUi.userStatus.login',
    tooltipKey: 'shellUi.userStatus.loginTooltip',
    ariaLabelKey: 'shellUi.userStatus.loginAria',
    icon: User,
    showsLabel: true,
    run: () => useAppStore.getState().openAccountModal('account'),
  },
  {
    id: 'account',
    group: 'global',
    when: ({ isSignedIn }) => isSignedIn,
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
