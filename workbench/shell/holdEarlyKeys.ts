import { takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

/**
 * Remembers the keys that are pressed while the code that answers them is still loading. The release presses them again,
 * once what was rendered with it has begun to listen. What is typed into a field has reached it already.
 */
export function holdEarlyKeys(): Release {
  const held: KeyboardEvent[] = []
  const stop = listen(
    window,
    'keydown',
    (event: KeyboardEvent) => event.defaultPrevented || takesTypedText(event.target) || held.push(event),
  )
  return () => {
    stop()
    setTimeout(() => {
      for (const event of held) event.target?.dispatchEvent(new KeyboardEvent(event.type, describe(event)))
    })
  }
}

function describe({ key, code, repeat, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): KeyboardEventInit {
  return { key, code, repeat, ctrlKey, metaKey, altKey, shiftKey, bubbles: true, cancelable: true }
}
