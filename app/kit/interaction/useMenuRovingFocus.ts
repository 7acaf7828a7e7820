import { useLayoutEffect, type RefObject } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { hasCommandModifier, takesTypedText } from './keyEvents.ts'
import { nextNavIndex } from './nextNavIndex.ts'

/** An item with `data-beside-item`, such as a star, shares a row with another. Up and down pass over it. */
export const ENABLED_MENU_ITEM = '[role^="menuitem"]:not(:disabled, [aria-disabled="true"], [data-beside-item])'

interface MenuRovingFocusOptions {
  enabled?: boolean
  autoFocus?: boolean
  restoreFocus?: boolean
  /** The element that opens the menu. Arrow keys pressed on it move the focus into the menu. */
  anchorRef?: RefObject<HTMLElement | null>
}

/** Makes the menu items inside the container one tab stop, which the arrow keys move. */
export function useMenuRovingFocus(
  containerRef: RefObject<HTMLElement | null>,
  { enabled = true, autoFocus = true, restoreFocus = true, anchorRef }: MenuRovingFocusOptions = {},
): void {
  useLayoutEffect(() => {
    const menu = containerRef.current
    if (!enabled || !menu) return undefined
    const opener = document.activeElement
    const items = findItems(menu)
    const start = items.find((item) => item.matches('[aria-checked="true"], [aria-current="true"]')) ?? items[0]
    moveTabStop(menu, start)
    if (autoFocus) start?.focus()

    const keySources = anchorRef?.current ? [menu, anchorRef.current] : [menu]
    return releaseAll(
      ...keySources.map((source) => listen(source, 'keydown', (event: KeyboardEvent) => moveByKey(menu, event))),
      () => {
        if (restoreFocus && opener instanceof HTMLElement) opener.focus()
      },
    )
  }, [containerRef, anchorRef, enabled, autoFocus, restoreFocus])
}

function findItems(menu: HTMLElement): HTMLElement[] {
  return [...menu.querySelectorAll<HTMLElement>(ENABLED_MENU_ITEM)]
}

function moveTabStop(menu: HTMLElement, stop: HTMLElement | undefined): void {
  for (const item of menu.querySelectorAll<HTMLElement>('[role^="menuitem"]')) item.tabIndex = item === stop ? 0 : -1
}

function moveByKey(menu: HTMLElement, event: KeyboardEvent): void {
  if (hasCommandModifier(event) || event.defaultPrevented || takesTypedText(event.target)) return
  const items = findItems(menu)
  const focused = document.activeElement
  const row = focused?.matches('[data-beside-item]') ? focused.parentElement : null
  const next = nextNavIndex(
    items.findIndex((item) => item === focused || item.parentElement === row),
    items.length,
    event.key,
  )
  if (next === undefined) return
  event.preventDefault()
  moveTabStop(menu, items[next])
  items[next]!.focus()
}
