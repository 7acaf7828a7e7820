/*
 * Gives each settings tab id its icon and its content. The rows are keyed by id, so their order
 * here does not matter; the display order comes from `SETTINGS_TAB_IDS`. Appearance and language
 * are imported directly, while the other tabs go through a dynamic `import()`; a static import of
 * one of those would load its code together with this table.
 */
import { AlarmClock, ChartCandlestick, ClipboardCheck, Keyboard, Languages, Palette, PenLine } from 'lucide-react'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import { lazyWithRetry, type LateComponent } from '#app/kit/loading/lazyWithRetry.tsx'
import { AppearanceTab } from './appearance/AppearanceTab.tsx'
import { LanguageTab } from './appearance/LanguageSection.tsx'
import type { SettingsTabId } from './openSettings.ts'

interface SettingsTabRow {
  icon: Glyph
  /** A list of `SettingsSection`s. Every tab but those that the dialog opens with loads when it is first shown. */
  Content: LateComponent
  /**
   * Optional, and set only for the shortcuts tab. A row without it leaves it undefined, which
   * counts as false.
   */
  needsKeyboard?: boolean
}

/** The label of a tab is the text "settings.tabs.<id>". */
export const SETTINGS_TABS: Partial<Record<SettingsTabId, SettingsTabRow>> = {
  appearance: { icon: Palette, Content: AppearanceTab },
  language: { icon: Languages, Content: LanguageTab },
  chart: {
    icon: ChartCandlestick,
    Content: lazyWithRetry(() => import('./chart/ChartTab.tsx'), 'ChartTab', { displayKey: 'settings.tabs.chart' }),
  },
  drawing: {
    icon: PenLine,
    Content: lazyWithRetry(() => import('#features/drawings/DrawingTab.tsx'), 'DrawingTab', {
      displayKey: 'settings.tabs.drawing',
    }),
  },
  alerts: {
    icon: AlarmClock,
    Content: lazyWithRetry(
      () => import('#features/alerts/delivery/AlertNotificationsTab.tsx'),
      'AlertNotificationsTab',
      { displayKey: 'settings.tabs.alerts' },
    ),
  },
  review: {
    icon: ClipboardCheck,
    Content: lazyWithRetry(() => import('#features/review/ReviewTab.tsx'), 'ReviewTab', {
      displayKey: 'settings.tabs.review',
    }),
  },
  shortcuts: {
    icon: Keyboard,
    Content: lazyWithRetry(() => import('./shortcuts/ShortcutsTab.tsx'), 'ShortcutsTab', {
      displayKey: 'settings.tabs.shortcuts',
    }),
    needsKeyboard: true,
  },
}
