import { listen } from './listen.ts'
import type { Release } from './Owner.ts'
import { Slot } from './Slot.ts'

interface PixelDisplay {
  readonly devicePixelRatio: number
  matchMedia?(query: string): EventTarget
}

/** Calls `onChange` when the window has come to a screen with another pixel density, or has been zoomed. */
export function watchPixelRatio(display: PixelDisplay, onChange: () => void): Release {
  const listener = new Slot()
  // A query matches one ratio and reports leaving it, so each change needs a new one.
  function watch(): void {
    const query = display.matchMedia?.(`(resolution: ${display.devicePixelRatio || 1}dppx)`)
    if (!query) return
    listener.set(
      listen(query, 'change', () => {
        watch()
        onChange()
      }),
    )
  }
  watch()
  return () => listener.dispose()
}
