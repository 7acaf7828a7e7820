import { closeIndicatorPicker, useIndicatorScreens } from '#features/indicators/indicatorScreens.ts'
import { closeSettings, useIsSettingsOpen } from '#features/settings/openSettings.ts'
import { closeShortcuts, useShowShortcuts } from '#features/shortcuts/shortcutHelpStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { lazyScreen, type Screen } from './lazyScreen.tsx'
import type { ModalProps, ModalRow } from './rows.ts'

/** Once a row has this id, it opens wherever an instrument is chosen, in place of the chart's quick search. */
export const STOCK_PICKER_ROW_ID = 'stock-picker'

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
    id: STOCK_PICKER_ROW_ID,
    screen: lazyScreen(
      () => import('#features/picker/StockPickerPopup.tsx'),
      'StockPickerPopup',
      'chartUi.picker.popupTitle',
    ),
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
