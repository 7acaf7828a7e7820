import { useEffect, useEffectEvent, useMemo, useRef, type RefObject } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'
import { anchorChain, holds, tabOrigin } from './attachedSurfaces.ts'
import { findTabStops, hasLayoutBox, isAtEdge, tabDirection } from './tabStops.ts'
import { latestOf, useActivationOrder } from './useActivationOrder.ts'

interface FocusTrapOptions {
  enabled?: boolean
  autoFocus?: boolean
  restoreFocus?: boolean
  trapTab?: boolean
  /** The element to focus first. The default is the one with `data-autofocus`, or else the first tab stop. */
  initialFocusRef?: RefObject<HTMLElement | null>
}

interface Trap {
  order: number
  containerRef: RefObject<HTMLElement | null>
}

const traps = new Set<Trap>()

/** Keeps the keyboard inside the top modal surface and gives the focus back afterwards. Attach the result to it. */
export function useFocusTrap<Container extends HTMLElement = HTMLDivElement>({
  enabled = true,
  autoFocus = true,
  restoreFocus = true,
  trapTab = true,
  initialFocusRef,
}: FocusTrapOptions = {}): RefObject<Container | null> {
  const containerRef = useRef<Container>(null)
  const restoreFrame = useRef(0)
  const order = useActivationOrder(enabled)
  // The opener is read while rendering, before a field inside can take the focus. Its anchors are kept too, because an
  // opener in a menu disappears when the menu closes.
  const openers = useMemo(() => (order && document.activeElement ? anchorChain(document.activeElement) : []), [order])

  const enter = useEffectEvent(() => {
    if (autoFocus && containerRef.current) chooseFirstFocus(containerRef.current, initialFocusRef?.current).focus()
  })
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (trapTab && containerRef.current) keepTabInside(containerRef.current, event)
  })
  const leave = useEffectEvent((restore: () => void) => {
    if (restoreFocus) restoreFrame.current = requestAnimationFrame(restore)
  })

  useEffect(() => {
    if (!order) return undefined
    const trap = { order, containerRef }
    const isCurrent = () => latestOf(traps) === trap
    cancelAnimationFrame(restoreFrame.current)
    traps.add(trap)
    const frame = requestAnimationFrame(() => isCurrent() && enter())
    const stopListening = listen(document, 'keydown', (event: KeyboardEvent) => {
      if (event.key === 'Tab' && !event.defaultPrevented && isCurrent()) onKeyDown(event)
    })
    return () => {
      cancelAnimationFrame(frame)
      stopListening()
      traps.delete(trap)
      leave(() => giveFocusBack(openers, order))
    }
  }, [order, openers])

  return containerRef
}

function chooseFirstFocus(container: HTMLElement, wanted: HTMLElement | null | undefined): HTMLElement {
  const named = wanted ?? [...container.querySelectorAll<HTMLElement>('[data-autofocus]')].find(hasLayoutBox)
  if (named) return named
  if (document.activeElement instanceof HTMLElement && holds(container, document.activeElement)) {
    return document.activeElement
  }
  // On a touch screen, focusing a field would raise the keyboard before the user has read anything.
  const first = matchMedia('(pointer: coarse)').matches ? undefined : findTabStops(container)[0]
  if (!first && !container.hasAttribute('tabindex')) container.tabIndex = -1
  return first ?? container
}

function keepTabInside(container: HTMLElement, event: KeyboardEvent): void {
  const direction = tabDirection(event)
  const origin = tabOrigin(document.activeElement ?? document.body, direction)
  const staysInside = container.contains(origin) ? !isAtEdge(container, origin, direction) : holds(container, origin)
  if (staysInside) {
    // Focusing a date field again would send the caret back to its first part, and Tab would never leave it.
    if (origin instanceof HTMLElement && origin !== document.activeElement) origin.focus({ preventScroll: true })
    return
  }
  event.preventDefault()
  findTabStops(container)
    .at(direction === 'forward' ? 0 : -1)
    ?.focus()
}

function giveFocusBack(openers: Element[], order: number): void {
  const opener = openers.find((element) => element.isConnected)
  const current = latestOf(traps)
  if (current && current.order > order) return
  const below = current?.containerRef.current ?? null
  if (opener instanceof HTMLElement && (!current || holds(below, opener))) opener.focus()
  // The opener may have gone meanwhile, as a dialog does that leads to another.
  else if (below && document.activeElement === document.body) chooseFirstFocus(below, null).focus()
}
