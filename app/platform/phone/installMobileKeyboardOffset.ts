/*
 * Turns the shell's keyboard events into an attribute and a length on the root element, for the
 * styles to read. The event after the movement writes again over what the one before it wrote.
 */
import { measuredLength } from '#app/kit/zoom/readZoomFactor.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { findShellKeyboard, releaseShellListeners } from '#services/config/shell.ts'

/** For the phone shell, whose keyboard covers the page without resizing it. Elsewhere it does nothing. */
export function installMobileKeyboardOffset(keyboard = findShellKeyboard()): Release {
  // Callers get a release to call in either case.
  if (!keyboard) return () => {}
  const listeners = [
    keyboard.addListener('keyboardWillShow', showKeyboard),
    keyboard.addListener('keyboardDidShow', showKeyboard),
    keyboard.addListener('keyboardWillHide', hideKeyboard),
    keyboard.addListener('keyboardDidHide', hideKeyboard),
  ]
  return () => releaseShellListeners(listeners)
}

function showKeyboard({ keyboardHeight }: { keyboardHeight: number }): void {
  document.documentElement.setAttribute('data-shell-keyboard-open', 'true')
  // A height of 300 becomes `calc(300px / var(--ks-ui-zoom, 1))`. `useMobileViewport.ts` writes
  // the same property, and the later write wins.
  document.documentElement.style.setProperty('--m-keyboard-offset', measuredLength(keyboardHeight))
}

function hideKeyboard(): void {
  document.documentElement.removeAttribute('data-shell-keyboard-open')
  document.documentElement.style.setProperty('--m-keyboard-offset', '0px')
}
