// How shortcuts are shown: in the list of all of them, and as hints beside buttons.
import { partsOfBinding } from './bindings.ts'
import {
  getEffectiveShortcut,
  UNBOUND_SHORTCUT,
  type CustomShortcuts,
} from '#packages/core/shortcuts/customShortcuts.ts'
import { availableShortcutDefinitions } from './shortcutDispatcher.ts'
import { primaryShortcutId, type ShortcutAction, type ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'

const TRAILING_NOTE = /\s*[（(][^（()）]*[)）]$/

const KEY_LABELS = new Map(
  Object.entries({
    ArrowUp: '↑',
    ArrowDown: '↓',
    ArrowLeft: '←',
    ArrowRight: '→',
    Escape: 'Esc',
    PageUp: 'PgUp',
    PageDown: 'PgDn',
    WheelUp: 'Wheel ↑',
    WheelDown: 'Wheel ↓',
    WheelLeft: 'Wheel ←',
    WheelRight: 'Wheel →',
  }),
)
const MAC_LABELS = new Map(Object.entries({ Ctrl: '⌘', Alt: '⌥', Shift: '⇧' }))

interface ShortcutHelpEntry extends Pick<ShortcutAction, 'id' | 'label' | 'description' | 'category' | 'scope'> {
  bindings: { id: ShortcutId; role: 'primary' | 'alt' }[]
}

/** A second binding joins the row of its action. Without that action it has a row of its own. */
export function buildShortcutHelpEntries(
  actions: readonly ShortcutAction[] = availableShortcutDefinitions(),
): ShortcutHelpEntry[] {
  return actions.flatMap(({ id, label, description, category, scope }) => {
    const isSecond = primaryShortcutId(id) !== id
    if (isSecond && actions.some((other) => other.id === primaryShortcutId(id))) return []
    const plain = (text: string) => (isSecond ? text.replace(TRAILING_NOTE, '') : text)
    const second = actions.find((other) => other.id === `${id}_ALT`)
    const bindings: ShortcutHelpEntry['bindings'] = [{ id, role: 'primary' }]
    if (second) bindings.push({ id: second.id, role: 'alt' })
    return { id, label: plain(label), description: plain(description), category, scope, bindings }
  })
}

/** Returns the labels of the key caps, and none for an action without a binding. */
export function splitShortcutKeys(binding: string, isMac = isMacKeyboard()): string[] {
  if (!binding || binding === UNBOUND_SHORTCUT) return []
  return partsOfBinding(binding).map(
    (part) => (isMac ? MAC_LABELS.get(part) : undefined) ?? KEY_LABELS.get(part) ?? part,
  )
}

export function formatShortcutForDisplay(binding: string, isMac = isMacKeyboard()): string {
  return splitShortcutKeys(binding, isMac).join(isMac ? '' : '+')
}

/** Returns the empty text for an action without a binding. */
export function formatShortcutBinding(id: ShortcutId, custom: CustomShortcuts): string {
  return formatShortcutForDisplay(getEffectiveShortcut(id, custom))
}

/** Joins the bindings of several actions. Those that the user chose come first. */
export function shortcutDisplayText(ids: readonly ShortcutId[], custom: CustomShortcuts): string {
  const ordered = ids.toSorted((a, b) => Number(b in custom) - Number(a in custom))
  return ordered
    .map((id) => formatShortcutBinding(id, custom))
    .filter(Boolean)
    .join(' / ')
}

function isMacKeyboard(): boolean {
  return /Mac|iPhone|iPad/.test(globalThis.navigator?.userAgent ?? '')
}
