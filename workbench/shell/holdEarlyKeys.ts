import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

/**
 * Remembers the keys that are pressed while the code that answers them is still loading. The release presses them again,
 * once what was rendered with it has begun to listen.
 */
export function holdEarlyKeys(): Release {
  const held: KeyboardEvent[] = []
  const stop = listen(window, 'keydown', (event: KeyboardEvent) => event.defaultPrevented || held.push(event))
  return () => {
    stop()
    setTimeout(() => {
      for (const { type, ...press } of held.map(describe))
        (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent(type, press))
    })
  }
}

function describe({ type, key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) {
  return { type, key, code, ctrlKey, metaKey, altKey, shiftKey, bubbles: true, cancelable: true }
}
