/*
 * Covers the way of a shortcut from a key or wheel event to its written form, then the cleaning of
 * stored bindings, the reasons for refusing a new one, and the texts shown to the user. The
 * written form, such as Ctrl+Shift+Z, is what these parts share, so each table compares plain
 * strings.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import {
  isSymbolSearchShortcut,
  sanitizeCustomShortcuts,
  shortcutFromKeyEvent,
  wheelShortcutFromEvent,
} from './bindings.ts'
import { UNBOUND_SHORTCUT } from '#packages/core/shortcuts/customShortcuts.ts'
import { buildShortcutHelpEntries, formatShortcutForDisplay, shortcutDisplayText } from './shortcutHelp.ts'
import { RESERVED_SHORTCUTS, shortcutBindingIssue } from './shortcutPolicy.ts'
import { DEFAULT_SHORTCUT_BINDINGS, DEFAULT_SHORTCUTS } from '#packages/core/shortcuts/shortcutTable.ts'

test('no default is shared, reserved, or a key of symbol search', () => {
  const defaults = Object.values(DEFAULT_SHORTCUT_BINDINGS)
  // The index differs only for the second and later holders of a key, so a shared key is listed
  // from its second use on.
  const isBad = (binding: string, index: number) =>
    defaults.indexOf(binding) !== index || RESERVED_SHORTCUTS.has(binding) || isSymbolSearchShortcut(binding)
  expect(defaults.filter(isBad)).toEqual([])
})

// Command counts as Ctrl. A Latin character wins over the physical key, so an A typed on KeyQ
// stays A; other characters fall back to the letter or digit of the code, and give nothing where
// the code is Semicolon. Keys pressed during text composition, which include key code 229, give
// nothing either.
test.each([
  [{ key: 'z', metaKey: true, shiftKey: true }, 'Ctrl+Shift+Z'],
  [{ key: '?' }, 'Shift+?'],
  [{ key: '?', ctrlKey: true }, 'Ctrl+Shift+/'],
  [{ key: ' ' }, 'Space'],
  [{ key: '†', code: 'KeyT', altKey: true }, 'Alt+T'],
  [{ key: 'Dead', code: 'KeyI', altKey: true }, 'Alt+I'],
  [{ key: 'a', code: 'KeyQ', altKey: true }, 'Alt+A'],
  [{ key: 'é', code: 'Digit2', ctrlKey: true }, 'Ctrl+É'],
  [{ key: 'ㄅ', code: 'Digit1' }, '1'],
  [{ key: 'ж', code: 'Semicolon', ctrlKey: true }, undefined],
  [{ key: 'Shift', shiftKey: true }, undefined],
  [{ key: 'Escape', isComposing: true }, undefined],
  [{ key: 'a', keyCode: 229 }, undefined],
  [{ key: '@', getModifierState: () => true }, undefined],
  [{}, undefined],
])('the key %j is %s', (event, binding) => {
  expect(shortcutFromKeyEvent(event)).toBe(binding)
})

// A tiny movement gives nothing. Otherwise the larger axis decides, and 3 against -3 shows that a
// tie goes to the vertical one.
test.each([
  [{ deltaX: 0.3, deltaY: 0.4 }, undefined],
  [{ deltaX: 3, deltaY: -3, ctrlKey: true }, 'Ctrl+WheelUp'],
  [{ deltaX: -4, deltaY: 3, shiftKey: true, altKey: true }, 'Alt+Shift+WheelLeft'],
])('the wheel %j is %s', (event, binding) => {
  expect(wheelShortcutFromEvent(event)).toBe(binding)
})

// An entry equal to its own default is dropped too. In the case of the lost entry, CURSOR takes
// F2, so UNDO returns to Ctrl+Z, and TEXT can then no longer have that key.
test.each([
  {
    name: 'unknown, default and unusable entries go',
    stored: {
      NOPE: 'F2',
      UNDO: 'Ctrl+Z',
      REDO: 'Ctrl+',
      TEXT: 't',
      CURSOR: 7,
      DELETE: 'Ctrl+Shift',
      TREND_LINE: 'Ctrl+Ф',
    },
    kept: {},
  },
  {
    name: 'spelling is unified',
    stored: { UNDO: 'shift+cmd+u', REDO: 'Ctrl++', TEXT: UNBOUND_SHORTCUT },
    kept: { UNDO: 'Ctrl+Shift+U', REDO: 'Ctrl+Shift++', TEXT: UNBOUND_SHORTCUT },
  },
  { name: "another action's default is not to be had", stored: { TEXT: 'Ctrl+Z' }, kept: {} },
  {
    name: 'two actions can swap keys',
    stored: { UNDO: 'Ctrl+Y', REDO: 'Ctrl+Z' },
    kept: { UNDO: 'Ctrl+Y', REDO: 'Ctrl+Z' },
  },
  {
    name: 'a lost entry takes its default back',
    stored: { CURSOR: 'F2', UNDO: 'F2', TEXT: 'Ctrl+Z' },
    kept: { CURSOR: 'F2' },
  },
  {
    name: 'of all actions on one key, the first keeps it',
    stored: Object.fromEntries(DEFAULT_SHORTCUTS.map(({ id }) => [id, 'F2'])),
    kept: { SHOW_SHORTCUTS: 'F2' },
  },
])('stored bindings: $name', ({ stored, kept }) => {
  expect(sanitizeCustomShortcuts(stored)).toEqual(kept)
})

test.each([
  ['Ctrl+R', 'This key is reserved for reloading the page'],
  ['7', 'This key is reserved for instrument search'],
  ['F2', 'Already used by "Undo"'],
  ['Ctrl+Z', undefined],
  [UNBOUND_SHORTCUT, undefined],
])('binding %s meets: %s', async (binding, issue) => {
  // The issues are worded in the current language, so it is set before the texts are compared.
  await speak('en')
  // UNDO has moved to F2, which makes F2 taken and Ctrl+Z free. Unbinding never clashes, although
  // REDO is unbound as well.
  expect(shortcutBindingIssue('TEXT', binding, { UNDO: 'F2', REDO: UNBOUND_SHORTCUT })).toBe(issue)
})

test('a second binding joins the row of its action, or stands alone without its note', () => {
  // REDO is left out on purpose: its second binding then becomes the primary one of its own row.
  const actions = DEFAULT_SHORTCUTS.filter(({ id }) => ['REDO_ALT', 'DELETE', 'DELETE_ALT'].includes(id))
  expect(
    buildShortcutHelpEntries(actions).map(({ label, bindings }) => [label, bindings.map(({ role }) => role)]),
  ).toEqual([
    ['重做', ['primary']],
    ['删除选中', ['primary', 'alt']],
  ])
})

test("hints name the keyboard's own keys, and the user's choice first", () => {
  expect([true, false].map((isMac) => formatShortcutForDisplay('Ctrl+Shift+ArrowUp', isMac))).toEqual([
    '⌘⇧↑',
    'Ctrl+Shift+↑',
  ])
  // DELETE_ALT comes first because the user chose its key, though it is listed second. The unbound
  // UNDO adds nothing.
  expect(shortcutDisplayText(['DELETE', 'DELETE_ALT', 'UNDO'], { DELETE_ALT: 'F2', UNDO: UNBOUND_SHORTCUT })).toBe(
    'F2 / Delete',
  )
})
