// A drop-down lies in the document body, but for focus and presses it belongs where its anchor is.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isAtEdge, type TabDirection } from './tabStops.ts'

/** Tab walks through the parts of these, and only the browser knows which has the focus. */
const FIELDS_WITH_PARTS = 'input:is([type^="date"], [type="time"], [type="month"], [type="week"])'

const anchors = new Map<Element, HTMLElement>()

export function attachSurface(surface: Element, anchor: HTMLElement): Release {
  anchors.set(surface, anchor)
  return () => void anchors.delete(surface)
}

/** The element, the anchor of the surface that it lies in, that anchor's anchor, and so on outwards. */
export function anchorChain(element: Element): Element[] {
  const surface = surfaceAround(element)
  return surface ? [element, ...anchorChain(anchors.get(surface)!)] : [element]
}

/** Like `contains`, but what was opened from inside the container counts too. */
export function holds(container: Element | null, target: EventTarget | null): boolean {
  return target instanceof Element && anchorChain(target).some((link) => container?.contains(link))
}

/** Where Tab should go on from: the anchor if it is about to leave a surface, else the element itself. */
export function tabOrigin(focused: Element, direction: TabDirection): Element {
  const surface = surfaceAround(focused)
  const hasSubmenu = [...anchors.values()].some((anchor) => surface?.contains(anchor))
  if (hasSubmenu && direction === 'forward') return focused
  return anchorChain(focused).find((link) => !leavesSurface(link, direction))!
}

function leavesSurface(element: Element, direction: TabDirection): boolean {
  const surface = surfaceAround(element)
  if (!surface || element.matches(FIELDS_WITH_PARTS)) return false
  // The items of a menu are one stop, wherever the mouse has put the focus.
  return element.matches('[role^="menuitem"][tabindex="-1"]') || isAtEdge(surface, element, direction)
}

function surfaceAround(element: Element): Element | undefined {
  return [...anchors.keys()].find((surface) => surface.contains(element))
}
