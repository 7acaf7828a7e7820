// Finds the action of a key or a turn of the wheel. It performs none itself: the folder that can do an action registers
// how, and an action that nobody has registered leaves its key to the browser.
import { useEffect, useEffectEvent } from 'react'
import { scrollRegionAround } from '#app/kit/focus/scrollRegion.ts'
import { isWithinReach } from '#app/kit/focus/tabStops.ts'
import { takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import { isFocusReachedByKey } from '#app/kit/interaction/newestInput.ts'
import { hasPagePart } from '#app/platform/pageParts.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { getEdition } from '#packages/core/markets/edition.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { partsOfBinding, shortcutFromKeyEvent, wheelShortcutFromEvent } from './bindings.ts'
import { matchesShortcutAction } from '#packages/core/shortcuts/customShortcuts.ts'
import {
  primaryShortcutId,
  shortcutsOfEdition,
  type ShortcutAction,
  type ShortcutId,
} from '#packages/core/shortcuts/shortcutTable.ts'

/** One flick of a touchpad sends dozens of wheel events. */
const WHEEL_REPEAT_GUARD_MS = 80

/** A held key repeats only these. Any other action would flip back and forth. */
const REPEATING_ACTIONS = /^(CHART_ZOOM|CHART_PAN|REPLAY_STEP|WATCHLIST_(PREV|NEXT)|UNDO|REDO)/
const FUNCTION_KEY = /^F\d+$/
const NAVIGATION_KEY = /^(Arrow|Home$|End$|Page)/
const SIDEWAYS = /(Left|Right)$/
/** On many keyboards a sign such as "/" needs Shift. */
const SHIFT_FOR_SIGN = /Shift\+(?=[^\p{L}\p{N}]$)/u

/** The script studio puts this attribute around itself. */
const EDITOR = '[data-shortcut-scope="editor"]'
/**
 * What belongs to the charts has it, such as their toolbars and the watchlist. An element that scrolls and has it itself
 * leaves the arrow keys and Page Down to the chart all the same.
 */
const CHART = '[data-shortcut-scope="chart"]'
/** One that is closing stays on the page for a moment, without taking keys. */
const MODAL = '[aria-modal="true"]:not([inert])'
/** A window that covers the workbench writes this attribute. */
const COVERED = 'html[data-covered]'
const PRESSED_BY_SPACE =
  'button, summary, input, select, [role="button"], [role="switch"], [role="checkbox"], [role="option"]'
const BUTTON = 'button, [role="button"]'
/** Typing chooses among what these hold, or is meant for the dialog. */
const HEARS_TYPING = 'select, [role="menu"], [role="listbox"], [role="dialog"], [aria-haspopup][aria-expanded="true"]'
const SLIDER = 'input[type="range"]'
const STEERED_BY_ARROWS = `${SLIDER}, input[type="radio"], select, [role="menu"], [role="listbox"], [role="tablist"], [role="radiogroup"], [role="slider"]`

/** Returns false when there was nothing to do. The handler registered before it is asked next, and then the browser. */
type ShortcutHandler = (event: KeyboardEvent) => unknown

/** A key that was taken is one of the chart's, and leaves text fields and dialogs alone like those. */
const TAKEN = { scope: 'chart', category: 'chart' } as const

const handlers = new Map<ShortcutId, ShortcutHandler[]>()
const takenKeys = new Map<string, ShortcutHandler>()
let lastWheel = { binding: '', atMs: -Infinity }

onStartFresh(() => {
  handlers.clear()
  takenKeys.clear()
  lastWheel = { binding: '', atMs: -Infinity }
})

/** The action's second binding, if it has one, runs the same handler. */
export function registerShortcut(id: ShortcutId, handler: ShortcutHandler): Release {
  const primary = primaryShortcutId(id)
  handlers.set(primary, [handler, ...handlersOf(id)])
  return () =>
    void handlers.set(
      primary,
      handlersOf(id).filter((other) => other !== handler),
    )
}

/** Takes a key from whatever action the user has bound it to, for something that has this key alone. */
export function takeKey(binding: string, handler: ShortcutHandler): Release {
  takenKeys.set(binding, handler)
  return () => void takenKeys.delete(binding)
}

export function useShortcut(id: ShortcutId, handler: ShortcutHandler): void {
  const handle = useEffectEvent(handler)
  useEffect(() => registerShortcut(id, (event) => handle(event)), [id])
}

/**
 * Returns the actions that exist in this edition, on this platform and in this kind of window, also those that nobody can
 * answer at the moment.
 */
export function availableShortcutDefinitions(): ShortcutAction[] {
  const platform = isDesktopHost() ? 'desktop' : 'web'
  return shortcutsOfEdition(getEdition()).filter(
    ({ platforms, needsWorkbench }) =>
      (platforms?.includes(platform) ?? true) && (!needsWorkbench || hasPagePart('workbench')),
  )
}

/**
 * Whether a typed character may begin a search on this chart, which is so on the chart itself, on what belongs to it, and
 * where nothing has the focus. Who has come to a button by Tab or an arrow key keeps it.
 */
export function mayTypeOnChart(event: KeyboardEvent, chart: Element): boolean {
  const { target, key } = event
  if (!(target instanceof Element) || !isWithinReach(chart) || !mayRun(TAKEN, key, event)) return false
  // Around the chart lie its cell in the grid, which takes the focus too, and the page.
  const isInPlace = chart.contains(target) || target.contains(chart) || target.closest(CHART) !== null
  return isInPlace && !target.closest(HEARS_TYPING) && !(target.closest(BUTTON) && isFocusReachedByKey())
}

/** Mount it once for each page. */
export function useShortcutDispatcher(): void {
  useEffect(() => listen(window, 'keydown', dispatchKeyShortcut), [])

  // A wheel listener that may cancel makes all scrolling wait for the page's thread, so it is there only when needed.
  const bindsWheel = useAppStore((state) => Object.values(state.customShortcuts).some((text) => text.includes('Wheel')))
  useEffect(
    () => (bindsWheel ? listen(window, 'wheel', dispatchWheelShortcut, { capture: true, passive: false }) : undefined),
    [bindsWheel],
  )
}

function dispatchKeyShortcut(event: KeyboardEvent): void {
  const binding = event.defaultPrevented ? undefined : shortcutFromKeyEvent(event)
  if (!binding) return
  const isTaken = takenKeys.has(binding) && mayRun(TAKEN, binding, event)
  if (isTaken && takenKeys.get(binding)!(event) !== false) return event.preventDefault()
  const action = actionOf(binding) ?? actionOf(binding.replace(SHIFT_FOR_SIGN, ''))
  if (!action || !mayRun(action, binding, event)) return
  const isIgnoredRepeat = event.repeat && !REPEATING_ACTIONS.test(action.id)
  if (isIgnoredRepeat || handlersOf(action.id).some((handler) => handler(event) !== false)) event.preventDefault()
}

/** Turns a bound turn of the wheel into a key press, which is then handled like any other. */
function dispatchWheelShortcut(event: WheelEvent): void {
  const binding = wheelShortcutFromEvent(event)
  const action = binding && actionOf(binding)
  const { ctrlKey, metaKey, altKey, shiftKey, target } = event
  if (!action || !mayRun(action, binding, event)) return
  if (!ctrlKey && !metaKey && !altKey && regionAlong(binding, target)) return
  event.preventDefault()
  // The chart under the pointer would zoom as well.
  event.stopPropagation()

  const atMs = performance.now()
  if (binding === lastWheel.binding && atMs - lastWheel.atMs < WHEEL_REPEAT_GUARD_MS) return
  lastWheel = { binding, atMs }
  const key = partsOfBinding(binding).at(-1)
  const press = new KeyboardEvent('keydown', {
    key,
    ctrlKey,
    metaKey,
    altKey,
    shiftKey,
    bubbles: true,
    cancelable: true,
  })
  ;(target ?? window).dispatchEvent(press)
}

function handlersOf(id: ShortcutId): ShortcutHandler[] {
  return handlers.get(primaryShortcutId(id)) ?? []
}

function actionOf(binding: string): ShortcutAction | undefined {
  const { customShortcuts } = useAppStore.getState()
  return availableShortcutDefinitions().find(
    ({ id }) => handlersOf(id).length > 0 && matchesShortcutAction(id, binding, customShortcuts),
  )
}

/** A key belongs first to the dialog, the field, the control or the scrolling region that has the focus. */
function mayRun(
  { id, scope, category }: Pick<ShortcutAction, 'scope' | 'category'> & { id?: ShortcutId },
  binding: string,
  event: KeyboardEvent | WheelEvent,
): boolean {
  const { target } = event
  const isInside = (selector: string) => target instanceof Element && target.closest(selector) !== null
  if (isInside(EDITOR) && category === 'editor') return true
  if (scope === 'editor' || document.querySelector(MODAL)) return false
  // Nobody would see the drawing that is deleted, or the instrument that opens.
  if ((scope === 'chart' || category === 'watchlist') && document.querySelector(COVERED)) return false
  const isFunctionKey = FUNCTION_KEY.test(partsOfBinding(binding).at(-1)!)
  if (takesTypedText(target) && !isInside(SLIDER)) {
    return isFunctionKey || (isInside(`[data-typing-shortcut="${id}"]`) && !writesText(binding, event))
  }
  if (isInside(EDITOR) && scope !== 'global') return isFunctionKey
  if (binding === 'Space') return !isInside(PRESSED_BY_SPACE)
  if (!NAVIGATION_KEY.test(binding)) return true
  return !isInside(STEERED_BY_ARROWS) && (regionAlong(binding, target)?.matches(CHART) ?? true)
}

/** With Option held, a Mac writes another character than the key's. */
function writesText(binding: string, event: KeyboardEvent | WheelEvent): boolean {
  if (event.ctrlKey || event.metaKey || !('key' in event)) return false
  const isOwnCharacter = event.key.toUpperCase() === partsOfBinding(binding).at(-1)
  return !event.altKey || event.key === 'Dead' || (event.key.length === 1 && !isOwnCharacter)
}

/** At its end, a region still keeps the key: whoever reads on to the last line doesn't want another instrument there. */
function regionAlong(binding: string, target: EventTarget | null): HTMLElement | undefined {
  return scrollRegionAround(target, SIDEWAYS.test(binding) ? 'x' : 'y')
}
