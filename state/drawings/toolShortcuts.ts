/*
 * Ties the names of some drawing tools to shortcut ids. A label is then formatted from the id
 * together with the user's own bindings, so the map itself holds no keys.
 */
import type { CustomShortcuts } from '#packages/core/shortcuts/customShortcuts.ts'
import { formatShortcutBinding } from '#state/shortcuts/shortcutHelp.ts'
import type { ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'

export const TOOL_SHORTCUTS: ReadonlyMap<string, ShortcutId> = new Map([
  ['cursor', 'CURSOR'],
  ['trendLine', 'TREND_LINE'],
  ['horizontalLine', 'HORIZONTAL_LINE'],
  ['fibRetracement', 'FIB_RETRACEMENT'],
  ['text', 'TEXT'],
])

/** Empty for a tool without a key. */
export function drawingToolShortcutLabel(tool: string, custom: CustomShortcuts): string {
  const id = TOOL_SHORTCUTS.get(tool)
  return id ? formatShortcutBinding(id, custom) : ''
}
