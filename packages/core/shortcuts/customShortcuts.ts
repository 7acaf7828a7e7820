import { DEFAULT_SHORTCUT_BINDINGS, type ShortcutId } from './shortcutTable.ts'

/** The custom value of an action whose key the user has removed. */
export const UNBOUND_SHORTCUT = '__unbound__'

/** Maps an action's id to its binding, or to `UNBOUND_SHORTCUT`. */
export type CustomShortcuts = Readonly<Record<string, string>>

export function getEffectiveShortcut(id: ShortcutId, custom: CustomShortcuts): string {
  return custom[id] ?? DEFAULT_SHORTCUT_BINDINGS[id]
}

export function matchesShortcutAction(id: ShortcutId, binding: string | undefined, custom: CustomShortcuts): boolean {
  return binding !== UNBOUND_SHORTCUT && getEffectiveShortcut(id, custom) === binding
}
