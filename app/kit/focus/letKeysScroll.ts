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
  sizes.observe(region)
  return () => {
    sizes.disconnect()
    region.removeAttribute('tabindex')
  }
}
