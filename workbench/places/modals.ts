import { closeIndicatorPicker, useIndicatorScreens } from '#features/indicators/indicatorScreens.ts'
import { closeSettings, useIsSettingsOpen } from '#features/settings/openSettings.ts'
import { closeShortcuts, useShowShortcuts } from '#features/shortcuts/shortcutHelpStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { lazyScreen, type Screen } from './lazyScreen.tsx'
import type { ModalProps, ModalRow } from './rows.ts'

export const STOCK_PICKER_SCREEN: Screen<ModalProps> = lazyScreen(
  () => import('#features/picker/StockPickerPopup.tsx'),
  'StockPickerPopup',
  'chartUi.picker.popupTitle',
)

export const SETTINGS_SCREEN: Screen<ModalProps> = lazyScreen(
  () => import('#features/settings/SettingsModal.tsx'),
  'SettingsModal',
  'settings.title',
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
    id: 'indicators',
    screen: INDICATOR_PICKER_SCREEN,
    useIsOpen: () => useIndicatorScreens(({ isPickerOpen }) => isPickerOpen),
    close: closeIndicatorPicker,
    loadingKey: 'toolbar.topbar.indicatorPanel',
  },
  {
    id: 'stock-picker',
    screen: STOCK_PICKER_SCREEN,
    useIsOpen: () => useAppStore((state) => state.stockPickerOpen),
    close: () => useAppStore.getState().closeStockPicker(),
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
