import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'

const CONTROL = 'button, a, input, [role="button"], [role="option"], [role^="menuitem"]'

/**
 * Keeps a double click from acting on two things. When the first click takes away its own row, the next one moves under the
 * pointer, and the second click would remove that one as well. So it does nothing where the first control is gone. Whoever
 * goes on clicking means it, as with a pile of notices that are closed one after the other.
 */
export function keepDoubleClicks(): Release {
  let first: Element | null = null
  return listen(
    document,
    'click',
    (event: MouseEvent) => {
      const control = event.target instanceof Element ? event.target.closest(CONTROL) : null
      if (event.detail <= 1) first = control
      else if (event.detail === 2 && control && first?.isConnected === false) {
        event.preventDefault()
        event.stopPropagation()
      }
    },
    { capture: true },
  )
}
