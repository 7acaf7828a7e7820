import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

const LATER_EVENTS = ['touchmove', 'touchend', 'touchcancel']

/** What lay around each element on which a finger has landed, the nearest first. */
const surroundings = new WeakMap<EventTarget, EventTarget[]>()

/**
 * Keeps the gestures of a page alive while its content changes under the finger. The browser sends all events of a touch
 * to the element on which it began. Once that has been replaced, as a placeholder is by what has loaded, nothing around it
 * hears them: a swipe leads nowhere, and a list that is pulled down hangs there. So whatever is left around it gets them.
 */
export function keepTouches(): Release {
  return listen(
    document,
    'touchstart',
    (event: TouchEvent) => {
      const [target, ...around] = event.composedPath()
      surroundings.set(target!, around)
      // Adding the same listener again does nothing.
      for (const type of LATER_EVENTS) target!.addEventListener(type, passOn, { passive: true })
    },
    { capture: true, passive: true },
  )
}

function passOn(event: Event): void {
  const { type, target, currentTarget, touches, targetTouches, changedTouches } = event as TouchEvent
  // What lay around the element, and is gone with it, hears the event as well if a finger has landed on it before.
  if (target !== currentTarget || (target as Node).isConnected) return
  const heir = surroundings.get(target!)!.find((around) => (around as Node).isConnected)
  const fingers = { touches: [...touches], targetTouches: [...targetTouches], changedTouches: [...changedTouches] }
  heir?.dispatchEvent(new TouchEvent(type, { bubbles: true, ...fingers }))
}
