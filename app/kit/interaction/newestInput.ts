import { listen } from '#packages/core/lifetime/listen.ts'

/** Any other key acts where the focus is. What closes then gives it back, and what opens has never had it. */
const MOVES_FOCUS = /^(?:Tab$|Arrow|Home$|End$|Page)/

let newest: Partial<KeyboardEvent> = {}
let isReachedByKey = false
/** What had the focus when the user left the page. The browser focuses it again on the return. */
let left: Element | null = null
const visited = new WeakSet<EventTarget>()

function note({ type, key = '' }: Partial<KeyboardEvent>): void {
  newest = { type, key }
  if (type === 'pointerdown') isReachedByKey = false
  if (type === 'blur') left = document.activeElement
}

function noteFocus({ target }: FocusEvent): void {
  const isVisited = visited.has(target!)
  visited.add(target!)
  if (newest.type === 'blur' && target === left) return
  const isGivenBack = newest.type === 'keydown' && isVisited && !MOVES_FOCUS.test(newest.key!)
  isReachedByKey = newest.type !== 'pointerdown' && !isGivenBack
}

if (globalThis.window) {
  for (const type of ['pointerdown', 'keydown']) listen(window, type, note, { capture: true })
  listen(window, 'blur', note)
  listen(window, 'focusin', noteFocus, { capture: true })
}

/** Whether the user has pressed a key since the last press of the pointer, and has not left the page meanwhile. */
export function isKeyNewest(): boolean {
  return newest.type === 'keydown'
}

/** Gives the focus to what stands in for a control that has gone. It may never have had it, but no key has led there. */
export function focusStandIn(element: HTMLElement): void {
  visited.add(element)
  element.focus()
}

/**
 * Whether the user has pressed no key since the last press of the pointer. `:focus-visible` remembers a key for longer: a
 * button that gets the focus back when its menu closes matches it, though the menu's item was chosen with the mouse. The
 * Tab key that enters the page from the browser's own bars is not heard here, but the page was left before that.
 */
export function isPointerNewest(): boolean {
  return newest.type === 'pointerdown'
}

/** Whether a key has led the user to what has the focus. It wasn't clicked then, nor given back when something closed. */
export function isFocusReachedByKey(): boolean {
  return isReachedByKey
}
