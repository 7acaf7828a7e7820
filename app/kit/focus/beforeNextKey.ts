import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'

/**
 * Moves the focus in the next frame, since the browser may move it too before the present event is over, for instance
 * to a button that is being clicked. On a busy page that frame comes late. The user's next key then moves the focus
 * first, and goes to where that is.
 */
export function beforeNextKey(moveFocus: () => void): Release {
  return soonerByKey(moveFocus, (move) => {
    const frame = requestAnimationFrame(move)
    return () => cancelAnimationFrame(frame)
  })
}

/** The same after a delay, for what stays open a moment longer than the user needs it. */
export function afterDelayOrKey(moveFocus: () => void, delayMs: number): Release {
  return soonerByKey(moveFocus, (move) => {
    const timeout = setTimeout(move, delayMs)
    return () => clearTimeout(timeout)
  })
}

function soonerByKey(moveFocus: () => void, schedule: (move: () => void) => Release): Release {
  const release = releaseAll(schedule(move), listen(window, 'keydown', onKeyDown, { capture: true }))

  function move(): void {
    release()
    moveFocus()
  }

  function onKeyDown(event: KeyboardEvent): void {
    const before = document.activeElement
    move()
    const target = document.activeElement
    if (!target || target === before) return
    // The browser types into what has the focus by now, but its event is still on the way to what had it.
    event.stopImmediatePropagation()
    if (!target.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault()
  }
  return release
}
