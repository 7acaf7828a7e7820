import type { Release } from '#packages/core/lifetime/Owner.ts'
import { findTabStops } from './tabStops.ts'

/**
 * A ref callback for a scrollable region. While the region overflows and holds no control, it becomes a tab stop, so
 * that the keyboard can scroll it.
 */
export function letKeysScroll(region: HTMLElement | null): Release | undefined {
  if (!region || region.hasAttribute('tabindex')) return undefined
  const sizes = new ResizeObserver(() => {
    const overflows = region.scrollHeight > region.clientHeight || region.scrollWidth > region.clientWidth
    if (overflows && findTabStops(region).length === 0) region.tabIndex = 0
    else region.removeAttribute('tabindex')
  })
  // A region of a fixed size doesn't change with what loads into it.
  const content = new MutationObserver((changes) => {
    for (const { addedNodes, removedNodes } of changes) {
      for (const part of removedNodes) if (part instanceof Element) sizes.unobserve(part)
      for (const part of addedNodes) if (part instanceof Element) sizes.observe(part)
    }
  })
  for (const part of [region, ...region.children]) sizes.observe(part)
  content.observe(region, { childList: true })
  return () => {
    content.disconnect()
    sizes.disconnect()
    region.removeAttribute('tabindex')
  }
}
