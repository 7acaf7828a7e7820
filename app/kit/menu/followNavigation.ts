import { ENABLED_MENU_ITEM } from '#app/kit/interaction/useMenuRovingFocus.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'

const NAVIGATION_KEYS = ['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End', 'PageUp', 'PageDown', 'Tab']

/** Writes `data-nav`, by which the styles highlight either the focused or the hovered item, never both. */
export function followNavigation(surface: HTMLElement, anchor: HTMLElement, { isMenu }: { isMenu: boolean }): Release {
  function onKeyDown({ key }: KeyboardEvent): void {
    if (NAVIGATION_KEYS.includes(key)) surface.setAttribute('data-nav', 'keyboard')
  }
  function onPointerMove({ pointerType, target }: PointerEvent): void {
    if (pointerType === 'touch') return
    surface.setAttribute('data-nav', 'pointer')
    const focused = document.activeElement
    const isOnItem = isMenu && surface.contains(focused) && focused?.matches('[role^="menuitem"]')
    // The arrow keys then go on from the item under the mouse.
    if (isOnItem) (target as Element).closest<HTMLElement>(ENABLED_MENU_ITEM)?.focus({ preventScroll: true })
  }
  return releaseAll(
    listen(surface, 'keydown', onKeyDown),
    listen(anchor, 'keydown', onKeyDown),
    listen(surface, 'pointermove', onPointerMove),
    () => surface.removeAttribute('data-nav'),
  )
}
