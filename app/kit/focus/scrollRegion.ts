const SCROLLS = /auto|scroll/

/** Returns the nearest element around the target that has more content than room along the axis, and scrolls it. */
export function scrollRegionAround(target: EventTarget | null, axis: 'x' | 'y'): HTMLElement | undefined {
  for (let element = target instanceof Element ? target : null; element; element = element.parentElement) {
    const overflows =
      axis === 'x' ? element.scrollWidth > element.clientWidth : element.scrollHeight > element.clientHeight
    // The style is read only where it matters, since the browser may have to compute it.
    if (!overflows || !(element instanceof HTMLElement)) continue
    const { overflowX, overflowY } = getComputedStyle(element)
    if (SCROLLS.test(axis === 'x' ? overflowX : overflowY)) return element
  }
  return undefined
}
