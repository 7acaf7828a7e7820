// A drop-down lies in the document body, but for focus and presses it belongs where its anchor is.
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isAtEdge, type TabDirection } from './tabStops.ts'

/**
 * Tab moves through the parts of these fields (day, month, year), and only the browser knows which part has the focus.
 */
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

/**
 * Returns the element from which Tab should continue: the anchor when the focus is about to leave a surface, otherwise
 * the focused element.
 */
export function tabOrigin(focused: Element, direction: TabDirection): Element {
  const surface = surfaceAround(focused)
  const hasSubmenu = [...anchors.values()].some((anchor) => surface?.contains(anchor))
  if (hasSubmenu && direction === 'forward') return focused
  return anchorChain(focused).find((link) => !leavesSurface(link, direction))!
}

function leavesSurface(element: Element, direction: TabDirection): boolean {
  const surface = surfaceAround(element)
  if (!surface || element.matches(FIELDS_WITH_PARTS)) return false
  // All items of a menu count as one tab stop, whichever of them the mouse has focused.
  return element.matches('[role^="menuitem"][tabindex="-1"]') || isAtEdge(surface, element, direction)
}

function surfaceAround(element: Element): Element | undefined {
  return [...anchors.keys()].find((surface) => surface.contains(element))
}
