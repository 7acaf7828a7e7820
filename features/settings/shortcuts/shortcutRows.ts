// What the shortcuts tab lists, and how it changes a binding.
import { t, type Translate } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import { sanitizeCustomShortcuts } from '#state/shortcuts/bindings.ts'
import { getEffectiveShortcut, type CustomShortcuts } from '#packages/core/shortcuts/customShortcuts.ts'
import { availableShortcutDefinitions } from '#state/shortcuts/shortcutDispatcher.ts'
import { formatShortcutForDisplay } from '#state/shortcuts/shortcutHelp.ts'
import { hasOwnBinding, isUnboundShortcut } from '#state/shortcuts/shortcutPolicy.ts'
import {
  DEFAULT_SHORTCUT_BINDINGS,
  SHORTCUT_CATEGORIES,
  type ShortcutId,
} from '#packages/core/shortcuts/shortcutTable.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** What people type when they look for the drawing tools. */
const DRAWING_WORDS = ['画图', '画线', 'drawing', 'draw']

export interface ShortcutRow {
  id: ShortcutId
  label: string
  description: string
  binding: string
  isCustom: boolean
  isDisabled: boolean
}

/**
 * Builds one group for each category that has a matching row, in the order of SHORTCUT_CATEGORIES.
 * An empty group yields [] and flatMap drops it, so a search without hits gives an empty list and
 * no bare titles.
 */
export function listShortcutGroups(
  custom: CustomShortcuts,
  search: string,
  translate: Translate,
): { title: string; rows: ShortcutRow[] }[] {
  const typed = toSearchText(search)
  // The whole typed text must equal one of the words. Then the translated category title takes its
  // place as the query, so 画线 finds the drawing group even where the title reads differently.
  // Typing "draw line" is searched as it stands.
  const query = DRAWING_WORDS.includes(typed) ? toSearchText(translate('shortcutCategories.drawing')) : typed
  // The title is among the texts, so a query that fits it keeps each row of that category. The
  // binding is compared in its displayed form, the one the user sees.
  const matches = (...texts: string[]) => texts.some((text) => holdsSearchText(text, query))
  const actions = availableShortcutDefinitions()
  return SHORTCUT_CATEGORIES.flatMap((category) => {
    const title = translate(`shortcutCategories.${category}`)
    const rows = actions
      .filter((action) => action.category === category)
      .map(({ id }) => ({
        id,
        label: translate(`shortcutItems.${id}.label`),
        description: translate(`shortcutItems.${id}.description`),
        binding: getEffectiveShortcut(id, custom),
        isCustom: hasOwnBinding(custom, id),
        isDisabled: isUnboundShortcut(custom, id),
      }))
      .filter((row) => matches(title, row.label, row.description, formatShortcutForDisplay(row.binding)))
    return rows.length > 0 ? { title, rows } : []
  })
}

export function assignShortcut(id: ShortcutId, binding: string): void {
  // Choosing the default key removes the user's entry and stores no copy of the default. It also
  // takes the path that settles conflicts over that key.
  if (binding === DEFAULT_SHORTCUT_BINDINGS[id]) restoreShortcut(id)
  else useAppStore.getState().setCustomShortcut(id, binding)
}

/** An action that was given this one's default key in the meantime loses it, and the user is told. */
export function restoreShortcut(id: ShortcutId): void {
  const { removeCustomShortcut } = useAppStore.getState()
  removeCustomShortcut(id)
  // The state is read again because the object fetched before the removal may still hold the
  // removed entry.
  const { customShortcuts } = useAppStore.getState()
  const kept = sanitizeCustomShortcuts(customShortcuts)
  // What sanitizing drops from the remaining bindings has lost its key. Say A goes back to its
  // default K while B holds K: B is missing from kept, so its entry is removed and a warning names
  // B and K. Object.entries lists the pairs beforehand, so removals don't disturb the loop.
  for (const [loser, binding] of Object.entries(customShortcuts)) {
    if (loser in kept) continue
    removeCustomShortcut(loser)
    notify.warning(
      t('settings.shortcuts.lostKey', {
        label: t(`shortcutItems.${loser}.label`),
        shortcut: formatShortcutForDisplay(binding),
      }),
    )
  }
}
