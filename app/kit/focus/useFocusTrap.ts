import { useEffect, useEffectEvent, useMemo, useRef, type RefObject } from 'react'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { focusStandIn } from '#app/kit/interaction/newestInput.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { anchorChain, holds, tabOrigin } from './attachedSurfaces.ts'
import { beforeNextKey } from './beforeNextKey.ts'
import { findControls, findTabStops, hasLayoutBox, isAtEdge, tabDirection } from './tabStops.ts'
import { latestOf, useActivationOrder } from './useActivationOrder.ts'

interface FocusTrapOptions {
  enabled?: boolean
  autoFocus?: boolean
  restoreFocus?: boolean
  trapTab?: boolean
  /**
   * The element to focus first. The default is the one with `data-autofocus`, or else the first tab stop. One with
   * `data-closes` comes last, since nobody opens a surface to close it.
   */
  initialFocusRef?: RefObject<HTMLElement | null>
}

/** What had the focus when a trap opened, and its place, should it be gone by then. */
interface Opener {
  element: Element
  /** From the parent outwards, up to the page's body, which is left out. */
  ancestors: Element[]
  /** Finds the parent's successor when a whole part of the page has been mounted anew. */
  parentSelector: string
  /** Counted from the end, since a sign-in adds buttons in front of the user's own. */
  siblingsBehind: number
}

interface Trap {
  order: number
  openers: Opener[]
  containerRef: RefObject<HTMLElement | null>
}

const traps = new Set<Trap>()
/** Those of a trap that has closed, until anything has the focus again. After a sign-in they are mounted anew first. */
let leftOpeners: Opener[] = []

/** Keeps the keyboard inside the top modal surface and gives the focus back afterwards. Attach the result to it. */
export function useFocusTrap<Container extends HTMLElement = HTMLDivElement>({
  enabled = true,
  autoFocus = true,
  restoreFocus = true,
  trapTab = true,
  initialFocusRef,
}: FocusTrapOptions = {}): RefObject<Container | null> {
  const containerRef = useRef<Container>(null)
  const cancelRestore = useRef<Release>(undefined)
  const order = useActivationOrder(enabled)
  // The opener is read while rendering, before a field inside can take the focus. Its anchors are kept too, because an
  // opener in a menu disappears when the menu closes.
  const openers = useMemo(() => (order ? findOpeners() : []), [order])

  const enter = useEffectEvent(() => {
    if (autoFocus && containerRef.current) chooseFirstFocus(containerRef.current, initialFocusRef?.current).focus()
  })
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (trapTab && containerRef.current) keepTabInside(containerRef.current, event)
  })
  // By now this component may have been rendered without a trap, and no longer know the openers.
  const leave = useEffectEvent((trap: Trap) => {
    if (!restoreFocus || (!trapTab && isElsewhere(containerRef.current))) return
    leftOpeners = trap.openers
    listen(document, 'focusin', () => (leftOpeners = []), { once: true })
    const left = document.activeElement
    cancelRestore.current = beforeNextKey(() => {
      // On a busy page the user may have gone on elsewhere by then.
      if ([left, document.body].includes(document.activeElement)) giveFocusBack(trap)
    })
  })

  useEffect(() => {
    if (!order) return undefined
    const trap = { order, openers, containerRef }
    const isCurrent = () => latestOf(traps) === trap
    cancelRestore.current?.()
    leftOpeners = []
    traps.add(trap)
    const before = document.activeElement
    const cancelEntry = beforeNextKey(() => {
      // On a busy page the user may have taken a field inside by then.
      const { activeElement } = document
      const isTaken = activeElement !== before && holds(containerRef.current, activeElement)
      if (isCurrent() && !isTaken) enter()
    })
    const stopListening = listen(document, 'keydown', (event: KeyboardEvent) => {
      const isTab = event.key === 'Tab' && !event.defaultPrevented && !isComposingKeyEvent(event)
      if (isTab && isCurrent()) onKeyDown(event)
    })
    return () => {
      cancelEntry()
      stopListening()
      traps.delete(trap)
      leave(trap)
    }
  }, [order, openers])

  return containerRef
}

/** Beside an overlay that isn't modal, the user may have gone on working on the page. */
function isElsewhere(container: HTMLElement | null): boolean {
  const focused = document.activeElement
  return focused !== null && focused !== document.body && !holds(container, focused)
}

function chooseFirstFocus(container: HTMLElement, wanted: HTMLElement | null | undefined): HTMLElement {
  const named = wanted ?? [...container.querySelectorAll<HTMLElement>('[data-autofocus]')].find(hasLayoutBox)
  if (named) return named
  if (document.activeElement instanceof HTMLElement && holds(container, document.activeElement)) {
    return document.activeElement
  }
  // On a touch screen, focusing a field would raise the keyboard before the user has read anything.
  const stops = matchMedia('(pointer: coarse)').matches ? [] : findTabStops(container)
  const first = stops.find((stop) => !stop.matches('[data-closes]')) ?? stops[0]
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

/** When a dialog leads to another, the opener of the first is all that outlasts both. */
function findOpeners(): Opener[] {
  const focused = document.activeElement ?? document.body
  const around = latestOf(traps)
  // What has just closed keeps the focus until the browser's next frame, which comes late on a busy page.
  if (focused === document.body || focused.closest('[inert]')) {
    return leftOpeners.length > 0 ? leftOpeners : (around?.openers ?? [])
  }
  const own = anchorChain(focused).map(describeOpener)
  return around && holds(around.containerRef.current, focused) ? [...own, ...around.openers] : own
}

function describeOpener(element: Element): Opener {
  const ancestors: Element[] = []
  for (let around = element.parentElement; around && around !== document.body; around = around.parentElement) {
    ancestors.push(around)
  }
  const parent = element.parentElement
  const siblings = [...(parent?.children ?? [])]
  return {
    element,
    ancestors,
    parentSelector: [...(parent?.classList ?? [])].map((name) => `.${CSS.escape(name)}`).join(''),
    siblingsBehind: siblings.length - 1 - siblings.indexOf(element),
  }
}

/** A button may have been replaced meanwhile, as the one for signing in is by the user's. */
function standInFor({ ancestors: [parent], parentSelector, siblingsBehind }: Opener): Element | undefined {
  const place = parent?.isConnected ? parent : parentSelector && document.querySelector(parentSelector)
  if (!place) return undefined
  const standIn = [...place.children].at(-1 - siblingsBehind)
  return findTabStops(place).find((stop) => stop === standIn)
}

/** The first control of what is left around it, as when the first entry of a list has replaced the button that made it. */
function neighbourOf({ ancestors }: Opener): HTMLElement | undefined {
  for (const around of ancestors.filter(({ isConnected }) => isConnected)) {
    const [control] = findControls(around)
    if (control) return control
  }
  return undefined
}

function giveFocusBack({ openers, order }: Trap): void {
  const opener =
    openers.find(({ element }) => element.isConnected)?.element ?? openers.map(standInFor).find((found) => found)
  const current = latestOf(traps)
  if (current && current.order > order) return
  const below = current?.containerRef.current ?? null
  if (opener instanceof HTMLElement && (!current || holds(below, opener))) focusStandIn(opener)
  // The opener may have gone meanwhile, as a dialog does that leads to another.
  else if (document.activeElement !== document.body) return
  else if (below) chooseFirstFocus(below, null).focus()
  else {
    const neighbour = openers[0] && neighbourOf(openers[0])
    if (neighbour) focusStandIn(neighbour)
  }
}
