import { listen } from '#packages/core/lifetime/listen.ts'

let newest = ''

const note = ({ type }: Event) => void (newest = type)
if (globalThis.window) {
  for (const type of ['pointerdown', 'keydown']) listen(window, type, note, { capture: true })
  listen(window, 'blur', note)
}

/** Whether the user has pressed a key since the last press of the pointer, and has not left the page meanwhile. */
export function isKeyNewest(): boolean {
  return newest === 'keydown'
}

/**
 * Whether the user has pressed no key since the last press of the pointer. `:focus-visible` remembers a key for longer: a
 * button that gets the focus back when its menu closes matches it, though the menu's item was chosen with the mouse. The
 * Tab key that enters the page from the browser's own bars is not heard here, but the page was left before that.
 */
export function isPointerNewest(): boolean {
  return newest === 'pointerdown'
}
