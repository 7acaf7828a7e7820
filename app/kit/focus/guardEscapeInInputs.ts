import type { KeyboardEvent } from 'react'

const TEXT_ENTRY = 'input, textarea, select, [contenteditable=""], [contenteditable="true"]'
const OPEN_POPUP = '[role="dialog"], [role="listbox"], [role="menu"], [role="combobox"][aria-expanded="true"]'

/** Keeps an Escape that is meant for a field from closing the screen around it. An open popup still gets its own. */
export function guardEscapeInInputs(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: home } = event
  if (key !== 'Escape' || event.defaultPrevented) return
  // Popups that lie elsewhere in the page send their keys here too, since this component has opened them.
  if (!(target instanceof Element) || !home.contains(target) || !target.closest(TEXT_ENTRY)) return
  const popup = target.closest(OPEN_POPUP)
  if (popup && popup !== home && home.contains(popup)) return
  event.preventDefault()
}
