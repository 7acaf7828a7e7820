// Built into one script, which the shell runs in every document of a window before the page's own scripts.
import { createDesktopBridge } from '#bridge/createDesktopBridge.ts'
import { linkToShell } from './linkToShell.ts'

/** The shell writes the window's arguments in front of this script. */
declare const KESTRUNE_WINDOW_ARGS: string[]

// A frame within the page is no window of the program.
if (window === window.top) {
  const bridge = Object.freeze(createDesktopBridge(linkToShell(KESTRUNE_WINDOW_ARGS)))
  Object.defineProperty(globalThis, 'desktopBridge', { value: bridge, enumerable: true })
}
