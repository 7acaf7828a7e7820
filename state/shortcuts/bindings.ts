// A binding is a text such as "Ctrl+Shift+Z": the modifiers in the order Ctrl, Alt, Shift, and then the key. "Ctrl"
// stands for Command too, and the wheel has four keys of its own. This file makes bindings from events and from
// storage.
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { getEdition } from '#packages/core/markets/edition.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import {
  matchesShortcutAction,
  UNBOUND_SHORTCUT,
  type CustomShortcuts,
} from '#packages/core/shortcuts/customShortcuts.ts'
import {
  DEFAULT_SHORTCUT_BINDINGS,
  DEFAULT_SHORTCUTS,
  shortcutsOfEdition,
  type ShortcutId,
} from '#packages/core/shortcuts/shortcutTable.ts'

const MODIFIERS = ['Ctrl', 'Alt', 'Shift'] as const
const MIN_WHEEL_DELTA = 0.5

const IGNORED_KEYS = [
  'Control',
  'Shift',
  'Alt',
  'Meta',
  'OS',
  'AltGraph',
  'CapsLock',
  'NumLock',
  'ScrollLock',
  'Fn',
  'Dead',
  'Process',
  'Unidentified',
]
const KEY_ALIASES = new Map(
  Object.entries({
    ' ': 'Space',
    Spacebar: 'Space',
    Esc: 'Escape',
    Del: 'Delete',
    Up: 'ArrowUp',
    Down: 'ArrowDown',
    Left: 'ArrowLeft',
    Right: 'ArrowRight',
  }),
)
const MODIFIER_ALIASES = new Map<string, Modifier>(
  Object.entries({
    ctrl: 'Ctrl',
    control: 'Ctrl',
    meta: 'Ctrl',
    cmd: 'Ctrl',
    command: 'Ctrl',
    alt: 'Alt',
    option: 'Alt',
    shift: 'Shift',
  } as const),
)
/** Their bindings always hold Shift, so that they are the same on a keyboard that has the symbol on a plain key. */
const SHIFTED_SYMBOLS = new Set('~!@#$%^&*()_+{}|:"<>?')
const KEY_NAME = /^(?:\S|[A-Z][A-Za-z0-9]{1,19})$/u
/** What a Russian, Greek or Korean layout types, for example. Its keys count as the Latin letters in their positions. */
const NON_LATIN_CHARACTER = /(?![\p{Script=Latin}\d])[\p{L}\p{M}\p{Nd}]/u
/** A plus sign at the very end is the key. */
const SEPARATOR = /\+(?!$)/

type Modifier = (typeof MODIFIERS)[number]

type ModifierFacts = Partial<Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'getModifierState'>>
type KeyFacts = ModifierFacts & Partial<Pick<KeyboardEvent, 'key' | 'code' | 'isComposing'>> & { keyCode?: number }
type WheelFacts = ModifierFacts & Pick<WheelEvent, 'deltaX' | 'deltaY'>

export function keyFromKeyboardEvent(event: KeyFacts): { key: string; impliedShift: boolean } | undefined {
  if (!event.key || isComposingKeyEvent(event) || event.getModifierState?.('AltGraph')) return undefined
  const key = latinKeyOf(event.key, event)
  if (!key || IGNORED_KEYS.includes(key)) return undefined
  return normalizeKey(key, Boolean(event.ctrlKey || event.metaKey))
}

function latinKeyOf(key: string, { code = '', altKey }: KeyFacts): string | undefined {
  if (NON_LATIN_CHARACTER.test(key)) return /^(?:Key|Digit)(.)$/.exec(code)?.[1]
  // With Option held, a Mac types another character ("†" for T). The key's position still tells the letter.
  const typesOther = altKey && !/^[a-z]$/i.test(key)
  return (typesOther && /^Key(.)$/.exec(code)?.[1]) || key
}

export function shortcutFromKeyEvent(event: KeyFacts): string | undefined {
  const pressed = keyFromKeyboardEvent(event)
  return pressed && bindingOf({ ...heldIn(event), ...(pressed.impliedShift && { Shift: true }) }, pressed.key)
}

export function wheelShortcutFromEvent(event: WheelFacts | null | undefined): string | undefined {
  if (!event || event.getModifierState?.('AltGraph')) return undefined
  const { deltaX, deltaY } = event
  if (Math.max(Math.abs(deltaX), Math.abs(deltaY)) < MIN_WHEEL_DELTA) return undefined
  const isVertical = Math.abs(deltaY) >= Math.abs(deltaX)
  const direction = isVertical ? (deltaY < 0 ? 'Up' : 'Down') : deltaX < 0 ? 'Left' : 'Right'
  return bindingOf(heldIn(event), `Wheel${direction}`)
}

/** Returns the modifiers and then the key. */
export function partsOfBinding(binding: string): string[] {
  return binding.split(SEPARATOR)
}

/** A letter or digit without a modifier starts a symbol search, and can never be bound. */
export function isSymbolSearchShortcut(binding: string): boolean {
  return /^[A-Z0-9]$/i.test(binding)
}

/** Keeps the entries of known actions that differ from their defaults, so that no two actions end on one binding. */
export function sanitizeCustomShortcuts(raw: unknown): Record<string, string> {
  const custom: Record<string, string> = {}
  if (!isPlainRecord(raw)) return custom
  for (const { id } of DEFAULT_SHORTCUTS) {
    const binding = raw[id] === UNBOUND_SHORTCUT ? UNBOUND_SHORTCUT : canonicalBinding(raw[id])
    if (binding && binding !== DEFAULT_SHORTCUT_BINDINGS[id] && !isSymbolSearchShortcut(binding)) custom[id] = binding
  }
  // An action that loses its entry returns to its default, which can collide in turn.
  for (let losers = collisionLosers(custom); losers.length > 0; losers = collisionLosers(custom)) {
    for (const id of losers) delete custom[id]
  }
  return custom
}

/**
 * Returns the actions that lose a shared binding. It stays with the action that has it by default, or else with the
 * first in the table.
 */
function collisionLosers(custom: CustomShortcuts): ShortcutId[] {
  const ids = shortcutsOfEdition(getEdition()).map(({ id }) => id)
  return ids.filter((id) => {
    const rivals = ids.filter((other) => matchesShortcutAction(other, custom[id], custom))
    return rivals.length > 1 && id !== (rivals.find((rival) => !(rival in custom)) ?? rivals[0])
  })
}

function canonicalBinding(text: unknown): string | undefined {
  if (typeof text !== 'string') return undefined
  const parts = partsOfBinding(text.trim()).map((part) => part.trim())
  const keyName = parts.pop()!
  const modifiers = parts.map((part) => MODIFIER_ALIASES.get(part.toLowerCase()))
  const isKey =
    KEY_NAME.test(keyName) &&
    !NON_LATIN_CHARACTER.test(keyName) &&
    !IGNORED_KEYS.includes(keyName) &&
    !MODIFIER_ALIASES.has(keyName.toLowerCase())
  if (!isKey || modifiers.includes(undefined)) return undefined
  const has = (modifier: Modifier) => modifiers.includes(modifier)
  const { key, impliedShift } = normalizeKey(keyName, has('Ctrl'))
  return bindingOf({ Ctrl: has('Ctrl'), Alt: has('Alt'), Shift: has('Shift') || impliedShift }, key)
}

function normalizeKey(name: string, hasCtrl: boolean): { key: string; impliedShift: boolean } {
  const key = KEY_ALIASES.get(name) ?? name
  if (key === '?' && hasCtrl) return { key: '/', impliedShift: true }
  return { key: /^\p{Ll}$/u.test(key) ? key.toUpperCase() : key, impliedShift: SHIFTED_SYMBOLS.has(key) }
}

function heldIn({ ctrlKey, metaKey, altKey, shiftKey }: ModifierFacts): Record<Modifier, boolean | undefined> {
  return { Ctrl: ctrlKey || metaKey, Alt: altKey, Shift: shiftKey }
}

function bindingOf(held: Record<Modifier, boolean | undefined>, key: string): string {
  return [...MODIFIERS.filter((modifier) => held[modifier]), key].join('+')
}
