// The rules that keep a custom binding from taking a key that is reserved or already in use.
import { t } from '#app/i18n/i18n.ts'
import { getEdition } from '#packages/core/markets/edition.ts'
import { isSymbolSearchShortcut } from './bindings.ts'
import {
  matchesShortcutAction,
  UNBOUND_SHORTCUT,
  type CustomShortcuts,
} from '#packages/core/shortcuts/customShortcuts.ts'
import {
  DEFAULT_SHORTCUT_BINDINGS,
  shortcutsOfEdition,
  type ShortcutId,
} from '#packages/core/shortcuts/shortcutTable.ts'

/** Maps a binding to the message key of what it is needed for. */
export const RESERVED_SHORTCUTS: ReadonlyMap<string, string> = new Map([
  ['Tab', 'shortcutReserved.focusNav'],
  ['Enter', 'shortcutReserved.confirm'],
  ['Ctrl+R', 'shortcutReserved.browserRefresh'],
  ['Ctrl+Shift+R', 'shortcutReserved.hardRefresh'],
  ['Ctrl+L', 'shortcutReserved.addressBar'],
  ['Ctrl+P', 'shortcutReserved.print'],
  ['Ctrl+W', 'shortcutReserved.closeTab'],
  ['Ctrl+Shift+W', 'shortcutReserved.closeWindow'],
  ['Alt+F4', 'shortcutReserved.closeApp'],
])

export function hasOwnBinding(custom: CustomShortcuts, id: ShortcutId): boolean {
  return Object.hasOwn(custom, id)
}

export function isUnboundShortcut(custom: CustomShortcuts, id: ShortcutId): boolean {
  return custom[id] === UNBOUND_SHORTCUT
}

export function reservedShortcutReason(binding: string): string | undefined {
  const messageKey = RESERVED_SHORTCUTS.get(binding)
  return messageKey && t(messageKey)
}

/** Returns why the action cannot have this binding, as a text for the user, or undefined when it can. */
export function shortcutBindingIssue(id: ShortcutId, binding: string, custom: CustomShortcuts): string | undefined {
  const reservation = reservationOf(id, binding)
  if (reservation) return t('settings.shortcuts.issueReserved', { reservation })
  const rival = shortcutsOfEdition(getEdition()).find(
    (action) => action.id !== id && matchesShortcutAction(action.id, binding, custom),
  )
  return rival && t('settings.shortcuts.issueConflict', { label: t(`shortcutItems.${rival.id}.label`) })
}

function reservationOf(id: ShortcutId, binding: string): string | undefined {
  if (isSymbolSearchShortcut(binding)) return t('shortcutReserved.symbolSearch')
  return binding === DEFAULT_SHORTCUT_BINDINGS[id] ? undefined : reservedShortcutReason(binding)
}
